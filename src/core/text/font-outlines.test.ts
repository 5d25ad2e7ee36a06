import { readFile } from 'node:fs/promises'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pathBounds } from '../geometry/path-commands'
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
  ['No. \u05d0\u05b8\u05d1 (12.5) \u05d2', undefined, 'No. \u05d2 (12.5) \u05d1\u05d0\u05b8'],
  ['\u05d0\u05b8\u05d1 (12.5) No.', undefined, '.No (12.5) \u05d1\u05d0\u05b8'],
  // A line within a Hebrew paragraph
  ['No. \u05d0\u05b8\u05d1.', 'rtl', '.\u05d1\u05d0\u05b8 .No'],
] as const)('draws "%s" with numbers, brackets and stops as a screen shows them', async (text, direction, seen) => {
  const font = await fontLoader(hebrew)()
  const drawn: string[] = []
  const draw = (text: string) => drawn.push(text)
  const spies = [font, await fontLoader(regular)()].map((each) =>
    vi.spyOn(each, 'forEachGlyph').mockImplementation(draw),
  )
  await textToPathCommands([regular, hebrew])(text, { fontSize: 10, direction })
  for (const spy of spies) spy.mockRestore()
  expect(drawn.join('')).toBe(seen)
})
