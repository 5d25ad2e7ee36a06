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
  /** 0 for the thinnest line that the screen or the printer can draw */
  readonly strokeWidth: number
  readonly dash: readonly number[]
  readonly multiply: boolean
}

/** What the thinnest line is where it needs a width: the file format leaves it to the screen. */
export const THINNEST_LINE = 0.5

interface DrawnPicture {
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
export function componentsToColor(components: readonly number[]): string | undefined {
  const [a, b, c, d] = components
  if (a === undefined) return undefined
  if (b === undefined || c === undefined) return hex(a, a, a)
  if (d === undefined) return hex(a, b, c)
  return hex((1 - a) * (1 - d), (1 - b) * (1 - d), (1 - c) * (1 - d))
}

const FILLS = new Set(['f', 'F', 'f*', 'B', 'B*', 'b', 'b*'])
const STROKES = new Set(['S', 's', 'B', 'B*', 'b', 'b*'])
const CLOSES = new Set(['s', 'b', 'b*'])

type Numbers = readonly number[]

/** The path that is being built, in the space of the whole drawing */
class OpenPath {
  commands: PathCommand[] = []
  #current = { x: 0, y: 0 }

  /** Other operators than those of paths change nothing. */
  add(operator: string, [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0]: Numbers, matrix: Matrix2D): void {
    const at = (x: number, y: number) => transformXY(x, y, matrix)
    const curve = (x1: number, y1: number, x2: number, y2: number, x: number, y: number) => {
      const [from, to, end] = [at(x1, y1), at(x2, y2), at(x, y)]
      this.commands.push(pathCommands.C(from.x, from.y, to.x, to.y, end.x, end.y))
      this.#current = { x, y }
    }
    switch (operator) {
      case 'm':
      case 'l': {
        const point = at(a, b)
        this.commands.push(operator === 'm' ? pathCommands.M(point.x, point.y) : pathCommands.L(point.x, point.y))
        this.#current = { x: a, y: b }
        break
      }
      case 'c':
        curve(a, b, c, d, e, f)
        break
      case 'v':
        curve(this.#current.x, this.#current.y, a, b, c, d)
        break
      case 'y':
        curve(a, b, c, d, c, d)
        break
      case 're': {
        const corners = [at(a, b), at(a + c, b), at(a + c, b + d), at(a, b + d)]
        this.commands.push(...corners.map(({ x, y }, index) => (index ? pathCommands.L(x, y) : pathCommands.M(x, y))))
        this.commands.push(pathCommands.Z())
        this.#current = { x: a, y: b }
        break
      }
      case 'h':
        this.commands.push(pathCommands.Z())
    }
  }
}

const FILL_COLORS = new Set(['g', 'rg', 'k', 'sc', 'scn'])
const STROKE_COLORS = new Set(['G', 'RG', 'K', 'SC', 'SCN'])

/** Other operators than those of the look change nothing. */
function changeLook(state: State, operator: string, numbers: Numbers, operands: readonly PdfInput[]): void {
  if (operator === 'w') state.strokeWidth = numbers[0] ?? 0
  else if (operator === 'd') state.dash = listOfNumbers(operands[0])
  else if (operator === 'cs') state.fill = BLACK
  else if (operator === 'CS') state.stroke = BLACK
  else if (FILL_COLORS.has(operator)) state.fill = componentsToColor(numbers) ?? state.fill
  else if (STROKE_COLORS.has(operator)) state.stroke = componentsToColor(numbers) ?? state.stroke
}

function drawnPath({ matrix, fill, stroke, ...look }: State, path: PathCommand[], operator: string): DrawnPath {
  const scale = Math.sqrt(Math.abs(matrix[0] * matrix[3] - matrix[1] * matrix[2]))
  return {
    ...look,
    path,
    fill: FILLS.has(operator) && look.fillOpacity > 0 ? fill : null,
    stroke: STROKES.has(operator) && look.strokeOpacity > 0 ? stroke : null,
    strokeWidth: look.strokeWidth * scale,
  }
}

class DrawingReader {
  readonly paths: DrawnPath[] = []
  readonly pictures: DrawnPicture[] = []
  #forms = 0

  read(form: PdfDictionary, start: State, depth = 0): void {
    const resources = form.dictionary('Resources')
    const stack: State[] = []
    let state = { ...start }
    let path = new OpenPath()
    for (const { operator, operands } of readContent(form.data())) {
      const numbers = operands.filter((operand) => typeof operand === 'number')
      const key = operands.find((operand) => operand instanceof Name)?.value ?? ''
      if (operator === 'q') stack.push({ ...state })
      else if (operator === 'Q') state = stack.pop() ?? state
      else if (operator === 'cm') {
        const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = numbers
        state.matrix = composeMatrices([a, b, c, d, e, f], state.matrix)
      } else if (operator === 'gs') applyState(state, resources?.dictionary('ExtGState')?.dictionary(key))
      else if (operator === 'Do') this.#readObject(resources?.dictionary('XObject')?.dictionary(key), state, depth)
      else if (operator === 'n') path = new OpenPath()
      else if (FILLS.has(operator) || STROKES.has(operator)) {
        if (CLOSES.has(operator)) path.add('h', numbers, state.matrix)
        if (path.commands.length) this.paths.push(drawnPath(state, path.commands, operator))
        path = new OpenPath()
      } else {
        path.add(operator, numbers, state.matrix)
        changeLook(state, operator, numbers, operands)
      }
    }
  }

  #readObject(object: PdfDictionary | undefined, state: State, depth: number): void {
    if (object?.name('Subtype') === 'Image') this.pictures.push({ picture: object, matrix: state.matrix })
    else if (object && depth < MAX_DEPTH && this.#forms++ < MAX_FORMS) {
      this.read(object, { ...state, matrix: composeMatrices(formMatrix(object), state.matrix) }, depth + 1)
    }
  }
}

const START_LOOK = {
  fill: BLACK,
  stroke: BLACK,
  fillOpacity: 1,
  strokeOpacity: 1,
  strokeWidth: 1,
  dash: [],
  multiply: false,
}

/** What a form draws: its paths with their look, and its pictures. Text and shadings are left out. */
export function readDrawing(form: PdfDictionary, outer: Matrix2D = IDENTITY_MATRIX): Drawing {
  const reader = new DrawingReader()
  reader.read(form, { ...START_LOOK, matrix: composeMatrices(formMatrix(form), outer) })
  return { paths: reader.paths, pictures: reader.pictures }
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
