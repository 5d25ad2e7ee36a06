import { memoizeLast } from '@/core/async/calls'
import { angleBetween, type QuarterTurns } from '@/core/geometry/angles'
import { clipperUnion } from '@/core/geometry/clipper'
import { midpoint, type Point, pointDistance } from '@/core/geometry/points'
import { type Polygons, toFixedPointPoints } from '@/core/geometry/polygons'
import { polylineLength, polylineSegments } from '@/core/geometry/polylines'
import { type Quad, quadToPoints } from '@/core/geometry/quads'
import { copyRect, type EdgeRect, extendRectToPointsMut } from '@/core/geometry/rectangles'
import type { Segment } from '@/core/geometry/segments'
import { shallowEqualArrays } from '@/core/values/lists'
import { lineWidthOf } from '../appearance'
import { type CaptionHelpers, createCaptionHelpers } from '../measurement/caption-placement'
import { getSegmentCaptionStyle } from '../measurement/caption-records'
import { getCaptionFontSize, getCaptionLines, segmentCaptionFontSize } from '../measurement/captions'
import { getAnnotationScale, getPageTurns } from '../measurement/page-lookup'
import { applyToNumber, type MeasurementScale } from '../measurement/scales'
import { formatScale } from '../measurement/units'
import { type AnnotationRecord, CAPTION_KEYS, type CaptionOffset, type SegmentCaptionPlacement } from '../records'
import { getTextMeasurement } from '../text-measurement'
import type { SnapPoint } from './annotation-geometry'

/** All that a caption depends on in its record. */
const CAPTION_INPUTS = [
  'type',
  'geometry',
  'matrix',
  'strokeWidth',
  'lengthOffset',
  'depth',
  'depthUnit',
  'version',
  ...CAPTION_KEYS,
] as const satisfies readonly (keyof AnnotationRecord)[]

type CaptionArguments = [
  annotation: AnnotationRecord,
  scale: MeasurementScale,
  turns: QuarterTurns,
  /** Captions are laid out anew when a font has arrived. */
  measurement: unknown,
]

function sameCaptionInputs([a, ...contextA]: CaptionArguments, [b, ...contextB]: CaptionArguments) {
  return shallowEqualArrays(contextA, contextB) && (a === b || CAPTION_INPUTS.every((key) => a[key] === b[key]))
}

export type BuildCaptions<Captions> = (
  annotation: AnnotationRecord,
  scale: MeasurementScale,
  turns: QuarterTurns,
) => Captions

/** Captions follow the page's scale and rotation as well as their record; a new colour costs them nothing. */
export function rememberCaptions<Captions>(build: BuildCaptions<Captions>) {
  const remembered = memoizeLast(
    (...[annotation, scale, turns]: CaptionArguments) => build(annotation, scale, turns),
    sameCaptionInputs,
  )
  return (annotation: AnnotationRecord) =>
    remembered(annotation, getAnnotationScale(annotation), getPageTurns(annotation), getTextMeasurement())
}

/** What every measurement says of itself. */
export interface MainCaption {
  readonly captionLines: readonly string[]
  readonly mainCaptionFontSize: number
  readonly mainCaptionHelpers?: CaptionHelpers
  /** None where there is nothing to read. */
  readonly mainCaptionBackgroundQuad?: Quad
}

/** One piece of a measured polyline. */
export interface SegmentLine {
  readonly path: Segment
  readonly center: Point
  readonly label: string
  readonly fontSize: number
}

/** The captions of a polylength or an area. A finished area has no captions on its sides. */
export interface MeasuredShapeCaptions extends MainCaption {
  readonly lines: readonly SegmentLine[]
  /** One for each line that has a caption. */
  readonly segmentCaptionHelpers: readonly (CaptionHelpers | undefined)[]
}

/** The lines of the caption of a length, measured along one line or several. */
export function getLengthCaptionLines(
  annotation: AnnotationRecord,
  points: readonly Point[],
  scale: MeasurementScale,
): string[] {
  if (annotation.captionDisplay === 'Hide') return []
  return getCaptionLines({
    measurementScale: scale,
    captionSectionVisibilities: annotation.captionSectionVisibility,
    captionLabel: annotation.captionLabel,
    lengthValue: points.length < 2 ? undefined : applyToNumber(scale, polylineLength(points)),
    depthValue: annotation.depth,
    depthUnit: annotation.depthUnit,
  })
}

