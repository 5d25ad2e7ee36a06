import { createContext, use, useEffect, useMemo, useRef, useState } from 'react'
import { UnexpectedError } from '@/core/errors'
import { IMAGE_EXTENSIONS, withKnownType } from '@/core/files/file-types'
import { useStableCallback } from '@/core/hooks/callbacks'
import { type SetSetter, setSetter, useSetState } from '@/core/hooks/state'
import { useLatestRef } from '@/core/hooks/values'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { uniqueValues } from '@/core/values/lists'
import { pluralize } from '@/core/values/text'
import { getDocumentPageIds, getDocumentPages } from '@/documents/store/pages-slice'
import { announce } from '@/ui/toasts/announce'
import { forgetMessage, messageInfo } from '@/ui/toasts/toasts-slice'
import { takeAccepted } from '../file-drop/file-drop'
import { changeBuilderView, selectBuilderView } from '../kept-view'
import type { NewPagesPlace } from '../new-document/blank-document/blank-fields'
import type { QuickTool } from '../quick-tools'
import { tellFileFailure } from './file-failures'
import { BUILDER_COLUMN_WIDTHS } from './modes'
import { addToVirtualDocument, useIsReadingFiles } from './page-history'
import { cardsOf, groupPagesIntoRanges, type PageCard, type PageRange } from './page-ranges'

type Ids = ReadonlySet<string>

// ---- what the user has chosen ----

/** A range is told by its first and its last page. */
type RangeSelection = 'first' | 'last'

const RANGE_HINTS: Readonly<Record<RangeSelection, string>> = {
  first: 'Tap first page of range',
  last: 'Tap last page of range (to complete selection)',
}
const RANGE_SELECTION = 'RANGE_SELECTION'

/** Those that were held when a page was pressed */
export type PressKeys = Partial<Readonly<Record<'shiftKey' | 'ctrlKey' | 'metaKey', boolean>>>

interface PageSelection {
  readonly ids: Ids
  readonly setIds: SetSetter<string>
  readonly startRange: () => void
  /** The pages of a card were pressed. */
  readonly press: (pageIds: readonly string[], keys: PressKeys) => void
  /** Whoever acts on a card means what is selected, too, unless that has served and the card is another one. */
  readonly withSelected: (pageIds: readonly string[]) => readonly string[]
  /** Something is done with these pages. If they are selected, all that are have served: the next page is chosen alone. */
  readonly serve: (pageIds: readonly string[]) => void
}

const stillThere = (chosen: Ids, pageIds: readonly string[]): Ids => {
  const present = new Set(pageIds)
  return [...chosen].every((id) => present.has(id)) ? chosen : new Set([...chosen].filter((id) => present.has(id)))
}

function usePageSelection(pageIds: readonly string[], mode: QuickTool): PageSelection {
  const [chosen, setIds] = useSetState<string>()
  const [range, setRange] = useState<RangeSelection>()
  const ids = useMemo(() => stillThere(chosen, pageIds), [chosen, pageIds])
  // Whatever changes the selection makes a new set, which hasn't served yet.
  const [served, setServed] = useState<Ids>()
  // Pages that are to be extracted only serve then, whatever is done with them before.
  const hasServed = mode !== 'extract' && served === chosen
  const hasAny = (some: readonly string[]) => some.some((id) => ids.has(id))
  useEffect(() => {
    if (!range) return
    messageInfo(RANGE_HINTS[range], { messageId: RANGE_SELECTION, timeout: 'none' })
    return () => forgetMessage(RANGE_SELECTION)
  }, [range])

  const press = useStableCallback((pressed: readonly string[], { shiftKey, ctrlKey, metaKey }: PressKeys) => {
    const [first = ''] = pressed
    if (!shiftKey && !range) {
      const alone = new Set(pressed)
      // Without others that would give way, a second press unselects a card, as ever.
      if (hasServed && !ctrlKey && !metaKey && [...ids].some((id) => !alone.has(id))) setIds(alone)
      // A card of which only some pages are selected gets them all.
      else if (pressed.every((id) => ids.has(id))) setIds.removeAll(pressed)
      else setIds.addAll(pressed)
      return
    }
    const anchor = pageIds.indexOf([...ids].at(-1) ?? '')
    if (anchor < 0) {
      setIds.addAll(pressed)
      setRange('last')
      return
    }
    const start = pageIds.indexOf(first)
    const between = pageIds.slice(Math.min(start, anchor), Math.max(start + pressed.length, anchor + 1))
    if (ids.has(first)) setIds.removeAll(between)
    else setIds.addAll(between)
    setRange(undefined)
  })
  const startRange = useStableCallback(() => {
    if (hasServed) setIds.clear()
    setRange('first')
  })
  const withSelected = useStableCallback((some: readonly string[]) =>
    hasServed && !hasAny(some) ? some : uniqueValues([...some, ...ids]),
  )
  const serve = useStableCallback((some: readonly string[]) => {
    if (hasAny(some)) setServed(chosen)
  })
  const [actions] = useState(() => ({ setIds, press, startRange, withSelected, serve }))
  return useMemo(() => ({ ids, ...actions }), [ids, actions])
}

