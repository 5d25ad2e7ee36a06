import { beforeAll, describe, expect, it } from 'vitest'
import { IDENTITY_MATRIX, type Matrix2D, transformPoint } from '@/core/geometry/matrices'
import { layoutText, type TextLayout, wrapTextLines } from './text-layout'
import { setTextMeasurement, type TextMeasurer } from './text-measurement'

/** Every character is 10 wide, "W" 30. */
const measure: TextMeasurer = (text) => ({ width: text.length * 10 + (text.split('W').length - 1) * 20 })

beforeAll(() => setTextMeasurement(() => measure))

describe('wrapTextLines', () => {
  it.each([
    ['keeps the spaces between words that fit', 'ab  cd', 60, ['ab  cd']],
    ['drops the space at a break', 'ab  cd', 50, ['ab', 'cd']],
    ['goes on behind the last piece of a broken word', 'abcdefg hi j', 40, ['abcd', 'efg', 'hi j']],
    ['gives an empty line for an empty paragraph', 'a\r\n\rb\n', 100, ['a', '', 'b', '']],
    ['puts a character that is too wide on a line of its own', 'aWb c', 20, ['a', 'W', 'b', 'c']],
    ['finds a line for each character of the narrowest column', 'ab c', 1, ['a', 'b', 'c']],
    ['never breaks at a no-break space', 'a b\u00a0c', 40, ['a', 'b\u00a0c']],
    ['keeps letters of several code units whole', '👩‍👩‍👧👩‍👩‍👧', 80, ['👩‍👩‍👧', '👩‍👩‍👧']],
    ['ends also without a usable width', 'ab cd', Number.NaN, ['ab cd']],
  ])('%s', (_name, text, width, lines) => {
    expect(wrapTextLines(measure, width, text).lines).toEqual(lines)
  })

  it('stops at the last line that is wanted', () => {
    expect(wrapTextLines(measure, 20, 'abcdefgh ij\nkl', 2).lines).toEqual(['ab', 'cd'])
  })

  it('reports the widest character that had to be placed alone', () => {
    expect(wrapTextLines(measure, 20, 'aW').fitWidth).toBe(30)
    expect(wrapTextLines(measure, 100, 'ab cd').fitWidth).toBe(Number.NEGATIVE_INFINITY)
  })
})

describe('layoutText', () => {
  const layout = (height: number, matrix: Matrix2D = IDENTITY_MATRIX, alignment?: string) =>
    layoutText(10, 'any', 'a\nb\nc\nd', { left: 0, top: 0, right: 100, bottom: height }, matrix, 0, alignment)
  /** Where the baselines start on the page. */
  const starts = ({ lines }: TextLayout) => lines.map(({ point, matrix }) => transformPoint(point, matrix))

  it.each([
    [33.6, 3],
    [33.595, 3],
    [33.55, 2],
    [1, 1],
  ])('shows as many lines as a height of %d holds', (height, count) => {
    expect(layout(height).lines).toHaveLength(count)
  })

  it('starts at the upper edge of the box, which has the larger y', () => {
    const [first, second] = starts(layout(40))
    expect(first).toEqual({ x: 0, y: expect.closeTo(40 - 8.79) })
    expect(second).toEqual({ x: 0, y: expect.closeTo(40 - 8.79 - 11.2) })
  })

  it('keeps the letters as they are in a stretched box', () => {
    const stretched = layout(40, [2, 0, 0, 3, 5, 7])
    expect([stretched.scaleX, stretched.scaleY]).toEqual([2, 3])
    expect(stretched.lines[0]?.matrix.slice(0, 4)).toEqual([1, 0, 0, -1])
    expect(starts(stretched)[0]).toEqual({ x: 5, y: expect.closeTo(7 + 120 - 8.79) })
  })

  it.each([
    ['Center', 5 + 95],
    ['Right', 5 + 190],
  ])('aligns lines to the box: %s', (alignment, x) => {
    expect(starts(layout(40, [2, 0, 0, 3, 5, 7], alignment))[0]?.x).toBeCloseTo(x)
  })
})
