import { expect, it } from 'vitest'
import type { AnnotationRecord } from '@/annotations/records'
import { selectDrawnAnnotations } from './raster-look'

const IDENTITY = [1, 0, 0, 1, 0, 0]
const MOVED = [1, 0, 0, 1, 5, 0]

const select = (...records: object[]) =>
  selectDrawnAnnotations(
    Object.fromEntries(records.map((record, id) => [id, { id: `${id}`, ...record } as AnnotationRecord])),
  )
const hashOf = (...records: object[]) => select(...records).hash

it('draws the file as it is as long as nobody has changed its markups', () => {
  const untouched = { type: 'documentReference', matrix: IDENTITY }
  expect(select({ type: 'ink', matrix: IDENTITY }, untouched)).toEqual({ records: null, hash: '_' })
})

it.each([
  ['moves one', { type: 'documentReference', matrix: MOVED }],
  ['hides one', { type: 'documentReference', matrix: IDENTITY, isHidden: true }],
  ['deletes one', { type: 'documentDereference', matrix: IDENTITY }],
  ['dissolves one of the own', { type: 'ink', matrix: IDENTITY, isFlattened: true }],
])('draws the page again when somebody %s', (_, record) => {
  expect(hashOf(record)).not.toBe('_')
  expect(hashOf(record)).toBe(hashOf({ ...record }))
  expect(hashOf(record, { type: 'ink', matrix: IDENTITY })).toBe(hashOf(record))
})
