import { diff3Merge, diffIndices } from 'node-diff3'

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
 * Both changes of the same stretch, where neither has touched a word that the other has changed: one lies beside the other, or
 * both have added something at the same place.
 */
function joinBeside(base: readonly string[], ours: readonly string[], other: readonly string[]): string | undefined {
  const changes = [...diffIndices(base, other), ...diffIndices(base, ours)]
    .map(({ buffer1: [start, length], buffer2Content }) => ({ start, end: start + length, words: buffer2Content }))
    .sort((a, b) => a.start - b.start || a.end - b.end)
  let [text, at, added] = ['', 0, -1]
  for (const { start, end, words } of changes) {
    if (start < at) return undefined
    const written = words.join('')
    text += base.slice(at, start).join('')
    if (start === added && end === start && !/\s$/.test(text) && !/^\s/.test(written)) text += ' '
    text += written
    at = end
    added = start === end ? start : -1
  }
  return text + base.slice(at).join('')
}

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
      const { a: ours, b: other, o: before } = conflict
      if (goesOnFrom(other, ours)) return other.join('')
      const joined = joinBeside(before, ours, other)
      if (joined !== undefined) return joined
      const gone = other.join('').trim()
      if (gone) lost.push(gone)
      return ours.join('')
    })
    .join('')
  return { text, lost }
}
