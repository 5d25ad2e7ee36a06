import { transformXY } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import {
  type EdgeRect,
  inflateRect,
  pageBoxToRect,
  rectCenter,
  rectContainsPoint,
  transformRect,
  unionRectList,
  unionRects,
} from '@/core/geometry/rectangles'
import type { EnginePage } from '@/engine/page'
import { readInkBoxes, readPageCharacters } from '@/engine/page-characters'
import { type Line, textOf } from './paragraphs'
import { LIST_ITEM } from './table-rows'

type ViewRect = EdgeRect<'view'>

/** Fonts for formulas alone, as their programs name them */
const FORMULA_FONT =
  /^([A-Z]{6}\+)?(CM(MI|SY|EX|BSY)|MS[AB]M|MT(MI|SY|EX)|[a-z]?[pt]xb?(mi|sy|ex)|New[PT]XB?MI|KaTeX|[\w ]*-?Math(?!Design))/
/** These hold a whole alphabet besides, and letters are written in it. Formulas have others there. */
const WHOLE_FONT = /[a-z] ?Math(TeXGyre)?([,-]?(Regular|Bold))?$/i
const isForFormulas = (font: string) => FORMULA_FONT.test(font) && !WHOLE_FONT.test(font)
/** Letters that are made for them */
const FORMULA_LETTERS = /[\u{1d400}-\u{1d7ff}]/gu
/** Texts have the others, too, and some in such fonts: lists, paths, commands. */
const OPERATOR = /(?![<>|~∗])\p{Sm}/u
const SIGNS = /(?![<>|~∗])[\p{L}\p{Sm}]/gu
const SIGNS_ANYWHERE = /[\u{1d400}-\u{1d7ff}=+−∑∫∈]/gu
const CODE_FONT = /mono|courier|consol|typewriter|CMTT|TT\d/i
const FUNCTION =
  /^(arg|cos|cosh|cot|cov|deg|det|diag|dim|div|exp|gcd|grad|hom|inf|ker|lim|log|max|min|mod|rank|sgn|sin|sinh|sup|tan|tanh|var)$/i

/** Of prose */
function findWords({ runs }: Line): string[] {
  const text = runs.map((run) => (isForFormulas(run.font) ? ' ' : run.text.replace(FORMULA_LETTERS, ' '))).join('')
  const words = text.match(/[\p{scx=Han}\p{scx=Hiragana}\p{scx=Hangul}]|\p{L}{3,}/gu) ?? []
  return words.filter((word) => !FUNCTION.test(word))
}

const lengthOf = (text: string) => text.replace(/\s/g, '').length
const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0

/** What formulas alone have */
const countOwnSigns = ({ runs }: Line) =>
  runs.reduce((sum, { text, font }) => sum + count(text, isForFormulas(font) ? SIGNS : FORMULA_LETTERS), 0)
const countSigns = ({ runs }: Line) =>
  runs.reduce((sum, { text, font }) => sum + count(text, isForFormulas(font) ? SIGNS : SIGNS_ANYWHERE), 0)

/** Most letters belong to words, or to a program. */
function isSentence(line: Line): boolean {
  const words = findWords(line)
  return (
    !line.isUpright ||
    LIST_ITEM.test(textOf(line)) ||
    line.runs.some(({ font }) => CODE_FONT.test(font)) ||
    (words.length > 1 && words.join('').length > 0.2 * lengthOf(textOf(line)))
  )
}

const overlap = (a: ViewRect, b: ViewRect) => Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
/** On one baseline */
const isLevel = (a: Line, b: Line) => Math.abs(a.box.bottom - b.box.bottom) < 0.3 * Math.min(a.size, b.size)

/** In the order in which they are drawn */
const neighboursOf = (lines: readonly Line[], index: number) =>
  lines.slice(Math.max(0, index - 3), index + 4).filter((line) => line !== lines[index])

/** A fraction in a sentence, or the first or last words of a paragraph */
function belongsTo(prose: Line, line: Line): boolean {
  const size = Math.max(line.size, prose.size)
  const apart = Math.max(line.box.left - prose.box.right, prose.box.left - line.box.right)
  if (overlap(prose.box, line.box) > 0.2 * size) return apart < 0.9 * size
  const isBelow = line.box.top > prose.box.top
  const isAtEdge = isBelow ? line.box.left < prose.box.left + 2 : Math.abs(line.box.left - prose.box.left) < 2
  return isAtEdge && overlap(prose.box, line.box) > -0.6 * size
}

