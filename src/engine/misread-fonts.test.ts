import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { loadNodeEngine } from './node-engine'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** With the letters "a" and "a.sc", a wide box and a high one */
const TWO_LETTERS = atob(
  `AQAEAQABAQEFVGVzdAABAQES+BwCi4v4uvm0Bb4Pi+sSwxEAAgEBBQlhLnNjVGVzdAAAAABCAYcAAwEBChYi+OyLFu/vJwcO+Oy9FvfA+Ij7wAcO
98C9Fvm09yr9tAcO`,
)

/** The same in an OpenType font */
const OPEN_TYPE = atob(
  `T1RUTwAFAEAAAgAQQ0ZGIAAAAAAAAABcAAAAYGhlYWQAAAAAAAAAvAAAADZoaGVhAAAAAAAAAPQAAAAkaG10eAAAAAAAAAEYAAAADG1heHAAAAAA
AAABJAAAAAYBAAQBAAEBAQVUZXN0AAEBARL4HAKLi/i6+bQFvg+L6xLDEQACAQEFCWEuc2NUZXN0AAAAAEIBhwADAQEKFiL47IsW7+8nBw747L0W
98D4iPvABw73wL0W+bT3Kv20Bw4AAQAAAAEAAAAAAABfDzz1AAAD6AAAAAAAAAAAAAAAAAAAAAAAAAAAA+gD6AAAAAgAAgAAAAAAAAABAAADIP84
AAAD6AAAAAAD6AABAAAAAAAAAAAAAAAAAAAAAwH0AAAB9AAAAfQAAAAAUAAAAwAA`,
)

async function draw(font: string): Promise<string> {
  const metrics = '/FontBBox[0 0 1000 1000]/ItalicAngle 0/Ascent 800/Descent -200/StemV 80'
  const document = await EngineDocument.open(
    samplePdf([{ content: 'BT /F 30 Tf 10 100 Td (a bA a) Tj ET', entries: '/Resources<</Font<</F 1000 0 R>>>>' }], {
      objects: {
        1000: `<</Type/Font${font}>>`,
        1001: `<</Type/FontDescriptor/FontName/Any/Flags 32${metrics}>>`,
        1002: `<</Type/FontDescriptor/FontName/Any/Flags 32${metrics}/FontFile3 1003 0 R>>`,
        1003: ['/Subtype/Type1C', TWO_LETTERS],
        1004: `<</Type/FontDescriptor/FontName/Any/Flags 32${metrics}/FontFile2 1005 0 R>>`,
        1005: ['', OPEN_TYPE],
      },
    }),
  )
  const region = { zoom: 1, rotation: 0, left: 0, top: 160, width: 200, height: 60 } as const
  const picture = drawPageRegion(document.page(0), region, {}, (pixels) => String(pixels))
  document.close()
  return picture
}

const smallCapital = (descriptor: number) =>
  `/BaseFont/Any/FontDescriptor ${descriptor} 0 R/Encoding<</Differences[65/a.sc]>>`
const WIDTHS = `/FirstChar 32/LastChar 98/Widths[${'500 '.repeat(66)}600]`
/** Of a space, "A", "a" and "b", the only ones that are written */
const TIMES_WIDTHS = `/FirstChar 32/LastChar 98/Widths[250 ${'722 '.repeat(64)}500 556]`

it.each([
  [
    'leaves room for a space without a name',
    '/Subtype/Type1/BaseFont/Times-Roman/Encoding<</Differences[32/.notdef]>>',
    '/Subtype/Type1/BaseFont/Times-Roman',
  ],
  [
    'finds letters by name in a font that is called TrueType and is none',
    `/Subtype/TrueType${smallCapital(1002)}${WIDTHS}`,
    `/Subtype/Type1${smallCapital(1002)}${WIDTHS}`,
  ],
  [
    'finds letters by name in an OpenType font that is embedded as TrueType',
    `/Subtype/TrueType${smallCapital(1004)}${WIDTHS}`,
    `/Subtype/Type1${smallCapital(1002)}${WIDTHS}`,
  ],
  [
    'draws bold what is missing and bold, each letter in its own room',
    `/Subtype/TrueType/BaseFont/Arial-Black/FontDescriptor 1001 0 R${WIDTHS}`,
    `/Subtype/TrueType/BaseFont/Arial,#20Bold/FontDescriptor 1001 0 R${WIDTHS}`,
  ],
  [
    'knows fonts whose names have blanks',
    `/Subtype/TrueType/BaseFont/Times#20New#20Roman,Bold/FontDescriptor 1001 0 R${TIMES_WIDTHS}`,
    `/Subtype/TrueType/BaseFont/TimesNewRoman,Bold/FontDescriptor 1001 0 R${TIMES_WIDTHS}`,
  ],
  [
    'goes by the name where a file describes all its fonts alike',
    `/Subtype/TrueType/BaseFont/TimesBold/FontDescriptor 1001 0 R${TIMES_WIDTHS}`,
    `/Subtype/TrueType/BaseFont/Times-Bold/FontDescriptor 1001 0 R${TIMES_WIDTHS}`,
  ],
])('%s', async (_name, misread, plain) => {
  expect(await draw(misread)).toBe(await draw(plain))
})
