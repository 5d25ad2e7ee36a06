/*
 * Builds the geometry of measured polylines and of measured areas. Both derive a page path and,
 * separately, captions from the record, and combine the two in the drawable, the hit polygon and
 * the boxes. Caption backgrounds cut gaps into a segmented line, and they are added to the polygon
 * so that a caption can be hit like the shape itself. An area with too few corners borrows the
 * captions and the interrupted line of a polyline until it is finished. The remembered steps live
 * in the closure that each factory call creates, so they are not shared between two geometries.
 */
import { memoizeLast } from '@/core/async/calls'
import type { QuarterTurns } from '@/core/geometry/angles'
import { type Path, pathBounds, pointsToPath, transformPathRaw } from '@/core/geometry/path-commands'
import { centroid, type Point, pointsNearlyEqual } from '@/core/geometry/points'
import { fixedPolygonsBounds, type Polygons, pathToPoints } from '@/core/geometry/polygons'
import { joinPolylines, subtractQuadsFromPolyline } from '@/core/geometry/polylines'
import { type Quad, quadToRect } from '@/core/geometry/quads'
import { type EdgeRect, inflateRect, rectFromPoints, rectsOverlap, unionRects } from '@/core/geometry/rectangles'
import { strokeOutline } from '@/core/geometry/stroke-outlines'
import { lineWidthOf } from '../appearance'
import { createCaptionHelpers } from '../measurement/caption-placement'
import { getCaptionFontSize, getCaptionLines, scaledArea, scaledPerimeter } from '../measurement/captions'
import type { MeasurementScale } from '../measurement/scales'
import type { AnnotationRecord } from '../records'
import type { MeasurementGeometry, SnapPoint, UnboundGeometry } from './annotation-geometry'
import {
  captionPoint,
  coverQuads,
  getLengthCaptionLines,
  getPolyLengthCaptions,
  includeStem,
  type MeasuredShapeCaptions,
  rememberCaptions,
  type SegmentLine,
} from './measured-captions'
import { createPagePath, pathOf, strokePathPolygons, withoutClosing } from './shapes'

export interface MeasuredShapeDrawable {
  /**
   * The whole path, without gaps.
   */
  readonly path: Path
  /** Interrupted under the captions of its segments. */
  readonly strokePath: Path
  readonly lines: readonly SegmentLine[]
}

export type MeasuredShapeGeometry = MeasurementGeometry<MeasuredShapeDrawable, MeasuredShapeCaptions>

/**
 * Segments without a visible label have no helpers and are skipped, so positions in this list need
 * not match those of the lines.
 */
const segmentQuads = ({ segmentCaptionHelpers }: MeasuredShapeCaptions): Quad[] =>
  segmentCaptionHelpers.flatMap((helpers) => (helpers ? [helpers.backgroundQuad] : []))

const allQuads = (captions: MeasuredShapeCaptions): Quad[] =>
  captions.mainCaptionBackgroundQuad
    ? [...segmentQuads(captions), captions.mainCaptionBackgroundQuad]
    : segmentQuads(captions)

/**
 * Cuts each line on its own, then joins the pieces that meet. Without the joining, a corner would
 * be two loose line ends instead of one continuous stroke. For M0 0L200 0L200 200 with both labels
 * shown, four pieces become three, the middle one passing through the corner.
 */
function segmentedDrawable(path: Path, captions: MeasuredShapeCaptions): MeasuredShapeDrawable {
  const covers = segmentQuads(captions).map((quad) => ({ quad, box: quadToRect(quad) }))
  const pieces = captions.lines.flatMap((line) => {
    // Of the captions of a long measurement, only a few come near each of its lines.
    const lineBox = rectFromPoints(...line.path)
    // Every caption is considered, not just the line's own, because a caption that was moved may
    // lie across another line. The boxes only preselect: a slanted quad can fill less than its
    // box, and the subtraction works with the quad itself.
    const quads = covers.filter(({ box }) => rectsOverlap(lineBox, box)).map(({ quad }) => quad)
    return subtractQuadsFromPolyline(line.path, quads)
  })
  return { path, strokePath: joinPolylines(pieces).flatMap((piece) => pointsToPath(piece)), lines: captions.lines }
}

