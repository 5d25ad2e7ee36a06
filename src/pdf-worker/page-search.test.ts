import { beforeAll, expect, test } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { searchPage } from './page-search'
import { getPageText } from './page-text'

beforeAll(loadNodeEngine)

const table = (entries: string): [string, string] => [
  '',
  `/CMapName/X def begincmap 1 begincodespacerange<00><ff>endcodespacerange ${entries} endcmap`,
]

/**
 * /F2 has the "p" and "2" of formulas, Japanese letters of half the width and a Turkish "İ", which "j" has as programs
 * make it small; /F3 has Korean ones from "a".
 */
const FONTS = {
  inherited: '/MediaBox[0 0 400 300]/Resources<</Font<</F1 3 0 R/F2 1000 0 R/F3 1002 0 R>>>>',
  objects: {
    1000: '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 1001 0 R>>',
    1001: table('6 beginbfchar<70><d835dc5d><32><00b2><6b><ff76><67><ff9e><69><0130><6a><00690307>endbfchar'),
    1002: '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 1003 0 R>>',
    1003: table('1 beginbfrange<61><7a><ac00>endbfrange'),
  },
}

const open = (content: string) => EngineDocument.open(samplePdf([{ content }], FONTS))

test.each([
  ['pp2', {}, 1],
  ['PP', {}, 1],
  ['PP', { caseSensitive: true }, 0],
  ['pp²', { wholeWord: true }, 1],
  ['𝑝', {}, 1],
  ['²', {}, 1],
  ['2', {}, 3],
  ['³', {}, 0],
  ['1/2', { wholeWord: true }, 1],
  ['½', {}, 1],
  ['カ', {}, 1],
  ['ii', {}, 1],
  ['İİ', {}, 1],
])('finds letters of formulas and others that are hard to type: %s with %j', async (query, options, count) => {
  const document = await open('BT /F2 10 Tf 20 200 Td (pp2 k ji) Tj /F1 10 Tf ( x2 \\275) Tj ET')
  expect(searchPage(document, 0, query, options) ?? []).toHaveLength(count)
})

test('marks just the plain letters that stand behind those of formulas', async () => {
  const document = await open('BT /F2 10 Tf 20 200 Td (ppp) Tj /F1 10 Tf (-adic) Tj ET')
  const [hit] = searchPage(document, 0, 'adic') ?? []
  expect(hit?.quads[0]?.topLeft.x).toBe(getPageText(document, 0).rects[4]?.topLeft.x)
})

test.each([
  ['각갂', 2, '가각갂갃 간 '],
  ['각갂갃 간', 2, '가각갂갃 간 '],
  ['각 갂', 2, '가각 갂갃 간 '],
  ['각', 1, '가각 갂갃 간 '],
  ['갃', 1, '가각 갂갃 간 '],
])('finds Korean words that go on in the next line: %s', async (query, lines, text) => {
  const document = await open('BT /F3 10 Tf 12 TL 20 200 Td (ab) Tj T* (cd e) Tj ET')
  const hits = searchPage(document, 0, query)
  expect(hits).toEqual([expect.objectContaining({ ambient_str: text })])
  expect(hits?.[0]?.quads).toHaveLength(lines)
})
