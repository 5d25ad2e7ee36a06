/*
 * Lays out a measured length: the line moved off its two points, the leader lines, the heads and
 * the caption. The caption comes first, because the width of its text decides whether arrows flip
 * and where the line is interrupted. getLengthLine then builds the drawing from the page path and
 * that caption, and the hit polygon, boxes and snap points are derived from both. The remembered
 * results belong to one call of lengthGeometry and are not shared between calls.
 */
import { memoizeLast } from '@/core/async/calls'
import type { QuarterTurns } from '@/core/geometry/angles'
import {
  type Path,
  type PathCommand,
  pathBounds,
  pathCommands,
  pointsToPath,
  transformPathRaw,
} from '@/core/geometry/path-commands'
import { averagePoint, ORIGIN, type Point, pointDistance } from '@/core/geometry/points'
import { fixedPolygonsBounds, pathToPolygons } from '@/core/geometry/polygons'
import { subtractQuadFromPolyline } from '@/core/geometry/polylines'
import { type Quad, quadToRect } from '@/core/geometry/quads'
import { inflateRect, unionRects } from '@/core/geometry/rectangles'
import { lineIntersection, type Segment } from '@/core/geometry/segments'
import { strokePolylines } from '@/core/geometry/stroke-outlines'
import { lineWidthOf } from '../appearance'
import { type CaptionHelpers, createCaptionHelpers } from '../measurement/caption-placement'
import { getCaptionFontSize } from '../measurement/captions'
import type { MeasurementScale } from '../measurement/scales'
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
import { firstTwoPoints } from './lines'
import {
  captionPoint,
  coverQuads,
  getLengthCaptionLines,
  includeStem,
  type MainCaption,
  rememberCaptions,
} from './measured-captions'
import { createPagePath, pathOf } from './shapes'

const { MVec2, LVec2 } = pathCommands

/** Heads mark measured points here: they keep their size on short lines. */
const FULL_HEADS = { preventShrinking: true }

/** What a length caption needs besides its text to fit between the heads, in stroke widths. */
const LENGTH_LIFT_MARGIN_FACTOR = 0.5

/** A length always ends in a mark, if only a bar. */
function toMeasurementEnd(style: LineEndStyle): LineEndStyle {
  // Anything falsy, such as the 0 or null that records may hold, becomes a bar as well. Names not
  // listed here pass through unchanged.
  if (!style || style === 'none' || style === 'butt') return 'measurementButt'
  return style === 'slash' ? 'measurementSlash' : style
}

/**
 * Only these two have a reversed form to flip to.
 */
const isArrow = (style: LineEndStyle) => style === 'closedArrow' || style === 'openArrow'

export interface LengthCaptions extends MainCaption {
  readonly mainCaptionHelpers: CaptionHelpers
  /** The text leaves the arrows too little room: they point inwards from outside. */
  readonly flipped: boolean
}

export interface LengthDrawable extends LineDrawable {
  /** The line where its caption doesn't cover it, or what leads to flipped arrows. */
  readonly maskedLine: Path
  /**
   * The drawn line, trimmed by its caps, without the part under the caption; one piece when there
   * is no caption. It is filled for flipped arrows too, although maskedLine then holds the stubs.
   */
  readonly captionLinePieces: readonly (readonly Point[])[]
  /** From each measured point to the drawn line, start first. */
  readonly leaderLines: readonly [Path, Path]
  /**
   * Both leader lines in one path, start first, including the bars or slashes that are drawn as
   * part of them.
   */
  readonly leaderLinesPath: Path
  /** Where the leader lines meet the drawn line. */
  readonly lineIntersections: readonly Point[]
  /**
   * Contains the line without the gap for the caption, and the caption's arm if it has one, so
   * pointing between the pieces still hits.
   */
  readonly hitPath: Path
}

/**
 * An empty path gives a segment of no length at 0, 0, and a single point serves as both ends, so
 * callers need no check.
 */
const segmentOf = (path: Path): Segment => {
  const [start, end = start] = firstTwoPoints(path)
  const point = start ?? { x: 0, y: 0 }
  return [point, end ?? point]
}

/**
 * The direction is a quarter turn from the line: (0, 0) to (10, 0) gives (0, 1). Points that
 * coincide have no direction and give the zero vector, which avoids dividing by zero and makes any
 * offset move nothing.
 */
function unitNormal([from, to]: Segment): Point {
  const length = pointDistance(from, to)
  return length === 0 ? ORIGIN : { x: (from.y - to.y) / length, y: (to.x - from.x) / length }
}

