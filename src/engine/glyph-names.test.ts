import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { loadNodeEngine } from './node-engine'
import { readPageCharacters, readPlainText } from './page-characters'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** A text in a font whose letters are drawings with these names and codes. */
function drawnLetters(names: readonly string[], codes: readonly number[]) {
  const drawings = names.map((name) => `/${name} 1001 0 R`).join('')
  const look = '/FontBBox[0 0 1000 1000]/FontMatrix[.001 0 0 .001 0 0]'
  const differences = names.map((name, index) => `${codes[index]}/${name}`).join(' ')
  const letters = `/FirstChar 0/LastChar 255/Widths[${'500 '.repeat(256)}]/Encoding<</Differences[${differences}]>>`
  const text = codes.map((code) => code.toString(16).padStart(2, '0')).join('')
  return samplePdf(
    [{ content: `BT /F 20 Tf 20 100 Td <${text}> Tj ET`, entries: '/Resources<</Font<</F 1000 0 R>>>>' }],
    {
      objects: {
        1000: `<</Type/Font/Subtype/Type3${look}/Resources<<>>/CharProcs<<${drawings}>>${letters}>>`,
        1001: ['', '500 0 0 0 500 700 d1 0 0 400 600 re f'],
      },
    },
  )
}

async function expectText(file: Uint8Array, text: string) {
  const document = await EngineDocument.open(file)
  const page = document.page(0)
  expect(readPlainText(page)).toBe(text)
  expect(
    readPageCharacters(page)
      .map((character) => character.text)
      .join(''),
  ).toBe(text)
  // What helps PDFium to read is no change of the document.
  expect(document.save('append')).toEqual(file)
  document.close()
}

it.each([
  ['ordinary names', ['K', 'eacute', 'afii10065', 'comma'], 'Kéа,'],
  ['joined letters in another look', ['A.sc', 'f_i'], 'Afi'],
  ['numbers', ['a75', 'a105', 'a116'], 'Kit'],
  ['other numbers', ['G4B', 'G69', 'G74'], 'Kit'],
])('reads fonts that only name their letters: %s', async (_, names, text) => {
  const codes = names.map((_name, index) => index + 1)
  await expectText(drawnLetters(names, codes), text)
})

const decimal = (code: number) => `a${code}`
const hexadecimal = (code: number) => `x${code.toString(16).toUpperCase().padStart(2, '0')}`
const ofTwoFigures = (code: number) => 'ABCDEFGH'[Math.floor(code / 36)] + (code % 36).toString(36).toUpperCase()
/** More than are looked up at once */
const MANY_CODES = Array.from({ length: 40 }, (_, index) => 80 + index)
const ofNothing = (code: number) => `sign${code}`

it.each([
  ['with 256 letters', decimal, [16, 111, 30, 99, 101, 17, 21, 255], '“office”–ß'],
  ['with 128 letters', decimal, [92, 111, 12, 110, 101, 34, 123, 46], '“ofine”–.'],
  ['with hexadecimal names', hexadecimal, [98, 97, 31, 101], 'baffle'],
  ['with names of two figures out of 36', ofTwoFigures, [28, 97, 115, 99, 111], 'fiasco'],
  ['with few letters', hexadecimal, [75, 105, 116], 'Kit'],
  ['in formulas, where "fi" is a Greek letter', decimal, [97, 12, 101], 'a\fe'],
  ['of another script, which stay as they are', decimal, [97, 12, 101, 200], '❛☞❡➮'],
  ['with names that mean nothing', ofNothing, MANY_CODES, 'PQRSTUVWXYZ[\\]^_`abcdefghijklmnopqrstuvw'],
])('reads typeset letters %s', async (_, nameOf, codes, text) => {
  await expectText(drawnLetters(codes.map(nameOf), codes), text)
})
