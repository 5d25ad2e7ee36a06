import { type KeyboardEvent, useId, useState } from 'react'
import { markEvent } from '@/core/messaging/event-marks'
import { clamp } from '@/core/values/numbers'

interface ListWalk {
  readonly count: number
  /** So many entries stand beside each other. */
  readonly columns?: number
  /** Where the keys begin: at what is chosen or shown */
  readonly start?: () => number
  /** Brings an entry into view, which may not be drawn yet. */
  readonly reveal: (index: number) => void
  readonly press: (index: number) => void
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
 * drawn. The class "group/walk" belongs to it; entries show the focus by `ACTIVE_ENTRY`.
 */
export function useListWalk({ count, columns = 1, start, reveal, press, onKey }: ListWalk) {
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

  return {
    active,
    /** Moves the focus within the list. */
    go,
    /** After a click, the keys go on from there. */
    setActive: setAt,
    entryId: (index: number) => `${id}-${index}`,
    listProps: {
      tabIndex: 0,
      className: 'group/walk focus-visible:outline-none',
      'aria-activedescendant': count > 0 ? `${id}-${active}` : undefined,
      onFocus: ({ currentTarget, target }: { currentTarget: Element; target: Element }) => {
        if (start && target === currentTarget && currentTarget.matches(':focus-visible')) go(start())
      },
      onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
        if (!handle(event)) return
        event.preventDefault()
        // The pages don't move as well.
        markEvent(event.nativeEvent, 'preventViewportScroll')
      },
    },
  }
}

/** Draws the line of the focus around the entry with `data-active`, for the keyboard only. */
export const ACTIVE_ENTRY =
  'group-focus-visible/walk:data-active:outline-2 group-focus-visible/walk:data-active:-outline-offset-2 outline-primary-500'
