import { beforeEach, expect, test } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { setTextMeasurement } from '@/annotations/text-measurement'
import { pointsToPath } from '@/core/geometry/path-commands'
import { dispatch, getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import { getAnnotation, getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canvasPageSelectionSet, getPageSelection } from '@/documents/annotations/selection'
import { addDocument } from '@/documents/store/documents-slice'
import {
  defaultLeaderLengthOf,
  isLength,
  resetLengthOffset,
  resetMeasurementCaptions,
  toggleAnnotationsLock,
  ungroupPageAnnotations,
  unlockPageAnnotations,
} from './annotation-flags'

setTextMeasurement(() => (text) => ({ width: 6 * text.length }))

const page = makePageKey({ pageId: 'page', documentKey: { documentId: 'doc' } })
const markup = (id: string, draft: Partial<AnnotationRecord>) =>
  normalizeAnnotation({ type: 'rectangle', userId: 'me', id, ...draft })
const length = (id: string, draft: Partial<AnnotationRecord>) =>
  markup(id, {
    type: 'length',
    geometry: pointsToPath([
      { x: 0, y: 0 },
      { x: 100, y: 0 },
    ]),
    strokeWidth: 1,
    ...draft,
  })

function setPage(...records: readonly AnnotationRecord[]) {
  setWholeState(setPageAnnotations(getState(), page, Object.fromEntries(records.map((each) => [each.id, each]))))
}

const get = (id: string) => getAnnotation(getState(), page, id)
const locked = () => Object.values(getPageAnnotationMap(getState(), page) ?? {}).filter(({ isLocked }) => isLocked)

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setCurrentUser({ id: 'me' })
})

test('a mixed selection is locked as a whole, then unlocked; what belongs to others stays as it is', async () => {
  addDocument({ id: 'doc', title: '', role: 'collaborator' })
  setPage(markup('a', { isLocked: true }), markup('b', {}), markup('other', { userId: 'you' }))
  await dispatch(toggleAnnotationsLock(page, ['a', 'b', 'other']))
  expect(locked().map(({ id }) => id)).toEqual(['a', 'b'])
  await dispatch(toggleAnnotationsLock(page, ['a', 'b', 'other']))
  expect(locked()).toEqual([])
})

test('everything on a page is unlocked at once, but what others have locked', async () => {
  addDocument({ id: 'doc', title: '', role: 'collaborator' })
  setPage(
    markup('a', { isLocked: true }),
    markup('b', { isLocked: true }),
    markup('c', { userId: 'you', isLocked: true }),
  )
  await dispatch(unlockPageAnnotations(page))
  expect(locked().map(({ id }) => id)).toEqual(['c'])
})

test('a group and a stamp are taken apart; their members are selected, with what was selected besides', async () => {
  const part = markup('part', { type: 'line' })
  setPage(
    markup('member', { groupId: 'group' }),
    markup('single', {}),
    markup('stamp', { type: 'stamp', childAnnotations: [part] }),
  )
  canvasPageSelectionSet(page, ['member', 'single', 'stamp'])
  await dispatch(ungroupPageAnnotations(page, ['member', 'single', 'stamp']))
  expect([get('member')?.groupId, get('stamp')]).toEqual([undefined, undefined])
  expect(getPageSelection(getState(), page)).toHaveLength(3)
  expect(getPageSelection(getState(), page)).toEqual(expect.arrayContaining(['member', 'single']))
})

test('captions go back to their places; with the leader line, a moved caption moves along', async () => {
  const captionOffset = { x: 5, y: 20 }
  setPage(length('a', { captionOffset, lengthOffset: 3 }), length('locked', { captionOffset, isLocked: true }))
  await dispatch(resetLengthOffset(page, ['a', 'locked']))
  const reset = get('a')
  const leader = (reset && isLength(reset) && defaultLeaderLengthOf(reset)) || Number.NaN
  expect(reset).toMatchObject({ lengthOffset: leader, captionOffset: { x: 5, y: 20 + leader - 3 } })
  await dispatch(resetMeasurementCaptions(page, ['a', 'locked']))
  expect(get('a')?.captionOffset ?? null).toBeNull()
  expect(get('locked')).toMatchObject({ captionOffset })
})
