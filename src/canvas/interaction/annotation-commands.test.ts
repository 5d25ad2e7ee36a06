import { expect, test } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import type { Degrees } from '@/core/geometry/angles'
import { pointsToPath } from '@/core/geometry/path-commands'
import { type EdgeRect, rectCorners } from '@/core/geometry/rectangles'
import { getState, type Thunk } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState, store } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import { getAnnotation, getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canUndo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { canvasPageSelectionSet, getPageSelection } from '@/documents/annotations/selection'
import { addDocument, changeDocument } from '@/documents/store/documents-slice'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import {
  alignAnnotations,
  applyChangesAndSelect,
  duplicateAnnotations,
  flipAnnotations,
  groupAnnotations,
  removeAnnotations,
} from './annotation-commands'
import {
  bringAnnotationsForward,
  bringAnnotationsToFront,
  sendAnnotationsBackward,
  sendAnnotationsToBack,
} from './arranging'
import { canGroupAnnotations } from './group-rules'

const documentKey = { documentId: 'doc' }
const page = makePageKey({ pageId: 'page', documentKey })
const markup = (id: string, draft: Partial<AnnotationRecord>) =>
  normalizeAnnotation({ type: 'rectangle', userId: 'me', id, ...draft })
const box = (id: string, [left, top, right, bottom]: readonly number[], draft: Partial<AnnotationRecord> = {}) =>
  markup(id, { geometry: pointsToPath(rectCorners({ left, top, right, bottom } as EdgeRect), true), ...draft })

function setPage(records: readonly AnnotationRecord[], rotation: Degrees = 0) {
  const annotations = Object.fromEntries(records.map((record) => [record.id, record]))
  setWholeState(setPageAnnotations(createLegacyRootState(), page, annotations))
  setDocumentPages('doc', [{ id: 'page', index: 0, dimensions: pageDimensionsFromCrop([0, 400, 300, 0], rotation) }])
  setCurrentUser({ id: 'me' })
}

const onPage = () => Object.values(getPageAnnotationMap(getState(), page) ?? {})
const get = (id: string) => getAnnotation(getState(), page, id)
const run = async (command: Thunk<unknown>) => store.dispatch(command)
const hasStep = () => canUndo(documentKey)(getState())

// ---- grouping ----

const part = markup('part', { type: 'line' })
const GROUPS = [
  markup('box', { groupId: 'old' }),
  markup('words', { type: 'textHighlight' }),
  markup('stamp', { type: 'stamp', childAnnotations: [part] }),
]

test('joins what can be moved together and selects all of it, in one step', async () => {
  setPage(GROUPS)
  await groupAnnotations(page, ['box', 'words', 'gone', 'stamp'])
  const [first, words, freed] = onPage()
  expect(onPage().map(({ type }) => type)).toEqual(['rectangle', 'textHighlight', 'line'])
  expect([first?.groupId, words?.groupId]).toEqual([expect.stringMatching(/^[\da-f]{32}$/), undefined])
  expect(freed?.groupId).toBe(first?.groupId)
  expect(getPageSelection(getState(), page)).toEqual([freed?.id, 'box', 'words'])
  await canvasHistoryBookUndo(documentKey)
  expect(onPage().map(({ type, groupId }) => [type, groupId])).toEqual([
    ['rectangle', 'old'],
    ['textHighlight', undefined],
    ['stamp', undefined],
  ])
  expect(hasStep()).toBe(false)
})

test('grouping can leave the selection alone', async () => {
  setPage(GROUPS)
  canvasPageSelectionSet(page, ['words'])
  await groupAnnotations(page, ['box'], { select: false })
  expect(getPageSelection(getState(), page)).toEqual(['words'])
})

test('does not select what the view keeps from being selected', async () => {
  setPage([])
  const locked = markup('locked', { type: 'ink', isLocked: true })
  await applyChangesAndSelect(page, [{ after: locked }, { after: markup('open', { type: 'ink' }) }], ['extra'])
  const open = onPage().find(({ isLocked }) => !isLocked)
  expect(getPageSelection(getState(), page)).toEqual([open?.id, 'extra'])
})

test.each<[string, AnnotationDraft[], boolean]>([
  ['three markups', [{ type: 'line' }, { type: 'ink' }, { type: 'ink' }], true],
  [
    'a group alone',
    [
      { type: 'line', groupId: 'g' },
      { type: 'ink', groupId: 'g' },
    ],
    false,
  ],
  ['a group and a markup', [{ type: 'line', groupId: 'g' }, { type: 'ink' }], true],
  ['highlighted words', [{ type: 'textHighlight' }, { type: 'textHighlight' }], false],
  ['one markup', [{ type: 'line' }, { type: 'hyperlink' }], false],
])('%s can be grouped: %s', (_, drafts, expected) => {
  expect(canGroupAnnotations(drafts.map(normalizeAnnotation))).toBe(expected)
})

// ---- deleting and duplicating ----

test('only deletes what the user may edit, and copies what can be seen', async () => {
  setPage([markup('mine', {}), markup('locked', { isLocked: true }), markup('theirs', { userId: 'them' })])
  const all = onPage().map(({ id }) => id)
  await run(removeAnnotations(page, all))
  expect(onPage().map(({ id }) => id)).toEqual(['locked', 'theirs'])
  await run(duplicateAnnotations(page, all))
  expect(onPage().map(({ userId, isLocked }) => [userId, isLocked])).toEqual([
    ['me', true],
    ['them', undefined],
    ['me', false],
    ['me', false],
  ])
})

// ---- arranging ----

const HERE = [0, 0, 10, 10]
const APART = [50, 50, 60, 60]
const theirs = (...zOrders: number[]) =>
  zOrders.map((zOrder) => box(`theirs ${zOrder}`, HERE, { zOrder, userId: 'them' }))
const mine = (...zOrders: number[]) => zOrders.map((zOrder, index) => box(`mine ${index}`, HERE, { zOrder }))

test.each<[string, typeof bringAnnotationsToFront, AnnotationRecord[], number[]]>([
  ['to the front', bringAnnotationsToFront, [...theirs(5000), ...mine(0, 10)], [6024, 7048]],
  ['to the back', sendAnnotationsToBack, [...theirs(1000, 3000), ...mine(4000)], [-24]],
  ['over the next one', bringAnnotationsForward, [...theirs(1000, 1100), ...mine(500)], [1050]],
  ['over the only one', bringAnnotationsForward, [...theirs(1000), ...mine(500)], [2024]],
  ['under the next one', sendAnnotationsBackward, [...theirs(1000, 1100), ...mine(2000)], [1050]],
  ['under all when none is lower', sendAnnotationsBackward, [...theirs(2000, 3000), ...mine(0, 1)], [-48, 976]],
  ['past nothing that lies apart', bringAnnotationsToFront, [box('x', APART, { zOrder: 9 }), ...mine(1)], [1]],
  [
    "past the file's own markups, which lie under all",
    sendAnnotationsToBack,
    [
      box('x', HERE, { zOrder: 10, userId: 'them' }),
      box('flat', HERE, { zOrder: 5000, isFlattened: true }),
      ...mine(20),
    ],
    [-1014],
  ],
])('moves %s', async (_, arrange, records, expected) => {
  setPage(records)
  const ids = records.map(({ id }) => id).filter((id) => id.startsWith('mine'))
  await run(arrange(page, ids))
  expect(ids.map((id) => get(id)?.zOrder)).toEqual(expected)
})

test("arranging others' markups changes nothing, unless the document is only on this device", async () => {
  setPage([...theirs(1, 2), ...mine(3)])
  addDocument({ id: 'doc', isCloud: true })
  expect(await run(bringAnnotationsToFront(page, ['theirs 1']))).toBeNull()
  expect(hasStep()).toBe(false)
  changeDocument('doc', { isCloud: false })
  await run(bringAnnotationsToFront(page, ['theirs 1']))
  expect(get('theirs 1')?.zOrder).toBe(1027)
})

// ---- aligning and flipping ----

const boundsOf = (id: string) => {
  const record = get(id)
  const { left, top, right, bottom } = (record && annotationsBoundingBox([record], { flush: true })) ?? {}
  return [left, top, right, bottom]
}

const PAIR = [box('a', [0, 0, 10, 10]), box('b', [100, 50, 120, 70])]

test.each<[Degrees, Parameters<typeof alignAnnotations>[2], number[], number[]]>([
  [0, 'left', [0, 0, 10, 10], [0, 50, 20, 70]],
  [0, 'top', [0, 60, 10, 70], [100, 50, 120, 70]],
  [0, 'centerX', [55, 0, 65, 10], [50, 50, 70, 70]],
  // Seen from the side: the lower edge of the sheet is the left one now.
  [90, 'left', [0, 0, 10, 10], [100, 0, 120, 20]],
  [180, 'left', [110, 0, 120, 10], [100, 50, 120, 70]],
])('on a page turned by %s degrees, aligns "%s"', async (rotation, edge, a, b) => {
  setPage(PAIR, rotation)
  await run(alignAnnotations(page, ['a', 'b'], edge))
  expect([boundsOf('a'), boundsOf('b')]).toEqual([a, b])
})

test.each<[string, Partial<AnnotationRecord>]>([
  ['a locked one', { isLocked: true }],
  ['a mark on words', { type: 'textHighlight' }],
])("what can't be moved stays, and the others come to it: %s", async (_, draft) => {
  setPage([...PAIR, box('fixed', [200, 0, 210, 10], draft)])
  await run(alignAnnotations(page, ['a', 'b', 'fixed'], 'left'))
  expect(['a', 'b', 'fixed'].map((id) => boundsOf(id)[0])).toEqual([200, 200, 200])
})

test.each<[string, Degrees, boolean, number[], number[]]>([
  ['as one, they change sides', 0, true, [110, 0, 120, 10], [0, 50, 20, 70]],
  ['on a turned page, too', 90, true, [0, 60, 10, 70], [100, 0, 120, 20]],
  ['each stays in its place', 0, false, [0, 0, 10, 10], [100, 50, 120, 70]],
])('flipped from left to right: %s', async (_, rotation, asOne, a, b) => {
  setPage(PAIR, rotation)
  await run(flipAnnotations(page, ['a', 'b'], 'x', asOne))
  expect([boundsOf('a'), boundsOf('b')]).toEqual([a, b])
  expect(get('a')?.matrix[rotation ? 3 : 0]).toBe(-1)
})
