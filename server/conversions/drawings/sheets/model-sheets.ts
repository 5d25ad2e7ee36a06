// Pages for what of the model stands on no sheet: most small drawings have nothing else, and some people lay out their
// sheets there, side by side.

import { isImperialUnit } from '@/annotations/measurement/units'
import { composeMatrices, matrixScale, scaleMatrix, translationMatrix } from '@/core/geometry/matrices'
import {
  type EdgeRect,
  inflateRect,
  makeRect,
  rectContainsRect,
  rectHeight,
  rectsOverlap,
  rectWidth,
  transformRect,
  unionRectList,
} from '@/core/geometry/rectangles'
import { POINTS_PER_MM } from '../painting/pen'
import type { Layout, Thing } from '../records'
import { measureArea } from './details'
import { type Group, gather, hasFrame, inReadingOrder, isOfUse, splitByFrames, spread, weightOf } from './groups'
import { findSeen } from './layout-sheets'
import { rulerWithin } from './lengths'
import { choosePaper, roundScale } from './papers'
import { type DrawnPart, findParts } from './parts'
import { shareSheets } from './shared-pages'
import type { Plotted, Sheet, SheetPart, SurveyedDrawing } from './sheet-records'

/** In parts of their size: what lies closer together is one drawing. */
const NEAR = 0.02

/** Programs for machines keep the views of a part in the model, over each other, and show them on their sheets alone. */
function withoutViews(layouts: readonly Layout[], drawing: SurveyedDrawing): SurveyedDrawing {
  const { model, reaches } = drawing
  const shown = layouts.flatMap(({ windows }) =>
    windows.flatMap((window) => (window.model === model ? [] : window.model.things)),
  )
  const views = new Set(shown.flatMap((thing) => (thing.kind === 'insert' ? thing.block : [])))
  if (views.size === 0) return drawing
  const things = model.things.filter((thing) => thing.kind !== 'insert' || !views.has(thing.block))
  return { ...drawing, model: { things }, parts: findParts(things, reaches) }
}

// ---- what is missing ----

/** In millimetres on paper: nobody can read a drawing that is shown so small. */
const DOT = 12
/** A drawing of which so much is missing gets a page of its own, whole; of others, only the rest is shown. */
const MISSING = 0.15

function findMissing(groups: readonly Group<DrawnPart>[], layouts: readonly Layout[], drawing: SurveyedDrawing) {
  /** How large each part is on the sheet that shows it best */
  const scales = new Map<DrawnPart, number>()
  for (const { windows, unit } of layouts)
    for (const window of windows) {
      const scale = matrixScale(window.view) * unit
      for (const { part } of findSeen(window, drawing.parts)) scales.set(part, Math.max(scale, scales.get(part) ?? 0))
    }
  const dots = groups.filter(({ box, parts }) => {
    const scale = parts.reduce((most, part) => Math.max(most, scales.get(part) ?? 0), 0)
    return scale > 0 && spread(box) * scale < DOT
  })
  const weigh = (list: readonly Group[]) => list.reduce((sum, group) => sum + weightOf(group), 0)
  // Remarks are small on ordinary sheets, too, but beside plans that are dots, nobody can read them.
  const areAllDots = weigh(dots) > weigh(groups) / 2
  return groups.flatMap((group) => {
    const unseen = group.parts.filter((part) => !scales.has(part))
    const isDot = dots.includes(group) && (areAllDots || weightOf(group) > LEAST_WEIGHT)
    if (isDot || weightOf({ ...group, parts: unseen }) > MISSING * weightOf(group)) return [group]
    return gather(unseen, NEAR)
  })
}

// ---- a page of its own ----

/** Of most capital letters within a part of the drawing, in its units */
function findTextHeight(box: EdgeRect, { model, reaches }: SurveyedDrawing): number {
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
  collect(model.things, 1, 0)
  heights.sort((a, b) => a - b)
  return heights[Math.floor(heights.length / 5)] ?? 0
}

/** So many lines run together on a small paper. */
const MANY_LINES = 20_000

/** Without a word, lines must be told apart instead: how much room each has. */
function findRoom(group: Group): number {
  const count = weightOf(group)
  return count > MANY_LINES ? Math.sqrt((rectWidth(group.box) * rectHeight(group.box)) / count) : 0
}

function findPaper(group: Group, drawing: SurveyedDrawing) {
  const { box } = group
  const ruler = rulerWithin(box, drawing)
  const lengths = [rectWidth(box), rectHeight(box), findTextHeight(box, drawing) || findRoom(group)]
  const [width = 0, height = 0, textHeight = 0] = lengths.map((length) => length * ruler.unit)
  const isMetric = !isImperialUnit(ruler.format.unit)
  return choosePaper({ width, height, textHeight, hasFrame: hasFrame(group) }, isMetric)
}

