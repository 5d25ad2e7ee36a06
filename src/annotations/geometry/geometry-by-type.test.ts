import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { rotationMatrix } from '@/core/geometry/matrices'
import { ellipsePath, type Path, parseSvgPath, pathBounds, pathToString } from '@/core/geometry/path-commands'
import { fromFixedPoint, pointInPolygons, toFixedPointPoint } from '@/core/geometry/polygons'
import { rectToArray, ZERO_RECT } from '@/core/geometry/rectangles'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation, type ReferenceAnnotation } from '../records'
import { setTextMeasurement, type TextMeasurer } from '../text-measurement'
import type { AnnotationType } from '../vocabulary'
import { createAnnotationGeometry, getAnnotationGeometry } from './geometry-by-type'

const measure = vi.fn<TextMeasurer>((text) => ({ width: text.length * 5 }))
beforeAll(() => setTextMeasurement(() => measure))
beforeEach(() => void measure.mockClear())

const make = <Type extends AnnotationType>(draft: AnnotationDraft & { type: Type }, path?: string) =>
  normalizeAnnotation({
    strokeWidth: 2,
    ...draft,
    ...(path && { geometry: parseSvgPath(path) }),
  }) as AnnotationRecord & { type: Type }

const SQUARE = 'M0 0L0 100L100 100L100 0Z'
const hits = (annotation: AnnotationRecord, x: number, y: number) =>
  pointInPolygons(getAnnotationGeometry(annotation).polygon(), toFixedPointPoint({ x, y }))
const boxOf = (annotation: AnnotationRecord) => {
  const box = getAnnotationGeometry(annotation).boundingBox()
  return box && [box.left, box.top, box.right, box.bottom]
}

describe('getAnnotationGeometry', () => {
  const text = make({ type: 'text', content: 'some words', bounds: { left: 0, top: 0, right: 40, bottom: 50 } })

  it('keeps all results of a record', () => {
    const geometry = getAnnotationGeometry(text)
    const drawable = geometry.drawable()
    const polygon = geometry.polygon()
    measure.mockClear()
    expect(getAnnotationGeometry(text)).toBe(geometry)
    expect(getAnnotationGeometry(text).drawable()).toBe(drawable)
    expect(getAnnotationGeometry(text).polygon()).toBe(polygon)
    expect(measure).not.toHaveBeenCalled()
  })

  it('lets a new version take over what still holds', () => {
    const drawable = getAnnotationGeometry(text).drawable()
    measure.mockClear()
    expect(getAnnotationGeometry({ ...text, stroke: '#00ff00' }).drawable()).toBe(drawable)
    expect(measure).not.toHaveBeenCalled()
    expect(getAnnotationGeometry({ ...text, content: 'other' }).drawable()).not.toBe(drawable)
  })

  it('measures again when a font has arrived', () => {
    const drawable = getAnnotationGeometry(text).drawable()
    setTextMeasurement(() => (line) => ({ width: line.length * 50 }))
    expect(getAnnotationGeometry(text).drawable()).not.toBe(drawable)
    setTextMeasurement(() => measure)
  })

  it('makes a new geometry when the type changes', () => {
    const rectangle = make({ type: 'rectangle' }, SQUARE)
    getAnnotationGeometry(rectangle).drawable()
    expect(getAnnotationGeometry({ ...rectangle, type: 'documentDereference' }).drawable()).toBeNull()
  })

  it('names the type and the operation that failed', () => {
    const callout = make({ type: 'callout' }, 'M0 0L10 10')
    expect(() => getAnnotationGeometry(callout).drawable()).toThrow('callout annotation geometry error in "drawable"')
  })

  it('has nothing to show for a stub without a type', () => {
    const stub = { id: 'stub' } as AnnotationRecord
    const geometry = createAnnotationGeometry(stub)
    expect([geometry.drawable(stub), geometry.polygon(stub), geometry.boundingBox(stub)]).toEqual([[], [], null])
  })
})

