// The areas of a page that a file measures: a plan, beside it its details, which are larger, and mostly the sheet around
// all of them. Programs that draw plans name no unit: the sheet tells it.

import { largestOf } from '@/annotations/measurement/sheet-scales'
import { isUnitless, pspToUnit, type UnitId } from '@/annotations/measurement/units'
import { type EdgeRect, pageBoxToRect, rectCenter, rectContainsPoint, rectSize } from '@/core/geometry/rectangles'
import { deepEqual } from '@/core/values/deep-equal'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { normalizeRect } from '../pdf-objects'
import { PRIVATE_KEYS } from './keys'
import { readAmount } from './measure-dictionaries'
import { readNamedRatios } from './named-ratios'

/** In the file's words a viewport */
export interface PageArea {
  readonly viewport: PdfDictionary
  readonly box: EdgeRect
  /** How much a point of the page is in it, where that has no unit */
  readonly unitless: number | undefined
}

const SHEET_UNITS = ['mm', 'in'] as const
const DRAWN_UNITS = [...SHEET_UNITS, 'cm', 'm', 'ft'] as const

const TRUE_SIZE = 1.001
/** Beyond that, paper in inches and drawings in centimetres look alike. */
const FITTED = 2.2

/** The unit in which an area is paper: at its own size, or at most so many times larger or smaller */
const unitOfPaper = ({ unitless = 0 }: PageArea, times: number) =>
  SHEET_UNITS.find((unit) => {
    const ratio = unitless / pspToUnit(1, unit)
    return ratio > 1 / times && ratio < times
  })

/** In points, of A5 to A1 and of American papers */
const PAPER_SIDES = [420, 595, 842, 1191, 1684, 2384, 612, 792, 1008, 1224, 1584, 864, 1296, 1728, 2592]

/**
 * A sheet that another program made smaller keeps the areas of the larger one, and scales that no longer hold. One that
 * was cut keeps those that do, but hardly ever has the size of a paper. What is printed without a layout reaches a little
 * beyond it.
 */
function isMadeSmaller(page: EnginePage, box: EdgeRect): boolean {
  const paper = pageBoxToRect(page.mediaBox)
  const { x: width, y: height } = rectSize(paper)
  const isUsual = [width, height].every((side) => PAPER_SIDES.some((usual) => Math.abs(side - usual) < 2))
  return isUsual && box.right > paper.right + 0.1 * width && box.bottom > paper.bottom + 0.1 * height
}

function findPaper(areas: readonly PageArea[]): PageArea | undefined {
  const around = areas.filter(({ box }) => areas.every((area) => rectContainsPoint(box, rectCenter(area.box))))
  const unscaled = around.find((area) => unitOfPaper(area, TRUE_SIZE))
  if (unscaled || areas.length === 1) return unscaled
  // Many are printed as large as fits the paper, A0 on A4 at most. They come first.
  return around.find((area) => area === areas[0] && area.unitless && area.unitless < pspToUnit(5, 'mm'))
}

export function readAreas(page: EnginePage): PageArea[] {
  const areas = page.dictionary.dictionaries('VP').flatMap((viewport): PageArea[] => {
    const [format] = viewport.dictionary('Measure')?.dictionaries('X') ?? []
    if (!format) return []
    const [left = 0, top = 0, right = 0, bottom = 0] = viewport.numbers('BBox') ?? []
    const unitless = isUnitless(format.text('U') ?? '') ? readAmount(format, page.pointsPerUnit) : undefined
    return [{ viewport, box: normalizeRect({ left, top, right, bottom }), unitless }]
  })
  const isOwn = ({ viewport }: PageArea) => viewport.dictionary('Measure')?.has(PRIVATE_KEYS.scale)
  const paper = findPaper(areas)
  // Earlier versions gave a scale to the whole page, and left those of its drawings in the file.
  const isReplaced = areas.some((area) => isOwn(area) && deepEqual(area.box, pageBoxToRect(page.mediaBox)))
  const isOutdated = isReplaced || (paper && isMadeSmaller(page, paper.box))
  return isOutdated ? areas.filter((area) => isOwn(area) || area.unitless === undefined) : areas
}

/** The paper on which drawings were laid out. It is an area of the page like them, but nobody wants to measure it. */
export interface Sheet {
  readonly viewport: PdfDictionary
  /** Of the drawings as well */
  readonly unit: UnitId | undefined
  /** It isn't at its own size: what is written there was true before. */
  readonly isFitted: boolean
}

const EXACT = 0.01

/** The unit in which most of the areas have a ratio that the sheet names; undefined where none has. */
function findNamedUnit(areas: readonly PageArea[], ratios: readonly number[], tolerance = EXACT): UnitId | undefined {
  const counts = DRAWN_UNITS.map((unit) => {
    const isNamed = (factor: number) => ratios.some((ratio) => Math.abs(factor / ratio - 1) < tolerance)
    return areas.filter(({ unitless = 0 }) => isNamed(unitless / pspToUnit(1, unit))).length
  })
  const most = Math.max(...counts)
  const isSure = tolerance === EXACT || counts.indexOf(most) === counts.lastIndexOf(most)
  return most > 0 && isSure ? DRAWN_UNITS[counts.indexOf(most)] : undefined
}

export function findSheet(page: EnginePage, ratiosOf = readNamedRatios): Sheet | undefined {
  const areas = readAreas(page)
  const paper = findPaper(areas)
  if (!paper?.unitless) return undefined
  const { viewport, unitless } = paper
  const isFitted = !unitOfPaper(paper, TRUE_SIZE)
  const unit = unitOfPaper(paper, FITTED)
  // What was printed without a layout is drawn on the sheet itself.
  const drawings = areas.length > 1 ? areas.filter((area) => area !== paper && area.unitless) : areas
  const words = unit && drawings.length > 0 ? ratiosOf(page) : []
  const ratios = words.filter((ratio) => ratio > 0)
  if (unit && isFitted) {
    // What is written there was true before it was fitted, more or less. But units lie far apart.
    const fitted = ratios.map((ratio) => (ratio * unitless) / pspToUnit(1, unit))
    return { viewport, unit: findNamedUnit(drawings, fitted, 0.4), isFitted }
  }
  // Beside details without a scale, 1:10 tells no unit. But plans at 1:1000 have maps and remarks that are "not to scale".
  const isMixed = areas.length === 1 && words.includes(0) && !words.includes(1000)
  const named = isMixed ? undefined : findNamedUnit(drawings, ratios)
  if (named || (ratios.length > 0 && areas.length > 1)) return { viewport, unit: named, isFitted }
  const main = largestOf(drawings)
  // What seems enlarged may as well be a plan in metres.
  const isEnlarged = main?.unitless !== undefined && main.unitless < unitless * 0.99
  return { viewport, unit: isEnlarged ? undefined : unit, isFitted }
}
