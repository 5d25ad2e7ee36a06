import { memoizeLast } from '@/core/async/calls'
import { angleBetween, type QuarterTurns } from '@/core/geometry/angles'
import { midpoint, type Point, pointDistance } from '@/core/geometry/points'
import { polylineSegments } from '@/core/geometry/polylines'
import type { Quad } from '@/core/geometry/quads'
import type { Segment } from '@/core/geometry/segments'
import { shallowEqualArrays } from '@/core/values/lists'
import { type CaptionHelpers, createCaptionHelpers } from '../measurement/caption-placement'
import { getCaptionFontSize, segmentCaptionFontSize } from '../measurement/captions'
import { getAnnotationScale, getPageTurns } from '../measurement/page-lookup'
import { applyToNumber, type MeasurementScale } from '../measurement/scales'
import { formatScale } from '../measurement/units'
import { type AnnotationRecord, CAPTION_KEYS, type CaptionOffset, type SegmentCaptionPlacement } from '../records'
import { getTextMeasurement } from '../text-measurement'
import { strokeWidthOf } from './shapes'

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

/** One piece of a measured polyline. */
export interface SegmentLine {
  readonly p1: Point
  readonly p2: Point
  readonly path: Segment
  readonly center: Point
  readonly label: string
  readonly fontSize: number
  readonly captionAnchorPoint?: Point
  readonly captionWidth: number
  readonly captionHeight: number
}

/** The captions of a polylength or an area. A finished area has no captions on its sides. */
export interface MeasuredShapeCaptions {
  readonly lines: readonly SegmentLine[]
  /** One for each line that has a caption. */
  readonly segmentCaptionHelpers: readonly (CaptionHelpers | undefined)[]
  readonly mainCaptionHelpers?: CaptionHelpers
  readonly mainCaptionLinePath?: Segment
  readonly mainCaptionFontSize: number
  readonly captionLines: readonly string[]
  readonly mainCaptionBackgroundQuad?: Quad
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
  const [p1, p2] = segment
  const line = { p1, p2, path: segment, center: midpoint(p1, p2), fontSize: segmentCaptionFontSize(fontSize) }
  if (!scale) return { line: { ...line, label: '', captionWidth: 0, captionHeight: 0 } }
  const label = formatScale(scale, applyToNumber(scale, pointDistance(p1, p2)))
  const helpers = createCaptionHelpers({
    anchor: {
      type: 'line',
      start: p1,
      end: p2,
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
  const { x: captionWidth, y: captionHeight } = helpers.backgroundDimensions
  return {
    line: { ...line, label, captionAnchorPoint: helpers.captionCenterPoint, captionWidth, captionHeight },
    helpers,
  }
}

const isPlacement = (value: string | undefined): value is SegmentCaptionPlacement =>
  value === 'Inline' || value === 'Upright' || value === 'Above'

function getSegmentCaptionPlacement(annotation: AnnotationRecord): SegmentCaptionPlacement {
  if (annotation.segmentCaptionPlacement) return annotation.segmentCaptionPlacement
  return isPlacement(annotation.segmentCaptionDisplay) ? annotation.segmentCaptionDisplay : 'Inline'
}

/** Captions along a polyline, and the main one above its last piece, clear of that piece's own. */
export function getPolyLengthCaptions(
  annotation: AnnotationRecord,
  points: readonly Point[],
  scale: MeasurementScale,
  turns: QuarterTurns,
  captionLines: readonly string[],
): MeasuredShapeCaptions {
  const strokeWidth = strokeWidthOf(annotation)
  const fontSize = getCaptionFontSize(annotation)
  const style = { strokeWidth, fontSize, placement: getSegmentCaptionPlacement(annotation), turns }
  const labelScale = annotation.segmentCaptionDisplay === 'Hide' ? undefined : scale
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

  const mainCaptionHelpers = createCaptionHelpers({
    anchor: {
      type: 'line',
      start: last.line.p1,
      end: last.line.p2,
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
    mainCaptionLinePath: last.line.path,
    mainCaptionBackgroundQuad: mainCaptionHelpers.backgroundQuad,
  }
}

/** An upright caption reaches further across a slanted line than one that runs along it. */
function roomForSegmentCaption(helpers: CaptionHelpers, [start, end]: Segment, fontSize: number) {
  const { backgroundDimensions: box, isDefaultOffset, offset, renderedAngle } = helpers
  const slant = renderedAngle - angleBetween(start, end)
  const height = Math.abs(box.x * Math.sin(slant)) + Math.abs(box.y * Math.cos(slant))
  return height + 0.125 * fontSize + (isDefaultOffset ? 2 * Math.abs(offset.y) : 0)
}
