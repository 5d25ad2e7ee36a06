import { type EdgeRect, rectCenter, unionRectList } from '@/core/geometry/rectangles'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { writtenTextOf } from '@/engine/written-texts'
import type { LineLetter } from '@/pdf-worker/text-lines'
import { areLevel } from './figure-rows'
import type { RowPart } from './table-rows'
import { type SeenLine, seeLine } from './tick-boxes'
import { placeOf } from './written-texts'

type ViewRect = EdgeRect<'view'>

const GAP = /_{3,}/g

/** Where the gap was, and up to its end: nothing behind it moves. Words far from each other would be cells of a table. */
function writeInto(gap: readonly LineLetter[], text: string, size: number): LineLetter[] {
  const [first, last] = [gap[0], gap.at(-1)]
  if (!first || !last) return []
  const letters = [...text]
  const width = Math.min(size / 2, (last.end - first.start) / letters.length)
  const start = (index: number) => (index < letters.length ? first.start + index * width : last.end)
  return letters.map((letter, index) => ({ ...first, text: letter, start: start(index), end: start(index + 1) }))
}

/**
 * "I, ______, live in ______": what was filled in or written above such gaps belongs to their sentence, and is taken off the
 * page.
 */
export function fillGaps(lines: readonly RowPart[], page: EnginePage): readonly RowPart[] {
  const answers = page.annotations.flatMap((annotation) => {
    const text = writtenTextOf(annotation).replace(/\s+/g, ' ').trim()
    return text ? [{ annotation, text, box: placeOf(annotation, page) }] : []
  })
  if (!answers.length) return lines
  const filled = new Set<PdfDictionary>()
  const takeAnswers = (gap: ViewRect) => {
    const isIn = (box: ViewRect) => areLevel(box, gap) && rectCenter(box).x > gap.left && rectCenter(box).x < gap.right
    const found = answers.filter(({ box, annotation }) => !filled.has(annotation) && isIn(box))
    for (const { annotation } of found) filled.add(annotation)
    return found.sort((a, b) => a.box.left - b.box.left)
  }
  const fill = (line: RowPart, { places }: SeenLine): RowPart => {
    const words = line.letters.map(({ text }) => text.charAt(0)).join('')
    const taken = [...(line.taken ?? [])]
    let end = 0
    const letters = [...words.matchAll(GAP)].flatMap(({ index, 0: { length } }) => {
      const found = takeAnswers(unionRectList(places.slice(index, index + length)))
      if (!found.length) return []
      taken.push(...found.map(({ annotation }) => annotation))
      const text = found.map((answer) => answer.text).join(' ')
      const before = line.letters.slice(end, index)
      end = index + length
      const isTouching = /[\p{L}:]$/u.test(words.slice(0, index))
      return [...before, ...writeInto(line.letters.slice(index, end), isTouching ? ` ${text}` : text, line.size)]
    })
    const others = line.letters.slice(end)
    return end > 0 ? { ...line, letters: [...letters, ...others], isAnswered: others.length === 0, taken } : line
  }
  const written = lines.map((line) => {
    const [seen] = line.letters.some(({ text }) => text === '_') ? seeLine(line, page) : []
    return seen ? fill(line, seen) : line
  })
  if (filled.size) page.annotations = page.annotations.filter((annotation) => !filled.has(annotation))
  return written
}