interface SegmentCaptionStyle {
  readonly strokeWidth: number
  /** Of the main caption; those of the segments are smaller. */
  readonly fontSize: number
  readonly placement: SegmentCaptionPlacement
  readonly turns: QuarterTurns
}

interface SegmentCaption {
  readonly line: SegmentLine
  readonly helpers?: CaptionHelpers
}

function getSegmentCaption(
  segment: Segment,
  scale: MeasurementScale | undefined,
  { strokeWidth, fontSize, placement, turns }: SegmentCaptionStyle,
  offset: CaptionOffset | undefined,
): SegmentCaption {
  const [start, end] = segment
  const line = { path: segment, center: midpoint(start, end), fontSize: segmentCaptionFontSize(fontSize) }
  if (!scale) return { line: { ...line, label: '' } }
  const label = formatScale(scale, applyToNumber(scale, pointDistance(start, end)))
  const helpers = createCaptionHelpers({
    anchor: {
      type: 'line',
      start,
      end,
      display: placement === 'Upright' ? 'Upright' : 'Inline',
      forceLiftAboveLine: placement === 'Above',
      width: strokeWidth,
    },
    turns,
    offset,
    delta: placement === 'Upright' ? { x: 0, y: line.fontSize / 6 } : undefined,
    textLines: [label],
    fontSize: line.fontSize,
  })
  return { line: { ...line, label }, helpers }
}

/** Captions along a polyline, and the main one above its last piece, clear of that piece's own. */
export function getPolyLengthCaptions(
  annotation: AnnotationRecord,
  points: readonly Point[],
  scale: MeasurementScale,
  turns: QuarterTurns,
  captionLines: readonly string[],
): MeasuredShapeCaptions {
  const strokeWidth = lineWidthOf(annotation)
  const fontSize = getCaptionFontSize(annotation)
  const { display, placement } = getSegmentCaptionStyle(annotation)
  const style = { strokeWidth, fontSize, placement, turns }
  const labelScale = display === 'Hide' ? undefined : scale
  const segments = polylineSegments(points).map((segment, index) =>
    getSegmentCaption(segment, labelScale, style, annotation.segmentCaptionOffsets?.[index]),
  )
  const captions = {
    lines: segments.map(({ line }) => line),
    segmentCaptionHelpers: segments.map(({ helpers }) => helpers),
    mainCaptionFontSize: fontSize,
    captionLines,
  }
  const last = segments.at(-1)
  if (!last || captionLines.length === 0) return captions

  const [start, end] = last.line.path
  const mainCaptionHelpers = createCaptionHelpers({
    anchor: {
      type: 'line',
      start,
      end,
      forceLiftAboveLine: true,
      width: last.helpers ? roomForSegmentCaption(last.helpers, last.line.path, fontSize) : strokeWidth,
    },
    turns,
    offset: annotation.captionOffset,
    captionAngle: annotation.captionAngle,
    textLines: captionLines,
    fontSize,
  })
  return {
    ...captions,
    mainCaptionHelpers,
    mainCaptionBackgroundQuad: mainCaptionHelpers.backgroundQuad,
  }
}

/** An upright caption reaches further across a slanted line than one that runs along it. */
function roomForSegmentCaption(helpers: CaptionHelpers, [start, end]: Segment, fontSize: number) {
  const { backgroundDimensions: box, captionCenterPoint, isDefaultOffset, origin, renderedAngle } = helpers
  const slant = renderedAngle - angleBetween(start, end)
  const height = Math.abs(box.x * Math.sin(slant)) + Math.abs(box.y * Math.cos(slant))
  return height + 0.125 * fontSize + (isDefaultOffset ? 2 * pointDistance(origin, captionCenterPoint) : 0)
}

/** The area of a measurement with what its captions cover. */
export function coverQuads(shape: Polygons, quads: readonly Quad[]): Polygons {
  if (quads.length === 0) return shape
  // As the union's second operand, they add to the shape whichever way round their corners run.
  return clipperUnion(
    shape,
    quads.map((quad) => toFixedPointPoints(quadToPoints(quad))),
  )
}

export function includeStem(rect: EdgeRect, helpers: CaptionHelpers | undefined, zoom: number): EdgeRect {
  const stem = helpers?.stem(zoom)
  return stem ? extendRectToPointsMut(copyRect(rect), [stem.start, stem.end]) : rect
}

export const captionPoint = (helpers: CaptionHelpers | undefined): SnapPoint[] =>
  helpers ? [{ ...helpers.captionCenterPoint, type: 'caption' }] : []
