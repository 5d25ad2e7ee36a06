import { memoizeLast } from '@/core/async/calls'
import { angleBetween, type QuarterTurns, type Radians } from '@/core/geometry/angles'
import { clipperUnion } from '@/core/geometry/clipper'
import {
  type Path,
  type PathCommand,
  pathBounds,
  pathCommands,
  pointsToPath,
  transformPathRaw,
} from '@/core/geometry/path-commands'
import { averagePoint, ORIGIN, type Point, pointDistance } from '@/core/geometry/points'
import { fixedPolygonsBounds, pathToPolygons, toFixedPointPoints } from '@/core/geometry/polygons'
import { subtractQuadFromPolyline } from '@/core/geometry/polylines'
import { type Quad, quadToPoints, quadToRect } from '@/core/geometry/quads'
import { copyRect, extendRectToPointsMut, inflateRect, unionRects } from '@/core/geometry/rectangles'
import { lineIntersection, type Segment } from '@/core/geometry/segments'
import { strokePolylines } from '@/core/geometry/stroke-outlines'
import { type CaptionHelpers, createCaptionHelpers } from '../measurement/caption-placement'
import { getCaptionFontSize, getCaptionLines } from '../measurement/captions'
import { applyToNumber, type MeasurementScale } from '../measurement/scales'
import type { AnnotationRecord } from '../records'
import type { MeasurementGeometry, SnapPoint, UnboundGeometry } from './annotation-geometry'
import {
  arrowHeadHalfWidth,
  arrowHeadHeight,
  type LineDrawable,
  type LineEndMode,
  type LineEndStyle,
  lineWithEnds,
} from './line-ends'
import { rememberCaptions } from './measured-captions'
import { firstTwoPoints } from './measurements'
import { createPagePath, pathOf, strokeWidthOf } from './shapes'

const { MVec2, LVec2 } = pathCommands

/** Heads mark measured points here: they keep their size on short lines. */
const FULL_HEADS = { preventShrinking: true }

/** What a length caption needs besides its text to fit between the heads, in stroke widths. */
const LENGTH_LIFT_MARGIN_FACTOR = 0.5

/** A length always ends in a mark, if only a bar. */
export function toMeasurementEnd(style: LineEndStyle): LineEndStyle {
  if (!style || style === 'none' || style === 'butt') return 'measurementButt'
  return style === 'slash' ? 'measurementSlash' : style
}

const isArrow = (style: LineEndStyle) => style === 'closedArrow' || style === 'openArrow'

export interface LengthCaptions {
  readonly captionAnchorPoint: Point
  readonly captionBackgroundQuad?: Quad
  readonly captionWidth: number
  readonly captionHeight: number
  readonly captionLines: readonly string[]
  readonly captionLineCount: number
  readonly captionFontSize: number
  /** Direction of the measured line. */
  readonly slope: Radians
  /** The text leaves the arrows too little room: they point inwards from outside. */
  readonly flipped: boolean
  readonly mainCaptionHelpers: CaptionHelpers
}

export interface LengthDrawable extends LineDrawable {
  /** The line where its caption doesn't cover it, or what leads to flipped arrows. */
  readonly maskedLine: Path
  readonly captionLinePieces: readonly (readonly Point[])[]
  /** From each measured point to the drawn line, start first. */
  readonly leaderLines: readonly [Path, Path]
  readonly leaderLinesPath: Path
  /** Where the leader lines meet the drawn line. */
  readonly lineIntersections: readonly Point[]
  readonly mainCaptionCenter: Point
  readonly arrowStart: LineEndStyle
  readonly arrowEnd: LineEndStyle
  readonly hitPath: Path
}

const segmentOf = (path: Path): Segment => {
  const [start, end = start] = firstTwoPoints(path)
  const point = start ?? { x: 0, y: 0 }
  return [point, end ?? point]
}

function unitNormal([from, to]: Segment): Point {
  const length = pointDistance(from, to)
  return length === 0 ? ORIGIN : { x: (from.y - to.y) / length, y: (to.x - from.x) / length }
}

const movePoint = (point: Point, direction: Point, distance: number): Point => ({
  x: point.x + direction.x * distance,
  y: point.y + direction.y * distance,
})