/** Lengths along a polyline, and perimeters. */
export function polyLengthGeometry(): UnboundGeometry<MeasuredShapeGeometry> {
  const pagePath = createPagePath()
  const captions = rememberCaptions((annotation, scale, turns) => {
    // Done inside the remembered function, so the points are transformed anew only when an input
    // of the captions has changed.
    const points = pathToPoints(transformPathRaw(pathOf(annotation), annotation.matrix))
    const lines = getLengthCaptionLines(annotation, points, scale)
    return getPolyLengthCaptions(annotation, points, scale, turns, lines)
  })
  const drawn = memoizeLast(segmentedDrawable)
  const covered = memoizeLast((path: Path, strokeWidth: number, shown: MeasuredShapeCaptions) =>
    coverQuads(strokePathPolygons(path, strokeWidth), allQuads(shown)),
  )
  const bounds = memoizeLast(fixedPolygonsBounds)
  // Half of the stroke lies on either side of the path: with a width of 4, a line from 0,0 to
  // 200,0 gives a box from -2 to 202 across and from -2 to 2 down.
  const strokeBounds = memoizeLast((path: Path, strokeWidth: number) => inflateRect(pathBounds(path), strokeWidth / 2))
  // Counts only segment captions still at their default place. One that was dragged away, and the
  // main caption wherever it is, leave this box as it was.
  const boundsWithCaptionsInPlace = memoizeLast((rect: EdgeRect, { segmentCaptionHelpers }: MeasuredShapeCaptions) =>
    unionRects(
      rect,
      ...segmentCaptionHelpers.flatMap((helpers) =>
        helpers && pointsNearlyEqual(helpers.offset, { x: 0, y: 0 }) ? [quadToRect(helpers.backgroundQuad)] : [],
      ),
    ),
  )
  // The middles are those of the lines, not of their labels, so they stay when a label is moved.
  // Corners are passed on as path commands, whose type serves as the type of the snap point.
  const snapTargets = memoizeLast((path: Path, shown: MeasuredShapeCaptions): readonly SnapPoint[] => [
    ...shown.lines.map(({ center }) => ({ ...center, type: 'middle' })),
    ...shown.segmentCaptionHelpers.flatMap(captionPoint),
    ...captionPoint(shown.mainCaptionHelpers),
    ...withoutClosing(path),
  ])

  const polygon = (annotation: AnnotationRecord) =>
    covered(pagePath(annotation), lineWidthOf(annotation), captions(annotation))
  const pathBox = (annotation: AnnotationRecord) => strokeBounds(pagePath(annotation), lineWidthOf(annotation))
  return {
    captions,
    drawable: (annotation) => drawn(pagePath(annotation), captions(annotation)),
    polygon,
    boundingBox: (annotation) => boundsWithCaptionsInPlace(pathBox(annotation), captions(annotation)),
    // Taken from the hit polygon, so it takes in all shown captions, including those that
    // boundingBox leaves out.
    selectionBoundingBox: (annotation) => bounds(polygon(annotation)),
    // Covers the stroke, all caption backgrounds and the stem of the main caption. The stem
    // depends on the zoom, so this box is worked out on each call.
    extendedBoundingBox(annotation, zoom) {
      const shown = captions(annotation)
      const box = unionRects(pathBox(annotation), ...allQuads(shown).map(quadToRect))
      return includeStem(box, shown.mainCaptionHelpers, zoom)
    },
    flushBoundingBox: (annotation) => pathBounds(pagePath(annotation)),
    vertices: (annotation) => withoutClosing(pagePath(annotation)),
    snapPoints: (annotation) => snapTargets(pagePath(annotation), captions(annotation)),
  }
}

function getAreaCaptionLines(annotation: AnnotationRecord, points: readonly Point[], scale: MeasurementScale) {
  if (annotation.captionDisplay === 'Hide') return []
  const { type, strokeWidth, version } = annotation
  return getCaptionLines({
    measurementScale: scale,
    captionSectionVisibilities: annotation.captionSectionVisibility,
    captionLabel: annotation.captionLabel,
    // Perimeter and area are handed over as functions, so neither is calculated unless
    // getCaptionLines asks for it.
    getPerimeterValue: () => scaledPerimeter(points, scale, true),
    // Fewer than three points enclose nothing and give undefined rather than 0. A missing or zero
    // stroke width counts as 1, which matters where the width enters the result, as for a version
    // 2 rectangle: 200 by 100 is then measured as 201 by 101.
    getAreaValue: () => (points.length < 3 ? undefined : scaledArea(scale, points, type, strokeWidth || 1, version)),
    depthValue: annotation.depth,
    depthUnit: annotation.depthUnit,
  })
}

/** Two corners and the closing command: while it is being drawn, an area shows the length of its first side. */
const isUnfinished = (path: Path) => path.length < 4

