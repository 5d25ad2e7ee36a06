// Sheets with several drawings, each at a scale of its own: whichever of them is given another one, all keep their
// proportions.

import { memoizePairs } from '@/core/async/calls'
import type { Point } from '@/core/geometry/points'
import { distanceToRect, type EdgeRect, rectArea } from '@/core/geometry/rectangles'
import { type MeasurementScale, type PageDrawings, SCALE_MAX_PRECISION } from './scales'
import { isFractionalUnit, isUnitless, pspToUnit, type UnitId } from './units'

/** What of a drawing says how it follows the others */
type DrawingShare = Pick<MeasurementScale, 'id' | 'share'>

type CalibratedScale = readonly [factor: number, unit: UnitId, precision: number]

/** What a page's scale says of its drawings, by their ids. All others follow the one that was given it. */
export interface SheetScales {
  /** Nobody knows it until the drawings are read: "All pages" also gives a scale to those that nobody looks at. */
  readonly given?: DrawingShare | undefined
  /** Holds for what doesn't say in which drawing it was measured. */
  readonly largest: DrawingShare
  /** Drawings that were calibrated themselves keep theirs. */
  readonly calibrated?: Readonly<Record<string, CalibratedScale>>
}

export type ScaleOfPage = MeasurementScale & { readonly sheet?: SheetScales | undefined }
type Drawing = PageDrawings['drawings'][number]

/** Files round their factors. */
export const isSameRatio = (a: Pick<MeasurementScale, 'factor'>, b: Pick<MeasurementScale, 'factor'>): boolean =>
  Math.abs(a.factor / b.factor - 1) < 0.01

interface SheetPart {
  readonly box: EdgeRect
  readonly isSheet?: boolean
}

/** The sheet itself is no drawing that anybody means. */
export const withoutSheet = <Part extends SheetPart>(parts: readonly Part[]): readonly Part[] =>
  parts.filter(({ isSheet }) => !isSheet)

export const largestOf = <Part extends SheetPart>(parts: readonly Part[]): Part | undefined =>
  withoutSheet(parts).reduce<Part | undefined>(
    (best, next) => (best && rectArea(best.box) >= rectArea(next.box) ? best : next),
    undefined,
  )

/** The drawing to which a place belongs: many have their dimensions beside their area. */
export function drawingAt<Part extends SheetPart>(parts: readonly Part[], place: Point): Part | undefined {
  const drawings = withoutSheet(parts)
  const distances = drawings.map(({ box }) => distanceToRect(box, place))
  return drawings[distances.lastIndexOf(Math.min(...distances))]
}

const perPoint = ({ factor, unit }: MeasurementScale) => factor * pspToUnit(1, unit)

interface Paper {
  /** How many times smaller than drawn the sheet was printed */
  readonly fitted: number
  /** Where the file names no unit, numbers may be in any of these. */
  readonly units: readonly UnitId[]
}

function readPaper(drawings: readonly Drawing[]): Paper {
  const sheet = drawings.find(({ isSheet }) => isSheet)
  const times = (unit: UnitId) => (sheet ? perPoint(sheet.scale) / pspToUnit(1, unit) : 1)
  const isInInches = Math.abs(Math.log(times('in'))) < Math.abs(Math.log(times('mm')))
  return isInInches ? { fitted: times('in'), units: ['in', 'ft'] } : { fitted: times('mm'), units: ['mm', 'cm', 'm'] }
}

/** The ratio of a drawing, if its numbers were in that unit */
const ratioIn = ({ scale, hasUnit }: Drawing, unit: UnitId): number =>
  hasUnit ? scale.factor : perPoint(scale) / pspToUnit(1, unit)

/** The largest drawing that has this ratio already. Where that depends on the unit, things are hardly ever drawn enlarged. */
function findFitting(drawings: readonly Drawing[], factor: number): Drawing | undefined {
  const largest = largestOf(drawings)
  if (!largest) return undefined
  const { fitted, units } = readPaper(drawings)
  const find = (ratioOf: (drawing: Drawing) => number) =>
    // What is written on a sheet was true before it was fitted to the paper. Copies name a unit once somebody chose a scale.
    [largest.hasUnit ? factor : factor * fitted, factor]
      .map((wanted) => largestOf(drawings.filter((each) => isSameRatio({ factor: ratioOf(each) }, { factor: wanted }))))
      .find((drawing) => drawing !== undefined)
  const known = isUnitless(largest.scale.unit) ? undefined : find(({ scale }) => scale.factor)
  if (known || largest.hasUnit) return known
  const fitting = units.flatMap((unit) => {
    const drawing = find((each) => ratioIn(each, unit))
    return drawing ? [{ drawing, isEnlarged: ratioIn(largest, unit) < 0.99 * fitted }] : []
  })
  return (fitting.find(({ isEnlarged }) => !isEnlarged) ?? fitting[0])?.drawing
}

