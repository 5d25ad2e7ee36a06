// How long things are in the world. What a file says of its units is often wrong: people begin with somebody else's empty
// drawing. What its dimensions say, beside what they span, is right.

import { withoutFileRounding } from '@/annotations/measurement/scales'
import {
  fractionalMeasureToLength,
  type LengthFormat,
  pspToUnit,
  type UnitId,
  unitToPsp,
} from '@/annotations/measurement/units'
import { composeMatrices, IDENTITY_MATRIX, type Matrix2D, matrixScale } from '@/core/geometry/matrices'
import { type EdgeRect, rectsOverlap, transformRect } from '@/core/geometry/rectangles'
import { groupedBy } from '@/core/values/lists'
import { clamp, readNumber } from '@/core/values/numbers'
import { readPlainLine } from '../lettering/text-codes'
import type { Reaches } from '../reach'
import type { Block, Drawing, Layout, Thing, WrittenLength } from '../records'
import { AMERICAN_SCALES, METRIC_SCALES } from './papers'

const MM_PER_POINT = pspToUnit(1, 'mm')
const inMillimetres = (value: number, unit: UnitId) => unitToPsp(value, unit) * MM_PER_POINT

export interface Ruler {
  /** How long a drawing's unit is, in millimetres */
  readonly unit: number
  /** As lengths are written on the drawing */
  readonly format: LengthFormat
  /** More often wrong than right: whoever measures chooses a scale. */
  readonly isGuess?: boolean
}

/** A length as it is written */
interface Reading extends LengthFormat, Omit<WrittenLength, 'text'> {
  readonly value: number
  /** Nothing says what the number counts. */
  readonly isBare: boolean
  readonly isRound: boolean
}

const FEET = /['′"″]/
const NUMBER = /^[^\d]*?([.,]?\d[\d\s.,’]*?)\s*(mm|cm|dm|km|m|in|ft)?\.?$/i
/** Of an arc or a hole */
const ROUND = /^[RØM⌀]/i

function readLength({ text, length, height }: WrittenLength): Reading | undefined {
  const line = readPlainLine(text)
  // What stands in brackets is the same in another unit. Seen from the side, lengths are next to nothing.
  if (!(length > 1e-6) || !/\d/.test(line) || /^[[(]/.test(line)) return undefined
  const own = { length, height, isRound: ROUND.test(line) }
  if (FEET.test(line)) {
    const value = fractionalMeasureToLength(line, 'fractional_ft_in')
    const precision = Math.ceil(Math.log2(Number(/\/(\d+)/.exec(line)?.[1] ?? 1)))
    return value > 0 ? { ...own, value, unit: 'fractional_ft_in', precision, isBare: false } : undefined
  }
  const [, number = '', unit] = NUMBER.exec(line) ?? []
  const value = readNumber(number)
  if (!(value > 0)) return undefined
  const precision = /[.,](\d+)$/.exec(number)?.[1]?.length ?? 0
  return { ...own, value, precision, unit: (unit?.toLowerCase() ?? 'mm') as UnitId, isBare: !unit }
}

/** In millimetres, and how finely it is written. What bare numbers count is known from those around them. */
export function readMillimetres(written: WrittenLength, { format }: Ruler) {
  const reading = readLength(written)
  if (!reading || (reading.isBare && format.unit === 'fractional_ft_in')) return undefined
  const { precision } = reading
  const unit = reading.isBare ? format.unit : reading.unit
  const step =
    unit === 'fractional_ft_in' ? inMillimetres(2 ** -precision, 'in') : inMillimetres(10 ** -precision, unit)
  return { value: inMillimetres(reading.value, unit), step }
}

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)] ?? 0
}

/** The numbers by which files name their units */
const FILE_UNITS: Readonly<Record<number, UnitId>> = {
  1: 'in',
  2: 'ft',
  4: 'mm',
  5: 'cm',
  6: 'm',
  7: 'km',
  10: 'yd',
  14: 'dm',
}

const unitOfFile = ({ unit, isMetric }: Pick<Drawing, 'unit' | 'isMetric'>) =>
  FILE_UNITS[unit] ?? (isMetric ? 'mm' : 'in')

/** Larger numbers stand for millimetres: whoever draws houses in inches writes feet, too. */
const MOST_INCHES = 20
/** Of a room or a house */
const MOST_METRES = 100
/** High, in what the numbers count: hardly anybody writes smaller in millimetres, or larger in inches. */
const LETTERS = 1.7

