/*
 * Puts search words into the store as the user interface would, and waits for what the mounted
 * document component publishes there. Before each test the search values are reset and a new
 * three-page document is mounted; after it the root is unmounted, which also stops a search still
 * running. The last tests call the search functions directly instead. The store outlives the
 * single test, so a message raised in one has to be forgotten before another counts messages.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { getState } from '@/core/store/access'
import type { UiState } from '@/core/store/ui-state'
import { uiSet } from '@/core/store/ui-state'
import type { DocumentKey } from '@/core/values/document-keys'
import { forgetMessage, getMessage, getMessagesList } from '@/ui/toasts/toasts-slice'
import { changePages, getPageAtIndex } from '../store/pages-slice'
import { setHiddenLayerIds } from '../store/viewer-state'
import { type DocumentHandle, getDocumentHandle, PdfDocumentComponent } from './document-handle'
import { makeMixedDocument, pageWithText } from './sample-document'
import { getTextLineAtPoint, PdfDocumentSearch, searchDocument } from './text-search'

let key: DocumentKey
let root: Root

const eventually = (check: () => void) => vi.waitFor(check)
/**
 * Undefined when the results were cleared to null as well as before any were published.
 */
const results = () => getState().ui.canvasSearchResults?.results
/**
 * `Object.entries` loses which value belongs to which name, hence the casts.
 */
const set = (fields: Partial<UiState>) => {
  for (const [name, value] of Object.entries(fields)) uiSet(name as keyof UiState, value as never)
}

beforeEach(async () => {
  set({ canvasSearch: '', canvasSearching: false, canvasSearchParams: null })
  // Pages 0, 1 and 2 read "Oak door, oak floor", "Steel door" and "Window". The other texts lie in
  // the files but on no page of the document, so a hit there would mean that file pages were
  // mistaken for document pages.
  key = await makeMixedDocument([
    [pageWithText('no page of the document'), pageWithText('Oak door, oak floor')],
    [pageWithText('Steel door')],
    [pageWithText('no page of the document'), pageWithText('Window')],
  ])
  root = createRoot(document.createElement('div'))
  root.render(<PdfDocumentComponent documentKey={key} />)
})

afterEach(() => {
  root.unmount()
})

describe('searching an open document', () => {
  it('finds words on the pages that are seen, in whichever file they lie', async () => {
    set({ canvasSearching: true, canvasSearch: 'door' })
    await eventually(() => expect(Object.keys(results() ?? {})).toEqual(['0', '1']))
    const [first] = results()?.[0] ?? []
    expect(first?.ambient_str).toContain('Oak door')
    expect(getState().ui.canvasSearchFocusedResult).toEqual({ pageIndex: 0, index: 0 })
    await eventually(() => expect(getState().ui.canvasSearchInProgress).toBe(false))

    set({ canvasSearch: 'oak', canvasSearchParams: { caseSensitive: true } })
    // Exactly one hit: with case respected, "oak floor" matches and "Oak door" doesn't.
    await eventually(() => expect(results()).toEqual({ 0: [expect.anything()] }))
    set({ canvasSearch: 'brick' })
    await eventually(() =>
      expect(getState().ui).toMatchObject({ canvasSearchResults: null, canvasSearchFocusedResult: null }),
    )
  })

  it('finds only what is shown, as layers are hidden and shown', async () => {
    set({ canvasSearching: true, canvasSearch: 'door' })
    await eventually(() => expect(Object.keys(results() ?? {})).toEqual(['0', '1']))
    setHiddenLayerIds(key.documentId, ['general'])
    await eventually(() => expect(results()).toBeUndefined())
    setHiddenLayerIds(key.documentId, [])
    await eventually(() => expect(Object.keys(results() ?? {})).toEqual(['0', '1']))
  })

  it('leaves the results alone while the document is offloaded', async () => {
    const before = { results: {} }
    set({ canvasSearchResults: before })
    root.render(<PdfDocumentSearch documentHandle={getDocumentHandle(key)} documentKey={key} documentIsOffloaded />)
    set({ canvasSearching: true, canvasSearch: 'door' })
    // Longer than the 80 ms after which a started search would clear the old results.
    await new Promise((resolve) => setTimeout(resolve, 300))
    expect(getState().ui.canvasSearchResults).toBe(before)
  })

  it('names a page that cannot be searched, and goes on with the others', async () => {
    const page = getPageAtIndex(key.documentId, 1)(getState())
    if (!page) throw new Error('No page')
    const log = vi.spyOn(console, 'error').mockReturnValue()
    // No file is kept under this id, so reading page index 1 fails while its neighbours stay
    // readable.
    changePages(key.documentId, { [page.id]: { resourceReference: { id: 'gone', pageNumber: 1 } } })
    set({ canvasSearching: true, canvasSearch: 'window' })
    await eventually(() => expect(Object.keys(results() ?? {})).toEqual(['2']))
    // Waited for separately, since the failed pages are named only after the last page was
    // searched. Index 1 is told as page 2.
    await eventually(() =>
      expect(getMessage(getState(), 'unsearchable pages')).toMatchObject({ children: "Page 2 can't be searched." }),
    )
    log.mockRestore()
    // The next test expects exactly one message in the list.
    forgetMessage('unsearchable pages')
  })

  it('tells once of failures that follow each other', async () => {
    const { signal } = new AbortController()
    const error = vi.spyOn(console, 'error').mockReturnValue()
    const failing = { id: 'x', doc: { ptr: 99 }, sizeBytes: 0 }
    const run = { onResults: () => undefined, signal }
    // A failed search resolves to null rather than rejecting. Both failures fall within the 500 ms
    // debounce, so they end in one message.
    expect(await Promise.all(['a', 'b'].map((text) => searchDocument(failing, text, {}, run)))).toEqual([null, null])
    await eventually(() => expect(getMessagesList(getState())).toHaveLength(1))
    error.mockRestore()
  })
})

it('reads the line at a point', async () => {
  const handle: DocumentHandle = getDocumentHandle(key)
  // The baseline is at y 50, so y 53 lies within the letters and y 93 above them. The points are
  // in the page's own coordinates, whatever its quarter turn in the document.
  const lines = [50, 90].map((y) => getTextLineAtPoint(handle, 1, { x: 30, y: y + 3 }))
  expect(await Promise.all(lines)).toEqual(['Steel door', undefined])
})
