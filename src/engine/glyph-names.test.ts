import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { loadNodeEngine } from './node-engine'
import { readPageCharacters, readPlainText } from './page-characters'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** A text in a font whose letters are drawings with these names, numbered from 1. */
function drawnLetters(names: readonly string[]) {
  const drawings = names.map((name) => `/${name} 1001 0 R`).join('')
  const widths = names.map(() => 500).join(' ')
  const look = '/FontBBox[0 0 1000 1000]/FontMatrix[.001 0 0 .001 0 0]'
  const codes = `/FirstChar 1/LastChar ${names.length}/Widths[${widths}]/Encoding<</Differences[1/${names.join('/')}]>>`
  const text = names.map((_, index) => `0${index + 1}`).join('')
  return samplePdf(
    [{ content: `BT /F 20 Tf 20 100 Td <${text}> Tj ET`, entries: '/Resources<</Font<</F 1000 0 R>>>>' }],
    {
      objects: {
        1000: `<</Type/Font/Subtype/Type3${look}/Resources<<>>/CharProcs<<${drawings}>>${codes}>>`,
        1001: ['', '500 0 0 0 500 700 d1 0 0 400 600 re f'],
      },
    },
  )
}

it.each([
  ['ordinary names', ['K', 'eacute', 'afii10065', 'comma'], 'Kéа,'],
  ['joined letters in another look', ['A.sc', 'f_i'], 'Afi'],
  ['numbers', ['a75', 'a105', 'a116'], 'Kit'],
  ['other numbers', ['G4B', 'G69', 'G74'], 'Kit'],
])('reads fonts that only name their letters: %s', async (_, names, text) => {
  const file = drawnLetters(names)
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
})
