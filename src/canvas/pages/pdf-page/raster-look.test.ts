/*
 * Checks which markups become part of a page's picture and when the hash that identifies the
 * picture changes. The first tests pass bare records to the selection itself; the last two put
 * documents, pages and markups into the store and read the result through getFirstLook, where page
 * scales and loading states count as well.
 */
import { expect, it } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { setPageAnnotations } from '@/documents/annotations/collection'
import { addDocument } from '@/documents/store/documents-slice'
import { setPageScales } from '@/documents/store/page-scales'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { getFirstLook, selectDrawnAnnotations } from './raster-look'

const IDENTITY = [1, 0, 0, 1, 0, 0]
/**
 * Differs from the identity at index 4, one of the three entries that are compared.
 */
const MOVED = [1, 0, 0, 1, 5, 0]

/**
 * Ids come from the position, and each call builds a new map, so equal hashes stem from equal
 * content and not from the cache kept per map.
 */
const select = (...records: object[]) =>
  selectDrawnAnnotations(
    Object.fromEntries(records.map((record, id) => [id, { id: `${id}`, ...record } as AnnotationRecord])),
  )
const hashOf = (...records: object[]) => select(...records).hash

it('draws the file as it is as long as nobody has changed its markups', () => {
  const untouched = { type: 'documentReference', matrix: IDENTITY }
  expect(select({ type: 'ink', matrix: IDENTITY }, untouched)).toEqual({ records: null, hash: '_' })
})

it('draws the page again when somebody deletes a markup of the file that had been changed before', () => {
  // Hashed by its id alone, whatever its matrix.
  const hidden = { type: 'documentDereference', matrix: IDENTITY }
  const changed = { type: 'documentReference', matrix: IDENTITY, isPersistentReference: true }
  expect(hashOf(hidden, changed)).not.toBe(hashOf(hidden))
})

it.each([
  ['moves one', { type: 'documentReference', matrix: MOVED }],
  ['hides one', { type: 'documentReference', matrix: IDENTITY, isHidden: true }],
  ['deletes one', { type: 'documentDereference', matrix: IDENTITY }],
  ['dissolves one of the own', { type: 'ink', matrix: IDENTITY, isFlattened: true }],
])('draws the page again when somebody %s', (_, record) => {
  expect(hashOf(record)).not.toBe('_')
  expect(hashOf(record)).toBe(hashOf({ ...record }))
  // An ink markup that isn't dissolved is filtered out before hashing, as the canvas draws it.
  expect(hashOf(record, { type: 'ink', matrix: IDENTITY })).toBe(hashOf(record))
})

it('leaves out what the file has measured once a user has chosen the scale of the page', () => {
  const pageKey = makePageKey({ pageId: 'plan', documentKey: { documentId: 'plans' } })
  addDocument({ id: 'plans' })
  // With the status "done" the look isn't marked as partial.
  setDocumentPages('plans', [{ id: 'plan', index: 0, documentAnnotationsStatus: 'done' }])
  const annotation = normalizeAnnotation({ id: 'length', type: 'length', scale: METRIC_IDENTITY })
  const measured = normalizeAnnotation({ id: 'a', type: 'documentReference', referenceId: 'line', annotation })
  setWholeState(setPageAnnotations(getState(), pageKey, { a: measured }))
  const drawn = () => getFirstLook(getState(), pageKey, 0).annotations
  expect(drawn()).toBeNull()
  setPageScales([{ ...METRIC_IDENTITY, documentId: 'plans', pageId: 'plan', isChosen: true }])
  // The record stays in the list as hidden instead of being dropped.
  expect(drawn()).toEqual([{ ...measured, isHidden: true }])
  // The same array again, as both the map with hidden records and its selection are cached; a new
  // one would make useDrawnLook build a new look.
  expect(drawn()).toBe(drawn())
})

it('leaves out what was deleted on a page that nobody has looked at here, and draws its other markups', () => {
  const pageKey = makePageKey({ pageId: 'page', documentKey: { documentId: 'cloud' } })
  addDocument({ id: 'cloud', isCloud: true })
  // No status is set, so the page counts as incomplete; that shows only once there are records to
  // draw.
  setDocumentPages('cloud', [{ id: 'page', index: 0 }])
  expect(getFirstLook(getState(), pageKey, 0)).toMatchObject({ annotations: null, includeReferenceAnnotations: false })
  const hidden = normalizeAnnotation({ id: 'a', type: 'documentDereference', referenceId: 'box' })
  setWholeState(setPageAnnotations(getState(), pageKey, { a: hidden }))
  expect(getFirstLook(getState(), pageKey, 0)).toMatchObject({
    annotations: [hidden],
    includeReferenceAnnotations: true,
  })
})
