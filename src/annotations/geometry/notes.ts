/*
 * Draws a note as a fixed icon centred on the first point of its path. The record's matrix moves
 * only that point and never scales the icon. The drawable, the bounding box and the hit polygon
 * all start from this same place, so they stay together when the note moves.
 */
import { memoizeLast } from '@/core/async/calls'
import { normalizeQuarterTurns, type QuarterTurns } from '@/core/geometry/angles'
import {
  composeMatrices,
  flipVerticalMatrix,
  type Matrix2D,
  quarterTurnMatrix,
  transformPoint,
  translationMatrix,
} from '@/core/geometry/matrices'
import { type Path, parseSvgPath, transformPath } from '@/core/geometry/path-commands'
import { ORIGIN, type Point } from '@/core/geometry/points'
import { rectToFixedPolygons } from '@/core/geometry/polygons'
import { squareAroundPoint } from '@/core/geometry/rectangles'
import type { AnnotationRecord } from '../records'
import type { PathGeometry, UnboundGeometry } from './annotation-geometry'
import { pathOf } from './shapes'

const ICON_SIZE = 20

/** A sheet with a turned-up corner. Notes have a fill and no stroke, so the written lines are holes. */
const ICON = parseSvgPath(
  [
    'M2.5 0L17.5 0C18.9 0 20 1.1 20 2.5L20 11L13.5 11C12.1 11 11 12.1 11 13.5L11 20L2.5 20C1.1 20 0 18.9 0 17.5L0 2.5C0 1.1 1.1 0 2.5 0Z',
    'M12.5 19.6L12.5 13.5C12.5 12.9 12.9 12.5 13.5 12.5L19.6 12.5Z',
    'M4 4.2L4 5.8L16 5.8L16 4.2Z',
    'M4 8.2L4 9.8L12 9.8L12 8.2Z',
  ].join(''),
)

/**
 * An empty path, or one that begins with a closing command, has no point to offer and falls back
 * to the origin.
 */
function anchorOf(path: Path): Point {
  const [anchor] = path
  return anchor && anchor.type !== 'Z' ? anchor : ORIGIN
}

const placeOf = (path: Path, matrix: Matrix2D) => transformPoint(anchorOf(path), matrix)

/** Of one size wherever the note goes, and upright on a page that is shown turned. */
function placeIcon(path: Path, turns: QuarterTurns, matrix: Matrix2D) {
  const place = placeOf(path, matrix)
  // For a place at 100,50 the icon is shifted by 90,40, which puts its middle on the place.
  // Turning and flipping about that same point then keep it there.
  const ontoPage = composeMatrices(
    translationMatrix(place.x - ICON_SIZE / 2, place.y - ICON_SIZE / 2),
    quarterTurnMatrix(normalizeQuarterTurns(-turns), place),
    flipVerticalMatrix(place),
  )
  return transformPath(ICON, ontoPage)
}

export function noteGeometry(): UnboundGeometry<PathGeometry> {
  const icon = memoizeLast(placeIcon)
  // Needs no turns: a square turned by quarters about its centre covers the same square.
  const box = memoizeLast((path: Path, matrix: Matrix2D) => squareAroundPoint(placeOf(path, matrix), ICON_SIZE))
  const polygons = memoizeLast(rectToFixedPolygons)

  const boundingBox = (annotation: AnnotationRecord) => box(pathOf(annotation), annotation.matrix)
  return {
    drawable: (annotation) => icon(pathOf(annotation), annotation.turns, annotation.matrix),
    // The whole square is hit, including the icon's holes and cut corner.
    polygon: (annotation) => polygons(boundingBox(annotation)),
    boundingBox,
  }
}
