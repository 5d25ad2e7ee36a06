import { beforeEach, describe, expect, it, test, vi } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import {
  type AnnotationDraft,
  type AnnotationRecord,
  flattenIfReference,
  normalizeAnnotation,
} from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { setErrorDisplay } from '@/core/storage/tell-user'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { makePageKey, withBookDocumentId } from '@/core/values/document-keys'
import { derivedId } from '@/core/values/ids'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canRedo, canUndo, canvasHistoryBookRedo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { getPageSelection } from '@/documents/annotations/selection'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { canvasAnyAnnotationsChange } from './annotation-changes'
import { canvasBookAnnotationsDelete } from './annotation-intents/book-intents'
import {
  canvasPageAnnotationsCreate,
  canvasPageAnnotationsDelete,
  canvasPageAnnotationsDeleteAll,
  canvasPageAnnotationsDuplicate,
  canvasPageAnnotationsPaste,
  canvasPageAnnotationsReplace,
} from './annotation-intents/page-intents'

const documentKey = { documentId: 'doc' }
const pageKeys = [0, 1].map((index) => makePageKey({ pageId: `page${index + 1}`, index, documentKey }))
const [page1 = makePageKey({ pageId: '', documentKey }), page2 = page1] = pageKeys

const make = (fields: Partial<AnnotationRecord> = {}) =>
  normalizeAnnotation({ type: 'rectangle', geometry: parseSvgPath('M0 0L10 0L10 10Z'), userId: 'me', ...fields })
const onPage = (pageKey = page1) => Object.values(getPageAnnotationMap(getState(), pageKey) ?? {})
/** What a person sees of a page; ids change with every step. */
const seen = (pageKey = page1) =>
  onPage(pageKey)
    .map(({ type, subject, stroke }) => [type, subject, stroke].filter(Boolean).join(' '))
    .toSorted()
const only = (pageKey = page1): AnnotationRecord => onPage(pageKey)[0] ?? make()
const undo = () => canvasHistoryBookUndo(documentKey)
const redo = () => canvasHistoryBookRedo(documentKey)

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setDocumentPages(
    documentKey.documentId,
    pageKeys.map(({ pageId }, index) => ({ id: pageId, index, documentKey })),
  )
})

/** Does the steps, then takes all of them back and does them again, twice: each time the pages look as they did then. */
async function expectReversible(steps: readonly (() => Promise<unknown>)[]) {
  const look = () => [seen(page1), seen(page2)]
  const looks = [look()]
  for (const step of steps) {
    await step()
    looks.push(look())
  }
  for (let round = 0; round < 2; round++) {
    for (const expected of looks.slice(0, -1).toReversed()) {
      await undo()
      expect(look()).toEqual(expected)
    }
    expect(canUndo(documentKey)(getState())).toBe(false)
    for (const expected of looks.slice(1)) {
      await redo()
      expect(look()).toEqual(expected)
    }
    expect(canRedo(documentKey)(getState())).toBe(false)
  }
}

