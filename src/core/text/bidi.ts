/** Coarse classes of the Unicode bidirectional algorithm, enough for the text of PDF pages. */
export type BidiClass = 'L' | 'R' | 'AL' | 'EN' | 'AN' | 'NSM' | 'BN' | 'N'
export type TextDirection = 'ltr' | 'rtl'

/** Pairs of first and last code point, sorted. */
const ranges = (text: string): readonly number[] =>
  text.split(' ').flatMap((range) => {
    const [first = '', last = first] = range.split('-')
    return [Number.parseInt(first, 16), Number.parseInt(last, 16)]
  })

// Where the tables overlap, the first one wins.
const TABLES: readonly (readonly [BidiClass, readonly number[]])[] = [
  ['EN', ranges('30-39')],
  ['BN', ranges('0-8 E-1B 7F-84 86-9F AD 180E 200B-200D 202A-202E 2060-2064 2066-2069 206A-206F FEFF')],
  [
    'NSM',
    ranges(
      '300-36F 483-489 591-5BD 5BF 5C1-5C2 5C4-5C5 5C7 610-61A 64B-65F 670 6D6-6DC 6DF-6E4 6E7-6E8 6EA-6ED 711 730-74A ' +
        '7A6-7B0 7EB-7F3 816-819 81B-823 825-827 829-82D 859-85B 8E3-903 1AB0-1AFF 1DC0-1DFF 20D0-20F0 FE00-FE0F FE20-FE2F',
    ),
  ],
  ['AN', ranges('600-605 660-669 66B-66C 6DD 6F0-6F9 8E2 10D30-10D39 10E60-10E7E')],
  [
    'AL',
    ranges(
      '600-605 608 60B-60D 61B-64A 66D-66F 671-6D5 6E5-6E6 6EE-6EF 6FA-710 712-72F 74B-7A5 7B1-7BF 8A0-8E1 8E3-8FF ' +
        'FB50-FD3D FD40-FDCF FDF0-FDFF FE70-FEFE 10D00-10D3F 10EC0-10EFF 10F30-10F6F 1EC70-1ECBF 1ED00-1ED4F 1EE00-1EEFF',
    ),
  ],
  [
    'R',
    ranges(
      '590-5BE 5C0 5C3 5C6 5C8-5FF 7C0-7EA 7F4-7F5 7FA-815 81A 824 828 82E-858 85C-89F 200F FB1D-FB4F 10800-10CFF ' +
        '10D40-10EBF 10F00-10F2F 10F70-10FFF 1E800-1EC6F 1ECC0-1ECFF 1ED50-1EDFF 1EF00-1EFFF',
    ),
  ],
  [
    'N',
    ranges(
      '9-D 1C-20 21-2F 3A-40 5B-60 7B-7E 85 A0-AC AE-BF 2000-200A 2010-2029 2030-205F 3000-3004 3008-3020 3030 ' +
        'FE45-FE46 FF01-FF20 FF3B-FF40 FF5B-FF65',
    ),
  ],
]

function isInRanges(table: readonly number[], codePoint: number) {
  let low = 0
  let high = table.length / 2 - 1
  while (low <= high) {
    const middle = (low + high) >> 1
    if (codePoint < (table[middle * 2] ?? 0)) high = middle - 1
    else if (codePoint > (table[middle * 2 + 1] ?? 0)) low = middle + 1
    else return true
  }
  return false
}

function findClass(codePoint: number): BidiClass {
  for (const [bidiClass, table] of TABLES) if (isInRanges(table, codePoint)) return bidiClass
  return 'L'
}

/** Asked for every letter of a page, most of which are these. */
const LATIN = Array.from({ length: 0x300 }, (_, codePoint) => findClass(codePoint))

export const bidiClassOf = (codePoint: number): BidiClass => LATIN[codePoint] ?? findClass(codePoint)

/** Of the first character that is more than a mark or a formatting character. */
export function runBidiClass(text: string): BidiClass {
  let hasMark = false
  for (const character of text) {
    const bidiClass = bidiClassOf(character.codePointAt(0) ?? 0)
    if (bidiClass === 'NSM') hasMark = true
    else if (bidiClass !== 'BN') return bidiClass
  }
  return hasMark ? 'NSM' : 'BN'
}

const isStrongRtl = (bidiClass: BidiClass) => bidiClass === 'R' || bidiClass === 'AL'

/** That of most letters; a tie is left to right. */
export function paragraphDirection(classes: readonly BidiClass[]): TextDirection {
  let balance = 0
  for (const bidiClass of classes) {
    if (isStrongRtl(bidiClass)) balance += 1
    else if (bidiClass === 'L') balance -= 1
  }
  return balance > 0 ? 'rtl' : 'ltr'
}

const LETTER = /\p{L}/u
const NUMBER_CLASSES: ReadonlySet<BidiClass> = new Set(['EN', 'AN'])

