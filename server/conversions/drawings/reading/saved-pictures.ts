// Notes of building norms, pipes, survey points: what only a special program knows. With each, it saves a picture for all
// others, in pieces that follow one another.

import {
  composeMatrices,
  IDENTITY_MATRIX,
  type Matrix2D,
  rotationMatrix,
  scaleMatrix,
  translationMatrix,
} from '@/core/geometry/matrices'
import { type Path, type PathCommand, pointsToPath, transformPathRaw } from '@/core/geometry/path-commands'
import { colorOf } from '../colours'
import { arcPath, circleArc, planeMatrix, type SpacePoint } from '../curves'
import { fontOf } from '../lettering/typefaces'
import type { Look, Shape } from '../records'

/** Has only what its kind needs. */
export interface SavedPiece {
  readonly graphicsType: number
  readonly value?: number
  readonly data?: Uint8Array
  readonly matrix?: Readonly<Record<'m00' | 'm10' | 'm01' | 'm11' | 'm03' | 'm13', number>>
  readonly points?: readonly SpacePoint[]
  readonly vertices?: readonly SpacePoint[]
  /** By the numbers of their corners */
  readonly faces?: readonly (readonly number[])[]
  readonly center?: SpacePoint
  readonly radius?: number
  readonly normal?: SpacePoint
  readonly startVectorDirection?: SpacePoint
  readonly sweepAngle?: number
}

/** The numbers by which files tell the kinds apart */
enum Piece {
  Circle = 2,
  Arc = 4,
  Polyline = 6,
  Polygon = 7,
  Shell = 9,
  Color = 14,
  Fill = 20,
  EndOfName = 21,
  TrueColor = 22,
  Width = 23,
  Into = 29,
  IntoAlso = 30,
  Back = 31,
  PolylineInSpace = 32,
  PlainText = 36,
  Text = 38,
}

/** Set by a piece, for all that follow */
type Style = Partial<Pick<Look, 'color' | 'width'>>

const FROM_LAYER = 0xc0
const FROM_BLOCK = 0xc1
const IN_CHANNELS = 0xc2

function readColor([blue = 0, green = 0, red = 0, kind]: Uint8Array): Look['color'] {
  if (kind === FROM_LAYER) return 'layer'
  if (kind === FROM_BLOCK) return 'block'
  return kind === IN_CHANNELS ? colorOf(red, green, blue) : blue
}

const readWidth = (value: number): Look['width'] =>
  value === 0xffffffff ? 'layer' : value < 1000 ? value / 100 : 'block'

/** Reads one value after the other. */
class Values {
  private at = 0
  private readonly view: DataView

  constructor({ buffer, byteOffset, length }: Uint8Array) {
    this.view = new DataView(buffer, byteOffset, length)
  }

  number(): number {
    this.at += 8
    return this.view.getFloat64(this.at - 8, true)
  }

  point(): SpacePoint {
    return { x: this.number(), y: this.number(), z: this.number() }
  }

  flag(): boolean {
    this.at += 4
    return this.view.getInt32(this.at - 4, true) !== 0
  }

  /** Ends with an empty letter, and fills four bytes at a time. */
  text(): string {
    let text = ''
    for (;;) {
      const code = this.view.getUint16(this.at, true)
      this.at += 2
      if (code === 0) break
      text += String.fromCharCode(code)
    }
    this.at = Math.ceil(this.at / 4) * 4
    return text
  }
}

