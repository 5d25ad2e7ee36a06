import { describe, expect, test } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { degreesToRadians } from '@/core/geometry/angles'
import { type Matrix2D, quarterTurnMatrix, rotationMatrix, transformPoint } from '@/core/geometry/matrices'
import { rectToPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { quadToRect } from '@/core/geometry/quads'
import { makeRect } from '@/core/geometry/rectangles'
import { gripperTransformMatrix, type HeldModifiers, snapAngleByModifiers } from './gripper-transforms'
import {
  annotationCanTransform,
  canTransformAll,
  type GripperName,
  moveSelectionTransform,
  perAnnotationRotations,
  resizeSelectionTransform,
  rotatedSelectionBounds,
  rotateSelectionTransform,
  selectionGeometry,
} from './selection-geometry'

const box = (draft: Partial<AnnotationDraft> = {}, rect = makeRect(100, 200, 140, 220)) =>
  normalizeAnnotation({ type: 'rectangle', strokeWidth: 4, geometry: rectToPath(rect), ...draft })

const turned = (degrees: number, centre: PagePoint = { x: 120, y: 210 }) => ({
  matrix: rotationMatrix(degreesToRadians(degrees), centre),
})

const rounded = (values: object) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, Math.round(value * 100) / 100]))

describe('the frame', () => {
  test('lies close to the shapes and turns with them', () => {
    const upright = rotatedSelectionBounds([box()])
    expect(upright).toMatchObject({ rotation: 0, topLeft: { x: 100, y: 200 }, bottomRight: { x: 140, y: 220 } })
    expect(upright.offset).toEqual([2, 2, 2, 2])
    const frame = rotatedSelectionBounds([box(turned(90))])
    expect(rounded(frame.topLeft)).toEqual({ x: 130, y: 190 })
    expect(rounded(frame.topRight)).toEqual({ x: 130, y: 230 })
    expect(rounded(frame.offset)).toEqual({ 0: 2, 1: 2, 2: 2, 3: 2 })
  })

  test.each([
    ['the same', [30, 30], 330],
    ['nearly the same', [10, 10.0000001], null],
    ['the same but for the last digits', [10, 10 + 1e-13], 350],
    ['full turns apart', [30, 390], 330],
  ])('angles that are %s', (_name, [a = 0, b = 0], rotation) => {
    const page = pageDimensionsFromCrop([0, 800, 600, 0], 0)
    const shown = selectionGeometry([box(turned(a)), box(turned(b))], page)?.rotation ?? null
    if (rotation === null) expect(shown).toBeNull()
    else expect(shown).toBeCloseTo(rotation)
  })
})

