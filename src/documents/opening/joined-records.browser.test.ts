/*
 * Opens two iframes that act as windows of the native application and checks that markups drawn in
 * either reach the other. Without a persistor there is no saved state to merge, so the changes
 * travel through the document's record in IndexedDB, and a message tells the other window to read
 * it. One long test goes through sharing while both show the document and then handing it over
 * after both have left. Its steps build on each other.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import type * as access from '@/core/store/access'
import type * as wholeStore from '@/core/store/store'
import type * as collection from '../annotations/collection'
import type * as documents from '../store/documents-slice'
import type * as documentPages from '../store/pages-slice'
import type * as offloading from './document-offload'

const key = { documentId: 'plan' }
const pageKey = { ...key, pageId: 'page', page: 1 }
const frames: HTMLIFrameElement[] = []
afterAll(() => {
  for (const frame of frames) frame.remove()
})

/** A frame loads all modules anew, as a second window does. The native window around it saves no state. */
async function openNativeWindow() {
  const frame = document.body.appendChild(document.createElement('iframe'))
  frames.push(frame)
  const page = frame.contentWindow as unknown as typeof globalThis & { chrome?: object }
  // Set before the first import, so that the modules find it when they load. The check for a null
  // persistor below makes sure that it worked.
  page.chrome = { webview: { postMessage: () => undefined } }
  // The import has to be evaluated inside the frame. Called from here, it would return the modules
  // of the test's own window, and both windows would share one store.
  const load = <Module>(path: string) => page.eval(`import('/src/${path}.ts')`) as Promise<Module>
  const { dispatch, getPersistor, getState } = await load<typeof access>('core/store/access')
  const { setWholeState } = await load<typeof wholeStore>('core/store/store')
  const { getPageAnnotationMap, setPageAnnotations } = await load<typeof collection>('documents/annotations/collection')
  const { addDocument, getDocumentById } = await load<typeof documents>('documents/store/documents-slice')
  const { setDocumentPages } = await load<typeof documentPages>('documents/store/pages-slice')
  const { offloadDocumentData, restoreDocumentData, shareChanges } = await load<typeof offloading>(
    'documents/opening/document-offload',
  )
  expect(getPersistor()).toBeNull()
  const markupsNow = () => getPageAnnotationMap(getState(), pageKey) ?? {}
  const change = (markups: collection.AnnotationMap) => setWholeState(setPageAnnotations(getState(), pageKey, markups))
  return {
    make() {
      addDocument({ id: key.documentId, title: 'Plan', hasRetrievedDataFromDocument: true })
      setDocumentPages(key.documentId, [{ id: pageKey.pageId, index: 0 }])
    },
    knows: () => getDocumentById(key.documentId)(getState()) !== null,
    open: () => dispatch(restoreDocumentData(key)),
    leave: () => dispatch(offloadDocumentData(key)),
    turnAway: shareChanges,
    draw: (id: string) => change({ ...markupsNow(), [id]: normalizeAnnotation({ id, type: 'ink' }) }),
    erase(id: string) {
      const { [id]: _erased, ...rest } = markupsNow()
      change(rest)
    },
    // Polls, because the other window's changes arrive by message. The ids must be given in sorted
    // order and be complete: one markup too many fails as well.
    has: (...ids: string[]) => vi.waitFor(() => expect(Object.keys(markupsNow()).toSorted()).toEqual(ids)),
  }
}

test('what is drawn in one window of the native application is there in the others', async () => {
  const first = await openNativeWindow()
  const second = await openNativeWindow()
  first.make()
  await vi.waitFor(() => expect(second.knows()).toBe(true))
  await first.open()
  first.draw('a')
  first.draw('b')

  // While the first one still shows it
  await second.open()
  await second.has('a', 'b')
  second.draw('c')
  second.erase('a')
  first.draw('d')
  // Both last agreed on a and b. The first now has a, b, d and the second b, c. Merged against the
  // common state that gives b, c, d: a was erased, not merely unknown to one side.
  await Promise.all([first.turnAway(), second.turnAway()])
  await Promise.all([first.has('b', 'c', 'd'), second.has('b', 'c', 'd')])

  // Once both have left it
  first.draw('e')
  await first.leave()
  await second.has('b', 'c', 'd', 'e')
  await second.leave()
  // From here on only one window at a time has the document open, so f can reach the second one
  // only by way of what the first leaves behind.
  await first.open()
  first.draw('f')
  await first.leave()
  await second.open()
  await second.has('b', 'c', 'd', 'e', 'f')
})