describe('undo and redo', () => {
  it('follow a markup through its lives', () =>
    expectReversible([
      () => canvasPageAnnotationsCreate(page1, make({ subject: 'a', stroke: 'red' })),
      () => {
        const before = only()
        return canvasPageAnnotationsReplace(page1, [{ before, after: { ...before, stroke: 'blue' } }])
      },
      () => {
        const before = only()
        return canvasPageAnnotationsReplace(page1, [{ before, after: { ...before, type: 'ellipse' } }])
      },
      () => canvasPageAnnotationsDelete(page1, only()),
    ]))

  it('put together again what was taken apart', () =>
    expectReversible([
      () => canvasPageAnnotationsCreate(page1, make({ subject: 'whole' })),
      () => {
        const before = only()
        // As the parts of a stamp are called
        const newIds = [0, 1].map((index) => derivedId(`${before.id}/${index}`))
        return canvasPageAnnotationsReplace(page1, [
          { before },
          ...newIds.map((newId, index) => ({ after: make({ subject: `part ${index}` }), newId })),
        ])
      },
    ]))

  it.each<[string, AnnotationRecord[], (string | undefined)[]]>([
    ['new', [], ['a', 'ab']],
    ['new, and deleted in the end', [], ['a', undefined]],
    ['there before', [make({ id: 'm', subject: 'old' })], ['older', 'older still']],
    ['there before, and deleted in the end', [make({ id: 'm', subject: 'old' })], ['older', undefined]],
    ['as it was in the end', [make({ id: 'm', subject: 'old' })], ['older', 'old']],
  ])('take a step that went on back at once: of what is %s', async (_, there, subjects) => {
    setWholeState(setPageAnnotations(getState(), page1, Object.fromEntries(there.map((markup) => [markup.id, markup]))))
    const before = seen()
    for (const subject of subjects) {
      const [known] = onPage()
      const after = subject === undefined ? undefined : { ...(known ?? make({ id: 'm' })), subject }
      await canvasPageAnnotationsReplace(page1, [{ ...(known && { before: known }), ...(after && { after }) }], {
        step: 'writing',
      })
    }
    const written = seen()
    expect(canUndo(documentKey)(getState())).toBe(String(written) !== String(before))
    await undo()
    expect([seen(), canUndo(documentKey)(getState())]).toEqual([before, false])
    await redo()
    expect(seen()).toEqual(written)
  })

  it('leave what others have done in the middle of a step', async () => {
    const text = make({ id: 'm', type: 'text', content: 'Old words', stroke: 'red' })
    setWholeState(setPageAnnotations(getState(), page1, { m: text }))
    const write = (content: string) =>
      canvasPageAnnotationsReplace(page1, [{ before: only(), after: { ...only(), content } }], { step: 'writing' })
    await write('Old words of mine')
    setWholeState(
      setPageAnnotations(getState(), page1, { m: { ...only(), content: 'Old words of mine today', stroke: 'blue' } }),
    )
    await write('Old words of mine, too, today')
    await undo()
    expect([only(), canUndo(documentKey)(getState())]).toMatchObject([
      { content: 'Old words today', stroke: 'blue' },
      false,
    ])
  })

  it('cover groups and several pages in one step', () =>
    expectReversible([
      () => canvasPageAnnotationsCreate(page1, [make({ subject: 'a', groupId: 'g' }), make({ groupId: 'g' })]),
      () => canvasPageAnnotationsDuplicate(page1, onPage(), 'me'),
      () => canvasPageAnnotationsCreate(page2, make({ subject: 'b' })),
      () => canvasBookAnnotationsDelete(documentKey, { page1: onPage(), page2: onPage(page2) }),
    ]))

  it('cover markups that only the PDF file has', async () => {
    const fields = { type: 'documentReference', referenceId: 'ref', annotation: make({ subject: 'file' }) } as const
    const reference = normalizeAnnotation({ ...fields, id: 'r' } as AnnotationDraft)
    setWholeState(setPageAnnotations(getState(), page1, { r: reference }))
    await expectReversible([
      // Its own colour can't be changed in the file, so a markup of ours takes its place.
      () => {
        const [before] = onPage()
        return canvasPageAnnotationsReplace(page1, [{ before, after: make({ ...fields.annotation, stroke: 'red' }) }])
      },
      () =>
        canvasPageAnnotationsDelete(
          page1,
          onPage().filter(({ type }) => type === 'rectangle'),
        ),
    ])
    await undo()
    await undo()
    await canvasPageAnnotationsDelete(page1, only())
    expect(seen()).toEqual(['documentDereference'])
    await undo()
    expect(seen()).toEqual(['documentReference'])
  })
})

test('a new markup starts its own life', async () => {
  const drawn = make({ revision: 7 })
  const result = await canvasPageAnnotationsCreate(page1, drawn)
  expect(result?.changes.add).toEqual(onPage())
  expect(only()).toMatchObject({ revision: 0, localRevision: 1, pageId: 'page1' })
  expect(only().id).not.toBe(drawn.id)
})

