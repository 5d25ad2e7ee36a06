import { beforeEach, describe, expect, it, test } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { getTextMeasurement, setTextMeasurement } from '@/annotations/text-measurement'
import { translationMatrix } from '@/core/geometry/matrices'
import { parseSvgPath, pathBounds } from '@/core/geometry/path-commands'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import {
  type Changeset,
  EMPTY_CHANGESET,
  getChangeset,
  getChangesetOrNull,
  getPageAnnotationMap,
  setPageAnnotations,
} from '@/documents/annotations/collection'
import { canUndo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { canvasPageSelectionSet, getPageSelection } from '@/documents/annotations/selection'
import { setDocumentPages } from '@/documents/store/pages-slice'
import {
  applyEdition,
  canvasAnnotationsChangesetMerge,
  canvasAnnotationsEditionApply,
  canvasAnnotationsEditionCancel,
  canvasAnnotationsEditionStart,
  canvasAnnotationsEditionStartWithChangeset,
} from './annotation-edition'

const dimensions = pageDimensionsFromCrop([0, 400, 300, 0], 0)
const make = (fields: AnnotationDraft): AnnotationRecord =>
  normalizeAnnotation({ id: 'a', userId: 'me', stroke: '#FF0000', strokeWidth: 2, pageId: 'page', ...fields })

beforeEach(() => {
  const measurement = getTextMeasurement()
  setTextMeasurement((size) => (line) => ({ width: (line.length * size) / 2 }))
  return () => setTextMeasurement(measurement)
})

const BLUE_LINE = { outline: { stroke: 'blue' } } satisfies Changeset
const BLUE_BORDER = { tertiaryColor: 'blue', tertiaryOpacity: 1, tertiarySize: 0.5 }
const BORDERLESS = {
  type: 'text',
  tertiaryColor: 'none',
  tertiaryOpacity: 0,
  tertiarySize: 0,
} satisfies AnnotationDraft
const FINISHED = { type: 'ink', fill: '#FF0000', fillOpacity: 1, strokeOpacity: 0 } satisfies AnnotationDraft
const BLUE = { outline: { stroke: 'blue', strokeOpacity: 0.5, strokeStyle: 2 } } satisfies Changeset
const RECOLOR = { recolor: { from: '#ff0000', to: 'blue' } } satisfies Changeset
const SQUARE = parseSvgPath('M0 0L10 0L10 10L0 10Z')

test.each<[string, AnnotationDraft, Changeset, Partial<AnnotationRecord>]>([
  [
    'the border of a text',
    { type: 'text' },
    { outline: { tertiaryColor: 'blue', stroke: 'blue' } },
    { tertiaryColor: 'blue', stroke: '#FF0000' },
  ],
  ['a line of ink', { type: 'ink' }, BLUE, { stroke: 'blue', strokeOpacity: 0.5, strokeStyle: undefined }],
  ['finished ink', { type: 'ink', fillOpacity: 1 }, BLUE, { fill: 'blue', fillOpacity: 0.5, stroke: '#FF0000' }],
  [
    'every colour that matches',
    { type: 'area', fill: '#ff0000', captionColor: 'green' },
    RECOLOR,
    { stroke: 'blue', fill: 'blue', captionColor: 'green' },
  ],
  [
    'the colour of finished ink',
    { type: 'ink', fill: '#ff0000', fillOpacity: 1 },
    RECOLOR,
    { fill: 'blue', stroke: '#FF0000' },
  ],
  [
    'where a tool put it',
    { type: 'line' },
    { transform: { matrix: translationMatrix(1, 2), name: 'translate' } },
    { matrix: [1, 0, 0, 1, 1, 2] },
  ],
  [
    'its own move',
    { type: 'line' },
    { transform: { matrices: { a: translationMatrix(3, 4) }, name: 'rotate' } },
    { matrix: [1, 0, 0, 1, 3, 4] },
  ],
  // Each markup gets what was meant, in its own fields, and is made visible by itself.
  ['the border of a text by its colour', BORDERLESS, { outline: { stroke: 'blue' } }, BLUE_BORDER],
  [
    'nothing but the border of a text that loses it',
    { ...BORDERLESS, ...BLUE_BORDER },
    { outline: { strokeWidth: 0 } },
    { tertiaryColor: 'none', tertiaryOpacity: 0, tertiarySize: 0, strokeWidth: 2 },
  ],
  [
    'an empty rectangle that fades, which stays empty',
    { type: 'rectangle', fill: 'none', fillOpacity: 0 },
    { outline: { strokeOpacity: 0.5 } },
    { strokeOpacity: 0.5, fillOpacity: 0 },
  ],
  ['a hidden line that gets a colour', { type: 'line', strokeOpacity: 0 }, BLUE_LINE, { strokeOpacity: 1 }],
  ['a faint line that gets a colour', { type: 'line', strokeOpacity: 0.3 }, BLUE_LINE, { strokeOpacity: 0.3 }],
  ['a fill that goes', { type: 'area', fill: 'blue', fillOpacity: 1 }, { fill: { fill: 'none' } }, { fillOpacity: 0 }],
  [
    'one line of a caption',
    { type: 'length', captionSectionVisibility: { label: true, depth: false } },
    { measure: { captionSectionVisibility: { depth: true } } },
    { captionSectionVisibility: { label: true, depth: true } },
  ],
  ['finished ink only as far as it is seen', FINISHED, { outline: { strokeOpacity: 0 } }, { fillOpacity: 0.05 }],
])('an edition changes %s', (_, fields, edition, expected) => {
  const edited = applyEdition(make(fields), edition, dimensions)
  expect(Object.fromEntries(Object.keys(expected).map((key) => [key, Reflect.get(edited, key)]))).toEqual(expected)
})

test.each<[string, AnnotationDraft, Changeset]>([
  ['the fill of a line', { type: 'line' }, { fill: { fill: 'blue' } }],
  ['the dashes of an arrow', { type: 'line', endStyle: 'openArrow' }, { strokeStyle: { strokeStyle: 2 } }],
  ['a border that nobody sees', BORDERLESS, { outline: { strokeOpacity: 0.5 } }],
  ['the width of finished ink', FINISHED, { outline: { strokeWidth: 5 } }],
  ['a colour in the other case', { type: 'line' }, { outline: { stroke: '#ff0000' } }],
  ['no fill that is taken away again', { type: 'area', fill: 'none' }, { fill: { fill: 'none' } }],
  ['other colours', { type: 'line', stroke: 'green' }, RECOLOR],
  ['other pages', { type: 'line' }, { transform: { matrix: translationMatrix(1, 2), name: 'x', pageId: 'other' } }],
  ['a snapshot', { type: 'snapshot' }, { color: { color: 'blue' } }],
])('an edition leaves %s alone', (_, fields, edition) => {
  const annotation = make(fields)
  expect(applyEdition(annotation, edition, dimensions)).toBe(annotation)
})

test('new words take the room that they need', () => {
  const box = make({
    type: 'text',
    strokeWidth: 10,
    content: 'a',
    bounds: { left: 0, top: 0, right: 21, bottom: 11.2 },
  })
  expect(applyEdition(box, { text: { content: 'abcd efgh' } }, dimensions).bounds?.bottom).toBe(22.4)
})

test('a rectangle that starts to show its perimeter measures to the outside of its line, once', () => {
  const edition = { measure: { captionSectionVisibility: { perimeter: true } } }
  const area = make({ type: 'rectangleArea', geometry: SQUARE, version: 2 })
  const measured = applyEdition(area, edition, dimensions)
  expect([measured.version, pathBounds(measured.geometry ?? [])]).toEqual([
    3,
    { left: -1, top: -1, right: 11, bottom: 11 },
  ])
  expect(applyEdition(measured, edition, dimensions).geometry).toEqual(measured.geometry)
})

test.each([
  [10, 25],
  // Lengths of other programs may say nothing of leader lines: then there are none.
  [undefined, 35],
])('a caption that was moved goes along with the line of a length, from %s', (lengthOffset, y) => {
  const fields = { geometry: parseSvgPath('M0 0L100 0'), lengthOffset, captionOffset: { x: 1, y: 5 } }
  const edited = applyEdition(make({ type: 'length', ...fields }), { measureOffsets: { lengthOffset: 30 } }, dimensions)
  expect(edited.captionOffset).toEqual({ x: 1, y })
})

test('a markup of the file becomes one of ours when it changes its colour', () => {
  const reference = { type: 'documentReference', referenceId: 'r', annotation: make({ type: 'line' }) }
  expect(applyEdition(normalizeAnnotation(reference as AnnotationDraft), RECOLOR)).toMatchObject({
    type: 'line',
    stroke: 'blue',
  })
})

describe('the edition of a document', () => {
  const documentKey = { documentId: 'doc' }
  const page = makePageKey({ pageId: 'page', documentKey })
  const markups = {
    mine: make({ id: 'mine', type: 'line' }),
    locked: make({ id: 'locked', type: 'line', isLocked: true }),
    theirs: make({ id: 'theirs', type: 'line', userId: 'them' }),
  }
  const strokes = () => Object.values(getPageAnnotationMap(getState(), page) ?? {}).map(({ stroke }) => stroke)
  const edition = () => getChangeset(getState(), documentKey)

  beforeEach(() => {
    setWholeState(setPageAnnotations(createLegacyRootState(), page, markups))
    setDocumentPages('doc', [{ id: 'page', index: 0, dimensions }])
    setCurrentUser({ id: 'me' })
    canvasPageSelectionSet(page, ['mine'])
  })

  it('is written in one step, into what the user may edit', async () => {
    canvasAnnotationsEditionStart(documentKey)
    expect([getState().ui.toolsOpen, getChangesetOrNull(getState(), documentKey)]).toEqual([true, null])
    canvasAnnotationsChangesetMerge(documentKey, { outline: { stroke: 'green', strokeWidth: 5 } })
    canvasAnnotationsChangesetMerge(documentKey, { outline: { stroke: 'blue' } })
    expect([edition(), strokes()]).toEqual([{ outline: { stroke: 'blue', strokeWidth: 5 } }, Array(3).fill('#FF0000')])

    await canvasAnnotationsEditionApply(documentKey, { page: Object.values(markups) })
    expect([strokes(), edition()]).toEqual([['blue', '#FF0000', '#FF0000'], EMPTY_CHANGESET])
    expect(getPageSelection(getState(), page)).toEqual(['mine'])
    await canvasHistoryBookUndo(documentKey)
    expect([strokes()[0], canUndo(documentKey)(getState())]).toEqual(['#FF0000', false])
  })

  it('keeps the last move only, and goes when nothing comes of it', async () => {
    const move = (x: number): Changeset => ({
      transform: { matrices: { [`${x}`]: translationMatrix(x, 0) }, name: '' },
    })
    canvasAnnotationsChangesetMerge(documentKey, move(1))
    canvasAnnotationsChangesetMerge(documentKey, move(2))
    expect(edition()).toEqual(move(2))
    expect(await canvasAnnotationsEditionApply(documentKey, { page: [markups.theirs] })).toBeUndefined()
    expect([edition(), canUndo(documentKey)(getState())]).toEqual([EMPTY_CHANGESET, false])
  })

  it('can be dropped', () => {
    canvasAnnotationsEditionStartWithChangeset(documentKey, BLUE)
    canvasAnnotationsEditionCancel(documentKey)
    expect(edition()).toBe(EMPTY_CHANGESET)
  })
})