const movePoint = (point: Point, direction: Point, distance: number): Point => ({
  x: point.x + direction.x * distance,
  y: point.y + direction.y * distance,
})

/** Runs from the measured point to the drawn line, and a little past it when the two lie apart. */
function leaderLine(
  measured: Segment,
  drawn: Segment,
  strokeWidth: number,
  leaderLength: number,
  index: 0 | 1,
): PathCommand[] {
  // The part past the line is at most two stroke widths and never longer than the offset itself.
  // With a stroke of 2, an offset of 20 gives 4 and an offset of 3 gives 3.
  const excess = Math.abs(leaderLength) < 0.01 ? 0 : Math.min(Math.abs(leaderLength), 2 * strokeWidth)
  // The sign carries the excess away from the measured point on either side: at an offset of -20
  // and a stroke of 2 the line ends at -24.
  const end = movePoint(drawn[index], unitNormal(measured), Math.sign(leaderLength) * excess)
  return [MVec2(measured[index]), LVec2(end)]
}

function getLengthCaption(annotation: AnnotationRecord, scale: MeasurementScale, turns: QuarterTurns): LengthCaptions {
  // The matrix is applied before measuring, so the length, the anchor and the heads are all in
  // page coordinates.
  const measured = segmentOf(transformPathRaw(pathOf(annotation), annotation.matrix))
  const [start, end] = measured
  const strokeWidth = lineWidthOf(annotation)
  const length = pointDistance(start, end)
  // With FULL_HEADS the length has no influence: a stroke of 2 gives 16 × cos 30°, about 13.86,
  // however short the line.
  const headHeight = arrowHeadHeight(strokeWidth, length, FULL_HEADS)
  const captionLines = getLengthCaptionLines(annotation, measured, scale)
  const mainCaptionFontSize = getCaptionFontSize(annotation)
  const mainCaptionHelpers = createCaptionHelpers({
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
    fontSize: mainCaptionFontSize,
    arrowHeadHeight: headHeight,
  })
  // A caption without width gets no quad, and then nothing is cut from the line or added to the
  // boxes. The width also decides on flipping: with a stroke of 2 the limit is 2.5 × 13.86 = 34.6,
  // so a length of 100 flips beside a caption of 70 but not beside one of 60.
  const captionWidth = mainCaptionHelpers.backgroundDimensions.x
  return {
    captionLines,
    mainCaptionFontSize,
    mainCaptionHelpers,
    mainCaptionBackgroundQuad: captionWidth > 0 ? mainCaptionHelpers.backgroundQuad : undefined,
    flipped: length - captionWidth < 2.5 * headHeight,
  }
}

interface DrawnEnd {
  readonly style: LineEndStyle
  readonly mode: LineEndMode
}

/** Open arrows touch the leader lines with their tips: their strokes would reach beyond them. */
function drawnEnd(style: LineEndStyle, flipped: boolean): DrawnEnd {
  if (style === 'openArrow') {
    // Each mode shifts the tip by one stroke width. On a line from 0 to 100 with a stroke of 2,
    // flipped tips lie at -2 and 102, the others at 2 and 98.
    return flipped ? { style: 'reversedOpenArrow', mode: 'flipped' } : { style, mode: 'none' }
  }
  // Other styles keep their shape and stay exactly on the drawn end.
  return { style: flipped && style === 'closedArrow' ? 'reversedClosedArrow' : style, mode: 'normal' }
}

/**
 * These two caps lie across the end of the leader line, so they are drawn with it instead of with
 * the heads.
 */
const isBarOnLeaderLine = (style: LineEndStyle) => style === 'measurementButt' || style === 'measurementSlash'

