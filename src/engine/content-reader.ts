import { composeMatrices, IDENTITY_MATRIX, type Matrix2D, transformXY } from '@/core/geometry/matrices'
import { type PathCommand, pathCommands } from '@/core/geometry/path-commands'
import { readContent } from './content'
import { Name, type PdfDictionary, type PdfInput } from './objects/values'
import { formMatrix } from './page'

/** A path as it was drawn, in the space of the outermost content. */
export interface DrawnPath {
  readonly path: readonly PathCommand[]
  /** Null where it isn't painted so. */
  readonly fill: string | null
  readonly fillOpacity: number
  readonly stroke: string | null
  readonly strokeOpacity: number
  readonly strokeWidth: number
  readonly dash: readonly number[]
  readonly multiply: boolean
}

export interface DrawnPicture {
  readonly picture: PdfDictionary
  readonly matrix: Matrix2D
}

export interface Drawing {
  readonly paths: readonly DrawnPath[]
  readonly pictures: readonly DrawnPicture[]
}

interface State {
  matrix: Matrix2D
  fill: string
  stroke: string
  fillOpacity: number
  strokeOpacity: number
  strokeWidth: number
  dash: readonly number[]
  multiply: boolean
}

const BLACK = '#000000'
const MAX_DEPTH = 10
/** Forms that draw forms that draw forms can multiply without end. */
const MAX_FORMS = 10_000

const hex = (...parts: readonly number[]) =>
  `#${parts
    .map((part) =>
      Math.round(Math.min(1, Math.max(0, part)) * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`

/** Colour components by their count: none, grey, RGB or CMYK. */
export function componentsToColour(components: readonly number[]): string | undefined {
  const [a, b, c, d] = components
  if (a === undefined) return undefined
  if (b === undefined || c === undefined) return hex(a, a, a)
  if (d === undefined) return hex(a, b, c)
  return hex((1 - a) * (1 - d), (1 - b) * (1 - d), (1 - c) * (1 - d))
}

const FILLS = new Set(['f', 'F', 'f*', 'B', 'B*', 'b', 'b*'])
const STROKES = new Set(['S', 's', 'B', 'B*', 'b', 'b*'])
const CLOSES = new Set(['s', 'b', 'b*'])

/** What a form draws: its paths with their look, and its pictures. Text and shadings are left out. */
export function readDrawing(form: PdfDictionary, outer: Matrix2D = IDENTITY_MATRIX): Drawing {
  const paths: DrawnPath[] = []
  const pictures: DrawnPicture[] = []

  let forms = 0

  const run = (content: PdfDictionary, start: State, depth: number) => {
    const resources = content.dictionary('Resources')
    const stack: State[] = []
    let state = { ...start }
    let path: PathCommand[] = []
    let current = { x: 0, y: 0 }
    const at = (x: number, y: number) => transformXY(x, y, state.matrix)
    const curve = (x1: number, y1: number, x2: number, y2: number, x: number, y: number) => {
      const [a, b, end] = [at(x1, y1), at(x2, y2), at(x, y)]
      path.push(pathCommands.C(a.x, a.y, b.x, b.y, end.x, end.y))
      current = { x, y }
    }

    for (const { operator, operands } of readContent(content.data())) {
      const values = operands.filter((operand) => typeof operand === 'number')
      const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = values
      const key = operands.find((operand) => operand instanceof Name)?.value ?? ''
      switch (operator) {
        case 'q':
          stack.push({ ...state })
          break
        case 'Q':
          state = stack.pop() ?? state
          break
        case 'cm':
          state.matrix = composeMatrices([a, b, c, d, e, f], state.matrix)
          break
        case 'm':
        case 'l': {
          const point = at(a, b)
          path.push(operator === 'm' ? pathCommands.M(point.x, point.y) : pathCommands.L(point.x, point.y))
          current = { x: a, y: b }
          break
        }
        case 'c':
          curve(a, b, c, d, e, f)
          break
        case 'v':
          curve(current.x, current.y, a, b, c, d)
          break
        case 'y':
          curve(a, b, c, d, c, d)
          break
        case 'h':
          path.push(pathCommands.Z())
          break
        case 're': {
          const corners = [at(a, b), at(a + c, b), at(a + c, b + d), at(a, b + d)]
          path.push(...corners.map(({ x, y }, index) => (index ? pathCommands.L(x, y) : pathCommands.M(x, y))))
          path.push(pathCommands.Z())
          current = { x: a, y: b }
          break
        }
        case 'w':
          state.strokeWidth = a
          break
        case 'd':
          state.dash = listOfNumbers(operands[0])
          break
        case 'g':
        case 'rg':
        case 'k':
        case 'sc':
        case 'scn':
          state.fill = componentsToColour(values) ?? state.fill
          break
        case 'G':
        case 'RG':
        case 'K':
        case 'SC':
        case 'SCN':
          state.stroke = componentsToColour(values) ?? state.stroke
          break
        case 'cs':
          state.fill = BLACK
          break
        case 'CS':
          state.stroke = BLACK
          break
        case 'gs':
          applyState(state, resources?.dictionary('ExtGState')?.dictionary(key))
          break
        case 'Do': {
          const object = resources?.dictionary('XObject')?.dictionary(key)
          if (object?.name('Subtype') === 'Image') pictures.push({ picture: object, matrix: state.matrix })
          else if (object && depth < MAX_DEPTH && forms++ < MAX_FORMS) {
            run(object, { ...state, matrix: composeMatrices(formMatrix(object), state.matrix) }, depth + 1)
          }
          break
        }
        case 'n':
          path = []
          break
        default:
          if (!FILLS.has(operator) && !STROKES.has(operator)) break
          if (CLOSES.has(operator)) path.push(pathCommands.Z())
          if (path.length) {
            const { matrix, fill, stroke, ...look } = state
            const scale = Math.sqrt(Math.abs(matrix[0] * matrix[3] - matrix[1] * matrix[2]))
            paths.push({
              ...look,
              path,
              fill: FILLS.has(operator) && look.fillOpacity > 0 ? fill : null,
              stroke: STROKES.has(operator) && look.strokeOpacity > 0 && look.strokeWidth > 0 ? stroke : null,
              strokeWidth: look.strokeWidth * scale,
            })
          }
          path = []
      }
    }
  }
  const start = {
    fill: BLACK,
    stroke: BLACK,
    fillOpacity: 1,
    strokeOpacity: 1,
    strokeWidth: 1,
    dash: [],
    multiply: false,
  }
  run(form, { ...start, matrix: composeMatrices(formMatrix(form), outer) }, 0)
  return { paths, pictures }
}

const listOfNumbers = (value: PdfInput | undefined): number[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'number') : []

function applyState(state: State, settings: PdfDictionary | undefined) {
  if (!settings) return
  state.fillOpacity = settings.number('ca') ?? state.fillOpacity
  state.strokeOpacity = settings.number('CA') ?? state.strokeOpacity
  state.strokeWidth = settings.number('LW') ?? state.strokeWidth
  const mode = settings.name('BM') ?? settings.list('BM')?.find((entry) => entry instanceof Name)?.value
  if (mode) state.multiply = mode === 'Multiply'
}