/** Runs from the measured point to the drawn line, and a little past it when the two lie apart. */
export function leaderLine(
  measured: Segment,
  drawn: Segment,
  strokeWidth: number,
  leaderLength: number,
  index: 0 | 1,
): PathCommand[] {
  const excess = Math.abs(leaderLength) < 0.01 ? 0 : Math.min(Math.abs(leaderLength), 2 * strokeWidth)
  const end = movePoint(drawn[index], unitNormal(measured), Math.sign(leaderLength) * excess)
  return [MVec2(measured[index]), LVec2(end)]
}

export function getLengthCaptionLines(
  annotation: AnnotationRecord,
  [start, end]: Segment,
  scale: MeasurementScale,
): string[] {
  if (annotation.captionDisplay === 'Hide') return []
  return getCaptionLines({
    measurementScale: scale,
    captionSectionVisibilities: annotation.captionSectionVisibility,
    captionLabel: annotation.captionLabel,
    lengthValue: applyToNumber(scale, pointDistance(start, end)),
    depthValue: annotation.depth,
    depthUnit: annotation.depthUnit,
  })
}

export function getLengthCaption(
  annotation: AnnotationRecord,
  scale: MeasurementScale,
  turns: QuarterTurns,
): LengthCaptions {
  const measured = segmentOf(transformPathRaw(pathOf(annotation), annotation.matrix))
  const [start, end] = measured
  const strokeWidth = strokeWidthOf(annotation)
  const length = pointDistance(start, end)
  const headHeight = arrowHeadHeight(strokeWidth, length, FULL_HEADS)
  const captionLines = getLengthCaptionLines(annotation, measured, scale)
  const captionFontSize = getCaptionFontSize(annotation)
  const helpers = createCaptionHelpers({
    anchor: {
      type: 'line',
      start,
      end,
      liftMargin: strokeWidth * LENGTH_LIFT_MARGIN_FACTOR,
      forceLiftAboveLine: annotation.captionPlacement === 'Above',
      width: arrowHeadHalfWidth(strokeWidth, length, FULL_HEADS),
      leaderLength: annotation.lengthOffset,
    },
    turns,
    offset: annotation.captionOffset,
    captionAngle: annotation.captionAngle,
    textLines: captionLines,
    fontSize: captionFontSize,
    arrowHeadHeight: headHeight,
  })
  const { x: captionWidth, y: captionHeight } = helpers.backgroundDimensions
  return {
    captionAnchorPoint: helpers.captionCenterPoint,
    captionBackgroundQuad: captionWidth > 0 ? helpers.backgroundQuad : undefined,
    captionWidth,
    captionHeight,
    captionLines,
    captionLineCount: captionLines.length,
    captionFontSize,
    slope: angleBetween(start, end),
    flipped: length - captionWidth < 2.5 * headHeight,
    mainCaptionHelpers: helpers,
  }
}

interface DrawnEnd {
  readonly style: LineEndStyle
  readonly mode: LineEndMode
}

/** Open arrows touch the leader lines with their tips: their strokes would reach beyond them. */
function drawnEnd(style: LineEndStyle, flipped: boolean): DrawnEnd {
  if (style === 'openArrow') {
    return flipped ? { style: 'reversedOpenArrow', mode: 'flipped' } : { style, mode: 'none' }
  }
  return { style: flipped && style === 'closedArrow' ? 'reversedClosedArrow' : style, mode: 'normal' }
}

const isBarOnLeaderLine = (style: LineEndStyle) => style === 'measurementButt' || style === 'measurementSlash'

