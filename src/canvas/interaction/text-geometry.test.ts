import { describe, expect, test } from 'vitest'
import type { PagePoint } from '@/core/geometry/points'
import { quadEdges, rectToQuad } from '@/core/geometry/quads'
import { makeRect } from '@/core/geometry/rectangles'
import { bidiLevels, orderRunsByLevel, runBidiClass } from '@/core/text/bidi'
import type { PageTextCharacter, PageTextLine, PageTextResult } from '@/pdf-worker/contract'
import {
  glyphAtPoint,
  lineAtPoint,
  mergeTextQuads,
  sentenceAtPoint,
  textLinesToMarkup,
  textSelectionQuads,
  wordAtPoint,
} from './text-geometry'

const box = (left: number, top: number, right: number, bottom: number) => {
  const quad = rectToQuad(makeRect(left, top, right, bottom))
  return { ...quad, segments: quadEdges(quad) } as Pick<PageTextLine, 'segments'> & typeof quad
}

/** Letters of 10 by 10, lines 20 apart; Hebrew runs from right to left. */
function layText(...texts: string[]): PageTextResult {
  const rects: PageTextCharacter[] = []
  const lines: PageTextLine[] = []
  texts.forEach((text, lineIndex) => {
    const startIndex = rects.length
    const top = lineIndex * 20
    const levels = bidiLevels(Array.from(text, runBidiClass))
    const places = orderRunsByLevel(levels.map((level, index) => ({ level, index })))
    Array.from(text).forEach((letter, index) => {
      const left = places.findIndex((place) => place.index === index) * 10
      rects.push({ ...box(left, top, left + 10, top + 10), text: letter, lineIndex, level: levels[index] ?? 0 })
    })
    lines.push({
      ...box(0, top, text.length * 10, top + 10),
      text: `${text}\n`,
      startIndex,
      endIndex: rects.length - 1,
    })
  })
  return { rects, lines }
}

const at = (x: number, y: number): PagePoint => ({ x, y })
const page = layText('one two', 'three', 'four five')
const words = (quads: readonly { readonly text: string }[] | null) => quads?.map(({ text }) => text) ?? null

test('what lies under a point', () => {
  expect(glyphAtPoint(page, at(15, 5))).toBe(1)
  expect(words(wordAtPoint(page, at(45, 5)))).toEqual(['two'])
  expect(words(wordAtPoint(page, at(75, 45)))).toEqual(['five'])
  // The gap belongs to both of its words.
  expect(words(wordAtPoint(page, at(35, 5)))).toEqual(['one two'])
  expect(words(lineAtPoint(page, at(15, 25)))).toEqual(['three\n'])
  expect([glyphAtPoint(page, at(15, 15)), wordAtPoint(page, at(15, 15)), lineAtPoint(page, at(500, 5))]).toEqual([
    null,
    null,
    null,
  ])
})

test('a sentence runs over the ends of lines, but not into the next one, nor from a heading into the text', () => {
  const contract = layText('1 Rent', '1.1 It is due. It', 'is 3.50 a day.', 'Other')
  const [heading, ...lines] = contract.lines
  const text = { ...contract, lines: [{ ...heading, ...box(0, -10, 60, 10) }, ...lines] as PageTextLine[] }
  expect(words(sentenceAtPoint(text, at(15, 5)))).toEqual(['1 Rent\n'])
  expect(words(sentenceAtPoint(text, at(85, 25)))).toEqual(['1.1 It is due.'])
  expect(words(sentenceAtPoint(text, at(85, 45)))).toEqual(['It', 'is 3.50 a day.\n'])
  expect(sentenceAtPoint(text, at(500, 25))).toBeNull()
})

test('a sentence that is read from right to left ends at its own full stop', () => {
  // On the page, the first word is on the right.
  const hebrew = layText('אב גד. הו', 'זח. טי')
  expect(words(sentenceAtPoint(hebrew, at(85, 5)))).toEqual(['אב גד.'])
  expect(words(sentenceAtPoint(hebrew, at(5, 5)))).toEqual(['הו', 'זח.'])
  expect(words(sentenceAtPoint(hebrew, at(5, 25)))).toEqual(['טי'])
})