/** That of the first letter, or also number. To the classes above, arrows and smileys are letters, too. */
function firstClass(characters: Iterable<string>, withNumbers = false): BidiClass | undefined {
  for (const character of characters) {
    const bidiClass = bidiClassOf(character.codePointAt(0) ?? 0)
    if (isStrongRtl(bidiClass) || (withNumbers && NUMBER_CLASSES.has(bidiClass))) return bidiClass
    if (bidiClass === 'L' && LETTER.test(character)) return bidiClass
  }
  return undefined
}

/** The first letter decides for a paragraph that somebody writes, as in browsers and other programs. */
export const writtenDirection = (paragraph: string): TextDirection =>
  isStrongRtl(firstClass(paragraph) ?? 'L') ? 'rtl' : 'ltr'

/** The same for a line that the browser draws. */
export const WRITTEN_DIRECTION = { unicodeBidi: 'plaintext' } as const

export interface WrittenLine {
  readonly text: string
  readonly direction: TextDirection
}

/** Most texts have none of these blocks. */
const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u

/** Letters that nobody sees */
const MARKS: Partial<Readonly<Record<BidiClass, string>>> = { L: '\u200e', R: '\u200f', AL: '\u061c' }

/**
 * The lines of a paragraph, to be drawn one by one. The letters on both sides of a comma, bracket or number say where it
 * stands, and these may be on other lines: marks take their place.
 */
export function writtenLines(paragraph: string, lines: readonly string[]): WrittenLine[] {
  const direction = writtenDirection(paragraph)
  if (lines.length < 2 || !RIGHT_TO_LEFT.test(paragraph)) return lines.map((text) => ({ text, direction }))
  let end = 0
  let last: BidiClass = 'N'
  return lines.map((line) => {
    end = paragraph.indexOf(line, end) + line.length
    const before = last
    last = firstClass([...line].reverse()) ?? last
    const next = firstClass(paragraph.slice(end), true) ?? 'N'
    // Numbers count as letters that run from right to left, but after Latin ones.
    const isLatin = next === 'EN' && last === 'L'
    const after = isLatin ? 'L' : NUMBER_CLASSES.has(next) ? 'R' : next
    return { text: (MARKS[before] ?? '') + line + (MARKS[after] ?? ''), direction }
  })
}

/** One embedding level for each class; odd levels run from right to left. */
export function bidiLevels(classes: readonly BidiClass[], direction = paragraphDirection(classes)): number[] {
  const paragraphLevel = direction === 'rtl' ? 1 : 0
  const levels: number[] = []
  let lastStrong: BidiClass = direction === 'rtl' ? 'R' : 'L'
  let previous: BidiClass = lastStrong
  let openFrom = 0

  const closeNeutrals = (levelAfter: number) => {
    const levelBefore = openFrom > 0 ? (levels[openFrom - 1] ?? paragraphLevel) : paragraphLevel
    const level = levelBefore === levelAfter ? levelBefore : paragraphLevel
    for (let i = openFrom; i < levels.length; i++) levels[i] = level
  }

  for (const bidiClass of classes) {
    let resolved: BidiClass = bidiClass === 'NSM' || bidiClass === 'BN' ? previous : bidiClass
    if (resolved === 'EN' && lastStrong === 'AL') resolved = 'AN'
    if (resolved === 'L' || isStrongRtl(resolved)) lastStrong = resolved
    previous = resolved
    if (resolved === 'N') {
      levels.push(paragraphLevel)
      continue
    }
    const level = isStrongRtl(resolved) ? 1 : direction === 'rtl' || resolved === 'AN' ? 2 : 0
    closeNeutrals(level)
    levels.push(level)
    openFrom = levels.length
  }
  closeNeutrals(paragraphLevel)
  return levels
}

/** Reverses every stretch of runs from the highest level down to 1, which puts them in the order of reading. */
export function orderRunsByLevel<Run extends { readonly level?: number }>(runs: readonly Run[]): Run[] {
  const ordered = [...runs]
  const highest = runs.reduce((most, { level = 0 }) => Math.max(most, level), 0)
  for (let level = highest; level > 0; level--) {
    let start = 0
    for (let end = 0; end <= ordered.length; end++) {
      if ((ordered[end]?.level ?? 0) >= level) continue
      if (end - start > 1) ordered.splice(start, end - start, ...ordered.slice(start, end).reverse())
      start = end + 1
    }
  }
  return ordered
}

export interface BidiRun {
  readonly text: string
  readonly level?: number
}

/** The text of one line whose runs stand in the order in which they were extracted. */
export function reorderBidiRuns(runs: readonly BidiRun[]): string {
  const kept: { text: string; level?: number }[] = []
  for (const { text, level } of runs) {
    const bidiClass = runBidiClass(text)
    const last = kept.at(-1)
    if (bidiClass === 'BN') continue
    if (bidiClass === 'NSM' && last) last.text += text
    else kept.push({ text, level })
  }
  return orderRunsByLevel(kept)
    .map(({ text }) => text)
    .join('')
    .normalize('NFC')
}
