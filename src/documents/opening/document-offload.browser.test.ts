/*
 * Puts a small document into the store, has offloadDocumentData write its data to IndexedDB and
 * checks what restoreDocumentData brings back. The helpers go through `key`, which beforeEach
 * replaces along with a new five-page document. Later tests disturb the way out or back: a full
 * disk, a stroke during writing, a failing read, a damaged record. Offloading gives the id once
 * the data is put away and false when it stays; restoring gives true only when data was read back.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { createDeferred } from '@/core/async/calls'
import { setErrorDisplay } from '@/core/storage/tell-user'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap, setAnnotation } from '../annotations/collection'
import { areBookmarksKnown, selectDocumentBookmarks, setDocumentBookmarks } from '../store/bookmarks'
import { addDocument, changeDocument, getDocumentById } from '../store/documents-slice'
import { getPageScale, setPageScales } from '../store/page-scales'
import { getDocumentPageIds, setDocumentPages } from '../store/pages-slice'
import { offloadDocumentData, restoreDocumentData, withDocumentData } from './document-offload'
import { documentDataStore } from './put-away-data'

const tellUser = vi.fn()
setErrorDisplay(tellUser)

let key = { documentId: '' }
let count = 0
const documentNow = () => getDocumentById(key.documentId)(getState())
const pageIds = () => getDocumentPageIds(key)(getState())
const pageKey = (index: number) => ({ ...key, pageId: `${key.documentId}/${index}`, page: index + 1 })
const markupsOn = (index: number) => Object.keys(getPageAnnotationMap(getState(), pageKey(index)) ?? {})
const draw = (index: number, id: string) => {
  const markup: AnnotationRecord = normalizeAnnotation({ id, type: 'ink' })
  setWholeState(setAnnotation(getState(), pageKey(index), markup))
}
const offload = () => dispatch(offloadDocumentData(key))
const restore = () => dispatch(restoreDocumentData(key))

beforeEach(() => {
  // The queue, the use counts and the stored records outlive a test, so each one gets an id of its
  // own: "document 0", "document 1" and so on.
  key = { documentId: `document ${count++}` }
  addDocument({ id: key.documentId, title: 'Plan', pageCount: 5, hasRetrievedDataFromDocument: true })
  setDocumentPages(
    key.documentId,
    [0, 1, 2, 3, 4].map((index) => ({ id: pageKey(index).pageId, index })),
  )
  // Index 4 is the fifth page. Only three page ids stay in memory after offloading, so this markup
  // has to come back from the record.
  draw(4, 'ink')
})
afterEach(() => {
  vi.restoreAllMocks()
  tellUser.mockClear()
})

describe('a document that leaves the screen', () => {
  it('comes back as it was', async () => {
    const bookmark = { ...key, id: 'mark', pageId: pageKey(1).pageId, title: '', parent: null, index: 0 }
    setDocumentBookmarks(key.documentId, { mark: bookmark })
    setPageScales([
      {
        ...key,
        pageId: pageKey(4).pageId,
        id: 'scale',
        title: '',
        factor: 50,
        unit: 'm',
        precision: 2,
      },
    ])
    const before = getState()
    expect(await offload()).toBe(key.documentId)
    expect(documentNow()).toMatchObject({ offloaded: true, dataOffloaded: true })
    expect([pageIds().length, markupsOn(4), areBookmarksKnown(key.documentId)(getState())]).toEqual([3, [], false])

    expect(await restore()).toBe(true)
    expect(documentNow()).not.toHaveProperty('offloaded')
    expect(getPageAnnotationMap(getState(), pageKey(4))).toEqual(getPageAnnotationMap(before, pageKey(4)))
    expect(pageIds()).toEqual(getDocumentPageIds(key)(before))
    expect(selectDocumentBookmarks(getState(), key.documentId)).toEqual([bookmark])
    expect(getPageScale(getState(), pageKey(4).pageId)?.factor).toBe(50)
    expect(await restore()).toBe(false)
  })

  it('stays in memory when the disk is full', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    // The failure comes up inside writeDocumentData. Offload catches it before it dispatches
    // anything, which is why the markups are still in memory.
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('Full', 'QuotaExceededError')
    })
    expect(await offload()).toBe(false)
    expect(markupsOn(4)).toEqual(['ink'])
    expect(documentNow()).not.toHaveProperty('offloaded')
  })

  it('takes along what is drawn while it is written, and stays when the user comes back', async () => {
    const written = offload()
    // If the data was already collected, the comparison after the write finds a difference and the
    // loop writes again, so the record holds both markups.
    draw(0, 'late')
    expect(await written).toBe(key.documentId)
    await restore()
    expect([markupsOn(0), markupsOn(4)]).toEqual([['late'], ['ink']])

    const left = offload()
    // restoreDocumentData notes the document as open before it waits for its turn in the queue.
    // The offload therefore gives up, and the restore finds nothing to bring back: false twice.
    expect(await restore()).toBe(false)
    expect(await left).toBe(false)
    expect(markupsOn(4)).toEqual(['ink'])
  })
})

it('is in memory as long as somebody needs it, and no longer', async () => {
  await offload()
  const [first, second] = [createDeferred(), createDeferred()]
  // Both uses count at once, and each reads the markups only after its promise resolves. Getting
  // ['ink'] shows that the data stayed until the end of that use.
  const uses = [first, second].map(({ promise }) => withDocumentData(key, () => promise.then(() => markupsOn(4))))
  await restore()
  // The user leaves while a copy is being made.
  expect(await offload()).toBe(false)
  first.resolve()
  expect(await uses[0]).toEqual(['ink'])
  // The count goes from 2 to 1 to none. Only now can the offload at the end of withDocumentData
  // succeed, and nobody awaits it, hence the polling below.
  second.resolve()
  expect(await uses[1]).toEqual(['ink'])
  await vi.waitFor(() => expect(documentNow()).toMatchObject({ dataOffloaded: true }))
})

describe('a document that can’t be read back', () => {
  it('keeps its record and is read by the next try', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    await offload()
    const read = vi.spyOn(documentDataStore, 'get').mockRejectedValue(new DOMException('Disk error', 'UnknownError'))
    await expect(restore()).rejects.toThrow('still there')
    expect(tellUser).toHaveBeenCalledWith(expect.stringContaining('"Plan"'))
    expect(documentNow()).toMatchObject({ dataOffloaded: true })
    // Leaving it now must not replace the good record with an empty one.
    expect(await offload()).toBe(false)
    read.mockRestore()

    // What was drawn meanwhile comes on top.
    draw(0, 'new')
    expect(await restore()).toBe(true)
    expect([markupsOn(0), markupsOn(4)]).toEqual([['new'], ['ink']])
  })

  // A missing record and one with cut-off JSON must end alike: takeData gives false and startAnew
  // runs. A thrown error would instead tell the user that the markups are still there.
  it.each([
    ['threw the record away', () => documentDataStore.del(key.documentId)],
    ['kept half of it', () => documentDataStore.set(key.documentId, { data: { ...key, data: '{"pages":[' } })],
  ])('begins anew when the browser %s, and the user hears of it', async (_name, damage) => {
    await offload()
    await damage()
    expect(await restore()).toBe(false)
    expect(documentNow()).toEqual({ id: key.documentId, title: 'Plan', pageCount: 5 })
    expect(tellUser).toHaveBeenCalledWith(expect.stringContaining('no longer has the markups of "Plan"'))
  })
})

it('marks a document whose file is still being read, and writes nothing', async () => {
  changeDocument(key.documentId, { title: undefined, pageCount: undefined, hasRetrievedDataFromDocument: undefined })
  expect(await offload()).toBe(false)
  expect(documentNow()).toEqual({ id: key.documentId, offloaded: true })
  expect(await documentDataStore.has(key.documentId)).toBe(false)
  // Only `offloaded` was set, not `dataOffloaded`, so restoring takes the mark away without
  // calling startAnew, and the user gets no message.
  expect(await restore()).toBe(false)
  expect(documentNow()).toEqual({ id: key.documentId })
})
