import { diff3Merge } from 'node-diff3'

interface MergedText {
  readonly text: string
  /** What others wrote where both have changed the same words: it isn't in the text any more, and they would miss it. */
  readonly lost: readonly string[]
}

/** Words, the room between them, and each sign of a writing without such room */
const WORDS = /\s+|[\p{L}\p{N}\p{M}_'’-]+|./gsu

const wordsOf = (text: string): string[] =>
  // Writings without room between words change sign by sign.
  text
    .match(WORDS)
    ?.flatMap((word) =>
      /^\p{Script=Han}|^\p{Script=Hiragana}|^\p{Script=Katakana}|^\p{Script=Thai}/u.test(word) ? [...word] : [word],
    ) ?? []

/** Whether what others wrote there begins or ends with what I did: then mine has reached them, and they went on. */
const goesOnFrom = (other: readonly string[], ours: readonly string[]): boolean =>
  ours.length > 0 &&
  [other.slice(0, ours.length), other.slice(-ours.length)].some((part) => part.join('') === ours.join(''))

/**
 * A text that two have changed: what I made of `base`, with what has come since. Where both changed the same words, mine
 * stand.
 */
export function mergeTexts(base: string, mine: string, theirs: string): MergedText {
  if (mine === base || mine === theirs) return { text: theirs, lost: [] }
  if (theirs === base) return { text: mine, lost: [] }
  const lost: string[] = []
  const text = diff3Merge(wordsOf(mine), wordsOf(base), wordsOf(theirs))
    .map(({ ok, conflict }) => {
      if (!conflict) return ok.join('')
      const [ours = '', other = '', before = ''] = [conflict.a, conflict.b, conflict.o].map((words) => words.join(''))
      if (goesOnFrom(conflict.b, conflict.a)) return other
      // Both have added something at the same place: there is room for both.
      if (before.trim() === '') return `${other}${/\s$/.test(other) || /^\s/.test(ours) ? '' : ' '}${ours}`
      if (other.trim()) lost.push(other.trim())
      return ours
    })
    .join('')
  return { text, lost }
}
