// Which pages a drawing has, and what stands on each: one for each sheet that somebody has laid out, and more for whatever
// of the model stands on none of them.

import { isImperialUnit } from '@/annotations/measurement/units'
import { composeMatrices, type Matrix2D, matrixScale, scaleMatrix, translationMatrix } from '@/core/geometry/matrices'
import {
  type EdgeRect,
  inflateRect,
  intersectRects,
  makeRect,
  rectContainsRect,
  rectHeight,
  rectsOverlap,
  rectWidth,
  transformRect,
  unionRectList,
  unionRects,
} from '@/core/geometry/rectangles'
import { type Group, gather, gatherGroups, hasFrame, inReadingOrder, splitByFrames, spread } from './groups'
import { assumedRuler, findRuler } from './lengths'
import { choosePaper, roundScale } from './papers'
import { type DrawnPart, findParts } from './parts'
import { POINTS_PER_MM } from './pen'
import { isShown, type Reaches, reachOfPath } from './reach'
import type { Drawing, Layout, Thing, Window } from './records'
import { packScraps } from './scraps'
import type { ScaledArea, Sheet, SheetPart } from './sheet-records'

/** Scraps beside the sheets are so many times smaller. */
const SCRAP = 4
/** Fewer lines without a word are left-overs that nobody misses. */
const LEAST_LINES = 4

const isOfUse = ({ parts }: Group) => parts.length >= LEAST_LINES || parts.some(({ isPlain }) => !isPlain)

interface Plotted {
  readonly pages: readonly Sheet[]
  readonly scraps: readonly SheetPart[]
}

// ---- layouts ----

/** What of the model is seen through a window, on its layout */
function findSeen({ outline, view, frozen }: Window, model: readonly DrawnPart[]) {
  const frame = reachOfPath(outline)
  return model.flatMap((part) => {
    const box = frozen.has(part.layer) ? undefined : intersectRects(transformRect(part.box, view), frame)
    return box ? { part, box } : []
  })
}

function measureLayout(layout: Layout, toPage: Matrix2D, page: EdgeRect, drawing: Drawing): ScaledArea[] {
  const scale = matrixScale(toPage)
  if (layout.windows.length === 0) {
    const ruler = findRuler(layout.written, drawing)
    return ruler ? [{ box: page, ruler, scale }] : []
  }
  const ruler = findRuler(drawing.written, drawing) ?? assumedRuler(drawing)
  return layout.windows.flatMap(({ outline, view }) => {
    const box = intersectRects(transformRect(reachOfPath(outline), toPage), page)
    return box ? { box, ruler, scale: matrixScale(view) * scale } : []
  })
}

/** In millimetres: what reaches so little beyond the paper is cut there, as by its plotter. */
const OVERHANG = 4
/** In parts of their size: what lies closer together on a sheet touches. */
const TOUCHING = 0.001

function plotLayout(layout: Layout, model: readonly DrawnPart[], drawing: Drawing, reaches: Reaches): Plotted {
  const { paper, unit, block, windows, isBlack } = layout
  const paperBox = makeRect(paper.left, paper.bottom, paper.left + paper.width, paper.bottom + paper.height)
  const sheet = { box: paperBox, isFrame: false, isPlain: true }
  const reachOf = (window: Window) =>
    isShown(window.look.layer)
      ? reachOfPath(window.outline)
      : unionRectList(findSeen(window, model).map(({ box }) => box))
  const drawn = [
    ...findParts(block.things, reaches),
    ...windows.map((window) => ({ box: reachOf(window), isFrame: false, isPlain: false })),
  ]
  const groups = gather([sheet, ...drawn], TOUCHING).flatMap(splitByFrames)
  const scale = unit * POINTS_PER_MM
  const [inner, outer] = [-OVERHANG, OVERHANG].map((by) => inflateRect(paperBox, by / unit)) as [EdgeRect, EdgeRect]
  const isScrap = ({ box, parts }: Group) => !parts.includes(sheet) && spread(box) < spread(paperBox) / SCRAP
  const place = (box: EdgeRect): SheetPart => {
    const toPage = composeMatrices(translationMatrix(-box.left, -box.top), scaleMatrix(scale))
    const region = transformRect(box, toPage)
    const areas = measureLayout(layout, toPage, region, drawing)
    return { things: block.things, windows, toPage, region, isBlack, areas }
  }
  const pages = inReadingOrder(groups.filter((group) => !isScrap(group))).map(({ box }) => {
    const isOnPaper = rectsOverlap(box, inner)
    const whole = !isOnPaper ? box : rectContainsRect(outer, box) ? paperBox : unionRects(paperBox, box)
    const part = place(whole)
    return { width: part.region.right, height: part.region.bottom, parts: [part] }
  })
  const scraps = groups.filter((group) => isScrap(group) && isOfUse(group) && !rectContainsRect(outer, group.box))
  return { pages, scraps: scraps.map(({ box }) => place(box)) }
}

// ---- the model ----

/** In parts of their size: what lies closer together is one drawing. */
const NEAR = 0.02
/** Drawings without a frame share a page, unless they are scattered. */
const BESIDE = 1

