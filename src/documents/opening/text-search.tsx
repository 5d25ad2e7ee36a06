import { useEffect } from 'react'
import { debounce, delayResolve, throttle } from '@/core/async/calls'
import { CancelledError } from '@/core/errors'
import type { Point } from '@/core/geometry/points'
import { quadContainsPoint } from '@/core/geometry/quads'
import { getState, useStoreSelector } from '@/core/store/access'
import { intents } from '@/core/store/intents'
import { registerUiValue, selectUiValue } from '@/core/store/ui-state'
import type { DocumentKey } from '@/core/values/document-keys'
import type { SearchHit, SearchOptions } from '@/pdf-worker/contract'
import { announce } from '@/ui/toasts/announce'
import { forgetMessage, messageCritical, messageError } from '@/ui/toasts/toasts-slice'
import { forEachPageResource } from '../files/document-export'
import { getDocumentPageIds } from '../store/pages-slice'
import { getShownLayers } from '../store/shown-layers'
import { type AnyDocument, sdkGetPageText, sdkSearchPage } from '../worker/pdf-worker-client'
import type { DocumentHandle } from './document-handle'

/** The hits of each page that has any, by the page's index. */
export type SearchResults = Readonly<Record<number, readonly SearchHit[]>>

/** The page of a hit, and its place among the page's hits, both from 0 */
export interface HitPlace {
  readonly pageIndex: number
  readonly index: number
}

declare module '@/core/store/ui-state' {
  interface UiState {
    canvasSearch?: string
    canvasSearchParams?: SearchOptions | null
    /** The search is open. */
    canvasSearching?: boolean
    canvasSearchResults?: { readonly results: SearchResults } | null
    canvasSearchInProgress?: boolean
    /** Nothing can ever be found: all pages are pictures. */
    canvasSearchIsInVain?: boolean
    /** The hit that the user is at */
    canvasSearchFocusedResult?: HitPlace | null
  }
}

// A search in progress is over when the page is loaded again; how to search stays.
registerUiValue('canvasSearchParams', undefined, { persist: true, reach: 'window' })
for (const name of [
  'canvasSearch',
  'canvasSearching',
  'canvasSearchResults',
  'canvasSearchInProgress',
  'canvasSearchIsInVain',
  'canvasSearchFocusedResult',
] as const) {
  registerUiValue(name, undefined, { persist: false, reach: 'window' })
}

/** Every letter typed starts a search: what breaks one breaks them all. */
const tellFailure = debounce(messageCritical, 500)

interface SearchRun {
  /** Called with all that is found so far, and the page that has just added to it. */
  readonly onResults: (results: SearchResults, pageIndex: number) => void
  readonly signal: AbortSignal
}

const UNSEARCHABLE = 'unsearchable pages'
const MOST_NAMED = 10

function tellUnsearchable(indexes: readonly number[]): void {
  const numbers = indexes.slice(0, MOST_NAMED).map((index) => `${index + 1}`)
  const names = new Intl.ListFormat('en').format(
    indexes.length > MOST_NAMED ? [...numbers, `${indexes.length - MOST_NAMED} others`] : numbers,
  )
  const text = indexes.length === 1 ? `Page ${names} can't be searched.` : `Pages ${names} can't be searched.`
  messageError(text, { messageId: UNSEARCHABLE })
}

/** Searches one page after the other. Null when nothing was found or the search failed. */
export async function searchDocument(
  document: AnyDocument,
  text: string,
  params: SearchOptions,
  { onResults, signal }: SearchRun,
): Promise<SearchResults | null> {
  let results: SearchResults | null = null
  const failed: number[] = []
  try {
    await forEachPageResource(
      document,
      async (file, fileIndex, index) => {
        const hits = await sdkSearchPage(file, fileIndex, text, params)
        if (!hits?.length || signal.aborted) return
        results = { ...results, [index]: hits }
        onResults(results, index)
      },
      {
        signal,
        onFailure(pageIndex, failure) {
          if (signal.aborted) return
          console.error(`Searching page ${pageIndex + 1} failed`, failure)
          failed.push(pageIndex)
        },
      },
    )
    if (failed.length > 0) tellUnsearchable(failed)
    else forgetMessage(UNSEARCHABLE)
    return results
  } catch (failure) {
    if (!signal.aborted) tellFailure('searching document', failure)
    return null
  }
}

