import { beforeEach, expect, test } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationDraft, normalizeAnnotation } from '@/annotations/records'
import { setCurrentUser } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import { addDocument } from '../store/documents-slice'
import { setDocumentPages } from '../store/pages-slice'
import { getAuthorName, toWriterAnnotation } from './writer-annotations'

const signIn = (email?: string) => setCurrentUser({ id: 'me', firstName: 'Ada', lastName: 'Stone', email })

beforeEach(() => {
  signIn('ada@example.com')
  addDocument({ id: 'd', users: { other: { id: 'other', firstName: 'Bo' }, nameless: { id: 'nameless' } } })
  const dimensions = pageDimensionsFromCrop([0, 300, 200, 0], 90)
  setDocumentPages('d', [
    { id: 'p1', index: 0 },
    { id: 'p2', index: 1, dimensions },
  ])
})

test.each([
  ['me', 'Ada Stone'],
  ['other', 'Bo'],
  ['nameless', 'Unknown author'],
  ['stranger', 'Unknown author'],
  ['guest', 'Unknown author'],
])('the author %s is written as %s', (userId, name) => {
  expect(getAuthorName(userId, 'd')).toBe(name)
})

test('whoever has no account stays anonymous, and so do all others', () => {
  signIn()
  expect(['me', 'other', 'guest'].map((id) => getAuthorName(id, 'd'))).toEqual([
    'Anonymous',
    'Anonymous',
    'Unknown author',
  ])
})

test('a markup brings along what the worker can’t know', () => {
  const write = (draft: AnnotationDraft) => toWriterAnnotation('d')(normalizeAnnotation({ userId: 'other', ...draft }))
  const link = write({ type: 'hyperlink', pageId: 'p2', uri: '#pageId-p2' })
  expect(link).toMatchObject({ turns: 1, metadata: { userName: 'Bo', uriData: { type: 'page', pageIndex: 1 } } })
  expect(link).not.toHaveProperty('uri')
  expect(write({ type: 'length', depthUnit: 'ft' }).metadata).toMatchObject({ depthUnit: 'ft', scale: { factor: 1 } })
  expect(write({ type: 'documentDereference' })).toMatchObject({ turns: 0, metadata: null })
  // Functions can't be posted.
  const withKey = {
    ...normalizeAnnotation({ type: 'ink' }),
    pageKey: makePageKey({ pageId: 'p1', documentKey: { documentId: 'd' } }),
  }
  const stamp = { ...withKey, type: 'stamp', childAnnotations: [withKey] } as const
  expect(() => structuredClone(toWriterAnnotation('d')(stamp))).not.toThrow()
})