function getLengthLine(
  path: Path,
  strokeWidth: number,
  startStyle: LineEndStyle,
  endStyle: LineEndStyle,
  lengthOffset: number,
  captions: LengthCaptions,
): LengthDrawable {
  const arrowStart = toMeasurementEnd(startStyle)
  const arrowEnd = toMeasurementEnd(endStyle)
  // Both ends have to be arrows. This is tested after the styles are replaced, so an end without a
  // style counts as a bar and keeps the other arrow from flipping.
  const flipped = captions.flipped && isArrow(arrowStart) && isArrow(arrowEnd)
  const start = drawnEnd(arrowStart, flipped)
  const end = drawnEnd(arrowEnd, flipped)

  const measured = segmentOf(path)
  const normal = unitNormal(measured)
  // Both ends move by the same vector, which keeps the drawn line parallel to the measured one:
  // (0, 0) to (100, 0) with an offset of 20 becomes (0, 20) to (100, 20).
  const drawn: Segment = [movePoint(measured[0], normal, lengthOffset), movePoint(measured[1], normal, lengthOffset)]
  const shape = lineWithEnds(pointsToPath(drawn), strokeWidth, {
    ...FULL_HEADS,
    startStyle: start.style,
    endStyle: end.style,
    startMode: start.mode,
    endMode: end.mode,
  })

  // With a bar the leader line stops at the drawn line and the cap follows in the same path. With
  // other ends it runs a little past the line.
  const leaderLineAt = (index: 0 | 1, style: LineEndStyle, cap: Path): PathCommand[] =>
    isBarOnLeaderLine(style)
      ? [MVec2(measured[index]), LVec2(drawn[index]), ...cap]
      : leaderLine(measured, drawn, strokeWidth, lengthOffset, index)
  const leaderLines = [leaderLineAt(0, start.style, shape.startCap), leaderLineAt(1, end.style, shape.endCap)] as const
  const leaderLinesPath = leaderLines.flat()

  const { mainCaptionBackgroundQuad: background, mainCaptionHelpers } = captions
  // Taken from the trimmed line, not from `drawn`, so that the pieces beside the caption don't run
  // into the heads.
  const line = segmentOf(shape.line)
  const captionLinePieces = background ? subtractQuadFromPolyline(line, background) : [line]
  // The stubs are added here because shape.full leaves them out.
  const full = [...shape.full, ...leaderLinesPath, ...shape.stubs]
  // The spread has to come first: `ends` and `full` below replace those of the shape. `ends` drops
  // the bars that the leader lines already carry.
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
    hitPath: [...full, ...(mainCaptionHelpers.armPath ?? [])],
  }
}

/** A measured distance between two points, drawn beside them. */
export function lengthGeometry(): UnboundGeometry<MeasurementGeometry<LengthDrawable, LengthCaptions>> {
  const pagePath = createPagePath()
  const captions = rememberCaptions(getLengthCaption)
  const drawn = memoizeLast(getLengthLine)
  // Strokes reach half their width to either side, hence the division. The caption's quad goes in
  // as well, so that the text belongs to the polygon.
  const covered = memoizeLast((path: Path, strokeWidth: number, quad: Quad | undefined) =>
    coverQuads(strokePolylines(pathToPolygons(path), strokeWidth / 2), quad ? [quad] : []),
  )
  const bounds = memoizeLast(fixedPolygonsBounds)
  const ends = memoizeLast(firstTwoPoints)
  const snapTargets = memoizeLast(
    (
      vertices: readonly Point[],
      { line, lineIntersections }: LengthDrawable,
      { mainCaptionBackgroundQuad, mainCaptionHelpers }: LengthCaptions,
    ): SnapPoint[] => [
      { ...averagePoint(segmentOf(line)), type: 'middle' },
      ...(mainCaptionBackgroundQuad ? captionPoint(mainCaptionHelpers) : []),
      ...lineIntersections,
      ...vertices,
    ],
  )

  // The path, the offset and the captions must come from the same annotation, since the captions
  // hold the flip and the gap for this very line. A missing offset leaves the line on its points.
  const drawable = (annotation: AnnotationRecord) =>
    drawn(
      pagePath(annotation),
      lineWidthOf(annotation),
      annotation.startStyle,
      annotation.endStyle,
      annotation.lengthOffset ?? 0,
      captions(annotation),
    )
  const polygon = (annotation: AnnotationRecord) =>
    covered(drawable(annotation).hitPath, lineWidthOf(annotation), captions(annotation).mainCaptionBackgroundQuad)
  // These are the measured points, not the ends of the line drawn beside them.
  const vertices = (annotation: AnnotationRecord) => ends(pagePath(annotation))
  return {
    captions,
    drawable,
    polygon,
    boundingBox: (annotation) => bounds(polygon(annotation)),
    // Covers just the measured points, without offset, stroke or caption.
    flushBoundingBox: (annotation) => pathBounds(pagePath(annotation)),
    extendedBoundingBox(annotation, zoom) {
      // Starts from the bounds of the path, grown by half a stroke, and not from the polygon. The
      // caption and its stem, which depends on the zoom, join only when there is a quad.
      const box = inflateRect(pathBounds(drawable(annotation).hitPath), lineWidthOf(annotation) / 2)
      const { mainCaptionBackgroundQuad: quad, mainCaptionHelpers } = captions(annotation)
      return quad ? includeStem(unionRects(box, quadToRect(quad)), mainCaptionHelpers, zoom) : box
    },
    vertices,
    snapPoints: (annotation) => snapTargets(vertices(annotation), drawable(annotation), captions(annotation)),
  }
}