test('edits count on from what is stored, and locking is no edit', async () => {
  const before = make({ id: 'a', revision: 4, localRevision: 2, lastEdited: 'then' })
  setWholeState(setPageAnnotations(getState(), page1, { a: before }))
  await canvasPageAnnotationsReplace(page1, [{ before, after: { ...before, isLocked: true } }])
  expect(only()).toMatchObject({ revision: 4, localRevision: 3, lastEdited: 'then', isLocked: true })
  await canvasPageAnnotationsReplace(page1, [{ before: only(), after: { ...only(), stroke: 'red' } }])
  expect(only()).toMatchObject({ localRevision: 4, lastEdited: expect.stringContaining('T') })
})

test('a copy of a measurement brings the scale from its file along on the same page only', async () => {
  const measured = make({ type: 'area', pageId: 'page1', scale: { ...METRIC_IDENTITY, factor: 100 } })
  for (const pageKey of [page1, page2]) await canvasPageAnnotationsPaste(pageKey, measured, 'me')
  expect([only(page1).scale?.factor, only(page2).scale]).toEqual([100, undefined])
})

test('a markup that moves to another page leaves its own', async () => {
  await canvasPageAnnotationsCreate(page1, make({ subject: 'a' }))
  const annotation = only()
  await canvasAnyAnnotationsChange(documentKey, {
    documentKey,
    changes: [{ before: { pageKey: page1, annotation }, after: { pageKey: page2, annotation } }],
  })
  expect([seen(page1), seen(page2)]).toEqual([[], ['rectangle a']])
  await undo()
  expect([seen(page1), seen(page2)]).toEqual([['rectangle a'], []])
})

test('what somebody else has deleted is no step any more, and the one before it is undone', async () => {
  for (const subject of ['a', 'b', 'c']) await canvasPageAnnotationsCreate(page1, make({ subject }))
  const [a, b, c] = onPage()
  await canvasPageAnnotationsReplace(
    page1,
    [a, c].map((before) => before && { before, after: { ...before, stroke: 'red' } }).filter((change) => !!change),
  )
  await canvasPageAnnotationsReplace(page1, [{ before: b, after: make({ ...b, stroke: 'red' }) }])
  setWholeState(setPageAnnotations(getState(), page1, { [only().id]: only() }))
  await undo()
  expect(seen()).toEqual(['rectangle a'])
  await undo()
  expect([seen(), canUndo(documentKey)(getState())]).toEqual([[], false])
  await redo()
  expect(seen()).toEqual(['rectangle a'])
})

test.each<[string, Partial<AnnotationRecord>]>([
  ['geometry', { geometry: [{ type: 'C', x1: 0, y1: 0, x2: Number.NaN, y2: 0, x: 0, y: 0 }] }],
  ['matrix', { matrix: [1, 0, 0, 1, Number.POSITIVE_INFINITY, 0] }],
  ['caption', { captionAngle: Number.NaN }],
  ['caption of a segment', { segmentCaptionOffsets: { 1: { x: 0, y: Number.NaN } } }],
  ['part', { childAnnotations: [make({ matrix: [Number.NaN, 0, 0, 1, 0, 0] })] }],
])('refuses a whole edit when one markup has a broken %s', async (_, fields) => {
  const told = vi.fn()
  setErrorDisplay(told)
  await expect(canvasPageAnnotationsCreate(page1, [make(), make(fields)])).rejects.toThrow('invalid annotation')
  expect(told).toHaveBeenCalledOnce()
  expect([onPage(), canUndo(documentKey)(getState())]).toEqual([[], false])
})

test('an undo takes back no more than its own move', async () => {
  await canvasPageAnnotationsCreate(page1, make())
  const moved = (record: AnnotationRecord, x: number, y: number): AnnotationRecord => {
    const [a, b, c, d, e, f] = record.matrix
    return { ...record, matrix: [a, b, c, d, e + x, f + y] }
  }
  await canvasPageAnnotationsReplace(page1, [{ before: only(), after: moved(only(), 0, 70) }])
  // Somebody else
  setWholeState(setPageAnnotations(getState(), page1, { [only().id]: moved(only(), 100, 5) }))
  await undo()
  expect(only().matrix).toEqual([1, 0, 0, 1, 100, 5])
  await redo()
  expect(only().matrix).toEqual([1, 0, 0, 1, 100, 75])
})

