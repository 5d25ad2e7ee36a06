import { joinContent, readContent } from './content'
import { drawingsOf } from './layer-content'
import type { EnginePage } from './page'

const STEPS = new Set(['m', 'l', 'c', 'v', 'y', 're', 'h', 'W', 'W*'])
const COLORS = new Set(['g', 'G', 'rg', 'RG', 'k', 'K', 'cs', 'CS', 'sc', 'scn', 'SC', 'SCN'])

/** What stands between "q" and "Q" and has nothing but colours before its clip */
interface ClippedThing {
  readonly start: number
  end: number
  clipStart: number
  clipEnd: number
  /** Places among all operations */
  readonly first: number
  last: number
}

function findClippedThings(content: Uint8Array): ClippedThing[] {
  const things: ClippedThing[] = []
  const open: (ClippedThing & { isBeginning: boolean })[] = []
  let pathStart = -1
  let isClip = false
  let place = 0
  for (const { operator, start, end } of readContent(content)) {
    place++
    const thing = open.at(-1)
    if (thing?.isBeginning && STEPS.has(operator)) {
      if (pathStart < 0) pathStart = start
      isClip ||= operator.startsWith('W')
      continue
    }
    if (thing?.isBeginning && operator === 'n' && isClip) {
      thing.clipStart ||= pathStart
      thing.clipEnd = end
    } else if (thing && !(COLORS.has(operator) && !thing.clipEnd && pathStart < 0)) thing.isBeginning = false
    pathStart = -1
    isClip = false
    if (operator === 'q') {
      open.push({ start, end, clipStart: 0, clipEnd: 0, first: place, last: place, isBeginning: true })
    } else if (operator === 'Q') {
      open.pop()
      if (thing?.clipEnd) things.push(Object.assign(thing, { end, last: place }))
    }
  }
  return things
}

const isClippedAlike = (content: Uint8Array, a: ClippedThing, b: ClippedThing): boolean => {
  const length = a.clipEnd - a.clipStart
  if (b.clipEnd - b.clipStart !== length) return false
  for (let i = 0; i < length; i++) if (content[a.clipStart + i] !== content[b.clipStart + i]) return false
  return true
}

function withSharedClips(content: Uint8Array): Uint8Array | undefined {
  const rows: ClippedThing[][] = []
  for (const thing of findClippedThings(content)) {
    const before = rows.at(-1)?.at(-1)
    const isNext = before?.last === thing.first - 1 && isClippedAlike(content, before, thing)
    if (isNext) rows.at(-1)?.push(thing)
    else rows.push([thing])
  }
  const encoder = new TextEncoder()
  const changes = rows.flatMap((row) => {
    const [first] = row
    const last = row.at(-1)
    if (!first || !last || first === last) return []
    const { start, clipStart, clipEnd } = first
    return [
      { from: start, to: start, parts: [encoder.encode('q'), content.subarray(clipStart, clipEnd)] },
      ...row.map((thing) => ({ from: thing.clipStart, to: thing.clipEnd, parts: [] })),
      { from: last.end, to: last.end, parts: [encoder.encode('Q')] },
    ]
  })
  if (!changes.length) return undefined
  const parts: Uint8Array[] = []
  let copied = 0
  // Some stand inside of others.
  for (const change of changes.sort((a, b) => a.from - b.from)) {
    parts.push(content.subarray(copied, change.from), ...change.parts)
    copied = change.to
  }
  return joinContent([...parts, content.subarray(copied)])
}

/**
 * PDFium writes the clip beside each thing that is drawn, though thousands may share one, and takes each for a new one
 * when it draws them: a plan that appears at once took ten seconds.
 */
export function shareClips(page: EnginePage): void {
  for (const drawing of drawingsOf([page])) {
    const content = withSharedClips(drawing.content)
    if (content) drawing.content = content
  }
}
