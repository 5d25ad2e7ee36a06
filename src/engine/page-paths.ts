import { type Matrix2D, multiplyMatrices } from '@/core/geometry/matrices'
import type { EnginePage } from './page'

const PATH = 2
const FORM = 5
const CURVE = 1
const MOVE = 2

/** A line or curve by its two ends and the point halfway between them, which lies on it. */
type SegmentVisitor = (
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  middleX: number,
  middleY: number,
  isCurve: boolean,
) => void

/** Joins the points of a path to lines and curves. */
class SegmentPath {
  #startX = 0
  #startY = 0
  #lastX = 0
  #lastY = 0
  /** Points that have come of a curve's two control points, and their sum */
  #control = 0
  #controlsX = 0
  #controlsY = 0

  constructor(private readonly visit: SegmentVisitor) {}

  /** Whether a line or curve has ended there, which may close the path. */
  add(kind: number, x: number, y: number): boolean {
    if (kind === CURVE && ++this.#control < 3) {
      this.#controlsX = this.#control === 1 ? x : this.#controlsX + x
      this.#controlsY = this.#control === 1 ? y : this.#controlsY + y
      return false
    }
    const [lastX, lastY] = [this.#lastX, this.#lastY]
    this.#control = 0
    this.#lastX = x
    this.#lastY = y
    if (kind === MOVE) {
      this.#startX = x
      this.#startY = y
      return false
    }
    if (kind === CURVE) {
      const [sumX, sumY] = [lastX + 3 * this.#controlsX + x, lastY + 3 * this.#controlsY + y]
      this.visit(lastX, lastY, x, y, sumX / 8, sumY / 8, true)
    } else this.#line(lastX, lastY, x, y)
    return true
  }

  close(): void {
    const [x, y] = [this.#startX, this.#startY]
    if (this.#lastX !== x || this.#lastY !== y) this.#line(this.#lastX, this.#lastY, x, y)
    this.#lastX = x
    this.#lastY = y
  }

  #line(x1: number, y1: number, x2: number, y2: number): void {
    this.visit(x1, y1, x2, y2, (x1 + x2) / 2, (y1 + y2) / 2, false)
  }
}

/** Hands every line and curve of a page's own drawing to the visitor, in page space, also from within forms. */
export function eachPageSegment(page: EnginePage, visit: SegmentVisitor) {
  page.document.readPage(page, ({ handle }, pdfium) => {
    const { call } = pdfium
    const get = (name: string) => call[name] ?? (() => 0)
    const typeOf = get('FPDFPageObj_GetType')
    const matrixOf = get('FPDFPageObj_GetMatrix')
    const segmentOf = get('FPDFPath_GetPathSegment')
    const pointOf = get('FPDFPathSegment_GetPoint')
    const kindOf = get('FPDFPathSegment_GetType')
    const closes = get('FPDFPathSegment_GetClose')
    const isActive = get('FPDFPageObj_GetIsActive')
    pdfium.withMemory(32, (memory) => {
      /** Only where something was taken out: asking for each object takes time. */
      const isOut = (object: number) =>
        page.variant !== undefined && isActive(object, memory) === 1 && pdfium.integers(memory, 1)[0] === 0
      const ownMatrix = (object: number): Matrix2D => {
        if (!matrixOf(object, memory)) return [1, 0, 0, 1, 0, 0]
        const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = pdfium.floats(memory, 6)
        return [a, b, c, d, e, f]
      }
      const readPath = (object: number, outer: Matrix2D) => {
        const [a, b, c, d, e, f] = multiplyMatrices(ownMatrix(object), outer)
        const count = get('FPDFPath_CountSegments')(object)
        const path = new SegmentPath(visit)
        // Read directly: these calls run a hundred thousand times on a dense plan.
        let floats = pdfium.floats(memory, 2)
        for (let index = 0; index < count; index++) {
          const segment = segmentOf(object, index)
          if (!segment || !pointOf(segment, memory, memory + 4)) continue
          if (floats.length === 0) floats = pdfium.floats(memory, 2)
          const [x = 0, y = 0] = [floats[0], floats[1]]
          const hasEnded = path.add(kindOf(segment), a * x + c * y + e, b * x + d * y + f)
          if (hasEnded && closes(segment)) path.close()
        }
      }
      const walk = (count: number, objectAt: (index: number) => number, outer: Matrix2D, depth: number) => {
        for (let index = 0; index < count; index++) {
          const object = objectAt(index)
          const type = object && !isOut(object) ? typeOf(object) : 0
          if (type === PATH) readPath(object, outer)
          else if (type === FORM && depth < 20) {
            const inner = get('FPDFFormObj_GetObject')
            walk(
              get('FPDFFormObj_CountObjects')(object),
              (i) => inner(object, i),
              multiplyMatrices(ownMatrix(object), outer),
              depth + 1,
            )
          }
        }
      }
      const objects = get('FPDFPage_GetObject')
      walk(get('FPDFPage_CountObjects')(handle), (index) => objects(handle, index), [1, 0, 0, 1, 0, 0], 0)
    })
  })
}