test('a word on a plan is no sentence with those elsewhere on the sheet', () => {
  const { rects, lines } = layText('Door', 'Bath', '', 'Hall')
  const plan = { rects, lines: lines.filter(({ text }) => text !== '\n') }
  expect(words(sentenceAtPoint(plan, at(5, 65)))).toEqual(['Hall\n'])
})

describe('a drag selects', () => {
  type Placed = readonly [x: number, y: number, text: string]

  function layAt(...lines: readonly Placed[]): PageTextResult {
    const laid = layText(...lines.map(([, , text]) => text))
    const move = <Place extends Pick<PageTextLine, 'topLeft' | 'bottomRight'>>(place: Place, index: number) => {
      const { topLeft: start, bottomRight: end } = place
      const [x, y] = [lines[index]?.[0] ?? 0, (lines[index]?.[1] ?? 0) - index * 20]
      return { ...place, ...box(start.x + x, start.y + y, end.x + x, end.y + y) }
    }
    return { rects: laid.rects.map((letter) => move(letter, letter.lineIndex)), lines: laid.lines.map(move) }
  }

  /** The second half of the lines stands at the right of the first. */
  function layColumns(...texts: string[]): PageTextResult {
    const half = texts.length / 2
    return layAt(...texts.map((text, index): Placed => [index < half ? 0 : 200, (index % half) * 20, text]))
  }

  test.each([
    ['a row of what is drawn column by column', ['Name', 'Town', 'Anna', 'Rome'], ['Name\n', 'An']],
    [
      'all that is read between narrow columns of text',
      [
        'who rents a flat',
        'has to pay for it',
        'on the first day',
        'of each month',
        'and whoever lets',
        'it has to mend it',
        'as soon as it is',
        'broken or old',
      ],
      ['who rents a flat\n', 'has to pay for it\n', 'on the first day\n', 'of each month\n', 'an'],
    ],
  ])('%s', (_what, texts, expected) => {
    expect(words(textSelectionQuads(layColumns(...texts), at(5, 5), at(215, 5)))).toEqual(expected)
  })

  test('a row of a table with all lines of its cells', () => {
    const table = layAt([0, 0, '1'], [80, 0, 'Door'], [80, 14, 'of oak'], [200, 0, '4'], [0, 40, '2'], [80, 40, 'Key'])
    expect(words(textSelectionQuads(table, at(5, 5), at(205, 5)))).toEqual(['1\n', 'Door\n', 'of oak\n', '4\n'])
    const frame = layAt([0, 0, '1'], [80, 0, '2'], [80, 500, '2'], [200, 0, '3'])
    expect(words(textSelectionQuads(frame, at(5, 5), at(205, 5)))).toEqual(['1\n', '2\n', '3\n'])
  })

  test('a row of a table that is drawn column by column, with narrow figures', () => {
    const { rects, lines } = layAt(
      [0, 0, '1'],
      [0, 20, '2'],
      [80, 0, 'Ann'],
      [80, 20, 'Eve'],
      [200, 0, '9'],
      [200, 20, '8'],
    )
    const narrow = lines.map((line) => {
      const { x, y } = line.topLeft
      return line.startIndex === line.endIndex ? { ...line, ...box(x, y, x + 4, y + 10) } : line
    })
    expect(words(textSelectionQuads({ rects, lines: narrow }, at(2, 5), at(202, 5)))).toEqual(['1\n', 'Ann\n', '9\n'])
  })

  test.each<[string, PagePoint, PagePoint, string[] | null]>([
    ['letters of a word', at(5, 5), at(15, 6), ['on']],
    ['from a line to the next', at(65, 5), at(25, 25), ['o', 'thr']],
    ['whole lines in between', at(45, 5), at(35, 45), ['two', 'three\n', 'four']],
    ['the same backwards', at(35, 45), at(45, 5), ['two', 'three\n', 'four']],
    ['nothing beside the text', at(300, 0), at(400, 40), null],
  ])('%s', (_what, from, to, expected) => {
    expect(words(textSelectionQuads(page, from, to))).toEqual(expected)
  })

  test.each<[string, PagePoint, PagePoint, string[]]>([
    ['beside it', at(5, 5), at(70, 45), ['one two\n', 'three\n', 'of\n']],
    ['a little below', at(5, 5), at(70, 53), ['one two\n', 'three\n', 'of\n']],
    ['beside it, begun further right', at(45, 5), at(70, 45), ['two', 'three\n', 'of\n']],
  ])('the short last line of a paragraph, too, when it ends %s', (_where, from, to, expected) => {
    const paragraph = layText('one two', 'three', 'of', 'another')
    expect(words(textSelectionQuads(paragraph, from, to))).toEqual(expected)
  })

  const hebrew = layText('אבגד', 'הוזח')
  // On the page, the second word is on the left, and "ok 12" between the two.
  const mixed = layText('אב ok 12 גדהו')
  test.each<[string, PageTextResult, PagePoint, PagePoint, string[], number[]]>([
    ['letters of a word', hebrew, at(5, 5), at(25, 6), ['בגד'], [0, 30]],
    ['from the middle of a line to that of the next', hebrew, at(25, 5), at(25, 25), ['בגד', 'הו'], [0, 30, 20, 40]],
    [
      'only the letters in between, where they stand apart',
      mixed,
      at(115, 5),
      at(55, 6),
      ['ב o', ''],
      [50, 60, 100, 120],
    ],
  ])('right to left, %s', (_what, text, from, to, expected, ends) => {
    const quads = textSelectionQuads(text, from, to)
    expect(words(quads)).toEqual(expected)
    expect(quads?.flatMap(({ topLeft, topRight }) => [topLeft.x, topRight.x])).toEqual(ends)
  })
})

