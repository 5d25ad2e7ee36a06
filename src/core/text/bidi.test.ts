import { describe, expect, it } from 'vitest'
import {
  type BidiClass,
  type BidiRun,
  bidiClassOf,
  bidiLevels,
  paragraphDirection,
  reorderBidiRuns,
  writtenDirection,
} from './bidi'

describe('bidirectional text', () => {
  it.each<[number, BidiClass]>([
    [0x30, 'EN'],
    [0x41, 'L'],
    [0x5d0, 'R'],
    [0x5b8, 'NSM'],
    [0x627, 'AL'],
    [0x60c, 'AL'],
    [0x602, 'AN'],
    [0x8e4, 'NSM'],
    [0x200d, 'BN'],
    [0x2067, 'BN'],
    [0x20, 'N'],
    [0x1e900, 'R'],
    [0x4e2d, 'L'],
  ])('classifies U+%s', (codePoint, bidiClass) => expect(bidiClassOf(codePoint)).toBe(bidiClass))

  it.each<[BidiClass[], number[]]>([
    [
      ['L', 'N', 'R'],
      [0, 0, 1],
    ],
    [
      ['R', 'N', 'R'],
      [1, 1, 1],
    ],
    [
      ['AL', 'EN'],
      [1, 2],
    ],
    [
      ['R', 'L', 'N'],
      [1, 0, 0],
    ],
    [
      ['NSM', 'L'],
      [0, 0],
    ],
    [
      ['R', 'NSM', 'N', 'N', 'R', 'N'],
      [1, 1, 1, 1, 1, 1],
    ],
    [[], []],
  ])('gives %j the levels %j', (classes, levels) => expect(bidiLevels(classes)).toEqual(levels))

  it('takes a direction against the letters', () => {
    expect(paragraphDirection(['R', 'R', 'L'])).toBe('rtl')
    expect(bidiLevels(['R', 'R', 'L'], 'ltr')).toEqual([1, 1, 0])
  })

  it.each([
    ['(12) ✓ \u05d0 and many Latin letters', 'rtl'],
    ['\ufdfc 500', 'rtl'],
    ['12. a \u05d0\u05d1\u05d2', 'ltr'],
    ['図 \u05d0', 'ltr'],
    ['(12.5)', 'ltr'],
  ])('lets the first letter of "%s" decide', (text, direction) => expect(writtenDirection(text)).toBe(direction))

  const runs = (text: string, ...levels: number[]): BidiRun[] =>
    [...text].map((text, i) => ({ text, level: levels[i] }))
  it.each<[string, BidiRun[], string]>([
    ['keeps left-to-right runs', runs('abc'), 'abc'],
    ['reverses the end', runs('abc', 0, 1, 1), 'acb'],
    ['reverses an inner pair twice', runs('abcd', 1, 2, 2, 1), 'dbca'],
    ['drops joiners and moves marks with their letter', runs('e\u200d\u0301b', 1, 1, 1, 1), 'b\u00e9'],
    ['moves blanks with their level', runs('a b', 1, 1, 1), 'b a'],
  ])('%s', (_, line, text) => expect(reorderBidiRuns(line)).toBe(text))
})