describe.each([0, 90, 180, 270])('typed values on a page turned by %i degrees', (pageRotation) => {
  const page = pageDimensionsFromCrop([0, 800, 600, 0], pageRotation)
  const move = (annotation: AnnotationRecord, matrix: Matrix2D | undefined) =>
    transformAnnotation(annotation, matrix ?? [0, 0, 0, 0, 0, 0])
  const shown = (annotation: AnnotationRecord) => {
    const { x = 0, y = 0, width = 0, height = 0, rotation = 0 } = selectionGeometry([annotation], page) ?? {}
    return rounded({ x, y, width, height, rotation: Number(rotation) })
  }

  test.each(['x', 'y'] as const)('move along %s alone', (axis) => {
    const before = box(turned(30))
    const geometry = selectionGeometry([before], page)
    const after = geometry && move(before, moveSelectionTransform(geometry, page, axis, 77).matrix)
    expect(after && shown(after)).toEqual({ ...shown(before), [axis]: 77 })
  })

  test.each(['width', 'height'] as const)('set the %s and leave the top left corner', (dimension) => {
    const before = box()
    const geometry = selectionGeometry([before], page)
    const after = geometry && move(before, resizeSelectionTransform(geometry, dimension, 55)?.matrix)
    expect(after && shown(after)).toEqual({ ...shown(before), [dimension]: 55 })
    const least = geometry && move(before, resizeSelectionTransform(geometry, dimension, 0)?.matrix)
    expect(least && shown(least)).toMatchObject({ [dimension]: 1 })
  })

  test('count for words from how they stand before the reader', () => {
    const upright = quarterTurnMatrix(page.turns, { x: 120, y: 210 })
    const before = box({ type: 'text', bounds: makeRect(100, 200, 180, 220), geometry: undefined, matrix: upright })
    expect(shown(before)).toMatchObject({ width: 80, height: 20, rotation: 0 })
    const geometry = selectionGeometry([before], page)
    const wider = geometry && move(before, resizeSelectionTransform(geometry, 'width', 100)?.matrix)
    expect(wider && shown(wider)).toEqual({ ...shown(before), width: 100 })
    const turnedTo = geometry && move(before, rotateSelectionTransform(geometry, [], 30)?.matrix)
    expect(turnedTo && shown(turnedTo)).toMatchObject({ width: 80, height: 20, rotation: 30 })
  })

  test('turn to an angle, each markup in its place where they differ', () => {
    const annotations = [box({ ...turned(10), id: 'a' }), box({ ...turned(50), id: 'b' })]
    const geometry = selectionGeometry(annotations, page)
    const transform = geometry && rotateSelectionTransform(geometry, perAnnotationRotations(annotations, page), 45)
    const angles = annotations.map((before) => shown(move(before, transform?.matrices?.[before.id])).rotation)
    expect(angles).toEqual([45, 45])
    expect(geometry && rotateSelectionTransform(geometry, [], 45)).toBeNull()
  })
})

test('what has no height gets none', () => {
  const page = pageDimensionsFromCrop([0, 800, 600, 0], 0)
  const line = box({ type: 'polyLine' }, makeRect(10, 10, 60, 10))
  const geometry = selectionGeometry([line], page)
  expect(geometry && resizeSelectionTransform(geometry, 'height', 20)).toBeNull()
  expect(selectionGeometry([], page)).toBeNull()
})