/** Lines of prose, with all that stands in them */
function findProse(lines: readonly Line[]): Set<Line> {
  const prose = new Set(lines.filter(isSentence))
  const edges = new Set([...prose].map(({ box }) => Math.round(box.left)))
  const isAtEdge = ({ box }: Line) => [-1, 0, 1].some((step) => edges.has(Math.round(box.left) + step))
  for (const [index, line] of lines.entries()) {
    if (findWords(line).length === 0) continue
    // "and", but neither "0 otherwise" nor what stands beneath a bracket
    const isAlone =
      countSigns(line) === 0 &&
      !/\d/.test(textOf(line)) &&
      line.size > 0.85 * (lines[index - 1]?.size ?? 0) &&
      !neighboursOf(lines, index).some((other) => isLevel(line, other))
    if (isAlone || isAtEdge(line)) prose.add(line)
  }
  for (const order of [lines, lines.toReversed()]) {
    let last: Line | undefined
    for (const line of order) {
      if (last && belongsTo(last, line)) prose.add(line)
      if (prose.has(line)) last = line
    }
  }
  return prose
}

/** What stands between two lines of prose, in the order in which they are drawn */
function groupLines(lines: readonly Line[], prose: ReadonlySet<Line>): Line[][] {
  const groups: Line[][] = []
  let box: ViewRect | undefined
  for (const line of lines) {
    const isNextColumn = box && line.box.left > box.right && line.box.bottom < box.top - 2 * line.size
    if (prose.has(line)) box = undefined
    else if (box && !isNextColumn && overlap(box, line.box) > -2 * line.size) {
      groups.at(-1)?.push(line)
      box = unionRects(box, line.box)
    } else {
      groups.push([line])
      box = line.box
    }
  }
  return groups
}

function findCandidates(lines: readonly Line[]): Line[][] {
  const prose = findProse(lines)
  // They stand beside words.
  const isCell = (line: Line) =>
    neighboursOf(lines, lines.indexOf(line)).some((other) => prose.has(other) && isLevel(line, other))
  return groupLines(lines, prose).filter((group) => {
    const text = group.map(textOf).join('')
    const signs = group.reduce((sum, line) => sum + countSigns(line), 0)
    const isFormula = OPERATOR.test(text) && group.some((line) => countOwnSigns(line) > 0)
    return isFormula && signs > Math.max(1, 0.07 * lengthOf(text)) && !group.some(isCell)
  })
}

interface Letter {
  readonly at: Point<'view'>
  readonly size: number
}

/** Raised and lowered letters, fractions: what is more than a line of text */
function isUneven(group: readonly Line[], letters: readonly Letter[]): boolean {
  const sizes = letters.map(({ size }) => size)
  const isStacked = (line: Line, index: number) => {
    const next = group[index + 1]
    return next && overlap(line.box, next.box) > 0 && !isLevel(line, next)
  }
  return Math.min(...sizes) < 0.85 * Math.max(...sizes) || group.some(isStacked)
}

function readLetters(page: EnginePage): Letter[] {
  const { matrix: view } = page.view()
  return readPageCharacters(page)
    .filter(({ text }) => text.trim())
    .map(({ origin, fontSize, matrix }) => ({
      at: transformXY<'view'>(origin.x, origin.y, view),
      size: Math.abs(fontSize) * Math.hypot(matrix[2], matrix[3]),
    }))
}

export interface Formula {
  readonly box: ViewRect
  readonly lines: readonly Line[]
}

/** Formulas that stand by themselves, with their numbers. As text, they would be strewn letters. */
export function findFormulas(page: EnginePage, lines: readonly Line[]): Formula[] {
  // Few documents have any.
  const candidates = lines.some((line) => countOwnSigns(line) > 0) ? findCandidates(lines) : []
  if (candidates.length === 0) return []
  const letters = readLetters(page)
  const { matrix: view } = page.view()
  const inked = readInkBoxes(page).map((box) => transformRect(pageBoxToRect(box), view))
  return candidates.flatMap((group) => {
    const area = unionRectList(group.map(({ box }) => box))
    const own = letters.filter(({ at }) => rectContainsPoint(area, at))
    if (!isUneven(group, own)) return []
    const ink = inked.filter((box) => rectContainsPoint(area, rectCenter(box)))
    return [{ box: inflateRect(unionRectList([area, ...ink]), 2), lines: group }]
  })
}
