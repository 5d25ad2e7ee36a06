import { multiplyMatrices, transformXY } from '@/core/geometry/matrices'
import {
  boundsOfPoints,
  type EdgeRect,
  rectCenter,
  rectContainsPoint,
  rectHeight,
  rectWidth,
} from '@/core/geometry/rectangles'
import type { EnginePage } from '@/engine/page'
import type { LineLetter, TextLine } from '@/pdf-worker/text-lines'
import { type DrawnBox, findDrawnBoxes, readSigns, type Segment } from './drawn-boxes'
import { type Line, textOf } from './paragraphs'
import { BOX_FONT } from './symbols'

type ViewRect = EdgeRect<'view'>

/** A line of text that stands upright, and where its letters are seen */
export interface SeenLine {
  readonly line: TextLine
  readonly places: readonly ViewRect[]
}

export function seeLine(line: TextLine, page: EnginePage): SeenLine[] {
  const matrix = multiplyMatrices(line.matrix, page.view().matrix)
  if (matrix[0] < 0.99) return []
  const place = (x: number, y: number) => transformXY<'view'>(x, y, matrix)
  const places = line.letters.map(({ start, end }) => boundsOfPoints([place(start, line.bottom), place(end, line.top)]))
  return [{ line, places }]
}

/** A box and the letter with which its name begins */
interface NamedBox {
  readonly box: DrawnBox
  readonly letter: LineLetter
  readonly left: number
  readonly isCapital: boolean
}

/** A word: numbers and single letters have boxes in games, music and tables. */
const NAME = /^\(?(?=\p{L}).*?(\p{L}{2}|\p{Lo})/u
const LONGEST_BEGINNING = 12

function nameBox(box: DrawnBox, { line: { letters, size }, places }: SeenLine): NamedBox | undefined {
  const { y } = rectCenter(box)
  if (!places[0] || y < places[0].top || y > places[0].bottom) return undefined
  const isLetter = (index: number) => letters[index]?.text !== ' '
  const index = places.findIndex(({ left }, at) => isLetter(at) && left > box.right - 0.5)
  const before = places.findLast(
    (place, at) => at < index && isLetter(at) && !rectContainsPoint(box, rectCenter(place)),
  )
  const [letter, left] = [letters[index], places[index]?.left ?? Infinity]
  const isNear = left - box.right < size && (!before || before.right < box.left + 0.5)
  const isAlike = rectHeight(box) > 0.5 * size && rectHeight(box) < 1.7 * size
  const name = letters.slice(index, index + LONGEST_BEGINNING).map(({ text }) => text)
  if (!letter || !isNear || !isAlike || !NAME.test(name.join(''))) return undefined
  return { box, letter, left, isCapital: /^\(?[\p{Lu}\p{Lo}]/u.test(name.join('')) }
}

/** Sentences about games and signs show boxes, too, but one at a time. */
const isToTick = ({ box, isCapital }: NamedBox, all: readonly NamedBox[]) =>
  isCapital ||
  all.some(
    ({ box: other }) =>
      other !== box &&
      other.isRound === box.isRound &&
      Math.abs(rectWidth(other) - rectWidth(box)) < 1 &&
      (Math.abs(other.left - box.left) < 1 || Math.abs(other.top - box.top) < 1),
  )

export const TICK = /^[xX×✓✔✕✖✗✘●•]$/
export const isTick = ({ text, font }: LineLetter) => TICK.test(text) || /dingbats/i.test(font)

interface TextWithBoxes {
  readonly lines: readonly TextLine[]
  readonly boxes: readonly ViewRect[]
}

/** Forms draw the boxes that are to be ticked: they become letters before their names. */
export function addTickBoxes(
  lines: readonly TextLine[],
  segments: readonly Segment[],
  page: EnginePage,
): TextWithBoxes {
  const drawn = findDrawnBoxes(segments)
  const seen = drawn.length > 0 ? lines.flatMap((line) => seeLine(line, page)) : []
  const nameOf = (box: DrawnBox) => {
    for (const line of seen) {
      const named = nameBox(box, line)
      if (named) return [named]
    }
    return []
  }
  const named = drawn.flatMap(nameOf).filter((one, _, all) => isToTick(one, all))
  if (named.length === 0) return { lines, boxes: [] }

  const signs = readSigns(
    page,
    named.map(({ box }) => box),
  )
  const added = new Map<LineLetter | undefined, LineLetter>()
  const ticks = new Set<LineLetter>()
  const boxes: ViewRect[] = []
  for (const [index, { box, letter, left }] of named.entries()) {
    const text = signs[index]
    const inside = seen.flatMap(({ line, places }) =>
      line.letters.filter((one, at) => one.text !== ' ' && rectContainsPoint(box, rectCenter(places[at] ?? box))),
    )
    if (!text || !inside.every(isTick)) continue
    for (const one of inside) ticks.add(one)
    boxes.push(box)
    const start = letter.start - (left - box.left)
    const font = box.isRound ? letter.font : BOX_FONT
    added.set(letter, { ...letter, text, font, start, end: start + rectWidth(box) })
  }
  const write = (letter: LineLetter, index: number, all: readonly LineLetter[]): LineLetter[] => {
    // The gap before a name ends at its box.
    const next = letter.text === ' ' ? added.get(all[index + 1]) : undefined
    if (next) return index > 0 ? [{ ...letter, end: next.start }] : []
    const box = added.get(letter)
    return box ? [box, { ...letter, text: ' ', start: box.end, end: letter.start }, letter] : [letter]
  }
  const written = lines.map((line) => ({
    ...line,
    letters: line.letters.filter((letter) => !ticks.has(letter)).flatMap(write),
  }))
  return { lines: written.filter(({ letters }) => letters.length > 0), boxes }
}

const areLevel = (a: Line, b: Line) => Math.abs(a.box.bottom - b.box.bottom) < 0.4 * a.size

/** "☐ Yes  ☐ No" behind each question: many programs write all answers after all questions. */
export function putBesideQuestions(lines: readonly Line[]): readonly Line[] {
  const upright = lines.filter(({ isUpright }) => isUpright)
  const answers = upright.filter((line) => /^[☐☒○●] /.test(textOf(line)))
  const rows: Line[][] = []
  for (const answer of answers) {
    const row = rows.find(([first]) => first && areLevel(first, answer))
    if (row) row.push(answer)
    else rows.push([answer])
  }
  const nameOf = (row: readonly Line[]) => row.map((line) => textOf(line).slice(1)).join('')
  const placed = new Map<Line | undefined, Line[]>()
  for (const row of rows) {
    const [first] = row.sort((a, b) => a.box.left - b.box.left)
    const isRepeated = rows.some((other) => other !== row && nameOf(other) === nameOf(row))
    if (!first || row.length < 2 || !isRepeated) continue
    // Rows of a table have more cells.
    const [question, ...others] = upright.filter((line) => !row.includes(line) && areLevel(first, line))
    const isQuestion = question && question.box.right < first.box.left && /\p{L}{3}/u.test(textOf(question))
    if (isQuestion && others.length === 0) placed.set(question, row)
  }
  const moved = new Set([...placed.values()].flat())
  return lines.flatMap((line) => (moved.has(line) ? [] : [line, ...(placed.get(line) ?? [])]))
}