/** Of most capital letters within a part of the drawing, in its units */
function findTextHeight(things: readonly Thing[], box: EdgeRect, reaches: Reaches): number {
  const heights: number[] = []
  const collect = (list: readonly Thing[], scale: number, depth: number) => {
    for (const thing of list) {
      if (heights.length > 5000) return
      if (depth === 0 && !rectsOverlap(reaches.of(thing), box)) continue
      if (thing.kind === 'line' || thing.kind === 'paragraphs') heights.push(thing.height * scale)
      else if (thing.kind === 'insert' && depth < 4) {
        const [place] = thing.places
        if (place) collect(thing.block.things, scale * matrixScale(place), depth + 1)
        collect(thing.texts, scale, depth + 1)
      }
    }
  }
  collect(things, 1, 0)
  heights.sort((a, b) => a - b)
  return heights[Math.floor(heights.length / 5)] ?? 0
}

function plotGroup(group: Group, drawing: Drawing, reaches: Reaches): Sheet {
  const { box } = group
  const { model } = drawing
  const ruler = findRuler(drawing.written, drawing) ?? assumedRuler(drawing)
  const lengths = [rectWidth(box), rectHeight(box), findTextHeight(model.things, box, reaches)]
  const [width = 0, height = 0, textHeight = 0] = lengths.map((length) => length * ruler.unit)
  const paper = choosePaper(
    { width, height, textHeight, hasFrame: hasFrame(group) },
    !isImperialUnit(ruler.format.unit),
  )
  const page = { width: paper.width * POINTS_PER_MM, height: paper.height * POINTS_PER_MM }
  const scale = (ruler.unit / paper.scale) * POINTS_PER_MM
  const toPage = composeMatrices(
    translationMatrix(-(box.left + box.right) / 2, -(box.top + box.bottom) / 2),
    scaleMatrix(scale),
    translationMatrix(page.width / 2, page.height / 2),
  )
  const region = inflateRect(transformRect(box, toPage), 2)
  const areas = [{ box: makeRect(0, 0, page.width, page.height), ruler, scale }]
  return { ...page, parts: [{ things: model.things, windows: [], toPage, region, isBlack: false, areas }] }
}

/** In millimetres on paper */
const SCRAP_SIZE = 120

function placeScrap({ box }: Group, drawing: Drawing): SheetPart {
  const ruler = findRuler(drawing.written, drawing) ?? assumedRuler(drawing)
  const scale =
    (ruler.unit * POINTS_PER_MM) /
    roundScale((spread(box) * ruler.unit) / SCRAP_SIZE, !isImperialUnit(ruler.format.unit))
  const toPage = composeMatrices(translationMatrix(-box.left, -box.top), scaleMatrix(scale))
  const region = inflateRect(transformRect(box, toPage), 2)
  const areas = [{ box: region, ruler, scale }]
  return { things: drawing.model.things, windows: [], toPage, region, isBlack: false, areas }
}

/** Whatever of the model no sheet shows */
function plotModel(
  model: readonly DrawnPart[],
  rest: readonly DrawnPart[],
  drawing: Drawing,
  reaches: Reaches,
): Plotted {
  const unseen = new Set(rest)
  const sheets = gather(model, NEAR).flatMap(splitByFrames)
  const framed = sheets.filter(hasFrame)
  const others = sheets.filter((group) => !framed.includes(group))
  const largest = sheets.reduce((most, { box }) => Math.max(most, spread(box)), 0)
  const groups = [...framed, ...gatherGroups(others, largest * BESIDE)]
  const open = groups.filter(({ parts }) => parts.some((part) => unseen.has(part)))
  const isScrap = (group: Group<DrawnPart>) => spread(group.box) < largest / SCRAP && !framed.includes(group)
  return {
    pages: inReadingOrder(open.filter((group) => !isScrap(group))).map((group) => plotGroup(group, drawing, reaches)),
    scraps: open.filter((group) => isScrap(group) && isOfUse(group)).map((group) => placeScrap(group, drawing)),
  }
}

// ---- all ----

/** The window that programs open by themselves shows what happened to be on the screen. */
function isUsed(layout: Layout, model: readonly DrawnPart[]): boolean {
  if (!(layout.paper.width > 0)) return false
  if (!layout.isAsMade) return true
  const [window] = layout.windows
  return layout.hasPrinter && window !== undefined && findSeen(window, model).length === model.length
}

export function findSheets(drawing: Drawing, reaches: Reaches): Sheet[] {
  const model = findParts(drawing.model.things, reaches)
  const layouts = drawing.layouts.filter((layout) => isUsed(layout, model))
  const plotted = layouts.map((layout) => plotLayout(layout, model, drawing, reaches))
  const windows = layouts.flatMap((layout) => layout.windows)
  const seen = new Set(windows.flatMap((window) => findSeen(window, model).map(({ part }) => part)))
  const rest = model.filter((part) => !seen.has(part))
  if (rest.length > 0) plotted.push(plotModel(model, rest, drawing, reaches))
  return [...plotted.flatMap(({ pages }) => pages), ...packScraps(plotted.flatMap(({ scraps }) => scraps))]
}
