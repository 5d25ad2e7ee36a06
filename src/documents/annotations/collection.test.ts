import { describe, expect, it } from 'vitest'
import type { AnnotationRecord } from '@/annotations/records'
import { createLegacyRootState } from '@/core/store/intents'
import {
  clearChangeset,
  EMPTY_CHANGESET,
  getAnnotation,
  getChangeset,
  getDeletedQueue,
  getDocumentAnnotations,
  getPageAnnotationMap,
  MAX_QUEUE_LENGTH,
  removePageAnnotations,
  setAnnotation,
  setChangeset,
  setDeletedQueue,
} from './collection'

const page1 = { documentId: 'doc', pageId: 'page1' }
const page2 = { documentId: 'doc', pageId: 'page2' }
const markup = (id: string) => ({ id }) as AnnotationRecord
const start = createLegacyRootState()

describe('markups in the state', () => {
  it('belong to the document whatever form its key has, and leave the other pages as they are', () => {
    const state = setAnnotation(setAnnotation(start, page1, markup('a')), page2, markup('b'))
    const next = setAnnotation(state, { ...page2, type: 'volatile' } as typeof page2, markup('c'))
    expect(Object.keys(getPageAnnotationMap(next, page2) ?? {})).toEqual(['b', 'c'])
    expect(getPageAnnotationMap(next, page1)).toBe(getPageAnnotationMap(state, page1))
    expect(getAnnotation(next, page2, 'b')).toBe(getAnnotation(state, page2, 'b'))
    expect(getDocumentAnnotations(removePageAnnotations(next, page2), page2)).toEqual({ page1: { a: markup('a') } })
  })

  it('are nothing for a page that nobody has drawn on', () => {
    expect(getPageAnnotationMap(start, page1) ?? null).toBeNull()
    expect(removePageAnnotations(start, page1)).toBe(start)
  })
})

it('keeps the newest ids of a queue that grows too long', () => {
  const ids = Array.from({ length: MAX_QUEUE_LENGTH + 1 }, (_, index) => `${index + 1}`)
  const state = setDeletedQueue(setDeletedQueue(start, page1, ids), page2, ['x'])
  expect([getDeletedQueue(state, page1), getDeletedQueue(state, page2)]).toEqual([ids.slice(1), ['x']])
})

it('changes nothing when there is no edition to end', () => {
  expect(clearChangeset(start, page1)).toBe(start)
  const state = setChangeset(start, page1, { fill: { fill: '#ff0000' } })
  expect(getChangeset(clearChangeset(state, page1), page1)).toBe(EMPTY_CHANGESET)
})
