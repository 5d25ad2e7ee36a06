/*
 * Checks lengths, polylengths and areas through getAnnotationGeometry, from what is drawn to what
 * is hit, boxed and snapped to. Records are built from SVG path strings at a scale where one point
 * is one millimetre, so the expected numbers can be read off the paths. The text measurer and the
 * page lookup are state shared by the whole module: the first is installed once before all tests,
 * the second is set and removed again inside the one test that needs it.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { parseSvgPath, pathBounds, pathToString, roundPath } from '@/core/geometry/path-commands'
import { roundPoints } from '@/core/geometry/points'
import { pointInPolygons, toFixedPointPoint } from '@/core/geometry/polygons'
import { quadToRect } from '@/core/geometry/quads'
import type { MeasurementType } from '../kinds'
import type { CaptionHelpers } from '../measurement/caption-placement'
import { setPageLookup } from '../measurement/page-lookup'
import { METRIC_IDENTITY, type MeasurementScale } from '../measurement/scales'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '../records'
import { setTextMeasurement, type TextMeasurer } from '../text-measurement'
import { getAnnotationGeometry } from './geometry-by-type'

/** A point on the page is a millimetre in the world. */
const scale: MeasurementScale = { ...METRIC_IDENTITY, factor: 72 / 25.4, precision: 0 }

/**
 * Five units for each character whatever the font, so caption widths are predictable: '200 mm' has
 * six characters and is 30 wide.
 */
const measure = vi.fn<TextMeasurer>((text) => ({ width: text.length * 5 }))
beforeAll(() => setTextMeasurement(() => measure))
// Clearing drops the recorded calls but keeps the implementation, so texts are still measured the
// same way.
beforeEach(() => void measure.mockClear())

/**
 * The draft is spread after the defaults and may replace them, even with undefined, as the caption
 * test does with the scale. The geometry comes last, so the parsed path wins.
 */
const make = <Type extends MeasurementType>(draft: AnnotationDraft & { type: Type }, path: string) =>
  normalizeAnnotation({ strokeWidth: 1, scale, ...draft, geometry: parseSvgPath(path) }) as AnnotationRecord & {
    type: Type
  }

/**
 * Polygons are held in fixed-point coordinates, so the point has to be converted before the two
 * can be compared.
 */
const hits = (annotation: AnnotationRecord, x: number, y: number) =>
  pointInPolygons(getAnnotationGeometry(annotation).polygon(), toFixedPointPoint({ x, y }))

describe('lengths', () => {
  const length = make({ type: 'length', startStyle: 'openArrow', endStyle: 'openArrow' }, 'M0 0L200 0')

  it('are drawn beside the measured points, joined to them by leader lines', () => {
    const { line, leaderLines, lineIntersections, ends } = getAnnotationGeometry({
      ...length,
      lengthOffset: 20,
    }).drawable()
    // Open arrows are pulled in by a stroke width, leader lines run on by two.
    expect(pathToString(roundPath(line))).toBe('M1,20L199,20')
    expect(leaderLines.map(pathToString)).toEqual(['M0,0L0,22', 'M200,0L200,22'])
    expect(roundPoints(lineIntersections)).toEqual([
      { x: 0, y: 20 },
      { x: 200, y: 20 },
    ])
    expect(pathBounds(ends)).toMatchObject({ left: 1, right: 199 })
  })

  it('end in bars on their leader lines when no style was chosen', () => {
    const { ends, leaderLines } = getAnnotationGeometry({
      ...length,
      startStyle: undefined,
      endStyle: 'none',
      lengthOffset: -20,
    }).drawable()
    // Bars belong to the leader line paths, so nothing is left over as separate ends, whether the
    // style is undefined or 'none'.
    expect(ends).toEqual([])
    // The bar reaches across the drawn line, in the direction of the leader line.
    expect(pathBounds(leaderLines[0])).toMatchObject({ top: -26, bottom: 0 })
  })

  // The labels '60 mm' and '40 mm' are equally wide, so only the length of the line decides. With
  // a bar at one end, 40 is enough.
  it.each([
    ['long enough', 'M0 0L60 0', 'openArrow', false],
    ['too short', 'M0 0L40 0', 'openArrow', true],
    ['too short, with a bar', 'M0 0L40 0', 'butt', false],
  ] as const)('turn their arrows inwards when the caption leaves no room: %s', (_name, path, endStyle, turned) => {
    const geometry = getAnnotationGeometry(make({ type: 'length', startStyle: 'openArrow', endStyle }, path))
    const { line, stubs, maskedLine } = geometry.drawable()
    // A turned arrow lets the line run one stroke width past its point, to -1; otherwise the line
    // stops one short, at 1.
    expect(pathBounds(line).left).toBe(turned ? -1 : 1)
    // Compared by identity: when the arrows are turned, both names must refer to the very same
    // object.
    expect(maskedLine === stubs).toBe(turned)
  })

  it('break their line under the caption, and are hit there too', () => {
    const inline = make({ type: 'length', captionPlacement: 'Inline' }, 'M0 0L200 0')
    const { captionLinePieces } = getAnnotationGeometry(inline).drawable()
    expect(captionLinePieces).toHaveLength(2)
    // At y = 4 both points lie well off a stroke that reaches 0.5 to each side, so only the
    // caption can be hit. It is centred on x = 100 and does not reach x = 20.
    expect([hits(inline, 100, 4), hits(inline, 20, 4)]).toEqual([true, false])

    const hidden = { ...inline, captionDisplay: 'Hide' } as const
    expect(getAnnotationGeometry(hidden).drawable().captionLinePieces).toHaveLength(1)
    expect(hits(hidden, 100, 4)).toBe(false)
  })

  it('stay whole when both points coincide', () => {
    // Such a line has no direction to offset it by, and a division by its length would show up as
    // NaN or Infinity.
    const point = make({ type: 'length', lengthOffset: 10 }, 'M5 5L5 5')
    const box = getAnnotationGeometry(point).boundingBox()
    expect(Object.values(box ?? {}).every(Number.isFinite)).toBe(true)
  })
})

