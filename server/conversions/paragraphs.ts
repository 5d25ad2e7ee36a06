import { type EdgeRect, rectWidth, unionRectList } from '@/core/geometry/rectangles'
import { paragraphDirection, runBidiClass } from '@/core/text/bidi'
import { clamp } from '@/core/values/numbers'
import { IDEOGRAPH } from '@/pdf-worker/text-lines'
import { findEntry, LIST_ITEM, type RowPart } from './table-rows'

export interface TextRun {
  readonly text: string
  /** As the file calls it */
  readonly font: string
  /** 1 for an exponent, -1 for an index */
  readonly rise?: number
}

interface CellBox extends EdgeRect<'view'> {
  readonly isLed?: boolean
}

/** Lines that stand side by side are one, parted by tabs. */
export interface Line {
  runs: readonly TextRun[]
  box: EdgeRect<'view'>
  cells: readonly CellBox[]
  readonly size: number
  readonly isUpright: boolean
  /** With all its blanks, where each letter is as wide as this */
  typed: { readonly runs: readonly TextRun[]; readonly pitch: number } | undefined
  /** Where somebody shall write: underscores stand there. */
  blanks: readonly EdgeRect<'view'>[]
  /** Of a program: it ends where it ends. */
  readonly isCode?: boolean
  /** Filled into a form: no part of its text */
  readonly isWritten?: boolean
  /** Beneath the question beside which it stood, in the space that parts that from the next one */
  readonly isBeneath?: boolean
  /** It ends with what was filled into its gap. */
  readonly isAnswered?: boolean
  readonly taken?: RowPart['taken']
}

export const isRightToLeft = (text: string): boolean => paragraphDirection([...text].map(runBidiClass)) === 'rtl'

export const textOf = ({ runs }: Pick<Line, 'runs'>) => runs.map(({ text }) => text).join('')

/** In Chinese and Japanese, a word may go on in the next line without a hyphen. */
export const needsBlank = (before: string, after: string) =>
  !IDEOGRAPH.test(before.slice(-1)) || !IDEOGRAPH.test(after.charAt(0))

export const hasEnded = (line: Line) => /[.:!?。．：！？]$/.test(textOf(line))

/** "1.    Whoever lives here", where the number stands far from its text */
const isItem = (line: Line) => line.cells.length === 2 && LIST_ITEM.test(textOf(line))

/** "nseq    The number of sequences that" / "        were found": only words of a sentence surely belong to it. */
const goesOnInCell = (above: Line, line: Line) =>
  line.cells.length === 1 &&
  Math.abs((above.cells.at(-1)?.left ?? 0) - line.box.left) < 1 &&
  (isItem(above) || (/^\p{Ll}/u.test(textOf(line)) && /( [^\t]+){2}$/.test(textOf(above)) && !hasEnded(above)))

/** In parts of the letters' size */
const gapBetween = (above: Line, line: Line) => (line.box.top - above.box.bottom) / line.size

/** Narrow lines that stand far from each other are labels. */
const CLOSE = 0.7
const WIDEST = 1.4
export const isProse = (line: Line) => rectWidth(line.box) > 20 * line.size

/** "Name: ________" in a form, unless the sentence goes on behind it */
const isField = (above: Line, line: Line) =>
  above.blanks.at(-1)?.right === above.box.right ||
  ((above.isAnswered || /([_＿]{3}|\.{4})$/.test(textOf(above))) && !/^\p{Ll}/u.test(textOf(line)))

/** Beneath a text, for a signature */
const isToSign = (line: Line) => line.blanks.length > 0 && /^[_\s]+$/.test(textOf(line))

/** Not "e. V.", "i. e." */
const ITEM = /^(\(?)([a-z]|[ivx]+)([.)])\s(?!\p{L}\.)/u
const ROMAN = ['i', 'ii', 'iii', 'iv', 'v', 'vi', 'vii', 'viii', 'ix', 'x', 'xi', 'xii', 'xiii', 'xiv', 'xv']

/** "a.", "(ii)": items where the one before or after them stands, too. A sentence may begin a line with "(a)", as well. */
function findItems(lines: readonly Line[]): ReadonlySet<Line> {
  const places = new Map<string, Line[]>()
  const signsOf = (line: Line) => {
    const [, before = '', sign = '', after = ''] = ITEM.exec(textOf(line)) ?? []
    const letter = sign.length === 1 ? sign.charCodeAt(0) - 97 : -1
    const roman = ROMAN.indexOf(sign)
    const name = (kind: string, place: number) => `${before}${after}${kind}${place}`
    return [...(letter < 0 ? [] : [[letter, 'a'] as const]), ...(roman < 0 ? [] : [[roman, 'i'] as const])].map(
      ([place, kind]) => ({ own: name(kind, place), next: [name(kind, place - 1), name(kind, place + 1)] }),
    )
  }
  for (const line of lines) {
    for (const { own } of signsOf(line)) places.set(own, [...(places.get(own) ?? []), line])
  }
  const isBelow = (line: Line, other: Line) => Math.abs(line.box.left - other.box.left) < line.size
  return new Set(
    lines.filter((line) =>
      signsOf(line).some(({ next }) => next.some((name) => places.get(name)?.some((other) => isBelow(line, other)))),
    ),
  )
}