const shareOf = ({ scale: { id, share } }: Drawing): DrawingShare => ({ id, ...(share && { share }) })

interface GivenScale {
  readonly scale: Pick<MeasurementScale, 'factor' | 'unit' | 'precision'>
  /** Where a user has traced a length to calibrate the drawing */
  readonly place?: Point | undefined
  /** What the page's scale has said of its drawings until now */
  readonly before?: SheetScales | undefined
}

/**
 * A calibration is that of the drawing on which it was traced. A scale that was chosen belongs to the drawing that has it
 * already, else to the largest.
 */
export function spreadScale(
  drawings: readonly Drawing[],
  { scale, place, before }: GivenScale,
): SheetScales | undefined {
  const largest = largestOf(drawings)
  const given = place ? drawingAt(drawings, place) : (findFitting(drawings, scale.factor) ?? largest)
  if (!largest || !given) return undefined
  const inFile = drawings.flatMap(({ scale: { id, factor, unit, precision, isCalibrated } }) =>
    isCalibrated ? [[id, [factor, unit, precision]] as const] : [],
  )
  // Nobody can calibrate the paper any more: what was measured there follows the main drawing.
  const paper = drawings.find(({ isSheet }) => isSheet)?.scale.id ?? ''
  const { [given.scale.id]: _replaced, [paper]: _paper, ...others } = before?.calibrated ?? Object.fromEntries(inFile)
  const calibrated = place
    ? { ...others, [given.scale.id]: [scale.factor, scale.unit, scale.precision] as const }
    : others
  return { given: shareOf(given), largest: shareOf(largest), calibrated }
}

/**
 * What a page's scale says of its drawings as they are read now. Whoever chose it before may not have known them, and earlier
 * versions took the paper for one of them, and for the measure of all others.
 */
export function sheetScalesOf(scale: ScaleOfPage, drawings: readonly Drawing[]): SheetScales | undefined {
  const { sheet } = scale
  const largest = largestOf(drawings)
  const given = drawings.find((drawing) => drawing.scale.id === sheet?.given?.id)
  // What the paper was given was meant for the main drawing, unless that has been calibrated.
  const isMisplaced = given?.isSheet && largest && !sheet?.calibrated?.[largest.scale.id]
  if (!sheet || !largest || !given || isMisplaced) return spreadScale(drawings, { scale, before: sheet })
  return { ...sheet, given: shareOf(given), largest: shareOf(largest) }
}

/** What is drawn larger shows more. */
function followPage({ factor, unit, precision }: MeasurementScale, share: number): CalibratedScale {
  const steps = Math.round((isFractionalUnit(unit) ? Math.log2 : Math.log10)(1 / share))
  return [factor * share, unit, Math.max(precision, Math.min(precision + steps, SCALE_MAX_PRECISION))]
}

/**
 * By which scale a drawing is measured once its page has the given one; undefined where that says nothing of it. The same
 * one each time: what is measured is drawn anew when it gets another scale.
 */
export const scaleOfDrawing = memoizePairs(
  (page: ScaleOfPage, { id, share }: DrawingShare): MeasurementScale | undefined => {
    const { given, calibrated } = page.sheet ?? {}
    if (given?.id === id) return page
    const followed = given?.share && share ? followPage(page, share / given.share) : undefined
    const found = calibrated?.[id] ?? followed
    return found && { id, title: '', factor: found[0], unit: found[1], precision: found[2] }
  },
)

/** Where the file names no unit, the drawing may be found to have another one by now: then the numbers tell. */
export const hasScale = ({ scale, hasUnit }: Drawing, other: MeasurementScale): boolean =>
  hasUnit ? isSameRatio(scale, other) : Math.abs(perPoint(scale) / perPoint(other) - 1) < 0.01

/** The drawing in which something was measured by this scale. Earlier versions didn't name it. */
export function findMeasured(drawings: readonly Drawing[], scale: MeasurementScale): Drawing | undefined {
  const alike = drawings.filter((drawing) => hasScale(drawing, scale))
  return alike.find((drawing) => drawing.scale.id === scale.id) ?? alike[0]
}
