import { multiplyMatrices } from '@/core/geometry/matrices'
import type { EnginePage, SixNumbers } from './page'

const PATH = 2
const FORM = 5
const CURVE = 1
const MOVE = 2

/** A line or curve by its two ends and the point halfway between them, which lies on it. */
type SegmentVisitor = (x1: number, y1: number, x2: number, y2: number, middleX: number, middleY: number) => void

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
    pdfium.withMemory(32, (memory) => {
      const ownMatrix = (object: number): SixNumbers => {
        if (!matrixOf(object, memory)) return [1, 0, 0, 1, 0, 0]
        const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = pdfium.floats(memory, 6)
        return [a, b, c, d, e, f]
      }
      const readPath = (path: number, outer: SixNumbers) => {
        const [a, b, c, d, e, f] = multiplyMatrices(ownMatrix(path), outer)
        const count = get('FPDFPath_CountSegments')(path)
        // Read directly: these calls run a hundred thousand times on a dense plan.
        let floats = pdfium.floats(memory, 2)
        let [startX, startY, lastX, lastY] = [0, 0, 0, 0]
        let control = 0
        let [controlsX, controlsY] = [0, 0]
        const line = (x1: number, y1: number, x2: number, y2: number) =>
          visit(x1, y1, x2, y2, (x1 + x2) / 2, (y1 + y2) / 2)
        for (let index = 0; index < count; index++) {
          const segment = segmentOf(path, index)
          if (!segment || !pointOf(segment, memory, memory + 4)) continue
          if (floats.length === 0) floats = pdfium.floats(memory, 2)
          const px = floats[0] ?? 0
          const py = floats[1] ?? 0
          const x = a * px + c * py + e
          const y = b * px + d * py + f
          const kind = kindOf(segment)
          if (kind === MOVE) {
            startX = x
            startY = y
            control = 0
          } else if (kind === CURVE && ++control < 3) {
            controlsX = control === 1 ? x : controlsX + x
            controlsY = control === 1 ? y : controlsY + y
            continue
          } else if (kind === CURVE) {
            control = 0
            visit(lastX, lastY, x, y, (lastX + 3 * controlsX + x) / 8, (lastY + 3 * controlsY + y) / 8)
          } else {
            control = 0
            line(lastX, lastY, x, y)
          }
          lastX = x
          lastY = y
          if (kind !== MOVE && closes(segment)) {
            if (lastX !== startX || lastY !== startY) line(lastX, lastY, startX, startY)
            lastX = startX
            lastY = startY
          }
        }
      }
      const walk = (count: number, objectAt: (index: number) => number, outer: SixNumbers, depth: number) => {
        for (let index = 0; index < count; index++) {
          const object = objectAt(index)
          const type = object ? typeOf(object) : 0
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