function plotGroup(group: Group, drawing: SurveyedDrawing): Sheet {
  const { box } = group
  const { model, inks } = drawing
  const ruler = rulerWithin(box, drawing)
  const paper = findPaper(group, drawing)
  const page = { width: paper.width * POINTS_PER_MM, height: paper.height * POINTS_PER_MM }
  const scale = (ruler.unit / paper.scale) * POINTS_PER_MM
  const toPage = composeMatrices(
    translationMatrix(-(box.left + box.right) / 2, -(box.top + box.bottom) / 2),
    scaleMatrix(scale),
    translationMatrix(page.width / 2, page.height / 2),
  )
  const region = inflateRect(transformRect(box, toPage), EDGE)
  const areas = drawing.isTrue ? measureArea(box, toPage, makeRect(0, 0, page.width, page.height), drawing) : []
  return { ...page, parts: [{ things: model.things, windows: [], toPage, region, inks, areas }] }
}

/** Half a plan or word is of no use: what would be cut at the edge is shown whole, unless that cuts many others. */
function withoutCuts(group: Group<DrawnPart>, { parts }: SurveyedDrawing): Group<DrawnPart> {
  const findCut = (rect: EdgeRect) => parts.filter(({ box }) => rectsOverlap(box, rect) && !rectContainsRect(rect, box))
  const cut = findCut(group.box)
  const box = unionRectList([group, ...cut].map((one) => one.box))
  return findCut(box).length > cut.length / 2 ? group : { ...group, box }
}

/** In points: lines on the edge of a region are as wide as others. */
const EDGE = 2

// ---- scraps ----

/** Of the largest drawing: so little beside it is a remark or a symbol. */
const SCRAP = 0.04
const LEAST_WEIGHT = 100
/** In millimetres on paper */
const SCRAP_SIZE = 120
/** In points */
const NAME = 80

function placeScrap({ box }: Group, { model, inks, ruler, isTrue }: SurveyedDrawing): SheetPart {
  const size = (spread(box) * ruler.unit) / SCRAP_SIZE
  const scale = (ruler.unit * POINTS_PER_MM) / (size > 0 ? roundScale(size, !isImperialUnit(ruler.format.unit)) : 1)
  const toPage = composeMatrices(translationMatrix(-box.left, -box.top), scaleMatrix(scale))
  // The name of a missing drawing stands at a mere point.
  const region = inflateRect(transformRect(box, toPage), size > 0 ? EDGE : NAME)
  const areas = isTrue ? [{ box: region, ruler, scale }] : []
  return { things: model.things, windows: [], toPage, region, inks, areas }
}

/** Nobody wants a page of it, also where hardly more is drawn elsewhere. */
const isLoneLine = ({ box, parts }: Group, most: number): boolean =>
  parts.length === 1 && most > 5 && Math.min(rectWidth(box), rectHeight(box)) < spread(box) / 1000

export function plotModel(layouts: readonly Layout[], whole: SurveyedDrawing): Plotted {
  const drawing = withoutViews(layouts, whole)
  const groups = gather(drawing.parts, NEAR).flatMap(splitByFrames)
  const missing = findMissing(groups, layouts, drawing)
  const framed = missing.filter(hasFrame)
  const others = missing.filter((group) => !framed.includes(group))
  const shared = [...framed, ...shareSheets(others, (group) => findPaper(group, drawing).isHandy)]
  const sheets = shared.filter(({ parts }) => parts.some((part) => part.isSeen))
  const most = groups.reduce((weight, group) => Math.max(weight, weightOf(group)), 0)
  const isScrap = (group: Group<DrawnPart>) =>
    spread(group.box) === 0 ||
    isLoneLine(group, most) ||
    (weightOf(group) < Math.min(SCRAP * most, LEAST_WEIGHT) && !framed.includes(group))
  const pages = sheets.filter((group) => !isScrap(group))
  const isThere = ({ box }: Group) => pages.some((page) => rectContainsRect(page.box, box))
  const scraps = sheets.filter((group) => isScrap(group) && isOfUse(group) && !isThere(group))
  return {
    pages: inReadingOrder(pages).map((group) =>
      plotGroup(framed.includes(group) ? group : withoutCuts(group, drawing), drawing),
    ),
    scraps: scraps.map((group) => placeScrap(group, drawing)),
  }
}
