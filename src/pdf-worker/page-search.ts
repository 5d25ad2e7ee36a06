import { type Quad, quadToRect, rectToQuad, transformRectToQuad } from '@/core/geometry/quads'
import { orderRunsByLevel } from '@/core/text/bidi'
import { toTypedSigns } from '@/core/text/search-text'
import type { EngineDocument } from '@/engine/document'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { readPlainText } from '@/engine/page-characters'
import type { SearchHit, SearchOptions } from './contract'
import { readLinesInOrder } from './reading-order'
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
}

/** Scripts without gaps between words: each letter counts as a word, so that any run of them can be found. */
const UNSPACED = String.raw`\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}`
const IS_UNSPACED = new RegExp(`[${UNSPACED}]`, 'u')
const WORDS = new RegExp(`[${UNSPACED}]|[^${UNSPACED}]+`, 'gu')
const HYPHEN = /^[-\u2010\u2011]$/
/** A hyphen at the end of a line parts a word that goes on in letters of the same kind. */
const PARTED_WORD = /^(\p{Ll}[-\u2010\u2011]\p{Ll}|\p{Lu}[-\u2010\u2011]\p{Lu})$/u
const isUnspaced = (text = '') => text > '\u0e00' && IS_UNSPACED.test(text)

function readWords(lines: readonly TextLine[], { caseSensitive }: SearchOptions): Word[] {
  const words: Word[] = []
  let letters: WordLetter[] = []
  const endWord = (isJoined: boolean) => {
    if (letters.length) words.push({ letters, isJoined })
    letters = []
  }
  for (const line of lines) {
    const ordered = orderRunsByLevel(line.letters)
    const [first] = ordered
    const last = letters.at(-1)?.text ?? ''
    const goesOn = PARTED_WORD.test(`${letters.at(-2)?.text}${last}${first?.text}`)
    if (!goesOn) endWord(isUnspaced(last) && isUnspaced(first?.text))
    for (const letter of ordered) {
      const { text } = letter
      if (text === ' ') {
        endWord(false)
        continue
      }
      const typed = toTypedSigns(text)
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
        return { letters: query ? letters.slice(first, last + 1) : letters, text: textOf(letters) }
      }
    }
  }
  return undefined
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
function surroundings(words: readonly Word[], index: number, matches: readonly Match[]): string {
  let first = Math.max(0, index - 1)
  while (first > 0 && index - first < LETTERS_BEFORE && words[first - 1]?.isJoined) first--
  const last = index + matches.length + (words[index]?.isJoined ? LETTERS_AFTER : WORDS_AFTER)
  let text = ''
  for (let i = first; i <= last; i++) {
    const word = words[i]
    if (!word || (i > index && text.length > LONG_ENOUGH)) break
    text += matches[i - index]?.text ?? textOf(formsOf(word).at(-1) ?? [])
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
    .normalize('NFD')
    .toUpperCase()
    .replace(/[^\p{L}\p{N}]+|\p{Lm}/gu, '')

/** Most pages hold nothing of what is searched: these need no second look, however long the user goes on typing. */
const lettersOfPages = new WeakMap<PdfDictionary, { readonly revision: number; readonly letters: string }>()

function lettersOf(page: EnginePage): string {
  const { revision } = page.document.objects
  const known = lettersOfPages.get(page.dictionary)
  if (known?.revision === revision) return known.letters
  const letters = toLetters(readPlainText(page))
  lettersOfPages.set(page.dictionary, { revision, letters })
  return letters
}

/** Finds words in a row, which may run over the end of a line. Null when there are none. */
export function searchPage(
  document: EngineDocument,
  pageIndex: number,
  query: string,
  options: SearchOptions = {},
): SearchHit[] | null {
  const trimmed = toTypedSigns(query.normalize('NFC')).trim()
  if (!trimmed) return null
  const page = document.page(pageIndex)
  const wanted = trimmed.split(/\s/).flatMap((part) => part.match(WORDS) ?? [''])
  const letters = lettersOf(page)
  if (!wanted.every((word) => letters.includes(toLetters(word)))) return null

  const words = readWords(readLinesInOrder(page), options)
  const queries = options.caseSensitive ? wanted : wanted.map(toSmall)
  const hits: SearchHit[] = []
  for (let index = 0; index + queries.length <= words.length; index++) {
    const matches: Match[] = []
    for (const [offset, text] of queries.entries()) {
      const word = words[index + offset]
      const match = word && matchWord(word, text, options)
      if (!match) break
      matches.push(match)
    }
    if (matches.length < queries.length) continue
    const letters = matches.flatMap((match) => match.letters)
    const lines = new Set(letters.map(({ line }) => line))
    hits.push({
      ambient_str: surroundings(words, index, matches),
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