describe('shapes', () => {
  it('are hit on their border, and inside only when filled', () => {
    const outline = make({ type: 'rectangle' }, SQUARE)
    expect([hits(outline, 0.5, 50), hits(outline, 50, 50), hits(outline, -3, 50)]).toEqual([true, false, false])
    expect(hits(make({ type: 'rectangle', fillOpacity: 0.5 }, SQUARE), 50, 50)).toBe(true)
    expect(hits(make({ type: 'hyperlink' }, SQUARE), 50, 50)).toBe(true)
    expect(hits(make({ type: 'polyLine', fillOpacity: 1 }, SQUARE), 50, 50)).toBe(false)
  })

  it.each([
    ['rectangle', undefined, 1],
    ['rectangle', 1, 11],
    ['rectangle', 2, 11],
    ['cloud', undefined, 11],
    ['hyperlink', 1, 1],
  ] as const)('reach beyond their path by the border: %s with border style %s by %d', (type, borderStyle, outset) => {
    expect(boxOf(make({ type, borderStyle }, SQUARE))).toEqual([-outset, -outset, 100 + outset, 100 + outset])
  })

  it('draws a circle round', () => {
    const geometry = ellipsePath({ x: -100, y: -100 }, { x: 100, y: 100 })
    const circle = make({ type: 'ellipse', fillOpacity: 1, strokeWidth: 0, geometry })
    const radii = getAnnotationGeometry(circle)
      .polygon()
      .flat()
      .map(({ x, y }) => Math.hypot(fromFixedPoint(x), fromFixedPoint(y)))
    expect([Math.min(...radii), Math.max(...radii)]).toEqual([expect.closeTo(100, 0), expect.closeTo(100, 0)])
  })

  it('snap to the corners around a cloud, which stand for those of the shape', () => {
    expect(getAnnotationGeometry(make({ type: 'cloud' }, SQUARE)).snapPoints?.()[0]).toEqual({
      x: -11,
      y: -11,
      mapToVertex: { x: 0, y: 0 },
    })
  })
})

describe('a markup of the file', () => {
  const turned = make({ type: 'rectangle', matrix: rotationMatrix(Math.PI / 4, { x: 50, y: 50 }) }, SQUARE)
  const box = getAnnotationGeometry(turned).boundingBox() ?? undefined
  const draft: AnnotationDraft<ReferenceAnnotation> = { type: 'documentReference', referenceBounds: box }

  it('is hit where it is seen, and its frame fits, also turned', () => {
    const reference = normalizeAnnotation({ ...draft, annotation: turned })
    expect([hits(reference, 50, 50), hits(reference, 50, 50 + 50 * Math.SQRT2)]).toEqual([false, true])
    const corners = pathBounds(getAnnotationGeometry(reference).drawable() as Path)
    expect(rectToArray(corners)).toEqual(rectToArray(box ?? ZERO_RECT).map((side) => expect.closeTo(side, 0)))
  })

  it('is hit on its caption, also when the font of that arrives late', () => {
    const length = make({ type: 'length', strokeWidth: 1 }, 'M0 0L200 0')
    const reference = normalizeAnnotation({ ...draft, annotation: length })
    expect([hits(reference, 100, 12), hits(reference, 140, 12)]).toEqual([true, false])
    setTextMeasurement(() => (text) => ({ width: text.length * 15 }))
    expect(hits(reference, 140, 12)).toBe(true)
    setTextMeasurement(() => measure)
  })

  it('is a box where nobody knows what it is', () => {
    expect(hits(normalizeAnnotation(draft), 50, 50)).toBe(true)
  })
})

describe('clouds', () => {
  const reach = (path: string, borderStyle?: 1 | 2) => {
    const drawable = getAnnotationGeometry(make({ type: 'rectangle', borderStyle }, path)).drawable()
    // The bumps' ends lie on the side to which they bulge.
    return drawable.some((command) => command.type === 'A' && command.x < 0) ? 'outwards' : 'inwards'
  }

  it('bulge outwards, mirrored shapes too', () => {
    expect(reach(SQUARE, 1)).toBe('outwards')
    expect(reach('M0 0L100 0L100 100L0 100Z', 1)).toBe('outwards')
  })

  it('need edges long enough for a bump', () => {
    expect(getAnnotationGeometry(make({ type: 'cloud' }, 'M0 0L1 0L0 1Z')).drawable()).toEqual([])
    expect(getAnnotationGeometry(make({ type: 'cloud' })).drawable()).toEqual([])
  })
})

describe('ink', () => {
  const filled = make({ type: 'ink', strokeOpacity: 0, fillOpacity: 1 }, SQUARE)

  it('covers its outline when it is filled, and its stroke when it is drawn as a line', () => {
    expect([hits(filled, 50, 50), boxOf(filled)]).toEqual([true, [0, 0, 100, 100]])
    const line = make({ type: 'ink', strokeWidth: 10 }, 'M0 0L100 0L100 100')
    expect([hits(line, 50, 4), hits(line, 50, 50), boxOf(line)]).toEqual([true, false, [-5, -5, 105, 105]])
  })

  it('follows curves, and leaves the gaps between strokes free', () => {
    const ink = make({ type: 'ink', strokeWidth: 10 }, 'M0 0C0 80 100 80 100 0M200 0L300 0')
    expect([hits(ink, 50, 60), hits(ink, 50, 0), hits(ink, 150, 0), hits(ink, 250, 0)]).toEqual([
      true,
      false,
      false,
      true,
    ])
    expect(getAnnotationGeometry(ink).boundingBox()?.bottom).toBeCloseTo(65, 0)
  })

  it('draws the dot on an i', () => {
    const ink = make({ type: 'ink' }, 'M5 0L5 9M5 12')
    expect(pathToString(getAnnotationGeometry(ink).drawable())).toBe('M5,0L5,9M5,12L5,12')
  })

  it('leaves room for the shadow of a tape', () => {
    expect(boxOf({ ...filled, type: 'tape' })).toEqual([-1, -1, 101, 101])
  })
})