export function getLengthLine(
  path: Path,
  strokeWidth: number,
  startStyle: LineEndStyle,
  endStyle: LineEndStyle,
  lengthOffset: number,
  captions: LengthCaptions,
): LengthDrawable {
  const arrowStart = toMeasurementEnd(startStyle)
  const arrowEnd = toMeasurementEnd(endStyle)
  const flipped = captions.flipped && isArrow(arrowStart) && isArrow(arrowEnd)
  const start = drawnEnd(arrowStart, flipped)
  const end = drawnEnd(arrowEnd, flipped)

  const measured = segmentOf(path)
  const normal = unitNormal(measured)
  const drawn: Segment = [movePoint(measured[0], normal, lengthOffset), movePoint(measured[1], normal, lengthOffset)]
  const shape = lineWithEnds(pointsToPath(drawn), strokeWidth, {
    ...FULL_HEADS,
    startStyle: start.style,
    endStyle: end.style,
    startMode: start.mode,
    endMode: end.mode,
  })

  const leaderLineAt = (index: 0 | 1, style: LineEndStyle, cap: Path): PathCommand[] =>
    isBarOnLeaderLine(style)
      ? [MVec2(measured[index]), LVec2(drawn[index]), ...cap]
      : leaderLine(measured, drawn, strokeWidth, lengthOffset, index)
  const leaderLines = [leaderLineAt(0, start.style, shape.startCap), leaderLineAt(1, end.style, shape.endCap)] as const
  const leaderLinesPath = leaderLines.flat()

  const helpers = captions.mainCaptionHelpers
  const line = segmentOf(shape.line)
  const captionLinePieces = captions.captionBackgroundQuad
    ? subtractQuadFromPolyline(line, captions.captionBackgroundQuad)
    : [line]
  const full = [...shape.full, ...leaderLinesPath, ...shape.stubs]
  return {
    ...shape,
    ends: [
      ...(isBarOnLeaderLine(start.style) ? [] : shape.startCap),
      ...(isBarOnLeaderLine(end.style) ? [] : shape.endCap),
    ],
    full,
    leaderLines,
    leaderLinesPath,
    maskedLine: flipped ? shape.stubs : captionLinePieces.flatMap((piece) => pointsToPath(piece)),
    captionLinePieces,
    lineIntersections: leaderLines.flatMap((leader) => lineIntersection(...line, ...segmentOf(leader)) ?? []),
    mainCaptionCenter: helpers.captionCenterPoint,
    arrowStart,
    arrowEnd,
    hitPath: helpers.armPath ? [...full, ...helpers.armPath] : full,
  }
}

/** A measured distance between two points, drawn beside them. */
export function lengthGeometry(): UnboundGeometry<MeasurementGeometry<LengthDrawable, LengthCaptions>> {
  const pagePath = createPagePath()
  const captions = rememberCaptions(getLengthCaption)
  const drawn = memoizeLast(getLengthLine)
  const covered = memoizeLast((path: Path, strokeWidth: number, quad: Quad | undefined) => {
    const strokes = strokePolylines(pathToPolygons(path), strokeWidth / 2)
    return quad ? clipperUnion(strokes, [toFixedPointPoints(quadToPoints(quad))]) : strokes
  })
  const bounds = memoizeLast(fixedPolygonsBounds)
  const ends = memoizeLast(firstTwoPoints)
  const snapTargets = memoizeLast(
    (
      vertices: readonly Point[],
      { line, lineIntersections, mainCaptionCenter }: LengthDrawable,
      hasCaption: boolean,
    ): SnapPoint[] => [
      averagePoint(segmentOf(line)),
      ...(hasCaption ? [{ ...mainCaptionCenter, type: 'caption' }] : []),
      ...lineIntersections,
      ...vertices,
    ],
  )

  const drawable = (annotation: AnnotationRecord) =>
    drawn(
      pagePath(annotation),
      strokeWidthOf(annotation),
      annotation.startStyle,
      annotation.endStyle,
      annotation.lengthOffset ?? 0,
      captions(annotation),
    )
  const polygon = (annotation: AnnotationRecord) =>
    covered(drawable(annotation).hitPath, strokeWidthOf(annotation), captions(annotation).captionBackgroundQuad)
  const vertices = (annotation: AnnotationRecord) => ends(pagePath(annotation))
  return {
    captions,
    drawable,
    polygon,
    boundingBox: (annotation) => bounds(polygon(annotation)),
    flushBoundingBox: (annotation) => pathBounds(pagePath(annotation)),
    extendedBoundingBox(annotation, zoom) {
      const box = inflateRect(pathBounds(drawable(annotation).hitPath), strokeWidthOf(annotation) / 2)
      const { captionBackgroundQuad: quad, mainCaptionHelpers } = captions(annotation)
      if (!quad) return box
      const stem = mainCaptionHelpers.stem(zoom)
      return extendRectToPointsMut(copyRect(unionRects(box, quadToRect(quad))), stem ? [stem.start, stem.end] : [])
    },
    vertices,
    snapPoints: (annotation) =>
      snapTargets(vertices(annotation), drawable(annotation), captions(annotation).captionWidth > 0),
  }
}