/** What bare numbers count, where the file says it for what is drawn, or other lengths do */
function unitOfNumbers(readings: readonly Reading[], ratio: number, drawing: Drawing, known?: Ruler): UnitId {
  const { isMetric } = drawing
  const drawn = unitOfFile(drawing)
  const counted = (known?.unit ?? inMillimetres(1, drawn)) / ratio
  const named = (['mm', 'cm', 'm', 'in', 'ft'] as const).find(
    (one) => Math.abs(counted / inMillimetres(1, one) - 1) < 0.02,
  )
  if (known) return named ?? (known.format.unit === 'fractional_ft_in' ? 'in' : known.format.unit)
  const typical = median(readings.map(({ value }) => value))
  const letters = median(readings.map(({ height }) => height)) * ratio
  const areWhole = median(readings.map(({ value }) => value % 1)) === 0
  if (named === 'in' || named === 'ft') return isMetric || typical > MOST_INCHES || letters > LETTERS ? 'mm' : named
  const isOfMetres = !['in', 'ft', 'yd', 'cm'].includes(drawn)
  // Parts of machines have holes.
  const isPlan = letters < LETTERS && !areWhole && !readings.some(({ isRound }) => isRound)
  if (named !== 'm') return isPlan && isOfMetres ? 'm' : (named ?? 'mm')
  return areWhole && typical > MOST_METRES ? 'mm' : 'm'
}

/** Houses in metres look like parts in inches, and those in centimetres like large things in millimetres. */
function isUnsure(readings: readonly Reading[], ratio: number, counted: UnitId, { unit }: Drawing): boolean {
  // Parts of machines have holes.
  if (readings.some(({ isRound }) => isRound)) return false
  const letters = median(readings.map(({ height }) => height))
  if (counted === 'mm') return ratio === 1 && FILE_UNITS[unit] === 'mm' && letters > 7 && letters < 25
  // Lengths in inches are mostly halves, quarters and so on.
  return counted === 'in' && median(readings.map(({ value }) => (value * 16) % 1)) > 0
}

/** Fractions of an inch that are worth showing, also where all that is written is whole */
const LEAST_HALVINGS = 2
const MOST_HALVINGS = 5

/** A length that is written on the drawing, where it stands */
export interface PlacedLength extends WrittenLength {
  readonly box: EdgeRect
}

const MOST_LENGTHS = 5000

/** In a block, lengths are as long as it is drawn. */
export function findWritten(things: readonly Thing[], reaches: Reaches): PlacedLength[] {
  const found: PlacedLength[] = []
  const collect = (list: readonly Thing[], matrix: Matrix2D, depth: number) => {
    for (const thing of list) {
      if (thing.kind !== 'insert' || found.length > MOST_LENGTHS || depth > 8) continue
      const box = transformRect(reaches.of(thing), matrix)
      const scale = matrixScale(matrix)
      for (const { text, length, height } of thing.written ?? [])
        found.push({ text, length: length * scale, height: height * scale, box })
      if (thing.written) continue
      for (const place of thing.places) collect(thing.block.things, composeMatrices(place, matrix), depth + 1)
    }
  }
  collect(things, IDENTITY_MATRIX, 0)
  return found
}

/** So many of the lengths agree, and so exactly, where they tell how long all others are. */
const AGREEING = 0.5
const EXACT = 0.02

/** By what is written beside lengths on the drawing; undefined where nothing is */
export function findRuler(written: readonly WrittenLength[], drawing: Drawing, known?: Ruler): Ruler | undefined {
  const all = written.flatMap((length) => readLength(length) ?? [])
  const groups = [...groupedBy(all, ({ unit, isBare }) => `${unit} ${isBare}`).values()]
  const readings = groups.reduce((most, group) => (group.length > most.length ? group : most), [])
  const [first] = readings
  if (!first) return undefined
  // Of inches, which a foot has twelve of: a twelfth has no end.
  const parts = first.unit === 'fractional_ft_in' ? 12 : 1
  const ratio =
    withoutFileRounding(median(readings.map(({ value, length }) => (value * parts) / length)), 3, 1e-3) / parts
  const agreeing = readings.filter(({ value, length }) => Math.abs(value / length / ratio - 1) < EXACT)
  if (agreeing.length < AGREEING * readings.length) return undefined
  const unit = first.isBare ? unitOfNumbers(readings, ratio, drawing, known) : first.unit
  const finest = readings.reduce((most, { precision }) => Math.max(most, precision), 0)
  const precision = unit === 'fractional_ft_in' ? clamp(finest, LEAST_HALVINGS, MOST_HALVINGS) : Math.min(finest, 4)
  const isGuess = known?.isGuess ?? (first.isBare && isUnsure(readings, ratio, unit, drawing))
  return { unit: inMillimetres(ratio, unit), format: { unit, precision }, isGuess }
}