/** Lines below each other, set alike: one paragraph or several */
const continues = (above: Line, line: Line, widestGap: number): boolean =>
  above.isUpright &&
  line.isUpright &&
  !above.isCode &&
  !line.isCode &&
  !above.isWritten &&
  !line.isWritten &&
  Math.abs(above.size - line.size) < 0.1 * line.size &&
  gapBetween(above, line) > -0.7 &&
  gapBetween(above, line) < (isProse(above) ? widestGap : CLOSE) &&
  line.box.left < above.box.right &&
  line.box.right > above.box.left &&
  ((above.cells.length === 1 && line.cells.length === 1) || goesOnInCell(above, line)) &&
  !LIST_ITEM.test(textOf(line)) &&
  !isToSign(line) &&
  !isField(above, line)

/** Whether the line's first word would have fitted behind the one above */
export function hadRoom(above: Line, line: Line, room: number): boolean {
  const text = textOf(line)
  // Chinese and Japanese have no blanks: the next sentence would have begun in the same line.
  const isSentence = hasEnded(above) && IDEOGRAPH.test(text.charAt(0))
  const wordLength = isSentence ? 1 : (text.split(' ', 1)[0]?.length ?? 0)
  const width = (rectWidth(line.box) * (wordLength + 1)) / Math.max(1, text.length)
  return width < room - 0.5 * line.size
}

/** A paragraph has ended where the next word would have had room, unless that goes on with the sentence. */
function endsParagraph(above: Line, line: Line, room: number): boolean {
  if (findEntry(textOf(above))) return true
  return (hasEnded(above) || !/^\p{Ll}/u.test(textOf(line))) && hadRoom(above, line, room)
}

/** Where most lines of prose that go on in the next one stand far from it, the whole page is widely spaced. */
function findWidestGap(lines: readonly Line[], flush: ReadonlySet<Line>, area: EdgeRect<'view'>): number {
  const gaps = lines.flatMap((line, index) => {
    const above = lines[index - 1]
    if (!above || !isProse(above) || hasEnded(above) || !continues(above, line, WIDEST)) return []
    const gap = gapBetween(above, line)
    // Lines of a list may stand so, too, and begin with small letters.
    const ends = gap < CLOSE ? endsParagraph : hadRoom
    // Those of a form may be as long as each other, like a column, but no word goes on in the next one.
    const isParted = needsBlank(textOf(above), textOf(line))
    const room = isParted ? rectWidth(area) - rectWidth(above.box) : findRoom([above, line], lines, flush, area)(above)
    return ends(above, line, room) ? [] : [gap]
  })
  const usual = gaps.sort((a, b) => a - b)[(gaps.length - 1) >> 1] ?? 0
  return clamp(usual + 0.3, CLOSE, WIDEST)
}

/**
 * Lines that are flush right, as an address may be in the head of a letter: others of other lengths end where they do,
 * and none begins there. In Arabic and Hebrew, those without a letter are, too.
 */
export function findFlushLines(lines: readonly Line[], area: EdgeRect<'view'>): Set<Line> {
  const isTurned = isRightToLeft(lines.map(textOf).join(' '))
  const isFlush = (line: Line) => {
    const { left, right, top } = line.box
    if (line.cells.length > 1 || left < area.left + rectWidth(area) / 4 || isRightToLeft(textOf(line))) return false
    const isNear = (other: Line) => other !== line && Math.abs(other.box.top - top) < 10 * line.size
    const endsThere = (other: Line) => Math.abs(other.box.right - right) < 1.5 && isNear(other)
    const beginsThere = (other: Line) => isNear(other) && other.cells.some((cell) => Math.abs(cell.left - left) < 1)
    return (area.right - right < 1.5 || lines.some(endsThere)) && (isTurned || !lines.some(beginsThere))
  }
  return new Set(lines.filter(isFlush))
}

/** How much of the width that lines below each other have is free at the end of one */
export function findRoom(
  stack: readonly Line[],
  lines: readonly Line[],
  flush: ReadonlySet<Line>,
  area: EdgeRect<'view'>,
) {
  const box = unionRectList(stack.map((line) => line.box))
  const beside = lines.filter((line) => line.box.top < box.bottom && line.box.bottom > box.top)
  if (stack.every((line) => flush.has(line))) return (line: Line) => line.box.left - area.left
  if (isRightToLeft(stack.map(textOf).join(' '))) {
    const left = beside.some((line) => line.box.right < box.left) ? box.left : area.left
    return (line: Line) => line.box.left - left
  }
  const others = beside.filter((line) => line.box.left > box.right)
  const end = Math.min(area.right, ...others.map((line) => line.box.left))
  // Columns fill their width, but an address doesn't that has another one far to the right.
  const isColumn = others.length > 0 && !(others.every((line) => flush.has(line)) && end - box.right > rectWidth(box))
  return (line: Line) => (isColumn ? box.right : end) - line.box.right
}

export function toParagraphs(lines: readonly Line[], flush: ReadonlySet<Line>, area: EdgeRect<'view'>): Line[][] {
  const widestGap = findWidestGap(lines, flush, area)
  const items = findItems(lines)
  const stacks: Line[][] = []
  for (const line of lines) {
    const above = stacks.at(-1)?.at(-1)
    if (above && !items.has(line) && continues(above, line, widestGap)) stacks.at(-1)?.push(line)
    else stacks.push([line])
  }
  return stacks.flatMap((stack) => {
    if (stack.length === 1) return [stack]
    const roomBehind = findRoom(stack, lines, flush, area)
    const paragraphs: Line[][] = []
    for (const line of stack) {
      const above = paragraphs.at(-1)?.at(-1)
      if (above && !endsParagraph(above, line, roomBehind(above))) paragraphs.at(-1)?.push(line)
      else paragraphs.push([line])
    }
    return paragraphs
  })
}
