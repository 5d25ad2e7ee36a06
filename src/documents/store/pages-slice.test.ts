import { beforeEach, describe, expect, it, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { findChangedRecords } from '@/core/store/saved-records'
import { MULTI_BOOK, volatileDocumentKey, withBookDocumentId } from '@/core/values/document-keys'
import { recordsById } from '@/core/values/records'
import type { DocumentRecord } from './document-records'
import {
  addDocument,
  changeDocument,
  documentsSlice,
  getDocumentById,
  offloadData,
  removeDocument,
  restoreData,
  setDataFromDocument,
  setDocumentFromFetch,
} from './documents-slice'
import {
  backgroundFromApi,
  backgroundToApi,
  type FilePage,
  type PageApiRecord,
  type PageRecord,
  pageFromApi,
  pageToApi,
} from './page-records'
import {
  addPages,
  changePages,
  deletePages,
  documentsPagesSlice,
  getDocumentPages,
  getPageById,
  orderPages,
  type PagesState,
  setDocumentPages,
} from './pages-slice'

const page = (id: string, index: number, fields: Partial<PageRecord> = {}): PageRecord => ({
  id,
  index,
  order: index * 1024,
  ...fields,
})
const pages = (ids: string) => Array.from(ids, (id, index) => page(id, index))
/** The pages in order, each with its position: "a0 b1". */
const shown = () =>
  getDocumentPages('doc')(getState())
    .map(({ id, index }) => `${id}${index}`)
    .join(' ')
const document = () => getDocumentById('doc')(getState())
const open = (ids: string, fields: Partial<DocumentRecord> = {}) => {
  addDocument({ id: 'doc', pageCount: ids.length, ...fields })
  setDocumentPages('doc', pages(ids))
}

beforeEach(() => {
  documentsSlice.resetToInitialState()
  documentsPagesSlice.resetToInitialState()
})

describe('the pages of a document', () => {
  beforeEach(() => open('abc'))

  it('make room for others and close up again', () => {
    addPages('doc', [page('x', 0, { order: 512 })])
    expect(shown()).toBe('a0 x1 b2 c3')
    addPages('doc', [page('y', 0, { order: -1 }), page('z', 5)])
    expect([shown(), document()?.pageCount]).toEqual(['y0 a1 x2 b3 c4 z5', 6])
    deletePages('doc', ['x', 'y'])
    expect([shown(), document()?.pageCount, getPageById('x')(getState())]).toEqual(['a0 b1 c2 z3', 4, undefined])
  })

  it('come and go once, however many tell of it', () => {
    for (let times = 0; times < 2; times++) {
      addPages('doc', [page('x', 0, { order: 512 })])
      deletePages('doc', ['a'])
    }
    expect([shown(), document()?.pageCount]).toEqual(['x0 b1 c2', 3])
    changePages('doc', { a: { order: 0 } })
    expect([shown(), getPageById('a')(getState())]).toEqual(['x0 b1 c2', undefined])
  })

  it('change places and stay there when they are sorted again', () => {
    changePages('doc', { a: { order: 2048 }, c: { order: 0 } })
    expect(shown()).toBe('c0 b1 a2')
    setDocumentPages('doc', getDocumentPages('doc')(getState()))
    expect(shown()).toBe('c0 b1 a2')
    changePages('doc', { c: { order: 1500 } })
    expect(shown()).toBe('b0 c1 a2')
    // Somebody else has added one that the list doesn't name.
    addPages('doc', [page('x', 0, { order: 1800 })])
    orderPages('doc', ['a', 'b', 'c'])
    expect(shown()).toBe('a0 b1 x2 c3')
  })
})

describe('an offloaded document', () => {
  const key = { documentId: 'doc' }

  it.each([
    ['local', false],
    ['cloud', true],
  ])('of the %s kind gets all its pages back', (_, isCloud) => {
    open('abcde', { isCloud })
    const kept = recordsById(getDocumentPages('doc')(getState()))
    offloadData(key)
    expect([shown(), getPageById('d')(getState())]).toEqual(['a0 b1 c2', undefined])
    restoreData(key, { pages: kept })
    expect(shown()).toBe('a0 b1 c2 d3 e4')
  })

  it('keeps what the server told of its pages meanwhile', () => {
    open('abcde', { isCloud: true })
    const kept = recordsById(getDocumentPages('doc')(getState()))
    offloadData(key)
    setDocumentFromFetch({ document: { id: 'doc', isCloud: true, pageCount: 4 }, pages: pages('acde') })
    restoreData(key, { pages: kept })
    expect(shown()).toBe('a0 c1 d2 e3')
  })

  it('has no list that could be saved, whatever another window does to its pages', () => {
    open('abcde')
    offloadData(key)
    const lists = () => documentsPagesSlice.persist?.save(documentsPagesSlice.getState()) as unknown as PagesState
    addPages('doc', [page('x', 0, { order: 512 }), page('y', 9)])
    deletePages('doc', ['d', 'a'])
    orderPages('doc', ['b', 'x', 'c', 'e', 'y'])
    expect([lists().byDocument, lists().firstPages]).toEqual([{}, { doc: ['b', 'x'] }])
    expect(document()?.pageCount).toBe(5)
  })
})

it('makes no list of the pages that come to a document whose others nobody knows here', () => {
  addDocument({ id: 'doc', isCloud: true, pageCount: 3 })
  addPages('doc', [page('x', 3)])
  expect([shown(), document()?.pageCount]).toEqual(['', 3])
  changeDocument('doc', { isCloud: undefined, isVirtual: true })
  addPages('doc', [page('x', 3)])
  expect(shown()).toBe('x0')
})

test('all pages of a document are saved in one record, and only when one of them has changed', () => {
  const { save = Object, load = Object } = documentsPagesSlice.persist ?? {}
  const saved = () => save(documentsPagesSlice.getState())
  open('abc')
  setDocumentPages('other', [page('x', 0)])
  const before = saved()
  changePages('other', { x: { rotation: 90, documentAnnotationsStatus: 'inProgress' } })
  const records = [...findChangedRecords('documentsPages', before, saved())]
  expect(records.map(({ keys }) => keys.join('/'))).toEqual(['documentsPages/pages/other'])

  const state = documentsPagesSlice.getState()
  const restored = { ...state, collection: { ...state.collection, x: page('x', 0, { rotation: 90 }) } }
  expect(load(JSON.parse(JSON.stringify(saved())))).toEqual(restored)
  expect(load({ ...JSON.parse(JSON.stringify(saved())), byDocument: { other: 5 } })).toEqual(restored)
})

test('nothing is saved of files that are only shown, such as those of snapshots', () => {
  const saved = () => documentsPagesSlice.persist?.save(documentsPagesSlice.getState())
  open('ab')
  const before = saved()
  setDataFromDocument(volatileDocumentKey('snapshot'), { pages: [{ dimensions: {} } as FilePage] })
  expect([...findChangedRecords('documentsPages', before, saved())]).toEqual([])
})

test('a file’s pages keep the ids that they have, and new ones get theirs', () => {
  open('ab')
  const filePages = [10, 20, 30].map((width) => ({ dimensions: { width } }) as FilePage)
  setDataFromDocument({ documentId: 'doc' }, { pages: filePages })
  const read = getDocumentPages('doc')(getState())
  expect(read.map(({ dimensions }) => dimensions?.width)).toEqual([10, 20, 30])
  expect(read[0]?.id).toBe('a')
  expect(read[2]).toMatchObject({ index: 2, order: 2048, documentKey: { documentId: 'doc' } })
  setDataFromDocument({ documentId: 'doc' }, { pages: [] })
  expect(document()).toMatchObject({ pageCount: 3, hasRetrievedDataFromDocument: true })
})

test('pages of a combined view go back to their own books', () => {
  const book = withBookDocumentId({ projectId: 'p', kind: 'k', bookId: 'b', rev: 1 })
  const resourceReference = { id: 'r', pageNumber: 4 }
  setDocumentPages(MULTI_BOOK, [page('a', 0, { documentKey: { ...book, fromMultiBook: true }, resourceReference })])
  removeDocument(MULTI_BOOK)
  expect(getPageById('a')(getState())).toMatchObject({ index: 3, documentKey: book })
  open('xy')
  removeDocument('doc')
  expect(Object.keys(documentsPagesSlice.getState().collection)).toEqual(['a'])
})

describe('a page on its way to the server and back', () => {
  const apiPage: PageApiRecord = {
    id: 'a',
    resourceId: 'r',
    resourcePageNo: 2,
    cropBounds: [0, 800, 600, 0],
    rotation: 90,
    background: { color: '80FF0000', rotation: 180, standardTemplate: 'Notebook' },
  }
  const read = pageFromApi({ documentId: 'doc' })

  it('stays the same', () => {
    const record = read(apiPage, 3)
    expect(record).toMatchObject({ index: 3, order: 3072, dimensions: { width: 800, height: 600, turns: 1 } })
    expect(record.background).toEqual({ turns: 2, color: '#FF0000', opacity: 128 / 255, standardTemplate: 'Notebook' })
    expect(pageToApi(record, 'doc')).toMatchObject({ ...apiPage, index: 3072, pageId: 'a' })
  })

  it('may lie in the document’s own file, and then says so', () => {
    const { dimensions } = read(apiPage, 0)
    const sent = pageToApi(page('b', 4, { dimensions }), 'doc')
    expect(sent).toMatchObject({ resourceId: 'doc', resourcePageNo: 5, rotation: 90, cropBounds: [0, 800, 600, 0] })
    const error = vi.spyOn(console, 'error').mockReturnValue()
    expect(() => pageToApi(page('b', 4), 'doc')).toThrow('page dimensions not found')
    error.mockRestore()
  })

  it('never names a page before the first', () => {
    const error = vi.spyOn(console, 'error').mockReturnValue()
    expect(read({ ...apiPage, resourcePageNo: 0 }, 0).resourceReference?.pageNumber).toBe(1)
    expect(error).toHaveBeenCalledWith('received invalid resource reference page number 0')
    error.mockRestore()
  })

  it('knows the standard templates only', () => {
    const template = (standardTemplate: string) => backgroundFromApi({ color: 'x', standardTemplate })
    expect(template('Unheard')).toEqual({ turns: 0, color: '#ffffff', opacity: 0, standardTemplate: null })
    expect(backgroundToApi({ color: 'none', standardTemplate: 'Blank' })).toEqual({
      color: '00000000',
      rotation: 0,
      standardTemplate: null,
    })
  })
})
