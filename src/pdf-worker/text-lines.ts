import type { Matrix2D } from '@/core/geometry/matrices'
import { cross, dot, normalizeVector, type Point, subtractPoints, UNIT_X } from '@/core/geometry/points'
import { bidiLevels, runBidiClass } from '@/core/text/bidi'
import { groupedBy } from '@/core/values/lists'
import type { EnginePage } from '@/engine/page'
import { type PageCharacter, readPageCharacters } from '@/engine/page-characters'

/** A letter with its accents, or the gap between two words. */
export interface LineLetter {
  /** " " for a gap. */
  readonly text: string
  /** Where it begins and ends along the line. */
  readonly start: number
  readonly end: number
  /** Odd levels are read from right to left. */
  readonly level: number
  /** The name of its font */
  readonly font: string
  /** 1 for an exponent, -1 for an index */
  readonly rise: number
}

/** One line of text, whichever way it is turned on the page. */
export interface TextLine {
  /** From the line's own space, x along the writing and y up, into the page. */
  readonly matrix: Matrix2D
  readonly bottom: number
  readonly top: number
  /** Of its largest letter */
  readonly size: number
  /** From 1 to 6, where the file calls the line a heading */
  readonly headingLevel: number | undefined
  /** As they stand, from left to right. */
  readonly letters: readonly LineLetter[]
}

interface Placed {
  readonly character: PageCharacter
  readonly size: number
  /** What PDFium saw between the character before and this one. */
  readonly before: 'nothing' | 'space' | 'break'
}

/** Writing on one baseline, in the order in which the file draws it. */
interface Row {
  /** Of the writing, one unit long. */
  readonly direction: Point
  readonly members: Placed[]
  /** Those of the largest letter: small ones may be raised or lowered. */
  size: number
  baseline: number
  /** Written downwards. */
  readonly isColumn?: boolean
}

// All in parts of the letters' size.
const RAISED = 0.6
/** Justified text stretches its gaps; what stands further apart are columns or labels. */
const WIDEST_GAP = 2
const NARROWEST_GAP = 0.15
const STEP_BACK = 0.5

/** Asked several times for every letter, most of which are plain ones. */
const isSpace = (text: string) => text === ' ' || ((text < '!' || text > '~') && /^\s$/.test(text))

/** Text that is turned by a quarter gets exactly that, or its quads would be askew by a hair. */
function directionOf({ matrix, fontSize }: PageCharacter): Point {
  const [a, b] = matrix
  if (b === 0 && a * fontSize > 0) return UNIT_X
  const { x, y } = normalizeVector({ x: a, y: b })
  const sign = fontSize < 0 ? -1 : 1
  if (Math.abs(y) < 0.001) return { x: Math.sign(x) * sign, y: 0 }
  if (Math.abs(x) < 0.001) return { x: 0, y: Math.sign(y) * sign }
  return { x: x * sign, y: y * sign }
}

/** In sizes: where letters are pictures, their size says nothing. */
const HIGHEST = 10
/** In widths of a letter */
const PICTURE_SIZE = 1.5

function sizeOf({ matrix, fontSize, box }: PageCharacter): number {
  const size = Math.abs(fontSize) * Math.hypot(matrix[2], matrix[3]) || 1
  // The height of pictures is that of all letters together, and may reach over ten lines. Their widths are right.
  return box.top - box.bottom > HIGHEST * size ? PICTURE_SIZE * (box.right - box.left) || size : size
}

/**
 * PDFium's own lines fall apart where text is turned, raised or written downwards: rows are found from where the
 * letters stand.
 */
function findRows(characters: readonly PageCharacter[]): Row[] {
  const rows: Row[] = []
  let before: Placed['before'] = 'nothing'
  for (const character of characters) {
    if (character.isGenerated) {
      before = character.text === ' ' ? 'space' : 'break'
      continue
    }
    const { origin, text } = character
    const size = sizeOf(character)
    const direction = directionOf(character)
    const row = rows.at(-1)
    const height = row ? cross(row.direction, origin) : 0
    const fits =
      row &&
      dot(row.direction, direction) > 0.999 &&
      Math.abs(height - row.baseline) < RAISED * Math.max(size, row.size)
    if (fits) {
      row.members.push({ character, size, before })
      if (size > row.size && !isSpace(text)) Object.assign(row, { size, baseline: height })
    } else if (!isSpace(text)) {
      rows.push({ direction, members: [{ character, size, before }], size, baseline: cross(direction, origin) })
    }
    before = 'nothing'
  }
  return rows
}

