import { type Quad, quadToRect, rectToQuad, transformRectToQuad } from '@/core/geometry/quads'
import { orderRunsByLevel } from '@/core/text/bidi'
import { toTypedSigns, typedFor } from '@/core/text/search-text'
import type { EngineDocument } from '@/engine/document'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { readPlainText } from '@/engine/page-characters'
import type { LayerRenderOptions, SearchHit, SearchOptions } from './contract'
import { readLinesInOrder } from './reading-order'
import { shownPage } from './shown-pages'
import type { LineLetter, TextLine } from './text-lines'

interface WordLetter {
  readonly text: string
  /** As somebody types it, small unless case counts */
  readonly typed: string
  readonly letter: LineLetter
  readonly line: TextLine
}

interface Word {
  /** In the order of reading. */
  readonly letters: readonly WordLetter[]
  /** The next word follows without a gap. */
  readonly isJoined: boolean
  /** It may be one with the next word, which begins the next line. */
  readonly mayGoOn?: boolean
}

/** Scripts without gaps between words: each letter counts as a word, so that any run of them can be found. */
const UNSPACED = String.raw`\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}`
const IS_UNSPACED = new RegExp(`[${UNSPACED}]`, 'u')
const WORDS = new RegExp(`[${UNSPACED}]|[^${UNSPACED}]+`, 'gu')
const HYPHEN = /^[-\u2010\u2011]$/
/** A hyphen at the end of a line parts a word that goes on in letters of the same kind. */
const PARTED_WORD = /^(\p{Ll}[-\u2010\u2011]\p{Ll}|\p{Lu}[-\u2010\u2011]\p{Lu})$/u
/** Korean has gaps between its words, but its lines end anywhere within them, without a hyphen. */
const TWO_KOREAN = /^\p{Script=Hangul}{2}$/u
const isUnspaced = (text = '') => text > '\u0e00' && IS_UNSPACED.test(text)

function readWords(
  lines: readonly TextLine[],
  toTyped: (letter: string) => string,
  { caseSensitive }: SearchOptions,
): Word[] {
  const words: Word[] = []
  let letters: WordLetter[] = []
  const endWord = (isJoined: boolean, mayGoOn = false) => {
    if (letters.length) words.push({ letters, isJoined, mayGoOn })
    letters = []
  }
  for (const line of lines) {
    const ordered = orderRunsByLevel(line.letters)
    const [first] = ordered
    const last = letters.at(-1)?.text ?? ''
    const goesOn = PARTED_WORD.test(`${letters.at(-2)?.text}${last}${first?.text}`)
    if (!goesOn) endWord(isUnspaced(last) && isUnspaced(first?.text), TWO_KOREAN.test(`${last}${first?.text}`))
    for (const letter of ordered) {
      const { text } = letter
      if (text === ' ') {
        endWord(false)
        continue
      }
      const typed = toTyped(text)
      // Such as the sign behind a letter that says which variant of it a name has
      if (!typed) continue
      if (isUnspaced(text) || isUnspaced(letters.at(-1)?.text)) endWord(true)
      letters.push({ text, typed: caseSensitive ? typed : typed.toLowerCase(), letter, line })
    }
  }
  endWord(false)
  return words
}

/** The word as it stands, and without the hyphen that parts it at the end of a line. */
function formsOf({ letters }: Word): (readonly WordLetter[])[] {
  const whole = letters.filter(
    ({ text, line }, index) => !HYPHEN.test(text) || (letters[index + 1]?.line ?? line) === line,
  )
  return whole.length < letters.length ? [letters, whole] : [letters]
}

const textOf = (letters: readonly WordLetter[]) => letters.map(({ text }) => text).join('')

/** Letter by letter, as those of the page, for at the end of a word some have another form. */
const toSmall = (text: string) => Array.from(text, (letter) => letter.toLowerCase()).join('')

const isPartOfWord = (letter: WordLetter | undefined) => letter !== undefined && /[\p{L}\p{M}\p{N}_]/u.test(letter.text)

interface Match {
  readonly letters: readonly WordLetter[]
  /** The word as it was found. */
  readonly text: string
  readonly isJoined: boolean
}

function matchWord(word: Word, query: string, { wholeWord }: SearchOptions): Match | undefined {
  for (const letters of formsOf(word)) {
    const texts = letters.map(({ typed }) => typed)
    const text = texts.join('')
    // Between two blanks stands an empty word, which would be found behind the last letter for ever.
    for (let at = text.indexOf(query); at >= 0 && at < text.length; at = text.indexOf(query, at + 1)) {
      let position = 0
      let [first, last] = [-1, -1]
      for (const [index, { length }] of texts.entries()) {
        if (position < at + query.length && position + length > at) {
          if (first < 0) first = index
          last = index
        }
        position += length
      }
      if (!wholeWord || (query && !isPartOfWord(letters[first - 1]) && !isPartOfWord(letters[last + 1]))) {
        const found = query ? letters.slice(first, last + 1) : letters
        return { letters: found, text: textOf(letters), isJoined: word.isJoined }
      }
    }
  }
  return undefined
}

