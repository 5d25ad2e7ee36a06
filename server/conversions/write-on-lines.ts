import { multiplyMatrices, transformXY } from '@/core/geometry/matrices'
import { rectHeight, rectWidth } from '@/core/geometry/rectangles'
import type { EnginePage } from '@/engine/page'
import type { Segment } from './drawn-boxes'
import { type Line, textOf } from './paragraphs'
import { partAt, type RowPart } from './table-rows'

/** A line on the page, however thin or thick its program draws it */
interface Rule {
  readonly left: number
  readonly right: number
  readonly y: number
}

/** In points: thicker ones are bars. */
const THICKEST = 1.5
/** Longer than any gap in a dotted line */
const DOTS = 3
const SHORTEST = 15
/** A form's white ground may begin a point beside its lines. */
const TOUCHING = 0.9
/** No form has so many on a page. Those of a plan would take minutes. */
const MOST = 300

/** Joins what goes on in the next piece: dotted lines are drawn so, and the two sides of a thin rectangle. */
function joinPieces(pieces: Rule[]): Rule[] {
  const rows: Rule[][] = []
  for (const piece of pieces.sort((a, b) => a.y - b.y)) {
    const row = rows.at(-1)
    // Lines side by side may lie a little higher and lower.
    if (piece.y - (row?.at(-1)?.y ?? -Infinity) <= THICKEST) row?.push(piece)
    else rows.push([piece])
  }
  return rows.flatMap((row) => {
    const joined: Rule[] = []
    for (const piece of row.sort((a, b) => a.left - b.left)) {
      const last = joined.at(-1)
      if (last && piece.left - last.right <= DOTS)
        joined.splice(-1, 1, { ...last, right: Math.max(last.right, piece.right) })
      else joined.push(piece)
    }
    return joined
  })
}

/** Those that nothing touches: no table, frame or drawing is made of them. */
export function findRules(segments: readonly Segment[]): Rule[] {
  const isLevel = ({ top, bottom, middle }: Segment) => !middle && bottom - top < 0.1
  const pieces = segments.filter(isLevel).map(({ left, right, bottom }) => ({ left, right, y: bottom }))
  const others = segments.filter(({ top, bottom }) => bottom - top > THICKEST)
  const long = joinPieces(pieces).filter(({ left, right }) => right - left >= SHORTEST)
  if (long.length > MOST) return []
  return long.filter(
    ({ left, right, y }) =>
      !others.some(
        (other) =>
          other.left < right + TOUCHING &&
          other.right > left - TOUCHING &&
          other.top < y + THICKEST &&
          other.bottom > y - THICKEST,
      ),
  )
}

/** All in parts of the letters' size */
const NEAR = 1
const BENEATH = 1.5
const standsOn = ({ box, size }: Line, { y }: Rule) => y > box.bottom - 0.33 * size && y < box.bottom + 0.2 * size
const overlaps = ({ box }: Line, { left, right }: Rule) => box.left < right - 1 && box.right > left + 1

/** What is written above the line would be underlined, a table's row or a fraction's upper part. */
const isFree = (rule: Rule, size: number, lines: readonly Line[]) =>
  !lines.some(
    (line) => overlaps(line, rule) && line.box.top < rule.y - 0.1 * size && line.box.bottom > rule.y - 0.7 * size,
  )

/**
 * What forms have beneath their lines, in many languages: notes at the foot of a page, tables and figures have lines above
 * them, too.
 */
const TO_WRITE =
  /sign|unterschr|dat(e|um|a)\b|fecha|name|nom\b|nombre|nome\b|ort\b|place|lieu|lugar|luogo|stempel|stamp|handtek|podpis|подпись|дата|签名|签字|日期|署名|서명/i
const LONGEST_CAPTION = 60