/** Letters that may be written downwards, with their brackets, and whose words stand without gaps. */
export const IDEOGRAPH = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\uff01-\uff60]/u

function standsBelow({ direction, members: [letter], size }: Row, { members: [above] }: Row): boolean {
  if (!letter || !above) return false
  const step = subtractPoints(letter.character.origin, above.character.origin)
  const down = -cross(direction, step) / size
  return down > 0.7 && down < 1.7 && Math.abs(dot(direction, step)) < size / 2
}

/** Joins letters that stand below each other, each a row of its own: Chinese and Japanese may be written so. */
function joinColumns(rows: readonly Row[]): Row[] {
  const joined: Row[] = []
  let above: Row | undefined
  for (const row of rows) {
    const isLetter = row.members.length === 1 && IDEOGRAPH.test(row.members[0]?.character.text ?? '')
    if (isLetter && above && standsBelow(row, above)) {
      const members = joined.pop()?.members ?? []
      joined.push({
        ...row,
        direction: { x: row.direction.y, y: -row.direction.x },
        isColumn: true,
        members: [...members, ...row.members],
      })
    } else joined.push(row)
    above = isLetter ? row : undefined
  }
  return joined
}

/** A member of a row in the row's own space. */
interface Glyph {
  text: string
  readonly start: number
  readonly end: number
  readonly bottom: number
  readonly top: number
  readonly size: number
  readonly baseline: number
  readonly font: string
  /** Its place in the file's order, and what PDFium saw before it there. */
  readonly index: number
  readonly before: Placed['before']
}

type Extent = Pick<Glyph, 'start' | 'end' | 'bottom' | 'top'>

/** Where a letter's box lies in its row. */
function extentOf(character: PageCharacter, { direction, isColumn }: Row): Extent {
  const { box, matrix } = character
  // Most text stands upright: its boxes need no turning.
  if (direction === UNIT_X && !isColumn && matrix[2] === 0) {
    return { start: box.left, end: box.right, bottom: box.bottom, top: box.top }
  }
  const { topLeft, topRight, bottomRight, bottomLeft } = character.quad
  const corner = dot(direction, bottomLeft)
  // In a column the letter's height runs along the row. Slanted letters count as if they stood upright.
  const width = Math.max(Math.abs(dot(direction, bottomRight) - corner), Math.abs(dot(direction, topLeft) - corner))
  const middle = (corner + dot(direction, topRight)) / 2
  const heights = [topLeft, topRight, bottomRight, bottomLeft].map((point) => cross(direction, point))
  return { start: middle - width / 2, end: middle + width / 2, bottom: Math.min(...heights), top: Math.max(...heights) }
}

/** Scripts whose letters carry marks above and below each other. */
const TALL_SCRIPT = /[\u0590-\u109f\u1700-\u1cff\ufb1d-\ufdff\ufe70-\ufefc]/

/** How far a letter reaches above its baseline and below it at most, in parts of its size. */
function reachOf(text: string): readonly [up: number, down: number] {
  if (text > '~' && TALL_SCRIPT.test(text)) return [Infinity, Infinity]
  const hasAccent = text > '~' && /^(\p{Lu}\p{M}|\p{Ll}\p{M}{2})/u.test(text.normalize('NFD'))
  return [hasAccent ? 1.1 : 0.9, 0.25]
}

/** Many fonts claim far higher letters than they draw, some of them for a single sign: lines would overlap. */
function heightsOf({ character, size }: Placed, row: Row, box: Extent): Pick<Extent, 'bottom' | 'top'> {
  const { ascent, descent } = character.font
  const baseline = cross(row.direction, character.origin)
  const hasHeights = !row.isColumn && ascent - descent > 0.7 && ascent - descent < 1.8
  const { bottom, top } = hasHeights ? { bottom: baseline + descent * size, top: baseline + ascent * size } : box
  if (row.isColumn) return { bottom, top }
  const [a, b, c, d] = character.matrix
  const reach = reachOf(character.text)
  // Some files draw their pictures upside down, and turn them over: then these hang from where they stand.
  const isHanging = a * d < b * c && top - baseline < baseline - bottom
  const [up, down] = isHanging ? [reach[1], reach[0]] : reach
  // Of pictures, the width of a dot says nothing about the height of its line.
  const height = top - bottom > HIGHEST * size ? row.size : size
  return { bottom: Math.max(bottom, baseline - down * height), top: Math.min(top, baseline + up * height) }
}