test('a large word behind a text catches nobody who points at that', () => {
  const { rects, lines } = layText('Draft', 'one two', 'three', 'four')
  const [draft, ...others] = lines
  const text = { rects, lines: [{ ...draft, ...box(0, 15, 250, 75) }, ...others] as PageTextLine[] }
  expect(words(textSelectionQuads(text, at(5, 25), at(80, 26)))).toEqual(['one two\n'])
  expect(words(lineAtPoint(text, at(15, 45)))).toEqual(['three\n'])
  expect(words(lineAtPoint(text, at(200, 45)))).toEqual(['Draft\n'])
})

test('an initial is marked with its text, though it touches the lines beside it', () => {
  const laid = layText('O', 'one two', 'three', 'four')
  const enlarge = <Place extends object>([initial, ...others]: readonly Place[]) =>
    [{ ...initial, ...box(-45, 25, 2, 65) }, ...others] as Place[]
  const text = { rects: enlarge(laid.rects), lines: enlarge(laid.lines) }
  expect(words(textSelectionQuads(text, at(-20, 45), at(15, 65)))).toEqual(['O\n', 'one two\n', 'three\n', 'fo'])
})

test('joined letters reach as high as the taller and as deep as the deeper one', () => {
  const joined = mergeTextQuads(box(0, 2, 10, 10), box(10, 0, 20, 12))
  expect(joined).toEqual(rectToQuad(makeRect(0, 0, 20, 12)))
  expect(mergeTextQuads(box(10, 0, 20, 12), box(0, 2, 10, 10))).toEqual(joined)
})

test('a markup has a closed shape for each line', () => {
  const { geometry, content } = textLinesToMarkup(textSelectionQuads(page, at(65, 5), at(25, 25)) ?? [])
  expect([geometry.map(({ type }) => type).join(''), content]).toEqual(['MLLLZMLLLZ', 'o\nthr'])
  expect(textLinesToMarkup(textSelectionQuads(page, at(45, 5), at(35, 45)) ?? []).content).toBe('two\nthree\nfour')
})
