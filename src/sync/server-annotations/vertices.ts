import { pointsBoxPath } from '@/annotations/geometry/hyperlinks'
import type { AnnotationRecord } from '@/annotations/records'
import type { AnnotationType } from '@/annotations/vocabulary'
import { BadInputError } from '@/core/errors'
import {
  type CubicCommand,
  ellipseCornersFromPath,
  ellipsePath,
  type Path,
  type PathCommand,
  pathBounds,
  pathCommands,
  verticesToPath,
} from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { type EdgeRect, rectFromPoints, rectToArray } from '@/core/geometry/rectangles'
import { roundTo } from '@/core/values/numbers'

const { M, L, C, Z } = pathCommands

type Vertices = readonly number[]
/** Runs of a stroke's path by turns: straight ones as points, curved ones as end and two control points. */
type InkVertices = readonly (readonly (readonly Vertices[])[])[]

/** A markup's shape as the server's records of PDF documents carry it: in one of two fields, or in none. */
export interface ApiVertices {
  readonly vertices?: Vertices | null
  readonly inkVertices?: InkVertices | null
}

interface VertexCodec {
  write(annotation: ShapeFields): ApiVertices
  read(shape: ApiVertices, options: { readonly isFilled: boolean }): ShapeFields
}

type ShapeFields = Pick<AnnotationRecord, 'geometry' | 'bounds'>
type EndedCommand = Exclude<PathCommand, { type: 'Z' }>

const isEnded = (command: PathCommand): command is EndedCommand => command.type !== 'Z'

/** Shapes that are one flat list of numbers. */
const flatCodec = (toVertices: (path: Path) => number[], toPath: (vertices: Vertices) => Path): VertexCodec => ({
  write: ({ geometry }) => (geometry?.length ? { vertices: toVertices(geometry) } : {}),
  read: ({ vertices }) => (vertices?.length ? { geometry: toPath(vertices) } : {}),
})

const endPoints = (path: Path): number[] => path.filter(isEnded).flatMap(({ x, y }) => [roundTo(x), roundTo(y)])

const openPath = flatCodec(endPoints, (vertices) => verticesToPath(vertices, false))
const closedPath = flatCodec(endPoints, (vertices) => verticesToPath(vertices))

const corners = ([left = 0, top = 0, right = 0, bottom = 0]: Vertices): [Point, Point] => [
  { x: left, y: top },
  { x: right, y: bottom },
]

function boxPath(vertices: Vertices): Path {
  const { left, top, right, bottom }: EdgeRect = rectFromPoints(...corners(vertices))
  return [M(left, top), L(left, bottom), L(right, bottom), L(right, top), Z()]
}

const boxVertices = (path: Path) => rectToArray(pathBounds(path))

const box = flatCodec(boxVertices, boxPath)
const linkBox = flatCodec(boxVertices, (vertices) => pointsBoxPath(...corners(vertices)))

const ellipse = flatCodec(
  (path) => ellipseCornersFromPath(path).flatMap(({ x, y }) => [x, y]),
  (vertices) => ellipsePath(...corners(vertices)),
)

/** The corners of each marked line of text, the last corner first. */
const markedLines = flatCodec(
  (path) => {
    const points = path.filter(isEnded)
    return chunks(points, 4).flatMap((quad) => quad.reverse().flatMap(({ x, y }) => [roundTo(x), roundTo(y)]))
  },
  (vertices) => chunks(vertices, 8).flatMap((quad) => verticesToPath(chunks(quad, 2).reverse().flat())),
)

const textBox: VertexCodec = {
  write: ({ bounds }) => (bounds ? { vertices: rectToArray(bounds) } : {}),
  read: ({ vertices }) => (vertices?.length ? { bounds: rectFromPoints(...corners(vertices)) } : {}),
}

const strokes: VertexCodec = {
  write: ({ geometry }) => (geometry?.length ? { inkVertices: [splitSubpaths(geometry).map(writeRuns)] } : {}),
  read({ inkVertices }, { isFilled }) {
    if (!inkVertices?.length) return {}
    return {
      geometry: inkVertices.flat().flatMap((runs) => {
        const path = runs.flatMap((run, index) => (index % 2 === 0 ? readStraightRun(run, index) : readCurvedRun(run)))
        return isFilled && path.length > 0 ? [...path, Z()] : path
      }),
    }
  },
}

function splitSubpaths(path: Path): PathCommand[][] {
  const subpaths: PathCommand[][] = []
  for (const command of path) {
    const current = subpaths.at(-1)
    if (current && command.type !== 'M') current.push(command)
    else subpaths.push([command])
  }
  return subpaths
}

function writeRuns(subpath: Path): number[][] {
  const runs: number[][] = [[]]
  for (const command of subpath.filter(isEnded)) {
    const isCurve = command.type === 'C'
    // Curves stand at the odd places, so a run ends wherever the kind changes.
    if (isCurve !== (runs.length % 2 === 0)) runs.push([])
    runs.at(-1)?.push(...(isCurve ? curveNumbers(command) : [roundTo(command.x), roundTo(command.y)]))
  }
  return runs
}

const curveNumbers = ({ x, y, x1, y1, x2, y2 }: CubicCommand) => [x, y, x1, y1, x2, y2].map((value) => roundTo(value))

const readStraightRun = (run: Vertices, index: number): Path => verticesToPath(run, false, index === 0)

function readCurvedRun(run: Vertices): Path {
  if (run.length % 6 !== 0) throw new BadInputError('BAD_INPUT_VERTICES', 'Curves must have six numbers each')
  return chunks(run, 6).map(([x = 0, y = 0, x1 = 0, y1 = 0, x2 = 0, y2 = 0]) => C(x1, y1, x2, y2, x, y))
}

function chunks<T>(items: readonly T[], size: number): T[][] {
  const result: T[][] = []
  for (let start = 0; start < items.length; start += size) result.push(items.slice(start, start + size))
  return result
}

/** What lies in the file itself has its shape there. */
const none: VertexCodec = { write: () => ({}), read: () => ({}) }

export const VERTEX_CODECS: Readonly<Record<AnnotationType, VertexCodec>> = {
  text: textBox,
  ink: strokes,
  tape: strokes,
  rectangle: box,
  rectangleArea: box,
  image: box,
  snapshot: box,
  cloud: box,
  hyperlink: linkBox,
  ellipse,
  textStrike: markedLines,
  textSquiggly: markedLines,
  textHighlight: markedLines,
  textUnderline: markedLines,
  polyLine: openPath,
  polyLength: openPath,
  line: openPath,
  length: openPath,
  polygon: closedPath,
  area: closedPath,
  callout: closedPath,
  stamp: closedPath,
  note: closedPath,
  documentReference: none,
  documentDereference: none,
}

/** The same corners as `vertices`, for the server's projects, which keep only marked lines of text so. */
export const markedLineVertices = (annotation: ShapeFields): Vertices => markedLines.write(annotation).vertices ?? []
export const markedLinePath = (vertices: Vertices): Path | undefined =>
  markedLines.read({ vertices }, NOT_FILLED).geometry

const NOT_FILLED = { isFilled: false }
