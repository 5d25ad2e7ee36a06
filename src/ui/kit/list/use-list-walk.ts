import { type KeyboardEvent, type MouseEvent, type SyntheticEvent, useId, useState } from 'react'
import { clamp } from '@/core/values/numbers'

type EntryClick = MouseEvent<HTMLElement> & { readonly target: Element }

/** What the element of an entry needs */
export interface WalkedEntry {
  readonly id: string
  readonly 'data-active': true | undefined
}

interface ListWalk {
  readonly count: number
  /** So many entries stand beside each other. */
  readonly columns?: number
  /** Where the keys begin: at what is chosen or shown */
  readonly start?: () => number
  /** Brings an entry into view, which may not be drawn yet. */
  readonly reveal: (index: number) => void
  /** Enter or the space bar, and a click where `click` is left out */
  readonly press: (index: number) => void
  /** For lists where it matters what of an entry is clicked, or with which key. Null: entries hear it themselves. */
  readonly click?: ((index: number, event: EntryClick) => void) | null
  /** What was clicked keeps the keys to itself: a selected markup moves by the arrows. */
  readonly leavesKeys?: boolean
  /** What the keys of one kind of list do; true when that was all. */
  readonly onKey?: (event: KeyboardEvent<HTMLElement>, index: number) => boolean
}

/** Where a key leads. From the last row there is no way down, also where the row above is longer. */
function findNext(key: string, active: number, columns: number, count: number): number | undefined {
  const steps: Record<string, number> = { ArrowUp: -columns, ArrowDown: columns }
  if (columns > 1) Object.assign(steps, { ArrowLeft: -1, ArrowRight: 1 })
  const ends: Record<string, number> = { Home: 0, End: count - 1 }
  const step = steps[key]
  if (step === undefined) return ends[key]
  const next = active + step
  return next >= 0 && next < count ? next : active
}

/**
 * A long list as one stop for Tab: the list itself has the focus, and the arrows walk through entries of which most aren't
 * drawn. The class "group/walk" belongs to it; entries show the focus by `ACTIVE_ENTRY`. It hears clicks on them, too.
 */
export function useListWalk({
  count,
  columns = 1,
  start,
  reveal,
  press,
  // What is pressed may take more than its index, which isn't the event.
  click = (index) => press(index),
  leavesKeys,
  onKey,
}: ListWalk) {
  const id = useId()
  const [at, setAt] = useState(0)
  const active = clamp(at, 0, Math.max(0, count - 1))
  const go = (index: number) => {
    const next = clamp(index, 0, count - 1)
    setAt(next)
    reveal(next)
  }

  function handle(event: KeyboardEvent<HTMLElement>): boolean {
    if (event.target !== event.currentTarget || count === 0) return false
    if (onKey?.(event, active)) return true
    if (event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return false
    const next = findNext(event.key, active, columns, count)
    if (next !== undefined) {
      go(next)
      return true
    }
    if (event.key !== 'Enter' && event.key !== ' ') return false
    press(active)
    return true
  }

  const entryAt = ({ target }: Pick<SyntheticEvent, 'target'>): number | undefined => {
    const entry = target instanceof Element ? target.closest(`[id^="${id}-"]`) : null
    return entry ? Number(entry.id.slice(id.length + 1)) : undefined
  }
  /** The keys go on from what was pressed. */
  const follow = (event: Pick<SyntheticEvent, 'target'>) => {
    const index = entryAt(event)
    if (index !== undefined) setAt(index)
    return index
  }

  return {
    active,
    /** Moves the focus within the list. */
    go,
    entryProps: (index: number): WalkedEntry => ({
      id: `${id}-${index}`,
      'data-active': index === active || undefined,
    }),
    /** The entry that an event is about */
    entryAt,
    /** Where an entry is on the screen, if it is drawn */
    boxOf: (index: number) => document.getElementById(`${id}-${index}`)?.getBoundingClientRect(),
    listProps: {
      tabIndex: 0,
      className: 'group/walk focus-visible:outline-none',
      'aria-activedescendant': count > 0 ? `${id}-${active}` : undefined,
      onFocus: ({ currentTarget, target }: { currentTarget: HTMLElement; target: Element }) => {
        // The browser gives the focus to the entry that is clicked, which may scroll away.
        if (target.id.startsWith(`${id}-`) && !leavesKeys) currentTarget.focus({ preventScroll: true })
        else if (start && target === currentTarget && currentTarget.matches(':focus-visible')) go(start())
      },
      onPointerDown: follow,
      onClick: (event: MouseEvent<HTMLElement>) => {
        const index = follow(event)
        if (index !== undefined) click?.(index, event as EntryClick)
      },
      onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
        // The pages don't move as well.
        if (handle(event)) event.preventDefault()
      },
    },
  }
}

/** Draws the line of the focus around the entry with `data-active`, for the keyboard only. */
export const ACTIVE_ENTRY =
  'group-focus-visible/walk:data-active:outline-2 group-focus-visible/walk:data-active:-outline-offset-2 outline-primary-500'
