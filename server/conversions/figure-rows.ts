import { type EdgeRect, rectHeight, unionRectList } from '@/core/geometry/rectangles'
import type { Line } from './paragraphs'

type ViewRect = EdgeRect<'view'>

export const areLevel = (a: ViewRect, b: ViewRect) =>
  Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > Math.min(rectHeight(a), rectHeight(b)) / 2

const isOnlyIn = (text: ViewRect, own: ViewRect, other: ViewRect) => {
  const meets = ({ left, right }: ViewRect) => text.left < right && text.right > left
  return meets(own) && !meets(other)
}

/** In points. Two addresses are read one after the other, too, but are shorter. */
const COLUMN_HEIGHT = 100

/** Whether text below one of them is read before text above the other: these are columns. */
function areParted(a: ViewRect, b: ViewRect, texts: readonly ViewRect[]): boolean {
  let lowest = 0
  return texts.some((text) => {
    if (isOnlyIn(text, a, b)) lowest = Math.max(lowest, text.bottom)
    return isOnlyIn(text, b, a) && lowest > text.top + COLUMN_HEIGHT
  })
}

/** Figures that stand side by side, from left to right. In columns of text, each stays in its own. */
export function toFigureRows(figures: readonly ViewRect[], paragraphs: readonly (readonly Line[])[]): ViewRect[][] {
  if (figures.length < 2) return figures.map((figure) => [figure])
  const texts = paragraphs.map((lines) => unionRectList(lines.map(({ box }) => box)))
  const areBeside = (a: ViewRect, b: ViewRect) => areLevel(a, b) && !areParted(a, b, texts) && !areParted(b, a, texts)
  const rows: ViewRect[][] = []
  for (const figure of figures.toSorted((a, b) => a.top - b.top)) {
    const row = rows.find((others) => others.every((other) => areBeside(other, figure)))
    if (row) row.push(figure)
    else rows.push([figure])
  }
  return rows.map((row) => row.toSorted((a, b) => a.left - b.left))
}