describe('grippers', () => {
  /** The selection's box after its gripper was dragged; page space is y-up, so the visual top is its `bottom`. */
  function drag(name: GripperName, [dx, dy]: [number, number], held: HeldModifiers = {}, draft = {}) {
    const selectedAnnotations = [box(draft)]
    const bounds = rotatedSelectionBounds(selectedAnnotations)
    const from = { x: 140, y: 220 }
    const pointer = { x: from.x + dx, y: from.y + dy, ...held }
    const matrix = gripperTransformMatrix(name, bounds, pointer, from, { selectedAnnotations })
    const corners = [bounds.topLeft, bounds.bottomRight].map((corner) => transformPoint(corner, matrix))
    return corners.flatMap(({ x, y }) => [Math.round(x * 100) / 100, Math.round(y * 100) / 100])
  }

  test.each<[string, GripperName, [number, number], HeldModifiers, AnnotationDraft | object, number[]]>([
    ['the frame moves', 'translate', [5, -7], {}, {}, [105, 193, 145, 213]],
    ['the top grows upwards', 'scaleTC', [9, 20], {}, {}, [100, 200, 140, 240]],
    ['the bottom grows downwards', 'scaleBC', [9, -20], {}, {}, [100, 180, 140, 220]],
    ['the left grows outwards', 'scaleLC', [-40, 3], {}, {}, [60, 200, 140, 220]],
    ['a corner keeps the one opposite', 'scaleTR', [40, 10], {}, {}, [100, 200, 180, 230]],
    ['dragged past it, the selection is mirrored', 'scaleTR', [-80, 0], {}, {}, [100, 200, 60, 220]],
    ['Shift keeps the ratio', 'scaleTR', [40, 5], { shiftKey: true }, {}, [100, 200, 180, 240]],
    ['Alt scales about the centre', 'scaleTR', [20, 10], { altKey: true }, {}, [80, 190, 160, 230]],
    ['a picture keeps its ratio', 'scaleTC', [0, 20], {}, { type: 'image' }, [80, 200, 160, 240]],
    ['and can only be enlarged by a side', 'scaleTC', [0, -10], {}, { type: 'image' }, [100, 200, 140, 220]],
    ['handwriting, too', 'scaleRC', [40, 0], {}, { type: 'ink', subtype: 'signature' }, [100, 190, 180, 230]],
  ])('%s', (_name, gripper, by, held, draft, expected) => {
    expect(drag(gripper, by, held, draft)).toEqual(expected)
  })

  test('a text box gets wider by its sides', () => {
    const text = { type: 'text', bounds: makeRect(100, 200, 140, 220), geometry: undefined, strokeWidth: 12 }
    expect(drag('scaleRC', [40, 0], {}, text)).toEqual([100, 200, 180, 220])
  })

  test.each<[number, HeldModifiers, number]>([
    [33.4, {}, 33],
    [81, {}, 90],
    [99.4, {}, 90],
    [100, {}, 100],
    [352, {}, 0],
    [81, { ctrlKey: true }, 81],
    [33.4, { altKey: true }, 33.4],
    [33.4, { shiftKey: true }, 35],
  ])('turning by %d degrees with %o gives %d', (degrees, held, expected) => {
    const selectedAnnotations = [box()]
    const bounds = rotatedSelectionBounds(selectedAnnotations)
    const { center } = bounds
    const from = { x: center.x + 50, y: center.y }
    const pointer = { ...transformPoint(from, rotationMatrix(degreesToRadians(degrees), center)), ...held }
    const [a, b] = gripperTransformMatrix('rotate', bounds, pointer, from, { selectedAnnotations })
    expect((((Math.atan2(b, a) * 180) / Math.PI + 360.0001) % 360) - 0.0001).toBeCloseTo(expected, 3)
  })

  test('with Shift, captions turn in steps and leave right angles alone', () => {
    const snap = (degrees: number, held: HeldModifiers) =>
      Math.round((snapAngleByModifiers(degreesToRadians(degrees), held) * 180) / Math.PI)
    expect([snap(86.2, {}), snap(86.2, { shiftKey: true }), snap(86.2, { altKey: true })]).toEqual([90, 85, 86])
  })

  test('scale a turned selection along its own sides', () => {
    const selectedAnnotations = [box(turned(90))]
    const bounds = rotatedSelectionBounds(selectedAnnotations)
    const pointer = { x: 120, y: 250 }
    const matrix = gripperTransformMatrix('scaleRC', bounds, pointer, { x: 120, y: 230 }, { selectedAnnotations })
    const scaled = selectedAnnotations.map((annotation) => transformAnnotation(annotation, matrix))
    expect(rounded(quadToRect(rotatedSelectionBounds(scaled)))).toEqual({
      left: 110,
      top: 190,
      right: 130,
      bottom: 250,
    })
  })
})

test.each<[AnnotationDraft, boolean, boolean, boolean]>([
  [{ type: 'ink' }, true, true, true],
  [{ type: 'callout' }, true, false, true],
  [{ type: 'textHighlight' }, false, false, false],
  [{ type: 'ink', isLocked: true }, false, false, false],
  [{ type: 'ink', isHidden: true }, false, false, false],
  [{ type: 'documentReference' }, false, false, false],
])('%o can be moved %s, turned %s, scaled %s', (draft, ...expected) => {
  const annotation = normalizeAnnotation(draft)
  const kinds = ['translate', 'rotate', 'scale'] as const
  expect(kinds.map((kind) => annotationCanTransform(annotation, kind))).toEqual(expected)
  expect(canTransformAll([box(), annotation], 'translate')).toBe(expected[0])
})
