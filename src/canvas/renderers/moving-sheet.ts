import type { AnnotationRecord } from '@/annotations/records'
import {
  IDENTITY_MATRIX,
  type Matrix2D,
  multiplyMatrices,
  toCssMatrix,
  translationMatrix,
} from '@/core/geometry/matrices'
import { ORIGIN, type Point } from '@/core/geometry/points'
import { moveInCompositor } from '../graphics/compositor-moves'
import { GROUND } from '../graphics/ground'

const SVG_NAMESPACE = 'http://www.w3.org/2000/svg'

/** Borrows the drawings of markups and moves them together, however many there are. */
export interface MovingSheet {
  readonly layerNode: SVGGElement
  take(drawing: SVGGElement): void
  giveBack(drawing: SVGGElement): void
  moveTo(offset: Point): void
  /** Tells how the layer itself was moved, for drawings that don't lie on it. */
  follow(layerMatrix: Matrix2D<'page', 'page'>): void
  /** Brings all drawings home. */
  remove(): void
}

export function createMovingSheet(layerNode: SVGGElement): MovingSheet {
  const sheet = document.createElementNS(SVG_NAMESPACE, 'g')
  const homes = new Map<SVGGElement, ParentNode>()
  const ground = document.createElementNS(SVG_NAMESPACE, 'rect')
  for (const [name, value] of Object.entries(GROUND)) ground.setAttribute(name, value)
  sheet.append(ground)
  layerNode.append(sheet)

  const giveBack = (drawing: SVGGElement) => {
    homes.get(drawing)?.append(drawing)
    homes.delete(drawing)
  }
  return {
    layerNode,
    take(drawing) {
      if (homes.has(drawing) || !drawing.parentNode) return
      homes.set(drawing, drawing.parentNode)
      sheet.append(drawing)
    },
    giveBack,
    moveTo({ x, y }) {
      sheet.setAttribute('transform', `translate(${x} ${y})`)
    },
    follow() {},
    remove() {
      for (const drawing of homes.keys()) giveBack(drawing)
      sheet.remove()
    },
  }
}

/**
 * Moves whole levels of a page's markups where they stand, when all that they hold is lifted: to take thousands of drawings
 * out, and put them back, would hold the page up at both ends of the move.
 */
export function createListSheet(layerNode: SVGGElement, levels: readonly SVGGElement[]): MovingSheet {
  const ends = levels.map(moveInCompositor)
  let matrix: Matrix2D<'page', 'page'> = IDENTITY_MATRIX
  let offset = ORIGIN
  const write = () => {
    const transform = toCssMatrix(multiplyMatrices(translationMatrix(offset.x, offset.y), matrix))
    for (const level of levels) level.style.transform = transform
  }
  return {
    layerNode,
    take() {},
    giveBack() {},
    moveTo(next) {
      offset = next
      write()
    },
    follow(layerMatrix) {
      matrix = layerMatrix
      write()
    },
    remove() {
      for (const end of ends) end()
      for (const level of levels) level.style.removeProperty('transform')
    },
  }
}

const isSamePoint = (a: Point, b: Point): boolean => Math.hypot(a.x - b.x, a.y - b.y) < 0.001

/** The one offset of all; nothing if one has none, or another than the rest. */
export function commonOffset(offsets: Iterable<Point | null>): Point | null {
  let common: Point | null = null
  for (const offset of offsets) {
    if (!offset) return null
    common ??= offset
    if (!isSamePoint(offset, common)) return null
  }
  return common
}

/** The place is compared by itself, and the others can't be seen. */
const OTHER_KEYS = new Set(['matrix', 'childAnnotations', 'revision', 'localRevision', 'lastEdited'])

function hasOtherLook(record: AnnotationRecord, other: AnnotationRecord): boolean {
  for (const key in record) {
    if (!OTHER_KEYS.has(key) && Reflect.get(record, key) !== Reflect.get(other, key)) return true
  }
  return false
}

/** How far a markup has moved; nothing if more of it has changed than its place. */
export function markupOffset(before: AnnotationRecord, after: AnnotationRecord): Point | null {
  if (before === after) return ORIGIN
  if (hasOtherLook(before, after) || hasOtherLook(after, before)) return null
  const [a, b, c, d, x, y] = before.matrix ?? IDENTITY_MATRIX
  const [nextA, nextB, nextC, nextD, nextX, nextY] = after.matrix ?? IDENTITY_MATRIX
  if (a !== nextA || b !== nextB || c !== nextC || d !== nextD) return null
  const own = { x: nextX - x, y: nextY - y }
  const parts = after.childAnnotations ?? []
  if (parts.length !== (before.childAnnotations?.length ?? 0)) return null
  if (parts.length === 0) return own
  // The place of a group is that of its parts.
  const offset = commonOffset(
    parts.map((part, index) => {
      const partBefore = before.childAnnotations[index]
      return partBefore ? markupOffset(partBefore, part) : null
    }),
  )
  return isSamePoint(own, ORIGIN) ? offset : null
}