function getAreaCaptions(
  annotation: AnnotationRecord,
  scale: MeasurementScale,
  turns: QuarterTurns,
): MeasuredShapeCaptions {
  const path = transformPathRaw(pathOf(annotation), annotation.matrix)
  const points = pathToPoints(path)
  if (isUnfinished(path)) {
    // Overrides the record's own settings, so the first side is labelled on its line even where
    // segment captions are hidden. The empty list passed below means that no main caption is made.
    const plain = { ...annotation, segmentCaptionDisplay: 'Visible', segmentCaptionPlacement: 'Inline' } as const
    return getPolyLengthCaptions(plain, points, scale, turns, [])
  }
  const captionLines = getAreaCaptionLines(annotation, points, scale)
  const fontSize = getCaptionFontSize(annotation)
  // Made even when there are no lines of text, so helpers alone don't prove that a caption is
  // visible; the background quad does. Without that quad, a hidden caption adds nothing to the
  // polygon or the boxes.
  const mainCaptionHelpers = createCaptionHelpers({
    anchor: { type: 'point', point: centroid(points) },
    turns,
    offset: annotation.captionOffset,
    captionAngle: annotation.captionAngle,
    textLines: captionLines,
    fontSize,
  })
  return {
    lines: [],
    segmentCaptionHelpers: [],
    mainCaptionHelpers,
    mainCaptionFontSize: fontSize,
    captionLines,
    mainCaptionBackgroundQuad: captionLines.length ? mainCaptionHelpers.backgroundQuad : undefined,
  }
}

/** With a fill the whole shape counts, without it the border, measured generously towards the inside. */
function areaOutline(path: Path, strokeWidth: number, fill: AnnotationRecord['fill']): Polygons {
  // Counts commands, not corners: two corners and a closing command are enough to get an outline.
  if (path.length < 3) return []
  // With a width of 1 and no fill, the border counts from 0.5 outside the path to 1 inside it, so
  // a point 20 inside is missed.
  return strokeOutline(path, strokeWidth / 2, fill && fill !== 'none' ? 0 : -strokeWidth)
}

/** Areas of polygons and rectangles, and volumes. */
export function areaGeometry(): UnboundGeometry<MeasuredShapeGeometry> {
  const pagePath = createPagePath()
  const captions = rememberCaptions(getAreaCaptions)
  // A finished area keeps its border whole, because its only caption stands at the centroid and
  // not on a side.
  const drawn = memoizeLast((path: Path, shown: MeasuredShapeCaptions) =>
    isUnfinished(path) ? segmentedDrawable(path, shown) : { path, strokePath: path, lines: [] },
  )
  const outline = memoizeLast(areaOutline)
  const covered = memoizeLast((shape: Polygons, shown: MeasuredShapeCaptions) => coverQuads(shape, allQuads(shown)))
  const bounds = memoizeLast(fixedPolygonsBounds)
  // Kept apart from bounds although the function is the same: one is given the bare outline, the
  // other the outline with captions. Sharing a memory of one call, they would push out each
  // other's result whenever both boxes are asked for in turn.
  const selectionBounds = memoizeLast(fixedPolygonsBounds)
  const corners = memoizeLast(withoutClosing)

  const outlineOf = (annotation: AnnotationRecord) =>
    outline(pagePath(annotation), lineWidthOf(annotation), annotation.fill)
  const polygon = (annotation: AnnotationRecord) => covered(outlineOf(annotation), captions(annotation))
  // Leaves the captions out, so moving a caption or changing its text does not alter this box.
  const boundingBox = (annotation: AnnotationRecord) => bounds(outlineOf(annotation))
  const vertices = (annotation: AnnotationRecord) => corners(pagePath(annotation))
  return {
    captions,
    drawable: (annotation) => drawn(pagePath(annotation), captions(annotation)),
    polygon,
    boundingBox,
    selectionBoundingBox: (annotation) => selectionBounds(polygon(annotation)),
    extendedBoundingBox(annotation, zoom) {
      const { mainCaptionBackgroundQuad: quad, mainCaptionHelpers } = captions(annotation)
      const box = boundingBox(annotation)
      // The box may be the remembered one. It can be passed on because includeStem extends a copy
      // and leaves its argument unchanged.
      return includeStem(quad ? unionRects(box, quadToRect(quad)) : box, mainCaptionHelpers, zoom)
    },
    flushBoundingBox: (annotation) => pathBounds(pagePath(annotation)),
    vertices,
    snapPoints: (annotation) => [...captionPoint(captions(annotation).mainCaptionHelpers), ...vertices(annotation)],
  }
}