type Edit = (record: AnnotationRecord) => AnnotationRecord
const move: Edit = (record) => transformAnnotation(record, [1, 0, 0, 1, 100, 0])
const raise: Edit = (record) => transformAnnotation(record, [1, 0, 0, 1, 0, 7])
const lock: Edit = (record) => ({ ...record, isLocked: true })
const recolor: Edit = (record) => ({ ...flattenIfReference(record), stroke: 'blue' })

test.each([
  { mine: move, theirs: raise },
  { mine: move, theirs: lock },
  { mine: recolor, theirs: raise },
])('what others do to a markup of the file stays when $mine.name is undone: $theirs.name', async ({ mine, theirs }) => {
  const inner = make({ type: 'text', content: 'Door', matrix: [1, 0, 0, 1, 30, 40] })
  const reference = normalizeAnnotation({ type: 'documentReference', referenceId: 'ref', annotation: inner } as const)
  const shown = () => onPage().find(({ type }) => type !== 'documentDereference') as AnnotationRecord
  const look = (record: AnnotationRecord) => {
    const { content, stroke, matrix, isLocked = false } = flattenIfReference(record)
    return { content, stroke, matrix, isLocked }
  }
  setWholeState(setPageAnnotations(getState(), page1, { [reference.id]: reference }))
  await canvasPageAnnotationsReplace(page1, [{ before: shown(), after: mine(shown()) }])
  const both = theirs(shown())
  setWholeState(setPageAnnotations(getState(), page1, { ...getPageAnnotationMap(getState(), page1), [both.id]: both }))
  for (const _ of [1, 2]) {
    await undo()
    expect(onPage()).toHaveLength(2)
    // The server knows it by its type.
    expect([shown().type, look(shown())]).toEqual([both.type, look(theirs(reference))])
    await redo()
    expect(look(shown())).toEqual(look(both))
  }
})

test('copies form groups of their own, beside their originals and free to move', async () => {
  const group = [make({ groupId: 'g', isLocked: true }), make({ groupId: 'g' })]
  for (const _ of [1, 2]) await canvasPageAnnotationsPaste(page1, group, 'you')
  const groups = onPage().map(({ groupId }) => groupId)
  expect(new Set([...groups, 'g']).size).toBe(3)
  expect(onPage().every(({ isLocked, userId }) => !isLocked && userId === 'you')).toBe(true)

  const result = await canvasPageAnnotationsDuplicate(page1, group, 'me')
  expect(result?.changes.add.map(({ matrix }) => matrix)).toEqual([5, 5].map((offset) => [1, 0, 0, 1, offset, -offset]))
  expect(getPageSelection(getState(), page1)).toEqual(result?.changes.add.map(({ id }) => id))
})

test('nothing to change leaves no step, and a step can be left out of the history', async () => {
  expect(await canvasPageAnnotationsDeleteAll(page1)).toBeUndefined()
  expect(canUndo(documentKey)(getState())).toBe(false)
  setWholeState(setPageAnnotations(getState(), page1, { a: make({ id: 'a' }) }))
  await canvasBookAnnotationsDelete(documentKey, { page1: onPage(), gone: onPage() }, { skipHistory: true })
  expect([onPage(), canUndo(documentKey)(getState())]).toEqual([[], false])
})

test('what was done on several documents of a combined view is undone there in one step', async () => {
  const view = { type: 'multi-book', documentId: 'view' } as const
  const books = ['b1', 'b2'].map((bookId) =>
    withBookDocumentId({ projectId: 'p', kind: 'document', bookId, rev: 1, fromMultiBook: true }),
  )
  setDocumentPages(
    'view',
    books.map((key, index) => ({ id: key.bookId, index, documentKey: key })),
  )
  const keys = books.map((key) => makePageKey({ pageId: key.bookId, documentKey: key }))
  const state = keys.reduce((current, key) => setPageAnnotations(current, key, { a: make({ id: 'a' }) }), getState())
  setWholeState(state)
  await canvasBookAnnotationsDelete(view, { b1: onPage(keys[0]), b2: onPage(keys[1]) })
  expect(keys.map((key) => onPage(key).length)).toEqual([0, 0])
  await canvasHistoryBookUndo(view)
  expect(keys.map((key) => onPage(key).length)).toEqual([1, 1])
})
