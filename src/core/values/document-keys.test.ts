import { expect, it, vi } from 'vitest'
import {
  type DocumentKey,
  documentKeyString,
  documentKeysEqual,
  isBookDocumentKey,
  isFileDocumentKey,
  isMultiBookKey,
  isPdfDocumentKey,
  isPersistentDocumentKey,
  makePageKey,
  pageKeyOf,
  pickRevision,
  volatileDocumentKey,
  withBookDocumentId,
} from './document-keys'

const pdf = { documentId: 'abc' }
const book = withBookDocumentId({ projectId: 'p', kind: 'k', bookId: 'b', rev: 3 })
const drawingPart = withBookDocumentId({ projectId: 'p', kind: 'drawing', bookId: 'b', rev: 3, fromMultiBook: true })
const multiBook = { type: 'multi-book', documentId: 'm' } as const
const file = { fileId: 'f', documentId: 'abc' }

it.each<[string, DocumentKey, string]>([
  ['a PDF', pdf, 'pdf persistent'],
  ['a throw-away document', volatileDocumentKey('v'), 'pdf'],
  ['a combined view', multiBook, 'multi'],
  ['a part of a combined view', drawingPart, 'book multi persistent'],
  ['a server document', book, 'book persistent'],
  ['a file of a job', file, 'file'],
])('tells the form of %s', (_, key, expected) => {
  const forms = {
    book: isBookDocumentKey(key),
    file: isFileDocumentKey(key),
    multi: isMultiBookKey(key),
    pdf: isPdfDocumentKey(key),
    persistent: isPersistentDocumentKey(key),
  }
  const held = Object.entries(forms).filter(([, holds]) => holds)
  expect(held.map(([name]) => name).join(' ')).toBe(expected)
})

it('numbers the pages for the user', () => {
  const page = (documentKey: DocumentKey, index?: number, pageIndex?: number) =>
    makePageKey({ pageId: 'x', index, pageIndex, documentKey }).page
  expect([page(pdf), page(pdf, 0, 4), page(pdf, 2, 4), page(drawingPart, 7)]).toEqual([1, 5, 3, 1])
})

it('turns a page key, and a copy of it, into the id of the page', () => {
  const key = makePageKey({ pageId: 'page-1', documentKey: pdf })
  expect(`${key} ${{ ...key }}`).toBe('page-1 page-1')
})

it('addresses a page of a combined view by the document it comes from', () => {
  expect(pageKeyOf(multiBook, { id: 'x', index: 1, documentKey: book })).toMatchObject({ ...book, page: 2 })
  vi.spyOn(console, 'error').mockReturnValue()
  expect(pageKeyOf(multiBook, { id: 'x' })).toMatchObject(multiBook)
})

it('prints and compares document keys by their fields', () => {
  expect([documentKeyString(pdf), documentKeyString(book)]).toEqual(['abc', 'b_p/k/b/3_k_p_3'])
  expect(documentKeysEqual(book, { ...book })).toBe(true)
  expect(documentKeysEqual(pdf, file)).toBe(false)
  expect(documentKeysEqual(pdf, null)).toBe(false)
  expect(documentKeysEqual(undefined, null)).toBe(true)
})

it('prefers the revision of the address', () => {
  expect([Number.NaN, 0, 3].map((queryRev) => pickRevision({ queryRev, latestRev: 7 }))).toEqual([7, 7, 3])
})