// ---- settings of this device ----

/** The width of the grid's columns; what a drag of the slider has passed by isn't stored. */
export function useColumnWidth() {
  const stored = useStoreSelector(selectUserLocalSetting('documentBuilderGridSize'))
  const [dragged, setDragged] = useState<number | null>(null)
  const size = dragged ?? (typeof stored === 'number' ? stored : BUILDER_COLUMN_WIDTHS.default)
  const resize = (width: number, isFinal: boolean) => {
    setDragged(isFinal ? null : width)
    if (isFinal) dispatch(setUserLocalSetting('documentBuilderGridSize', width))
  }
  return [size, resize] as const
}

export function useLocalFlag(name: string, whenUnset: boolean) {
  const stored = useStoreSelector(selectUserLocalSetting(name))
  const set = (value: boolean) => void dispatch(setUserLocalSetting(name, value))
  return [typeof stored === 'boolean' ? stored : whenUnset, set] as const
}

// ---- all of it ----

interface BuilderOptions {
  readonly documentId: string
  readonly mode: QuickTool
}

type FilesToAdd = readonly File[] | Promise<readonly File[]>

export interface Builder extends BuilderOptions {
  readonly pageIds: readonly string[]
  readonly ranges: readonly PageRange[]
  /** What is one card while it is folded: a range, but none hides where the document will be cut. */
  readonly stacks: readonly PageRange[]
  readonly cards: readonly PageCard[]
  readonly selection: PageSelection
  /** The pages that are shown one by one, and not in the stack of their range */
  readonly setExpanded: SetSetter<string>
  readonly expanded: Ids
  /** The pages behind which the document is cut */
  readonly splits: Ids
  readonly setSplits: SetSetter<string>
  /** Files are being read. */
  readonly isBusy: boolean
  /** By default, at the end */
  readonly addFiles: (files: FilesToAdd, place?: NewPagesPlace) => Promise<void>
  /** Lets the user choose files. */
  readonly pickFiles: (place?: NewPagesPlace) => void
}

/** What a document can be put together from */
export const BUILDER_FILES = { accept: ['pdf', ...IMAGE_EXTENSIONS], multiple: true }

const setSplits = setSetter<string>((next) => {
  const { splits } = selectBuilderView(getState())
  changeBuilderView({ splits: [...(typeof next === 'function' ? next(new Set(splits)) : next)] })
})

/** Everything that the parts of the builder's screen share */
export function useBuilderState({ documentId, mode }: BuilderOptions) {
  const pages = useStoreSelector(getDocumentPages(documentId))
  const pageIds = useStoreSelector(getDocumentPageIds(documentId))
  const ranges = useMemo(() => groupPagesIntoRanges(pages), [pages])
  const [expanded, setExpanded] = useSetState<string>()
  const selection = usePageSelection(pageIds, mode)
  const { splits: keptSplits } = useStoreSelector(selectBuilderView)
  const splits = useMemo(() => stillThere(new Set(keptSplits), pageIds), [keptSplits, pageIds])
  const stacks = useMemo(
    () => (mode === 'split' ? groupPagesIntoRanges(pages, splits) : ranges),
    [mode, pages, splits, ranges],
  )
  const cards = useMemo(() => cardsOf(stacks, expanded), [stacks, expanded])
  const isBusy = useIsReadingFiles()

  const input = useRef<HTMLInputElement>(null)
  const pickAt = useRef<NewPagesPlace>(undefined)
  const latest = useLatestRef(documentId)
  const [actions] = useState(() => ({
    async addFiles(source: FilesToAdd, place?: NewPagesPlace) {
      const files = Promise.resolve(source).then((found) => found.map(withKnownType))
      const countPages = () => getDocumentPageIds(latest.current)(getState()).length
      const before = countPages()
      await addToVirtualDocument(latest.current, files, { place, onFileFailure: tellFileFailure })
      const added = countPages() - before
      if (added > 0) announce(`${added} ${pluralize('page', added)} added`)
    },
    pickFiles(place?: NewPagesPlace) {
      pickAt.current = place
      input.current?.click()
    },
  }))
  const builder = useMemo(
    (): Builder => ({
      ...{ documentId, mode, pageIds, ranges, stacks, cards, selection, expanded, setExpanded, splits, isBusy },
      ...{ ...actions, setSplits },
    }),
    [documentId, mode, pageIds, ranges, stacks, cards, selection, expanded, setExpanded, splits, isBusy, actions],
  )
  const inputProps = {
    ref: input,
    onChange: ({ currentTarget }: { readonly currentTarget: HTMLInputElement }) => {
      // Some system dialogs offer all files, whatever is wanted.
      const files = takeAccepted([...(currentTarget.files ?? [])], BUILDER_FILES)
      // The same files may be picked again.
      currentTarget.value = ''
      void actions.addFiles(files, pickAt.current)
    },
  }
  return { builder, inputProps }
}

export const BuilderContext = createContext<Builder | null>(null)

export function useBuilder(): Builder {
  const builder = use(BuilderContext)
  UnexpectedError.assert(builder, 'This belongs inside the document builder')
  return builder
}