interface FoundWords {
  readonly matches: readonly Match[]
  /** The place of the word behind them */
  readonly end: number
}

/** Nothing, unless each of the searched words is found, one behind the other from this place on. */
function matchInRow(
  words: readonly Word[],
  start: number,
  queries: readonly string[],
  options: SearchOptions,
): FoundWords | undefined {
  const matches: Match[] = []
  let end = start
  for (const query of queries) {
    const word = words[end++]
    let match = word && matchWord(word, query, options)
    const next = !match && word?.mayGoOn ? words[end] : undefined
    if (word && next) {
      match = matchWord({ ...next, letters: [...word.letters, ...next.letters] }, query, options)
      // Else it is found where the next word begins.
      if (match?.letters[0]?.line === next.letters[0]?.line) return undefined
      end++
    }
    if (!match) return undefined
    matches.push(match)
  }
  return { matches, end }
}

/** A turned line keeps its turn; upright and quarter-turned ones give plain rectangles. */
function highlight({ matrix, bottom, top }: TextLine, letters: readonly WordLetter[]): Quad {
  const left = Math.min(...letters.map(({ letter }) => letter.start))
  const right = Math.max(...letters.map(({ letter }) => letter.end))
  const quad = transformRectToQuad({ left, top: bottom, right, bottom: top }, matrix)
  return matrix[0] * matrix[1] === 0 ? rectToQuad(quadToRect(quad)) : quad
}

const WORDS_AFTER = 4
const LETTERS_AFTER = 40
const LETTERS_BEFORE = 10
const LONG_ENOUGH = 60

/** The found words with a few around them. */
function surroundings(words: readonly Word[], index: number, { matches, end }: FoundWords): string {
  let first = Math.max(0, index - 1)
  while (first > 0 && index - first < LETTERS_BEFORE && words[first - 1]?.isJoined) first--
  const last = end + (words[index]?.isJoined ? LETTERS_AFTER : WORDS_AFTER)
  const asRead = (from: number, to: number) =>
    words.slice(from, to).map((word) => ({ text: textOf(formsOf(word).at(-1) ?? []), isJoined: word.isJoined }))
  const before = asRead(first, index)
  let text = ''
  for (const [place, word] of [...before, ...matches, ...asRead(end, last + 1)].entries()) {
    if (place > before.length && text.length > LONG_ENOUGH) break
    text += word.text
    if (!word.isJoined) text += ' '
  }
  return text
}

/**
 * Only what no two programs write differently: neither accents nor hyphens nor brackets, and no breaks. Some apostrophes
 * are letters, but modify others.
 */
const toLetters = (text: string) =>
  text
    .normalize('NFKD')
    .toUpperCase()
    .replace(/[^\p{L}\p{N}]+|\p{Lm}/gu, '')

/** Most pages hold nothing of what is searched: these need no second look, however long the user goes on typing. */
const lettersOfPages = new WeakMap<PdfDictionary, { readonly state: string; readonly letters: string }>()

function lettersOf(page: EnginePage): string {
  const state = `${page.document.objects.revision} ${page.variant?.key}`
  const known = lettersOfPages.get(page.dictionary)
  if (known?.state === state) return known.letters
  const letters = toLetters(readPlainText(page))
  lettersOfPages.set(page.dictionary, { state, letters })
  return letters
}

/** Finds words in a row, which may run over the end of a line. Null when there are none. */
export function searchPage(
  document: EngineDocument,
  pageIndex: number,
  query: string,
  options: SearchOptions = {},
  layers?: LayerRenderOptions | null,
): SearchHit[] | null {
  const trimmed = toTypedSigns(query.normalize('NFC')).trim()
  if (!trimmed) return null
  const page = shownPage(document, pageIndex, layers)
  const wanted = trimmed.split(/\s/).flatMap((part) => part.match(WORDS) ?? [''])
  const letters = lettersOf(page)
  if (!wanted.every((word) => letters.includes(toLetters(word)))) return null

  const words = readWords(readLinesInOrder(page), typedFor(trimmed), options)
  const queries = options.caseSensitive ? wanted : wanted.map(toSmall)
  const hits: SearchHit[] = []
  for (let index = 0; index < words.length; index++) {
    const found = matchInRow(words, index, queries, options)
    if (!found) continue
    const letters = found.matches.flatMap((match) => match.letters)
    const lines = new Set(letters.map(({ line }) => line))
    hits.push({
      ambient_str: surroundings(words, index, found),
      quads: Array.from(lines, (line) =>
        highlight(
          line,
          letters.filter((letter) => letter.line === line),
        ),
      ),
    })
  }
  return hits.length ? hits : null
}
