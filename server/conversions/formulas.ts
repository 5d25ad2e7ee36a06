import { transformXY } from '@/core/geometry/matrices'
import {
  boundsOfPoints,
  type EdgeRect,
  inflateRect,
  rectCenter,
  rectContainsPoint,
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
  /^([A-Z]{6}\+)?(CM(MI|SY|EX|BSY)|MS[AB]M|MT(MI|SY|EX)|[a-z]?[pt]xb?(mi|sy|ex)|New[PT]XB?MI|KaTeX|\w*-?Math(?!Design))/
const FORMULA_LETTER = /[\u{1d400}-\u{1d7ff}]/u
const SIGN = /[\u{1d400}-\u{1d7ff}=+−∑∫∈]/gu
/** Sentences have the others, too: lists, paths, commands. */
const OWN_SIGN = /(?![<>|~∗])[\p{L}\p{Sm}]/gu
const CODE_FONT = /mono|courier|consol|typewriter|CMTT|TT\d/i
const FUNCTION =
  /^(arg|cos|cosh|cot|cov|deg|det|diag|dim|div|exp|gcd|grad|hom|inf|ker|lim|log|max|min|mod|rank|sgn|sin|sinh|sup|tan|tanh|var)$/i

/** Which belong to prose */
function findWords({ runs }: Line): string[] {
  const text = runs.map((run) => (FORMULA_FONT.test(run.font) ? ' ' : run.text.replace(FORMULA_LETTER, ' '))).join('')
  return (text.match(/[\p{scx=Han}\p{scx=Hiragana}\p{scx=Hangul}]|\p{L}{3,}/gu) ?? []).filter(
    (word) => !FUNCTION.test(word),
  )
}

const lengthOf = (text: string) => text.replace(/\s/g, '').length

/** How many signs of it only formulas have */
const countSigns = ({ runs }: Line) =>
  runs.reduce((sum, { text, font }) => sum + (text.match(FORMULA_FONT.test(font) ? OWN_SIGN : SIGN)?.length ?? 0), 0)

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

/** A fraction in a sentence, or the last words of a paragraph */
function belongsTo(prose: Line, line: Line): boolean {
  const size = Math.max(line.size, prose.size)
  const apart = Math.max(line.box.left - prose.box.right, prose.box.left - line.box.right)
  if (overlap(prose.box, line.box) > 0.2 * size) return apart < 0.9 * size
  const gap = line.box.top - prose.box.bottom
  return gap > -0.5 * size && gap < 0.6 * size && line.box.left < prose.box.left + 2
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
  for (const isBackwards of [false, true]) {
    let last: Line | undefined
    for (const line of isBackwards ? lines.toReversed() : lines) {
      if (!prose.has(line) && last && (!isBackwards || overlap(last.box, line.box) > 0) && belongsTo(last, line))
        prose.add(line)
      if (prose.has(line)) last = line
    }
  }
  return prose
}

/** Lines between two of prose, in the order in which they are drawn */
function findCandidates(lines: readonly Line[]): Line[][] {
  const prose = findProse(lines)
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
  // Cells of a table stand beside words.
  const isCell = (group: readonly Line[]) =>
    group.some((line) =>
      neighboursOf(lines, lines.indexOf(line)).some((other) => prose.has(other) && isLevel(line, other)),
    )
  return groups.filter((group) => {
    const signs = group.reduce((sum, line) => sum + countSigns(line), 0)
    return signs > 1 && signs > 0.1 * lengthOf(group.map(textOf).join('')) && !isCell(group)
  })
}

export interface Formula {
  readonly box: ViewRect
  readonly lines: readonly Line[]
}

/** Formulas that stand by themselves. As text, they would be strewn letters. */
export function findFormulas(page: EnginePage, lines: readonly Line[]): Formula[] {
  // Few documents have any.
  const candidates = lines.some((line) => countSigns(line) > 0) ? findCandidates(lines) : []
  if (candidates.length === 0) return []
  const { matrix: view } = page.view()
  const letters = readPageCharacters(page).flatMap(({ text, origin, fontSize, matrix }) =>
    text.trim()
      ? [
          {
            at: transformXY<'view'>(origin.x, origin.y, view),
            size: Math.abs(fontSize) * Math.hypot(matrix[2], matrix[3]),
          },
        ]
      : [],
  )
  const inked = readInkBoxes(page).map(({ left, top, right, bottom }) =>
    boundsOfPoints([transformXY<'view'>(left, top, view), transformXY<'view'>(right, bottom, view)]),
  )
  return candidates.flatMap((group): Formula[] => {
    const area = unionRectList(group.map(({ box }) => box))
    const sizes = letters.filter(({ at }) => rectContainsPoint(area, at)).map(({ size }) => size)
    const isUneven =
      Math.min(...sizes) < 0.85 * Math.max(...sizes) ||
      group.some((line, index) => {
        const next = group[index + 1]
        return next && overlap(line.box, next.box) > 0 && Math.abs(line.box.bottom - next.box.bottom) > 0.25 * line.size
      })
    const words = group.flatMap(findWords).join('').length
    if (!isUneven || words > 0.35 * group.map(textOf).join('').length) return []
    const ink = inked.filter((box) => rectContainsPoint(area, rectCenter(box)))
    return [{ box: inflateRect(unionRectList([area, ...ink]), 2), lines: group }]
  })
}
