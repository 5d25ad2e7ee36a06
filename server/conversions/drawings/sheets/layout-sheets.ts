// The sheets that somebody has laid out: as large as their paper, or as what reaches beyond it

import {
  composeMatrices,
  invertMatrix,
  type Matrix2D,
  matrixScale,
  matrixScaleX,
  matrixScaleY,
  scaleMatrix,
  translationMatrix,
} from '@/core/geometry/matrices'
import {
  type EdgeRect,
  inflateRect,
  intersectRects,
  makeRect,
  rectCenter,
  rectContainsRect,
  rectFromCentre,
  rectsOverlap,
  transformRect,
  unionRectList,
  unionRects,
} from '@/core/geometry/rectangles'
import { POINTS_PER_MM } from '../painting/pen'
import { reachOfPath } from '../reach'
import type { Layout, Window } from '../records'
import { measureArea } from './details'
import { type Group, gather, hasFrame, inReadingOrder, isOfUse, type Part, splitByFrames, spread } from './groups'
import { findRuler, findWritten } from './lengths'
import { type DrawnPart, findParts } from './parts'
import type { FoundParts, Plotted, ScaledArea, SheetPart, SurveyedDrawing } from './sheet-records'

/** What of the model is seen through a window, and where on its layout */
export function findSeen({ outline, view, frozen }: Window, parts: readonly DrawnPart[]) {
  const frame = reachOfPath(outline)
  return parts.flatMap((part) => {
    const box = frozen.has(part.layer) ? undefined : intersectRects(transformRect(part.box, view), frame)
    return box ? { part, box } : []
  })
}

/** The window that programs open by themselves shows what happened to be on the screen. */
export function isUsed(layout: Layout, { parts }: FoundParts): boolean {
  if (!(layout.paper.width > 0)) return false
  if (!layout.isAsMade)
    return layout.block.things.length > 0 || layout.windows.some((window) => findSeen(window, parts).length > 0)
  const [window] = layout.windows
  return layout.hasPrinter && window !== undefined && findSeen(window, parts).length === parts.length
}

/** What stands on a layout itself, and what is seen through each of its windows */
function findDrawn({ block, windows, paper }: Layout, { parts, reaches }: FoundParts): Part[] {
  const seen = windows.flatMap((window): Part[] => {
    const frame = reachOfPath(window.outline)
    const isFramed = window.hasFrame && spread(frame) <= paper.width + paper.height
    const boxes = isFramed ? [frame] : findSeen(window, parts).map(({ box }) => box)
    return boxes.length > 0 ? [{ box: unionRectList(boxes), isFrame: false, isPlain: false, weight: boxes.length }] : []
  })
  return [...findParts(block.things, reaches), ...seen]
}

const INCH = 25.4
/** So many times as large as the paper is nothing that is drawn for it. */
const TOO_LARGE = 8

/** Some programs write inches for sheets that are drawn in millimetres. */
export function settleUnit(layout: Layout, found: FoundParts): Layout {
  const { paper, unit } = layout
  if (unit !== INCH) return layout
  const whole = unionRectList(findDrawn(layout, found).map(({ box }) => box))
  if (!(spread(whole) > TOO_LARGE * (paper.width + paper.height))) return layout
  const [left, bottom, width, height] = [paper.left, paper.bottom, paper.width, paper.height].map((n) => n * INCH)
  return { ...layout, unit: 1, paper: { left, bottom, width, height } as Layout['paper'] }
}

function measure(layout: Layout, toPage: Matrix2D, page: EdgeRect, drawing: SurveyedDrawing): ScaledArea[] {
  // Some show nothing, such as those that programs open by themselves.
  const windows = layout.windows.filter(
    (window) => window.model !== drawing.model || findSeen(window, drawing.parts).length > 0,
  )
  if (windows.length === 0) {
    const written = findWritten(layout.block.things, drawing.reaches)
    const ruler = findRuler(written, drawing)
    const seen = transformRect(page, invertMatrix(toPage))
    return ruler ? measureArea(seen, toPage, page, { ...drawing, written, known: ruler, ruler }) : []
  }
  return windows.flatMap(({ outline, view, lift }) => {
    const frame = reachOfPath(outline)
    const box = intersectRects(transformRect(frame, toPage), page)
    if (!box) return []
    const rise = Math.hypot(lift.x, lift.y)
    // From the side, widths or depths can't be seen.
    const scale = Math.max(matrixScaleX(view), matrixScaleY(view), rise) * matrixScale(toPage)
    if (rise > 0) return [{ box, ruler: drawing.ruler, scale }]
    return measureArea(transformRect(frame, invertMatrix(view)), composeMatrices(view, toPage), box, drawing)
  })
}

/** In millimetres: what reaches so little beyond the paper is cut there, as by its plotter. */
const OVERHANG = 4
/** In millimetres, around what stands beside the paper without a frame */
const MARGIN = 10
/** Of the paper: frames are drawn on its edge, or where its plotter still reaches. */
const FRAMED = 0.9
/** In parts of their size: what lies closer together on a sheet touches. */
const TOUCHING = 0.001
/** Scraps beside a sheet are so many times smaller. */
const SCRAP = 4

/** Sheets beside the paper are as large as it is, or as their frames. */
function paperAround(group: Group, { paper, unit }: Layout): EdgeRect {
  const { box } = group
  if (!hasFrame(group)) return inflateRect(box, MARGIN / unit)
  const own = rectFromCentre(rectCenter(box), paper.width, paper.height)
  const isOnOwn = rectContainsRect(inflateRect(own, OVERHANG / unit), box) && spread(box) > FRAMED * spread(own)
  return isOnOwn ? own : box
}

export function plotLayout(layout: Layout, drawing: SurveyedDrawing): Plotted {
  const drawn = findDrawn(layout, drawing)
  const { paper, unit, block, windows, inks } = layout
  const paperBox = makeRect(paper.left, paper.bottom, paper.left + paper.width, paper.bottom + paper.height)
  const sheet: Part = { box: paperBox, isFrame: false, isPlain: true, weight: 0 }
  const groups = gather([sheet, ...drawn], TOUCHING).flatMap(splitByFrames)
  const scale = unit * POINTS_PER_MM
  const [inner, outer] = [-OVERHANG, OVERHANG].map((by) => inflateRect(paperBox, by / unit)) as [EdgeRect, EdgeRect]
  // Some people draw all of it beside the paper.
  const isBlank = ({ parts }: Group) => parts.every((part) => part === sheet)
  const isScrap = ({ box, parts }: Group) => !parts.includes(sheet) && spread(box) < spread(paperBox) / SCRAP
  const place = (box: EdgeRect): SheetPart => {
    const toPage = composeMatrices(translationMatrix(-box.left, -box.top), scaleMatrix(scale))
    const region = transformRect(box, toPage)
    const areas = measure(layout, toPage, region, drawing)
    return { things: block.things, windows, toPage, region, inks, areas }
  }
  const pages = inReadingOrder(groups.filter((group) => !isBlank(group) && !isScrap(group))).map((group) => {
    const { box } = group
    const isOnPaper = rectsOverlap(box, inner)
    const whole = !isOnPaper
      ? paperAround(group, layout)
      : rectContainsRect(outer, box)
        ? paperBox
        : unionRects(paperBox, box)
    const part = place(whole)
    return { width: part.region.right, height: part.region.bottom, parts: [part] }
  })
  const scraps = groups.filter((group) => isScrap(group) && isOfUse(group) && !rectContainsRect(outer, group.box))
  return { pages, scraps: scraps.map(({ box }) => place(box)) }
}