function toGlyph(placed: Placed, index: number, row: Row): Glyph {
  const { character, size, before } = placed
  const { text, isHyphen, font } = character
  const extent = extentOf(character, row)
  const { start, end } = extent
  return {
    // PDFium hides the hyphen that parts a word; a soft one that can be seen is a hyphen too.
    text: isHyphen || (text === '\u00ad' && end - start > size / 10) ? '-' : text,
    start,
    end,
    ...heightsOf(placed, row, extent),
    size,
    baseline: cross(row.direction, character.origin),
    font: font.name,
    index,
    before,
  }
}

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u

/** Parts what stands too far apart, or begins anew further left. Mixed text must be in its visual order. */
function splitRow(glyphs: readonly Glyph[], isMixed: boolean): Glyph[][] {
  const parts: Glyph[][] = []
  let last: Glyph | undefined
  for (const glyph of glyphs) {
    const size = Math.max(glyph.size, last?.size ?? 0)
    const isNear =
      last && glyph.start - last.end <= WIDEST_GAP * size && (isMixed || glyph.start >= last.start - STEP_BACK * size)
    if (isNear) parts.at(-1)?.push(glyph)
    else parts.push([glyph])
    last = glyph
  }
  return parts
}

function isGap(left: Glyph, right: Glyph): boolean {
  const areNeighbours = Math.abs(left.index - right.index) === 1
  const seen = areNeighbours ? (left.index < right.index ? right : left).before : 'break'
  if (seen !== 'break') return seen === 'space'
  const narrowest = IDEOGRAPH.test(left.text) ? WIDEST_GAP / 2 : NARROWEST_GAP
  return right.start - left.end > narrowest * Math.max(left.size, right.size)
}

interface MutableLetter {
  text: string
  start: number
  end: number
  level: number
  readonly font: string
  readonly rise: number
}

/** Some programs draw accents by themselves, over a plain letter. */
const ACCENTS: Readonly<Record<string, string>> = {
  '`': '\u0300',
  '\u00b4': '\u0301',
  '\u02c6': '\u0302',
  '\u02dc': '\u0303',
  '\u00af': '\u0304',
  '\u02d8': '\u0306',
  '\u02d9': '\u0307',
  '\u00a8': '\u0308',
  '\u02da': '\u030a',
  '\u02dd': '\u030b',
  '\u02c7': '\u030c',
  '\u00b8': '\u0327',
  '\u02db': '\u0328',
}

const liesOn = ({ start, end }: Glyph, letter: Glyph | undefined) =>
  letter !== undefined && letter.start < (start + end) / 2 && (start + end) / 2 < letter.end

/**
 * Typesetting programs draw accents over capitals higher than others, and PDFium gives these apart, mostly behind the rest
 * of the line.
 */
function placeAccents(glyphs: Glyph[]) {
  const isAccent = ({ text }: Glyph) => text in ACCENTS
  const strays = glyphs.filter(
    (glyph, index) => isAccent(glyph) && !liesOn(glyph, glyphs[index - 1]) && !liesOn(glyph, glyphs[index + 1]),
  )
  if (!strays.length) return
  const letters = glyphs.filter((glyph) => !isAccent(glyph) && !isSpace(glyph.text))
  for (const accent of strays) {
    const before = letters.findLast((letter) => letter.index < accent.index && liesOn(accent, letter))
    const letter = before ?? letters.find((other) => liesOn(accent, other))
    if (!letter) continue
    glyphs.splice(glyphs.indexOf(accent), 1)
    glyphs.splice(glyphs.indexOf(letter) + 1, 0, accent)
  }
}

/** In parts of the size of the letters on the line, and of how far above and below it small ones stand */
const SMALL = 0.85
/** Small words that are centred beside larger ones stand a little higher, too. */
const LEAST_RISE = 0.24
const LEAST_FALL = 0.1

function riseOf({ size, baseline }: Glyph, largest: Glyph): number {
  if (size > SMALL * largest.size) return 0
  const rise = (baseline - largest.baseline) / largest.size
  return rise > LEAST_RISE ? 1 : rise < -LEAST_FALL ? -1 : 0
}