const isCaption = ({ box, size, ...line }: Line, { left, right, y }: Rule, names: RegExp) =>
  box.top > y - 0.2 * size &&
  box.top < y + BENEATH * size &&
  box.left > left - 2 &&
  box.right < right + size &&
  /^[(\p{Lu}\p{Lo}]/u.test(textOf(line)) &&
  textOf(line).length < LONGEST_CAPTION &&
  names.test(textOf(line))

/** "Date", "Signature": what stands beneath lines side by side isn't one sentence. */
export function partCaptions(lines: readonly RowPart[], rules: readonly Rule[], page: EnginePage): readonly RowPart[] {
  if (rules.length < 2) return lines
  return lines.flatMap((line) => {
    const matrix = multiplyMatrices(line.matrix, page.view().matrix)
    const place = (along = 0) => transformXY<'view'>(along, line.top, matrix)
    const { x, y: top } = place(line.letters[0]?.start)
    const above = rules.filter(({ y }) => top > y - 0.2 * line.size && top < y + BENEATH * line.size)
    const beginsAt = (start: number) => above.some(({ left }) => Math.abs(left - start) < 1)
    if (above.length < 2 || !beginsAt(x)) return [line]
    return partAt(
      line,
      line.letters.flatMap(({ text, end }, index) => (text === ' ' && beginsAt(place(end).x) ? [index] : [])),
    )
  })
}

interface Found {
  readonly rule: Rule
  /** Beside or beneath it, whose letters the line has */
  readonly label: Line
  readonly place: 'before' | 'behind' | 'beneath'
}

/** Columns and drawings have lines beside words, too: those in a sentence are near, and others have their names before them. */
function isBeside({ left, right }: Rule, { box, size, ...line }: Line): boolean {
  const text = textOf(line)
  return box.left > left
    ? box.left - right < NEAR * size && /^([,\p{Sc}%]|\p{Ll}{2})/u.test(text)
    : /\p{L}{2}|\p{scx=Han}/u.test(text) && (left - box.right < NEAR * size || /[:：]$/.test(text))
}

/** "Soup ....... 4.50": a price or a page ends the row. In "Berlin, ______ 2026", it is a year. */
const LED_TO = /^(?!(19|20)\d\d$)\p{Sc}? ?\d[\d.,]*( ?\p{Sc})?$/u
function leadsToNumber(rule: Rule, rules: readonly Rule[], onLevel: readonly Line[]): boolean {
  const [next, ...others] = onLevel.filter(({ box }) => box.left > rule.left)
  if (!next || others.length > 0 || !LED_TO.test(textOf(next))) return false
  return !rules.some((other) => other.left > next.box.left && standsOn(next, other))
}

/** Above the heads of a table, the next one comes soon. */
const findNext = (rule: Rule, rules: readonly Rule[], size: number) =>
  rules.find(({ left, y }) => y > rule.y && y < rule.y + 3 * size && Math.abs(left - rule.left) < 1)

/** "Remarks:" or a question above several lines, with nothing between them */
function isTitle({ box, size, ...line }: Line, rule: Rule, rules: readonly Rule[], lines: readonly Line[]): boolean {
  const gap = rule.y - box.bottom
  // Beneath "1. Why?", they begin below the question.
  const isBelow = gap > 0.2 * size && gap < 3 * size && rule.left > box.left - 2 && rule.left < box.left + 3 * size
  if (!isBelow || !/[:：?？]$/.test(textOf(line))) return false
  const next = findNext(rule, rules, size)
  return next !== undefined && isFree(rule, gap, lines) && isFree(next, next.y - rule.y, lines)
}

const BULLET = /^[•▪■]$/

/** A list that goes on with what somebody writes there */
const isEmptyItem = ({ box, size, ...line }: Line, { left, y }: Rule) =>
  BULLET.test(textOf(line)) &&
  Math.abs(box.left - left) < 2 &&
  y > box.bottom - 0.33 * size &&
  y < box.bottom + 0.6 * size

/** Nothing else is called just so: titles have wide lines above them, too. */
const PERSONAL =
  /^\(?(name|vorname|nom|nombre|nome|signature|unterschrift|firma|dat(e|um|a)|fecha|ort|place|lieu|lugar|luogo|geburts(datum|ort|name)|address|adresse|anschrift|(tele)?phone|telefon)(?![\p{L}\d])/iu

/** One may part the foot of a page from its text, but not several of the same width, each with what to write. */
function isOneOfSeveral(rule: Rule, rules: readonly Rule[], lines: readonly Line[]): boolean {
  const alike = rules.filter(({ left, right }) => Math.abs(left - rule.left) < 1 && Math.abs(right - rule.right) < 1)
  const named = alike.filter((one) => lines.some((line) => isCaption(line, one, PERSONAL)))
  return named.length > 1 && named.includes(rule)
}

function findLabel(rule: Rule, rules: readonly Rule[], lines: readonly Line[], width: number): Found | undefined {
  const item = lines.find((line) => isEmptyItem(line, rule))
  if (item) {
    const others = lines.filter((line) => line !== item)
    return isFree(rule, item.size, others) ? { rule, label: item, place: 'behind' } : undefined
  }
  const onLevel = lines.filter((line) => standsOn(line, rule))
  const before = onLevel.filter(({ box }) => box.left < rule.left).sort((a, b) => b.box.right - a.box.right)[0]
  const label = before ?? onLevel.sort((a, b) => a.box.left - b.box.left)[0]
  if (label) {
    const leads = before && leadsToNumber(rule, rules, onLevel)
    const isPlain = !leads && isBeside(rule, label) && isFree(rule, label.size, lines)
    return isPlain ? { rule, label, place: before ? 'behind' : 'before' } : undefined
  }
  const title = lines.find((line) => isTitle(line, rule, rules, lines))
  if (title) return { rule, label: title, place: 'beneath' }
  const isWide = rule.right - rule.left > width / 2
  const caption = lines.find((line) => isCaption(line, rule, isWide ? PERSONAL : TO_WRITE))
  if (!caption || findNext(rule, rules, caption.size)) return undefined
  if (isWide && !isOneOfSeveral(rule, rules, lines)) return undefined
  return isFree(rule, 2 * caption.size, lines) ? { rule, label: caption, place: 'before' } : undefined
}

/** "Remarks: ____" may need several, each as long as the one above. */
function addFurther(found: Found[], rules: readonly Rule[], lines: readonly Line[]) {
  for (const rule of rules) {
    const above = found.findLast(
      (one) =>
        one.place !== 'before' &&
        Math.abs(one.rule.left - rule.left) < 1 &&
        Math.abs(one.rule.right - rule.right) < 1 &&
        rule.y > one.rule.y + one.label.size &&
        rule.y < one.rule.y + 3 * one.label.size,
    )
    const isNew = found.every((one) => one.rule !== rule)
    if (above && isNew && isFree(rule, rule.y - above.rule.y, lines))
      found.push({ rule, label: above.label, place: 'beneath' })
  }
}

/** Its width in the fonts of most forms. Where they are longer than the line, they wouldn't stand beside its name. */
const UNDERSCORE = 0.556

function toLine({ rule, label: { runs, size, box: beside }, place }: Found): Line {
  const { right, y } = rule
  const left = place === 'behind' ? Math.max(rule.left, beside.right + 0.1) : rule.left
  // Bullets may come from a font where underscores are flowers.
  const run = BULLET.test(textOf({ runs })) ? undefined : place === 'before' ? runs[0] : runs.at(-1)
  const font = run?.font ?? ''
  const bottom = Math.abs(beside.bottom - y) < size / 2 ? beside.bottom : y + 0.2 * size
  const box = { left, right, top: bottom - rectHeight(beside), bottom }
  const text = '_'.repeat(Math.max(3, Math.floor(rectWidth(box) / (UNDERSCORE * size)) - 1))
  return { runs: [{ text, font }], box, cells: [box], size, isUpright: true, typed: undefined, blanks: [box] }
}

/** Lines of text with those that somebody shall write on: beside words, or above what is to be written there. */
export function addWriteOnLines(lines: readonly Line[], rules: readonly Rule[], width: number): readonly Line[] {
  const upright = lines.filter(({ isUpright }) => isUpright)
  const found = rules.flatMap((rule) => findLabel(rule, rules, upright, width) ?? [])
  if (found.length === 0) return lines
  addFurther(found, rules, upright)
  const [before, behind] = [new Map<Line, Found[]>(), new Map<Line, Found[]>()]
  const isLevel = (a: Rule, b: Rule) => Math.abs(a.y - b.y) < THICKEST
  found.sort((a, b) => (isLevel(a.rule, b.rule) ? a.rule.left - b.rule.left : a.rule.y - b.rule.y))
  for (const one of found) {
    // Lines side by side stay so, and what is written beneath them, too.
    const row = found.find(({ rule, place }) => place === 'before' && isLevel(rule, one.rule))
    const [places, label] = one.place === 'before' ? [before, row?.label ?? one.label] : [behind, one.label]
    places.set(label, [...(places.get(label) ?? []), one])
  }
  return lines.flatMap((line) => [
    ...(before.get(line) ?? []).map(toLine),
    line,
    ...(behind.get(line) ?? []).map(toLine),
  ])
}
