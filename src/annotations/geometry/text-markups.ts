import { memoizeLast } from '@/core/async/calls'
import { angleBetween } from '@/core/geometry/angles'
import { composeMatrices, type Matrix2D, rotationMatrix, translationFromPoint } from '@/core/geometry/matrices'
import {
  type Path,
  type PathCommand,
  pathCommands,
  pointsToPath,
  transformPathRaw,
} from '@/core/geometry/path-commands'
import { type Point, pointBeyond, pointDistance } from '@/core/geometry/points'
import { fixedPolygonsBounds, type Polygons } from '@/core/geometry/polygons'
import { lineWidthOf } from '../appearance'
import type { TextMarkupType } from '../kinds'
import type { AnnotationRecord } from '../records'
import type { PathGeometry, UnboundGeometry } from './annotation-geometry'
import { createPagePath, strokePathPolygons } from './shapes'

const { M, C } = pathCommands

interface MarkedLine {
  /** What is hit. */
  readonly line: Path
  readonly drawn: Path
}

/** The line of text between two corners, seen from its lower left corner on. */
type LineMarker = (c1: Point, c2: Point, c3: Point, c4: Point) => MarkedLine

const strike: LineMarker = (c1, c2, c3, c4) => {
  const middle = pointDistance(c1, c4) / 2
  const line = pointsToPath([pointBeyond(c1, c4, -middle), pointBeyond(c2, c3, -middle)])
  return { line, drawn: line }
}

const underline: LineMarker = (_c1, _c2, c3, c4) => {
  const line = pointsToPath([c4, c3])
  return { line, drawn: line }
}

const WAVE_LENGTH = 2
const WAVE_HEIGHT = 0.75

function squiggle(from: Point, to: Point): PathCommand[] {
  const length = pointDistance(from, to)
  if (length === 0) return []
  const count = Math.max(2, Math.floor(length / WAVE_LENGTH))
  const width = length / count
  const waves: PathCommand[] = [M(0, 0)]
  for (let index = 0; index < count; index++) {
    const start = index * width
    const height = index % 2 === 0 ? -WAVE_HEIGHT : WAVE_HEIGHT
    waves.push(C(start + WAVE_HEIGHT, height, start + width - WAVE_HEIGHT, height, start + width, 0))
  }
  const ontoLine: Matrix2D = composeMatrices(rotationMatrix(angleBetween(from, to)), translationFromPoint(from))
  return transformPathRaw(waves, ontoLine)
}

const squiggly: LineMarker = (_c1, _c2, c3, c4) => ({ line: pointsToPath([c4, c3]), drawn: squiggle(c4, c3) })

/** The path holds a quad for each line of text: a move, three lines and a close. */
function markLines(path: Path, marker: LineMarker): MarkedLine[] {
  const lines: MarkedLine[] = []
  for (let index = 0; index + 3 < path.length; index += 5) {
    const [c1, c2, c3, c4] = path.slice(index, index + 4)
    if (!c1 || !c2 || !c3 || !c4) break
    if (c1.type === 'Z' || c2.type === 'Z' || c3.type === 'Z' || c4.type === 'Z') break
    lines.push(marker(c1, c2, c3, c4))
  }
  return lines
}

const MARKERS: Readonly<Record<Exclude<TextMarkupType, 'textHighlight'>, LineMarker>> = {
  textStrike: strike,
  textUnderline: underline,
  textSquiggly: squiggly,
}

export const textMarkupGeometry = (type: keyof typeof MARKERS) => (): UnboundGeometry<PathGeometry> => {
  const pagePath = createPagePath()
  const marked = memoizeLast((path: Path) => markLines(path, MARKERS[type]))
  const drawn = memoizeLast((lines: MarkedLine[]): Path => lines.flatMap((line) => line.drawn))
  const stroked = memoizeLast(
    (lines: MarkedLine[], strokeWidth: number): Polygons =>
      lines.flatMap(({ line }) => strokePathPolygons(line, strokeWidth).slice(0, 1)),
  )
  const bounds = memoizeLast(fixedPolygonsBounds)

  const polygon = (annotation: AnnotationRecord) => stroked(marked(pagePath(annotation)), lineWidthOf(annotation))
  return {
    drawable: (annotation) => drawn(marked(pagePath(annotation))),
    polygon,
    boundingBox: (annotation) => bounds(polygon(annotation)),
  }
}
