import { type EdgeRect, rectCenter, unionRectList } from '@/core/geometry/rectangles'
import { IDEOGRAPH, type LineLetter, type TextLine } from '@/pdf-worker/text-lines'
import { findRoom, hadRoom, type Line, textOf } from './paragraphs'

/**
 * Fonts whose narrow letters are as wide as all others. What files say of their fonts is often wrong, and their names are
 * without end.
 */
export function findEvenFonts(lines: readonly TextLine[]): Set<string> {
  const fonts = new Set<string>()
  for (const { letters } of lines) {
    const [first] = letters
    if (!first || fonts.has(first.font)) continue
    const own = letters.filter(({ text, font }) => font === first.font && /^[a-z]$/i.test(text))
    const width = first.end - first.start
    const isEven = own.every(({ start, end }) => Math.abs(end - start - width) < 0.02 * width)
    if (isEven && own.some(({ text }) => /[ijl]/.test(text)) && own.some(({ text }) => /[^fijlrtI]/.test(text)))
      fonts.add(first.font)
  }
  return fonts
}

const blanks = (room: number, pitch: number) => ' '.repeat(Math.max(1, Math.round(room / pitch)))

/** With as many blanks as were typed, where all letters are as wide as each other */
export function readTyped(line: TextLine, evenFonts: ReadonlySet<string>): TextLine | undefined {
  const [first] = line.letters
  const isEven = ({ text, font }: LineLetter) => text === ' ' || (evenFonts.has(font) && !IDEOGRAPH.test(text))
  const pitch = first ? first.end - first.start : 0
  // Some signs take no room: there would be blanks without end.
  if (pitch < line.size / 10 || !line.letters.every(isEven)) return undefined
  const letters = line.letters.map((letter) =>
    letter.text === ' ' ? { ...letter, text: blanks(letter.end - letter.start, pitch) } : letter,
  )
  return { ...line, letters }
}

export const joinTyped = (row: Line, line: Line): Line['typed'] => {
  if (!row.typed || !line.typed) return undefined
  const text = blanks(line.box.left - row.box.right, line.typed.pitch)
  return { pitch: line.typed.pitch, runs: [...row.typed.runs, { text, font: '' }, ...line.typed.runs] }
}

/** Sentences on a typewriter fill their lines, and new ones begin with a capital letter. */
const BEGINS_CODE = /^([\p{Ll}#<>{}[\]$@\\/_%&*;=]|\((?!\w{1,3}\)))/u

/** Of a table, whose cells stand below each other. Programs may have their parts so, too, but end with signs. */
function isTableRow({ cells, typed }: Line): boolean {
  const text = typed?.runs.map((run) => run.text).join('') ?? ''
  return cells.length > 1 && / {2}/.test(text) && !/[;,{}\\]$/.test(text)
}

/** A command in a table may need two lines. */
function isWrappedCell(block: readonly Line[], lines: readonly Line[]): boolean {
  const { top, bottom } = unionRectList(block.map(({ box }) => box))
  const isBeside = ({ box }: Line) => rectCenter(box).y > top && rectCenter(box).y < bottom
  return block.length === 2 && lines.some((line) => isBeside(line) && !block.includes(line))
}

function isCode(block: readonly Line[], roomBehind: (line: Line) => number): boolean {
  if (block.filter(isTableRow).length >= block.length / 2) return false
  let votes = 0
  for (const [index, line] of block.entries()) {
    const above = block[index - 1]
    if (!above) continue
    if (!hadRoom(above, line, roomBehind(above))) votes--
    else if (BEGINS_CODE.test(textOf(line))) votes++
  }
  return votes > 0
}

const isBelow = (above: Line, line: Line) =>
  line.box.top > above.box.top && Math.abs(above.size - line.size) < 0.1 * line.size

/** The lines of programs, with the blanks that they begin with: many don't run without. */
export function settleCode(lines: readonly Line[], flush: ReadonlySet<Line>, area: EdgeRect<'view'>): readonly Line[] {
  const blocks: Line[][] = []
  for (const line of lines) {
    const above = blocks.at(-1)?.at(-1)
    if (above?.typed && line.typed && isBelow(above, line)) blocks.at(-1)?.push(line)
    else blocks.push([line])
  }
  return blocks.flatMap((block) => {
    if (block.length === 1 || isWrappedCell(block, lines) || !isCode(block, findRoom(block, lines, flush, area)))
      return block
    const left = Math.min(...block.map(({ box }) => box.left))
    return block.map((line): Line => {
      const { runs = [], pitch = 1 } = line.typed ?? {}
      const text = ' '.repeat(Math.round((line.box.left - left) / pitch))
      const box = { ...line.box, left }
      const indented = runs.map((run, index) => (index === 0 ? { ...run, text: text + run.text } : run))
      return { ...line, runs: indented, box, cells: [box], isCode: true }
    })
  })
}