describe('polylengths', () => {
  const boxOf = (helpers: CaptionHelpers | undefined) => helpers && quadToRect(helpers.backgroundQuad)
  const bent = make({ type: 'polyLength' }, 'M0 0L200 0L200 200')

  it('label each piece and stand the sum beside the last one', () => {
    const captions = getAnnotationGeometry(bent).captions()
    expect([captions.lines.map((line) => line.label), captions.captionLines]).toEqual([
      ['200 mm', '200 mm'],
      ['400 mm'],
    ])
    // The last piece runs vertically at x = 200, so standing clear of its label means lying to the
    // left of it.
    expect(boxOf(captions.mainCaptionHelpers)?.right).toBeLessThan(boxOf(captions.segmentCaptionHelpers[1])?.left ?? 0)
  })

  it('stand the sum clear of an upright caption, which lies a little above its line', () => {
    const upright = make({ type: 'polyLength', segmentCaptionPlacement: 'Upright' }, 'M0 0L200 0')
    const { mainCaptionHelpers, segmentCaptionHelpers } = getAnnotationGeometry(upright).captions()
    // Here y grows from top to bottom, so a top greater than the other's bottom means that the
    // boxes do not overlap.
    expect(boxOf(mainCaptionHelpers)?.top).toBeGreaterThan(boxOf(segmentCaptionHelpers[0])?.bottom ?? 0)
  })

  it('interrupt the line under the captions of its pieces', () => {
    // Each uninterrupted piece of the stroke starts with its own M command, so counting them
    // counts the pieces.
    const movesIn = (annotation: typeof bent) =>
      getAnnotationGeometry(annotation)
        .drawable()
        .strokePath.filter((command) => command.type === 'M').length
    // Two gaps leave three pieces; the middle one runs round the corner from the first label to
    // the second.
    expect(movesIn(bent)).toBe(3)
    expect(movesIn({ ...bent, segmentCaptionDisplay: 'Hide' })).toBe(1)
    // Older records keep the placement where others keep the display.
    expect(movesIn({ ...bent, segmentCaptionDisplay: 'Above' })).toBe(1)
  })

  it('snap to middles, captions and corners, in this order', () => {
    const types = getAnnotationGeometry(bent)
      .snapPoints?.()
      .map((point) => point.type)
    // The three captions are those of the two pieces and the sum; the corners keep the types of
    // their path commands.
    expect(types).toEqual(['middle', 'middle', 'caption', 'caption', 'caption', 'M', 'L', 'L'])
  })
})

describe('areas', () => {
  it.each([
    ['area', undefined, '20,000 mm²'],
    ['rectangleArea', 3, '20,000 mm²'],
    ['rectangleArea', 2, '20,301 mm²'],
  ] as const)('measure what they enclose: %s of version %s', (type, version, line) => {
    // With a stroke width of 1, version 2 of a rectangle comes to 201 × 101 = 20,301, one stroke
    // width more each way; the others give 200 × 100.
    const area = make({ type, version }, 'M0 0L200 0L200 100L0 100Z')
    const { captionLines, mainCaptionHelpers } = getAnnotationGeometry(area).captions()
    expect(captionLines).toEqual([line])
    expect(mainCaptionHelpers?.captionCenterPoint).toMatchObject({ x: 100, y: 50 })
  })

  it('show the length of their first side while they are drawn', () => {
    const { lines, mainCaptionHelpers } = getAnnotationGeometry(make({ type: 'area' }, 'M0 0L200 0Z')).captions()
    expect([lines.map((line) => line.label), mainCaptionHelpers]).toEqual([['200 mm'], undefined])
  })

  it('are hit inside only when filled, but always on the caption', () => {
    const outline = make({ type: 'area', fill: 'none' }, 'M0 0L200 0L200 100L0 100Z')
    // The first point is 20 away from the nearest border, the second is the centroid, where the
    // caption stands.
    expect([hits(outline, 20, 20), hits(outline, 100, 50)]).toEqual([false, true])
    expect(hits({ ...outline, fill: '#ff0000' }, 20, 20)).toBe(true)
  })
})

describe('captions', () => {
  it('are measured again only when something changes that they show', () => {
    // Without a scale of its own the record takes that of the page, which the lookup below
    // supplies.
    const area = make({ type: 'area', scale: undefined }, 'M0 0L200 0L200 100L0 100Z')
    const captions = getAnnotationGeometry(area).captions()
    measure.mockClear()
    // The record is a new object, but colour and stacking order are not among the caption inputs,
    // so the very same captions come back.
    expect(getAnnotationGeometry({ ...area, stroke: '#00ff00', zOrder: 7 }).captions()).toBe(captions)
    expect(measure).not.toHaveBeenCalled()

    setPageLookup({ getScale: () => scale, getTurns: () => 1 })
    const onTurnedPage = getAnnotationGeometry(area).captions()
    expect(onTurnedPage.captionLines).toEqual(['20,000 mm²'])
    expect(onTurnedPage.mainCaptionHelpers?.renderedAngle).toBeCloseTo(Math.PI / 2)
    // The lookup would otherwise stay in place for whatever runs afterwards.
    setPageLookup(undefined)
  })
})