const isUsual = (scale: number, scales: readonly number[]) =>
  scales.some((usual) => usual > 1 && Math.abs(scale / usual - 1) < 0.003)

/** Of its windows, as if a unit of the drawing were a millimetre */
const scalesOf = ({ windows, unit }: Layout) => windows.map(({ view }) => 1 / matrixScale(view) / unit)

/** Where nothing is written: as the file says it, unless it is what somebody else's empty drawing was in */
export function assumedRuler(drawing: Drawing, layouts: readonly Layout[]): Ruler {
  const scales = layouts.flatMap(scalesOf)
  const named = unitOfFile(drawing)
  const areMostly = (usual: readonly number[], unit: number) =>
    scales.filter((scale) => isUsual(scale * unit, usual)).length > scales.length / 2
  // The sheets of a drawing in inches show it in other scales.
  const isInMillimetres = named === 'in' && areMostly(METRIC_SCALES, 1)
  if (isInMillimetres) return { unit: 1, format: { unit: 'mm', precision: 2 } }
  const isAmerican = named === 'in' || named === 'ft'
  const format = isAmerican
    ? { unit: 'fractional_ft_in' as const, precision: LEAST_HALVINGS }
    : { unit: named, precision: 2 }
  const isDimension = (thing: Thing) => thing.kind === 'insert' && thing.written !== undefined
  const isBorneOut =
    areMostly(AMERICAN_SCALES, inMillimetres(1, named)) || layouts.some(({ block }) => block.things.some(isDimension))
  // Many programs call all drawings so, whatever they are in.
  const isGuess = isAmerican && !drawing.isMetric && !isBorneOut
  return { unit: inMillimetres(1, named), format, isGuess }
}

/** By their numbers in files: millimetres, centimetres, metres */
const METRIC_UNITS = [4, 5, 6]

/** In title blocks and below views. With a slash, it may be the number of a sheet. */
const WRITTEN_SCALE = /(?<![\d.,:])1\s?:\s?(\d+)(?![\d.,:])/g

function findScales(list: readonly Thing[], known = new Set<Block>()): number[] {
  return list.flatMap((thing) => {
    if (thing.kind === 'line' || thing.kind === 'paragraphs')
      return [...readPlainLine(thing.text).matchAll(WRITTEN_SCALE)].map(([, scale]) => Number(scale))
    if (thing.kind !== 'insert') return []
    const things = known.has(thing.block) ? [] : thing.block.things
    known.add(thing.block)
    return findScales([...thing.texts, ...things], known)
  })
}

/**
 * As the file names it, unless only another one gives a sheet the scale that is written on it: many plans in centimetres or
 * metres are begun with an empty drawing in millimetres.
 */
export function unitOfSheets({ unit, isMetric, layouts }: Drawing): number {
  const sheets = layouts.map((layout) => ({ written: findScales(layout.block.things), scales: scalesOf(layout) }))
  const isBorneOut = (one: number) => {
    const length = inMillimetres(1, unitOfFile({ unit: one, isMetric }))
    return sheets.some(({ written, scales }) =>
      scales.some((scale) => written.some((own) => Math.abs((scale * length) / own - 1) < EXACT)),
    )
  }
  return [unit, ...METRIC_UNITS].find(isBorneOut) ?? unit
}

interface MeasuredDrawing extends Drawing {
  readonly written: readonly PlacedLength[]
  readonly known: Ruler | undefined
  readonly ruler: Ruler
}

/** Details may be drawn larger than what is around them: lengths that are written there hold first. */
export function rulerWithin(box: EdgeRect, drawing: MeasuredDrawing): Ruler {
  const near = drawing.written.filter((length) => rectsOverlap(length.box, box))
  return (near.length > 1 ? findRuler(near, drawing, drawing.known) : undefined) ?? drawing.ruler
}