/** Gives accents to their letters, leaves out what can't be seen, and makes one gap of all space between two words. */
function toLetters(glyphs: readonly Glyph[]): MutableLetter[] {
  const letters: MutableLetter[] = []
  const largest = glyphs.reduce((one, next) => (next.size > one.size && !isSpace(next.text) ? next : one))
  let last: Glyph | undefined
  let hasSpace = false
  let accents = ''
  for (const [index, glyph] of glyphs.entries()) {
    const { start, end, size, font } = glyph
    const accent = ACCENTS[glyph.text]
    const text = accent && (liesOn(glyph, last) || liesOn(glyph, glyphs[index + 1])) ? accent : glyph.text
    const kind = runBidiClass(text)
    const letter = letters.at(-1)
    if (isSpace(text)) hasSpace = true
    else if (kind === 'NSM' && letter && !hasSpace && (start + end) / 2 < letter.end + size / 10) {
      letter.text = (letter.text + text).normalize('NFC')
    } else if (kind === 'NSM') accents += text
    else if (kind !== 'BN') {
      if (letter && last && (hasSpace || isGap(last, glyph))) {
        letters.push({ text: ' ', start: letter.end, end: Math.max(letter.end, start), level: 0, font, rise: 0 })
      }
      letters.push({
        text: text > '~' || accents ? (text + accents).normalize('NFC') : text,
        start,
        end,
        level: 0,
        font,
        rise: riseOf(glyph, largest),
      })
      accents = ''
      hasSpace = false
      last = glyph
    }
  }
  return letters
}

/**
 * In right-to-left text some files name brackets by their looks, others by their meaning, and PDFium exchanges some of
 * either. Pairs that make no sense as they are read are put right.
 */
function settleBrackets(letters: readonly MutableLetter[]) {
  for (const pair of ['()', '[]', '{}', '<>']) {
    const read = letters.filter(({ text, level }) => level % 2 === 1 && pair.includes(text)).reverse()
    let depth = 0
    const isSound = read.every(({ text }) => {
      depth += text === pair[0] ? 1 : -1
      return depth >= 0
    })
    if ((isSound && depth === 0) || read.length % 2 === 1) continue
    for (const [index, letter] of read.entries()) letter.text = pair[index % 2] ?? ''
  }
}

function setLevels(letters: readonly MutableLetter[]) {
  const classes = letters.map(({ text }, index) => {
    const [before = '', after = ''] = [letters[index - 1]?.text, letters[index + 1]?.text]
    // A comma on the left of its word is read from right to left, also between numbers: 5, 6 would become 6 ,5.
    if (text === ',' && before === ' ' && after !== ' ') return 'R'
    // An Arabic one always is, but within a number.
    if (text === '\u060c' && /^\p{Nd}{2}$/u.test(before + after)) return 'N'
    return runBidiClass(text)
  })
  const levels = bidiLevels(classes)
  for (const [index, letter] of letters.entries()) letter.level = levels[index] ?? 0
  settleBrackets(letters)
}

/** In parts of the letters' size: what is raised stands further above what is lowered. */
const WIDEST_SHADOW = 0.25
/** Of a shadow right beside its letter */
const NARROW_SHADOW = 0.12

/** Letters that are drawn as one stand in exactly one place. */
function isShadow(glyph: Glyph, other: Glyph): boolean {
  const { size, start, end, top, text } = glyph
  if (text !== other.text || size !== other.size) return false
  const along = Math.abs(start - other.start) / size
  const up = Math.abs(top - other.top) / size
  const widest = up < NARROW_SHADOW / 2 ? NARROW_SHADOW : WIDEST_SHADOW
  // In narrow fonts, the next "l" stands as near.
  return along + up > 0 && up < WIDEST_SHADOW && along < Math.min(widest, (end - start) / size / 2)
}

/** All that stands there without a gap, whichever was drawn first */
function partWords(glyphs: readonly Glyph[]): Glyph[][] {
  const words: Glyph[][] = []
  for (const glyph of glyphs.filter(({ text }) => !isSpace(text)).sort((a, b) => a.start - b.start)) {
    const word = words.at(-1)
    if (glyph.start - (word?.at(-1)?.end ?? -Infinity) < NARROWEST_GAP * glyph.size) word?.push(glyph)
    else words.push([glyph])
  }
  return words
}

/**
 * Words with a shadow are drawn twice, though PDFium has left out some of their letters. Labels of charts overlap as well, but
 * there, letters cover other ones.
 */