describe('text markups', () => {
  const quad = 'M0 10L100 10L100 0L0 0Z'
  it.each([
    ['textStrike', 'M0,5L100,5'],
    ['textUnderline', 'M0,0L100,0'],
  ] as const)('%s draws a line for each quad', (type, line) => {
    const { drawable, polygon } = getAnnotationGeometry(make({ type }, quad + quad))
    expect(pathToString(drawable())).toBe(line + line)
    expect(polygon()).toHaveLength(2)
  })

  it('squiggles from end to end', () => {
    const path = getAnnotationGeometry(make({ type: 'textSquiggly' }, quad)).drawable()
    expect(path).toHaveLength(51)
    expect(path.at(-1)).toMatchObject({ x: expect.closeTo(100), y: expect.closeTo(0) })
  })
})

describe('placed things', () => {
  it('keeps a note at one size, however it was stretched', () => {
    const note = make({ type: 'note', turns: 1, matrix: [2, 0, 0, 3, 0, 0] }, 'M50 50')
    expect(boxOf(note)).toEqual([90, 140, 110, 160])
    expect(rectToArray(pathBounds(getAnnotationGeometry(note).drawable()))).toEqual([90, 140, 110, 160])
  })

  it('gives a picture its own frame, and a snapshot an upright one', () => {
    const turned = { matrix: [0, 1, -1, 0, 0, 0] } as const
    const path = 'M10 20L40 20L40 30L10 30Z'
    expect(getAnnotationGeometry(make({ type: 'image', ...turned }, path)).drawable()).toMatchObject({
      x: 10,
      y: -30,
      width: 30,
      height: 10,
    })
    expect(getAnnotationGeometry(make({ type: 'snapshot', ...turned }, path)).drawable()).toMatchObject({
      left: -40,
      top: 20,
      width: 30,
      height: 10,
    })
  })

  it('lets a stamp cover what its parts cover', () => {
    const stamp = make({ type: 'stamp', childAnnotations: [make({ type: 'rectangle', fillOpacity: 1 }, SQUARE)] })
    expect(boxOf(stamp)).toEqual([-1, -1, 101, 101])
    expect(boxOf(make({ type: 'stamp' }))).toEqual([0, 0, 0, 0])
  })

  it.each([12, 8000])('lets a stamp cover where its parts overlap, with %d corners each', (corners) => {
    const disc = (x: number, turn: 1 | -1) => {
      const angles = Array.from({ length: corners }, (_, i) => (turn * 2 * Math.PI * i) / corners)
      const points = angles.map((angle) => `${x + 40 * Math.cos(angle)} ${40 * Math.sin(angle)}`)
      return make({ type: 'ink', fillOpacity: 1, strokeOpacity: 0 }, `M${points.join('L')}Z`)
    }
    const stamp = make({ type: 'stamp', childAnnotations: [disc(0, 1), disc(50, -1)] })
    expect([-35, 25, 85, 95].map((x) => hits(stamp, x, 0))).toEqual([true, true, true, false])
  })
})

describe('callouts', () => {
  const callout = make(
    { type: 'callout', content: 'ab cd', strokeWidth: 12, tertiarySize: 2 },
    'M0 0L50 50L100 40L160 100',
  )

  it('lead from an arrow head over the elbow to the nearest side of the box', () => {
    const { join, edge3 } = getAnnotationGeometry(callout).drawable()
    expect([join, edge3]).toMatchObject([
      { type: 'L', x: 100, y: 50 },
      { x: 100, y: 100 },
    ])
    expect([hits(callout, 25, 25), hits(callout, 130, 70), hits(callout, 90, 80)]).toEqual([true, true, false])
  })

  it('lay out their text along the turned page', () => {
    const { text } = getAnnotationGeometry({ ...callout, turns: 1 }).drawable()
    expect(text.matrix).toEqual([0, 1, -1, 0, 159, 41])
  })
})