/** Scans show words, but have none that could be found. */
async function hasText(document: AnyDocument, signal: AbortSignal): Promise<boolean> {
  const found = new AbortController()
  await forEachPageResource(
    document,
    async (file, fileIndex) => {
      const { lines } = await sdkGetPageText(file, fileIndex)
      if (lines.length > 0) found.abort()
    },
    // What can't be read may hold text.
    { signal: AbortSignal.any([signal, found.signal]), onFailure: () => found.abort() },
  )
  return found.signal.aborted
}

/** An answer that comes sooner shows neither an empty list nor that something is going on. */
const PATIENCE_MS = 80
const PUBLISH_INTERVAL_MS = 200
/** Not after each letter */
const SAID_AFTER_MS = 700

/** Searches for what the user has typed and publishes what is found; returns the function that stops it. */
function runDocumentSearch(document: DocumentHandle, text: string, params: SearchOptions | null | undefined) {
  const { uiSet } = intents
  const aborter = new AbortController()
  const clearing = setTimeout(() => {
    uiSet('canvasSearchResults', null)
    uiSet('canvasSearchFocusedResult', null)
  }, PATIENCE_MS)
  const waiting = setTimeout(() => uiSet('canvasSearchInProgress', true), PATIENCE_MS)
  const isCurrent = () => {
    const { ui } = getState()
    return !aborter.signal.aborted && ui.canvasSearch === text && ui.canvasSearchParams === params
  }
  let hasResults = false

  const publish = throttle(
    (results: SearchResults) => {
      if (isCurrent()) uiSet('canvasSearchResults', { results })
    },
    PUBLISH_INTERVAL_MS,
    { eager: true },
  )
  function onResults(results: SearchResults, pageIndex: number): void {
    if (!isCurrent()) return
    if (!hasResults) {
      hasResults = true
      clearTimeout(clearing)
      uiSet('canvasSearchResults', { results })
      uiSet('canvasSearchFocusedResult', { pageIndex, index: 0 })
      return
    }
    publish(results).catch((failure) => {
      if (!CancelledError.is(failure)) throw failure
    })
  }
  async function run(): Promise<void> {
    const { signal } = aborter
    const results = await searchDocument(document, text, params ?? {}, { onResults, signal })
    const isInVain = !results && !signal.aborted && !(await hasText(document, signal))
    if (signal.aborted) return
    uiSet('canvasSearchIsInVain', isInVain)
    publish.finalize()
    clearTimeout(waiting)
    uiSet('canvasSearchInProgress', false)
    if (results) return
    await delayResolve(undefined, SAID_AFTER_MS)
    if (!signal.aborted) announce(isInVain ? 'This document has no text' : 'No match within this document')
  }
  run()
  return () => {
    publish.cancel()
    aborter.abort()
    clearTimeout(clearing)
    clearTimeout(waiting)
    uiSet('canvasSearchInProgress', false)
  }
}

function clearSearch(): void {
  const { uiSet } = intents
  uiSet('canvasSearchResults', null)
  uiSet('canvasSearchInProgress', false)
  uiSet('canvasSearchFocusedResult', null)
}

interface SearchProps {
  readonly documentHandle: DocumentHandle
  readonly documentKey: DocumentKey
  readonly documentIsOffloaded?: boolean | undefined
}

/** Keeps the results in step with what the user searches, and with the pages of the open document and their layers. */
export function PdfDocumentSearch({ documentHandle, documentKey, documentIsOffloaded }: SearchProps) {
  const text = useStoreSelector(selectUiValue('canvasSearch'))
  const params = useStoreSelector(selectUiValue('canvasSearchParams'))
  const isSearching = useStoreSelector(selectUiValue('canvasSearching'))
  const pageIds = useStoreSelector(getDocumentPageIds(documentKey))
  const layers = useStoreSelector(getShownLayers(documentHandle.id))

  // biome-ignore lint/correctness/useExhaustiveDependencies: other pages and layers have other words.
  useEffect(() => {
    if (documentIsOffloaded) return undefined
    if (isSearching && text) return runDocumentSearch(documentHandle, text, params)
    clearSearch()
    return undefined
  }, [documentHandle, documentIsOffloaded, isSearching, text, params, pageIds, layers])
  return null
}

/** The line of the page's own text at a point of the page; nothing between the lines. */
export async function getTextLineAtPoint(
  document: AnyDocument,
  pageIndex: number,
  point: Point,
): Promise<string | undefined> {
  const { lines } = await sdkGetPageText(document, pageIndex)
  return lines.find((line) => quadContainsPoint(line, point))?.text.trimEnd()
}
