import { diff3Merge, diffIndices } from 'node-diff3'

interface MergedText {
  readonly text: string
  /** What others wrote where both have changed the same words: it isn't in the text any more, and they would miss it. */
  readonly lost: readonly string[]
}

/** Words, each sign of the room between them, and of a writing without such room */
const WORDS = /\s|[\p{L}\p{N}\p{M}_'’-]+|./gsu

const wordsOf = (text: string): string[] =>
  // Writings without room between words change sign by sign.
  text
    .match(WORDS)
    ?.flatMap((word) =>
      /^\p{Script=Han}|^\p{Script=Hiragana}|^\p{Script=Katakana}|^\p{Script=Thai}/u.test(word) ? [...word] : [word],
    ) ?? []

interface TextChange {
  /** Where it begins and ends in the text before */
  readonly start: number
  readonly end: number
  readonly text: string
}

/** What makes one text of the other, word by word, the last change first: those before it stay where they are. */
export function changesOfText(before: string, after: string): readonly TextChange[] {
  const [old, now] = [wordsOf(before), wordsOf(after)]
  const lengthOf = (words: readonly string[]) => words.join('').length
  return diffIndices(old, now)
    .map(({ buffer1: [at, count], buffer2Content }) => {
      const start = lengthOf(old.slice(0, at))
      return { start, end: start + lengthOf(old.slice(at, at + count)), text: buffer2Content.join('') }
    })
    .toReversed()
}

/** Whether what others wrote there begins or ends with what I did: then mine has reached them, and they went on. */
const goesOnFrom = (other: readonly string[], ours: readonly string[]): boolean =>
  ours.length > 0 &&
  [other.slice(0, ours.length), other.slice(-ours.length)].some((part) => part.join('') === ours.join(''))

/** From the first to the last word that was changed: whoever wrote them knows them by these. */
function changedPart(base: readonly string[], other: readonly string[]): string {
  const places = diffIndices(base, other).map(({ buffer2 }) => buffer2)
  const [start] = places[0] ?? [0]
  const [last, length] = places.at(-1) ?? [0, 0]
  return other
    .slice(start, last + length)
    .join('')
    .trim()
}

interface Change {
  readonly start: number
  readonly end: number
  readonly words: readonly string[]
}

const changesOf = (base: readonly string[], changed: readonly string[]): readonly Change[] =>
  diffIndices(base, changed).map(({ buffer1: [start, length], buffer2Content }) => ({
    start,
    end: start + length,
    words: buffer2Content,
  }))

/**
 * In "Plan west east", somebody has added " west" after "Plan" as well as "west " before "east". What was only added or only
 * taken away counts as far to one side as it can lie.
 */
function moveAside(base: readonly string[], change: Change, side: 'left' | 'right'): Change {
  let { start, end, words } = change
  if (start < end && words.length > 0) return change
  const isAdded = words.length > 0
  if (side === 'left') {
    while (start > 0 && base[start - 1] === (isAdded ? words.at(-1) : base[end - 1])) {
      words = isAdded ? [base[start - 1] as string, ...words.slice(0, -1)] : words
      start--
      end--
    }
  } else {
    while (end < base.length && base[end] === (isAdded ? words[0] : base[start])) {
      words = isAdded ? [...words.slice(1), base[end] as string] : words
      start++
      end++
    }
  }
  return { start, end, words }
}

/**
 * Both changes of the same stretch, where neither has touched a word that the other has changed: one lies beside the other, or
 * both have added something at the same place.
 */
function joinBeside(
  side: 'left' | 'right',
  base: readonly string[],
  ours: readonly string[],
  other: readonly string[],
): string | undefined {
  const changes = [...changesOf(base, other), ...changesOf(base, ours)]
    .map((change) => moveAside(base, change, side))
    .sort((a, b) => a.start - b.start || a.end - b.end)
  let [text, at, added] = ['', 0, -1]
  for (const { start, end, words } of changes) {
    if (start < at) return undefined
    const written = words.join('')
    text += base.slice(at, start).join('')
    // Two additions at one place, or somebody has taken away the room behind which the other one was writing
    const room = start === added ? ' ' : (base[start - 1] ?? '')
    const isBeside = start === at && end === start && !/\s$/.test(text) && !/^[\s\p{Po}\p{Pe}]/u.test(written)
    if (isBeside && !room.trim()) text += room
    text += written
    at = end
    added = start === end ? start : -1
  }
  return text + base.slice(at).join('')
}

/** Word by word: where both changed the same ones, mine stand. */
function mergeWords(base: string, mine: string, theirs: string): MergedText {
  const lost: string[] = []
  const parts = diff3Merge(wordsOf(mine), wordsOf(base), wordsOf(theirs))
  const text = parts
    .map(({ ok, conflict }, index) => {
      const [previous, next] = [parts[index - 1], parts[index + 1]]
      // The room beside a conflict may belong to what was added or taken away there.
      if (!conflict) return ok.slice(previous && ok.length > 1 ? 1 : 0, next && -1).join('')
      const [left, right] = [previous?.ok?.slice(-1) ?? [], next?.ok && next.ok.length > 1 ? next.ok.slice(0, 1) : []]
      const within = (words: readonly string[]) => [...left, ...words, ...right]
      const { a: ours, b: other, o: before } = conflict
      if (goesOnFrom(other, ours)) return within(other).join('')
      const texts = [within(before), within(ours), within(other)] as const
      const joined = joinBeside('left', ...texts) ?? joinBeside('right', ...texts)
      if (joined !== undefined) return joined
      const gone = changedPart(before, other)
      if (gone) lost.push(gone)
      return within(ours).join('')
    })
    .join('')
  return { text, lost }
}

/** Each with the sign before it, the first as well: so a line is the same wherever it stands. */
const linesOf = (text: string): string[] => `\n${text}`.match(/\n[^\n]*/g) ?? []

/**
 * A text that two have changed: what I made of `base`, with what has come since. Where both changed the same words, mine
 * stand.
 */
export function mergeTexts(base: string, mine: string, theirs: string): MergedText {
  if (mine === base || mine === theirs) return { text: theirs, lost: [] }
  if (theirs === base) return { text: mine, lost: [] }
  const lost: string[] = []
  // Lines of a list share words: word by word, part of one line would be taken for that of another.
  const text = diff3Merge(linesOf(mine), linesOf(base), linesOf(theirs))
    .map(({ ok, conflict }) => {
      if (!conflict) return ok.join('')
      const { a: ours, b: other, o: before } = conflict
      const joined = before.length > 0 ? joinBeside('left', before, ours, other) : undefined
      if (joined !== undefined) return joined
      const merged = mergeWords(before.join(''), ours.join(''), other.join(''))
      lost.push(...merged.lost)
      return merged.text
    })
    .join('')
  return { text: text.replace(/^\n/, ''), lost }
}
