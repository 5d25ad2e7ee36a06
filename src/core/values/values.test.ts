import { expect, test, vi } from 'vitest'
import { base64ToUtf8, binaryStringToBytes, bytesToBinaryString, utf8ToBase64 } from './base64'
import { mapFilter, rangesEqual, truncateList } from './lists'
import { clamp, isEven, logMapRange, positiveModulo, readNumber, roundTo, writeNumber } from './numbers'
import { omitByValue, shallowEqualObjects } from './records'
import { formatBytes, percentReduction, scaleToUnit } from './sizes'
import { isHexColor, joinList, pluralize, splitCamelCase, stringHash, stringHashBase36 } from './text'

test.each([
  ['roundTo(0.125)', roundTo(0.125), 0.13],
  ['roundTo(-0.125)', roundTo(-0.125), -0.12],
  ['roundTo(-2.5, 1)', roundTo(-2.5, 1), -2],
  ['positiveModulo(-1, 4)', positiveModulo(-1, 4), 3],
  ['clamp(5, 10, 0)', clamp(5, 10, 0), 10],
  ['logMapRange at its ends', [logMapRange(0, 0, 5, 1, 9), logMapRange(5, 0, 5, 1, 9)], [1, 9]],
  ['pluralize', [pluralize('file', 1), pluralize('file', 0), pluralize('file', true)], ['file', 'files', 'files']],
  ['pluralize with false', pluralize('file', false), 'file'],
  ['joinList of three', joinList(['a', 'b', 'c']), 'a, b, and c'],
  ['joinList of two and none', [joinList(['PNG', 'JPG']), joinList([], 'PDF')], ['PNG and JPG', 'PDF']],
  ['splitCamelCase', splitCamelCase('myFileName'), 'my File Name'],
  ['stringHash', [stringHash(''), stringHash('abc')], [0, 96354]],
  ['stringHashBase36', stringHashBase36('annotation'), '-pptz9t'],
  ['isHexColor', ['#fff', '#A0b1C2', 'fff', '#ffff', '#ggg'].map(isHexColor), [true, true, false, false, false]],
  ['truncateList', truncateList([1, 2, 3, 4, 5], 3), [[1, 2], 3]],
  [
    'mapFilter',
    mapFilter(
      [0, 1, 2, 3],
      (n) => n && n * 2,
      (n) => n > 2,
    ),
    [4, 6],
  ],
  ['rangesEqual', rangesEqual([1, 2, 3], [0, 2, 3], 1), true],
  ['shallowEqualObjects', shallowEqualObjects({ a: 1 }, { a: 1, b: undefined }), true],
  ['omitByValue', omitByValue({ a: null, b: 1 }, null), { b: 1 }],
  ['formatBytes', [999, 1500, 5e12].map((bytes) => formatBytes(bytes)), ['999B', '2KB', '5,000GB']],
  ['scaleToUnit', scaleToUnit(1024, ['B', 'KiB'], 1024), { number: 1, unit: 'KiB' }],
  ['percentReduction', [percentReduction(200, 50), percentReduction(300, 100, 1)], [75, 66.7]],
])('%s', (_, actual, expected) => {
  expect(actual).toEqual(expected)
})

test.each([
  ['2,5 m', 2.5],
  ['%50', 50],
  ['-１２．５', -12.5],
  ['1 000', 1000],
  ['1 1/2', 1],
  ['1.000.000,5', 1000000.5],
  ['1,000.5', 1000.5],
  ['52.5,', 52.5],
  ['0.125, 5', 0.125],
  ['1’000.5', 1000.5],
  ['- 5', -5],
  ['12 x 15', 12],
  ['abc', Number.NaN],
])('reads the typed number "%s"', (text, number) => {
  expect(readNumber(text)).toBe(number)
})

test.each([
  ['de', '1234567.25', '1234567,25'],
  ['en', '-0.125', '-0.125'],
])('a field in %s shows %s as %s, which is read back as the same', (language, text, written) => {
  const ofLanguage = (0.5).toLocaleString(language)
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValueOnce(ofLanguage)
  expect(writeNumber(Number(text))).toBe(written)
  expect(readNumber(written)).toBe(Number(text))
})

test('refuses to call fractions even or odd', () => {
  expect(isEven(-4)).toBe(true)
  expect(() => isEven(2.5)).toThrow('2.5 is not a safe integer.')
})

test('texts and large files survive base64', () => {
  expect(utf8ToBase64('é')).toBe('w6k=')
  expect(base64ToUtf8(utf8ToBase64('\ufeffPlan 日本 😀'))).toBe('\ufeffPlan 日本 😀')
  expect(() => base64ToUtf8('no base64!')).toThrow()
  const bytes = Uint8Array.from({ length: 300_000 }, (_, i) => i)
  expect(Buffer.compare(binaryStringToBytes(bytesToBinaryString(bytes)), bytes)).toBe(0)
})
