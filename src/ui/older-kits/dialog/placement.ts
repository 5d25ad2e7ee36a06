import type { CSSProperties } from 'react'
import { restingRect } from '../../kit/transition/runner'

interface Offsets {
  x?: number | string | undefined
  y?: number | string | undefined
}

/**
 * A placement names a corner of the anchor, then the corner of the box that sits on it:
 *
 *   leftTopRightTop    ┌─────┐┌────────┐
 *                      │ box ││ anchor │
 *                      │     │└────────┘
 *                      └─────┘
 *
 * `x` and `y` give the point as a fraction of the anchor's size; `away` says on which axis the box leaves the anchor and
 * in which direction, so that a positive offset moves it off; `box` says how far the box is shifted by its own size.
 */
interface Placement {
  x: number
  y: number
  away?: readonly ['x' | 'y', 1 | -1]
  box: readonly [horizontal: string, vertical: string]
}

const START = '0'
const MIDDLE = '-50%'
const END = '-100%'

const PLACEMENTS = {
  top: { x: 0.5, y: 0, away: ['y', -1], box: [MIDDLE, END] },
  bottom: { x: 0.5, y: 1, away: ['y', 1], box: [MIDDLE, START] },
  left: { x: 0, y: 0.5, away: ['x', -1], box: [END, MIDDLE] },
  right: { x: 1, y: 0.5, away: ['x', 1], box: [START, MIDDLE] },
  center: { x: 0.5, y: 0.5, box: [MIDDLE, MIDDLE] },
  centerTop: { x: 0.5, y: 1 / 3, box: [MIDDLE, MIDDLE] },
  topCenter: { x: 0.5, y: 0, box: [MIDDLE, START] },
  leftTopLeftTop: { x: 0, y: 0, box: [START, START] },
  leftTopRightTop: { x: 0, y: 0, away: ['x', -1], box: [END, START] },
  leftTopRightBottom: { x: 0, y: 0, away: ['y', -1], box: [END, END] },
  leftTopLeftBottom: { x: 0, y: 0, away: ['y', -1], box: [START, END] },
  rightTopRightTop: { x: 1, y: 0, box: [END, START] },
  rightTopLeftTop: { x: 1, y: 0, away: ['x', 1], box: [START, START] },
  rightTopLeftBottom: { x: 1, y: 0, away: ['y', -1], box: [START, END] },
  rightTopRightBottom: { x: 1, y: 0, away: ['y', -1], box: [END, END] },
  leftBottomLeftBottom: { x: 0, y: 1, box: [START, END] },
  leftBottomLeftTop: { x: 0, y: 1, away: ['y', 1], box: [START, START] },
  leftBottomRightTop: { x: 0, y: 1, away: ['y', 1], box: [END, START] },
  leftBottomRightBottom: { x: 0, y: 1, away: ['x', -1], box: [END, END] },
  rightBottomRightBottom: { x: 1, y: 1, box: [END, END] },
  rightBottomLeftTop: { x: 1, y: 1, away: ['y', 1], box: [START, START] },
  rightBottomRightTop: { x: 1, y: 1, away: ['y', 1], box: [END, START] },
  rightBottomLeftBottom: { x: 1, y: 1, away: ['x', 1], box: [START, END] },
} as const satisfies Record<string, Placement>

type BasicPlacement = keyof typeof PLACEMENTS

/** The same corners, named the other way round. */
const ALIASES = {
  topLeftTopLeft: 'leftTopLeftTop',
  topLeftTopRight: 'leftTopRightTop',
  topLeftBottomRight: 'leftTopRightBottom',
  topLeftBottomLeft: 'leftTopLeftBottom',
  topRightTopRight: 'rightTopRightTop',
  topRightTopLeft: 'rightTopLeftTop',
  topRightBottomLeft: 'rightTopLeftBottom',
  topRightBottomRight: 'rightTopRightBottom',
  bottomLeftBottomLeft: 'leftBottomLeftBottom',
  bottomLeftTopLeft: 'leftBottomLeftTop',
  bottomLeftTopRight: 'leftBottomRightTop',
  bottomLeftBottomRight: 'leftBottomRightBottom',
  bottomRight: 'rightBottomRightBottom',
  bottomRightBottomRight: 'rightBottomRightBottom',
  bottomRightTopLeft: 'rightBottomLeftTop',
  bottomRightTopRight: 'rightBottomRightTop',
  bottomRightBottomLeft: 'rightBottomLeftBottom',
  bottomCenterTopCenter: 'bottom',
} as const satisfies Record<string, BasicPlacement>

function findPlacement(name: string | undefined, fallback: BasicPlacement): Placement {
  const basic = name && Object.hasOwn(ALIASES, name) ? ALIASES[name as keyof typeof ALIASES] : name
  return PLACEMENTS[basic && Object.hasOwn(PLACEMENTS, basic) ? (basic as BasicPlacement) : fallback]
}

const DISTANCE = 16

function alongAxis(axis: 'x' | 'y', away: Placement['away'], offset: number | string | undefined): number {
  if (away?.[0] === axis) return away[1] * Number(offset ?? DISTANCE)
  return Number(offset ?? 0)
}

/** Where in the window the box is put with its top left corner, before it is shifted by its own size. */
export function placementPosition(
  anchor: Pick<Element, 'getBoundingClientRect'>,
  name?: string,
  { x, y }: Offsets = {},
): { left: number; top: number } {
  const rect = restingRect(anchor)
  const placement = findPlacement(name, 'centerTop')
  return {
    left: rect.left + rect.width * placement.x + alongAxis('x', placement.away, x),
    top: rect.top + rect.height * placement.y + alongAxis('y', placement.away, y),
  }
}

/** The shift by the box's own size, as a CSS transform; "free" leaves the box where its point is. */
export function placementTransform(name?: string): string {
  return name === 'free' ? '' : `translate(${findPlacement(name, 'center').box.join(', ')})`
}

const pointing = (transform: string, corner: 'TopLeft' | 'BottomRight', place: CSSProperties): CSSProperties => ({
  ...place,
  [`border${corner}Radius`]: '2px',
  transform,
})
const UP = 'translate(-50%, -58%)'

/** The arrow of the placements that have one, as a square turned on its tip. */
export const ARROW_STYLES: Readonly<Partial<Record<string, CSSProperties>>> = {
  top: pointing('translate(-50%, 58%) rotate(-135deg)', 'TopLeft', { bottom: 0, left: '50%' }),
  bottom: pointing(`${UP} rotate(45deg)`, 'TopLeft', { top: 0, left: '50%' }),
  bottomLeftTopLeft: pointing(`${UP} translateY(2px) rotate(45deg)`, 'TopLeft', { top: 0, left: '10%' }),
  bottomRightTopRight: pointing(`${UP} translateY(2px) rotate(45deg)`, 'TopLeft', { top: 0, left: '90%' }),
  bottomRightBottomLeft: pointing('translate(-50%, -50%) rotate(-45deg)', 'BottomRight', { left: 0, top: '90%' }),
  right: pointing('translate(-50%, -50%) rotate(-45deg)', 'BottomRight', { left: 0, top: '50%' }),
  left: pointing('translate(50%, -50%) rotate(135deg)', 'TopLeft', { right: 0, top: '50%' }),
}