function withoutShadows(glyphs: readonly Glyph[]): readonly Glyph[] {
  const mayHave = glyphs.some((glyph, index) => {
    const before = glyphs[index - 1]
    return before && (glyph.start < before.start || isShadow(glyph, before))
  })
  if (!mayHave) return glyphs
  // Rows of maps and plans may have thousands of letters: each is compared with those nearby.
  const placeOf = ({ text, start, size }: Glyph, step = 0) => text + (Math.floor(start / size / WIDEST_SHADOW) + step)
  const places = groupedBy(glyphs, (glyph) => placeOf(glyph))
  const isDrawnAgain = (glyph: Glyph, last = Infinity) =>
    [-1, 0, 1].some((step) =>
      places.get(placeOf(glyph, step))?.some((other) => other.index < last && isShadow(glyph, other)),
    )
  const isShadowOfAny = (glyph: Glyph) => isDrawnAgain(glyph, glyph.index)
  const shadows = new Set<Glyph>()
  let hasShadow = false
  for (const word of partWords(glyphs)) {
    const again = word.filter(isShadowOfAny)
    const isCovered = (glyph: Glyph, index: number) =>
      [word[index - 1], word[index + 1]].some((other) => other && liesOn(other, glyph)) && !isDrawnAgain(glyph)
    // Dots of leaders and charts lie on each other, too. A dash between two words has a shadow if they do.
    const isWord: boolean = hasShadow || again.some(({ text }) => /[\p{L}\p{N}]/u.test(text))
    hasShadow = isWord && again.length > 0 && !word.some(isCovered)
    if (hasShadow) for (const glyph of again) shadows.add(glyph)
  }
  if (!shadows.size) return glyphs
  return glyphs.filter((glyph) => !shadows.has(glyph) && !(isSpace(glyph.text) && isShadowOfAny(glyph)))
}

const isSamePlace = (a: Glyph | undefined, b: Glyph | undefined) => a && b && a.start === b.start && a.end === b.end

/**
 * Lam and alef are always drawn as one. PDFium turns words round that are drawn from left to right, and these two with
 * them.
 */
function settleLamAlef(glyphs: readonly Glyph[]) {
  for (const [index, alef] of glyphs.entries()) {
    const lam = glyphs[index + 1]
    if (lam?.text !== '\u0644' || !/^[\u0622\u0623\u0625\u0627]$/.test(alef.text) || !isSamePlace(alef, lam)) continue
    // Longer ones, such as the name of God, may begin so.
    if (isSamePlace(glyphs[index - 1], alef) || isSamePlace(lam, glyphs[index + 2])) continue
    lam.text = alef.text
    alef.text = '\u0644'
  }
}

/** From left to right. Letters that are drawn as one stand in one place: they keep the order of reading. */
function compareByPlace(a: Glyph, b: Glyph): number {
  const distance = a.start + a.end - b.start - b.end
  return distance || (RIGHT_TO_LEFT.test(a.text) ? b.index - a.index : a.index - b.index)
}

function toLines(row: Row): TextLine[] {
  const { x, y } = row.direction
  const matrix: Matrix2D = [x, y, -y, x, 0, 0]
  const glyphs = row.members.map((member, index) => toGlyph(member, index, row))
  placeAccents(glyphs)
  const headingLevel = row.members[0]?.character.headingLevel
  const isMixed = glyphs.some(({ text }) => RIGHT_TO_LEFT.test(text))
  if (isMixed) {
    settleLamAlef(glyphs)
    glyphs.sort(compareByPlace)
  }
  return splitRow(withoutShadows(glyphs), isMixed).flatMap((part) => {
    const letters = toLetters(part)
    if (!letters.length) return []
    if (isMixed) setLevels(letters)
    const seen = part.filter(({ text }) => !isSpace(text))
    const bottom = seen.reduce((lowest, glyph) => Math.min(lowest, glyph.bottom), Infinity)
    const top = seen.reduce((highest, glyph) => Math.max(highest, glyph.top), -Infinity)
    const size = seen.reduce((largest, glyph) => Math.max(largest, glyph.size), 0)
    return [{ matrix, bottom, top, size, headingLevel, letters }]
  })
}

/** The lines of a page in the order in which the file draws them. */
export function readTextLines(page: EnginePage): TextLine[] {
  return joinColumns(findRows(readPageCharacters(page))).flatMap(toLines)
}