function readText(data: Uint8Array, matrix: Matrix2D): Shape {
  const values = new Values(data)
  const [start, normal, direction] = [values.point(), values.point(), values.point()]
  const text = values.text()
  // How long the text is, and whether it has codes
  for (let index = 0; index < 2; index++) values.flag()
  const [height, width, slant] = [values.number(), values.number(), values.number(), values.number()] as const
  // Backwards, upside down, from top to bottom, and with lines
  for (let index = 0; index < 5; index++) values.flag()
  const [isBold, isItalic] = [values.flag(), values.flag(), values.flag(), values.flag()]
  const [family, file] = [values.text(), values.text()]
  return {
    kind: 'line',
    text,
    place: composeMatrices(
      scaleMatrix(1, normal.z < 0 ? -1 : 1),
      rotationMatrix(Math.atan2(direction.y, direction.x)),
      translationMatrix(start.x, start.y),
      matrix,
    ),
    ...{ start: { x: 0, y: 0 }, length: 0, before: 0, below: 0 },
    font: fontOf(family || file, isBold, isItalic),
    ...{ height, width: width || 1, slant },
  }
}

function readLines(piece: SavedPiece): Path | undefined {
  const { points, center, radius = 0, normal, startVectorDirection: start, sweepAngle = 0 } = piece
  switch (piece.graphicsType) {
    case Piece.Polyline:
    case Piece.PolylineInSpace:
      return points && pointsToPath(points)
    case Piece.Polygon:
      return points && pointsToPath(points, true)
    case Piece.Circle:
      return center && normal && transformPathRaw(circleArc(center, radius), planeMatrix(normal, center.z))
    case Piece.Arc: {
      const from = start ? Math.atan2(start.y, start.x) : 0
      return center && arcPath(center, { x: radius, y: 0 }, { x: 0, y: radius }, from, from + sweepAngle)
    }
  }
  return undefined
}

/** Some programs save but their own name, in a box. */
const isMereName = (pieces: readonly SavedPiece[]) =>
  pieces[0]?.graphicsType === Piece.PlainText && pieces.at(-1)?.graphicsType === Piece.EndOfName

const isSamePlace = (end: PathCommand | undefined, start: PathCommand | undefined): boolean =>
  start?.type === 'M' && end !== undefined && end.type !== 'Z' && end.x === start.x && end.y === start.y

export function readSavedPicture(pieces: readonly SavedPiece[]): Shape[] {
  if (isMereName(pieces)) return []
  const shapes: (Shape & Style)[] = []
  const outer: Matrix2D[] = []
  let matrix = IDENTITY_MATRIX
  let isFilled = false
  let style: Style = {}
  let line: PathCommand[] = []
  const draw = (path: Path) => {
    const [start, ...rest] = transformPathRaw(path, matrix)
    const last = shapes.at(-1)
    const continues = last && 'path' in last && last.path === line && last.color === style.color
    // Frames come side by side.
    if (continues && last.width === style.width && isSamePlace(line.at(-1), start)) line.push(...rest)
    else if (start) {
      line = [start, ...rest]
      shapes.push({ ...style, kind: 'stroke', path: line })
    }
  }
  for (const piece of pieces) {
    const { graphicsType: type, value = 0, data, vertices = [], faces = [] } = piece
    if (type === Piece.Color) style = { ...style, color: value === 256 ? 'layer' : value === 0 ? 'block' : value }
    else if (type === Piece.TrueColor && data) style = { ...style, color: readColor(data) }
    else if (type === Piece.Width) style = { ...style, width: readWidth(value) }
    else if (type === Piece.Fill) isFilled = value === 1
    else if ((type === Piece.Into || type === Piece.IntoAlso) && piece.matrix) {
      const { m00, m10, m01, m11, m03, m13 } = piece.matrix
      outer.push(matrix)
      matrix = composeMatrices([m00, m10, m01, m11, m03, m13], matrix)
    } else if (type === Piece.Back) matrix = outer.pop() ?? IDENTITY_MATRIX
    else if (type === Piece.Text && data) shapes.push({ ...style, ...readText(data, matrix) })
    else if (type === Piece.Shell) {
      for (const face of faces) {
        const outline = pointsToPath(
          face.flatMap((index) => vertices[index] ?? []),
          true,
        )
        if (isFilled) shapes.push({ ...style, kind: 'area', path: transformPathRaw(outline, matrix) })
        else draw(outline)
      }
    } else {
      const lines = readLines(piece)
      if (lines) draw(lines)
    }
  }
  return shapes
}
