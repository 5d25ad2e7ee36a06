import { readFile } from 'node:fs/promises'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pathBounds } from '../geometry/path-commands'
import { writtenLines } from './bidi'
import { FONT_FILES } from './font-files'
import { fontAscenderHeight, fontLoader, textAdvanceWidth, textToPathCommands } from './font-outlines'

const readFont = async (url: string) => new Response(await readFile(`.${decodeURI(url)}`))
const fetchFont = vi.fn(readFont)
const { regular, hebrew, japanese } = FONT_FILES

beforeEach(() => void vi.stubGlobal('fetch', fetchFont.mockClear()))
afterEach(() => vi.unstubAllGlobals())

const left = async (text: string, x = 0) =>
  pathBounds(await textToPathCommands([regular, hebrew, japanese])(text, { fontSize: 10, x })).left
const bounds = async (text: string) =>
  pathBounds(await textToPathCommands([regular, hebrew])(text, { fontSize: 10, y: 50 }))

it('loads a font once for all, and again after a failure', async () => {
  fetchFont.mockResolvedValueOnce(new Response(null, { status: 503 }))
  await expect(textAdvanceWidth(regular)('A', 10)).rejects.toThrow('503')
  const [width, ascender] = await Promise.all([textAdvanceWidth(regular)('AA', 10), fontAscenderHeight(regular)(12)])
  expect(width).toBeCloseTo(2 * (await textAdvanceWidth(regular)('A', 10)), 5)
  expect(ascender).toBeCloseTo(1.069 * 12, 5)
  expect(fetchFont).toHaveBeenCalledTimes(2)
})

it('fetches fallback fonts only for texts that need them', async () => {
  await textToPathCommands([regular, hebrew, japanese])('', { fontSize: 10 })
  await textToPathCommands([regular, hebrew, japanese])('ABC', { fontSize: 10 })
  expect(fetchFont).not.toHaveBeenCalledWith(hebrew)
  const latinWidth = await textAdvanceWidth(regular)('AB ', 10)
  expect(await left('\u05d0')).toBeGreaterThan(0)
  const both = await bounds('AB \u05d0')
  const letter = await bounds('\u05d0')
  expect(both.right).toBeCloseTo(latinWidth + letter.right, 1)
  expect(fetchFont).not.toHaveBeenCalledWith(japanese)
})

it.each([
  [['No. \u05d0\u05b8\u05d1 (12.5) \u05d2'], ['No. \u05d2 (12.5) \u05d1\u05d0\u05b8']],
  [['\u05d0\u05b8\u05d1 (12.5) No.'], ['.No (12.5) \u05d1\u05d0\u05b8']],
  // What ends one line, and begins the next, stands as if they were one.
  [
    ['\u05d0 in,', '(5) out', '\u05d1.'],
    ['in, \u05d0', '(5) out', '.\u05d1'],
  ],
])('draws %j with numbers, brackets and stops as a screen shows them', async (lines, seen) => {
  const fonts = [await fontLoader(hebrew)(), await fontLoader(regular)()]
  let drawn = ''
  const draw = (text: string) => {
    drawn += text
    return 0
  }
  const spies = fonts.map((font) => vi.spyOn(font, 'forEachGlyph').mockImplementation(draw))
  const shown: string[] = []
  for (const { text, direction } of writtenLines(lines.join(' '), lines)) {
    drawn = ''
    await textToPathCommands([regular, hebrew])(text, { fontSize: 10, direction })
    shown.push(drawn)
  }
  for (const spy of spies) spy.mockRestore()
  expect(shown).toEqual(seen)
})
