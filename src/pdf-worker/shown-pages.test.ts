import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import type { LayerRenderOptions } from './contract'
import { unpackPageText } from './packed-text'
import { searchPage } from './page-search'
import { packPageText } from './page-text'
import { findPageCorners } from './snapping'

let document: EngineDocument
beforeAll(async () => {
  await loadNodeEngine()
  document = await EngineDocument.open(FILE)
})

const word = (text: string, y: number) => `BT /F1 10 Tf 20 ${y} Td (${text}) Tj ET ${y} ${y} 20 20 re S`

/** Doors lie on a layer, a sofa on another one in a form, and a lamp inside of the sofa's; labels are off at the start. */
const CONTENT = `${word('wall', 250)} /OC /Doors BDC ${word('door', 215)} EMC /Sofa Do /OC /Labels BDC ${word('label', 110)} EMC
  /OC /Either BDC ${word('either', 75)} EMC /OC /Rule BDC ${word('rule', 40)} EMC`
const FONT = '/Font<</F1 3 0 R>>'
const FILE = samplePdf(
  [
    {
      content: CONTENT,
      entries: `/Resources<<${FONT}/XObject<</Sofa 1010 0 R>>/Properties<</Doors 1000 0 R/Labels 1002 0 R/Either 1003 0 R/Rule 1004 0 R>>>>`,
    },
  ],
  {
    inherited: '/MediaBox[0 0 300 300]',
    catalog: '/OCProperties<</OCGs[1000 0 R 1001 0 R 1002 0 R]/D<</Order[1000 0 R 1001 0 R 1002 0 R]/OFF[1002 0 R]>>>>',
    objects: {
      1000: '<</Type/OCG/Name(Doors)/__QLOcgUniqueId(doors)>>',
      1001: '<</Type/OCG/Name(Sofa)/__QLOcgUniqueId(sofa)>>',
      1002: '<</Type/OCG/Name(Labels)/__QLOcgUniqueId(labels)>>',
      1003: '<</Type/OCMD/OCGs[1000 0 R 1001 0 R]>>',
      1004: '<</Type/OCMD/VE[/And 1000 0 R[/Not 1002 0 R]]>>',
      1010: [
        `/Type/XObject/Subtype/Form/BBox[0 0 300 300]/OC 1001 0 R/Resources<<${FONT}/Properties<</Doors 1000 0 R>>>>`,
        `${word('sofa', 180)} /OC /Doors BDC ${word('lamp', 145)} EMC`,
      ],
    },
  },
)

const view = (hidden: string, isRestHidden = false): LayerRenderOptions => ({
  dict: {
    general: { isHidden: isRestHidden },
    ...Object.fromEntries(
      ['doors', 'sofa', 'labels'].map((id) => [id, { referenceId: id, isHidden: hidden.includes(id) }]),
    ),
  },
})

it.each([
  ['as the file opens', null, 'wall door sofa lamp either rule'],
  ['with all layers', view(''), 'wall door sofa lamp label either'],
  ['without a layer', view('doors labels'), 'wall sofa either'],
  ['without the layer of a form', view('sofa labels'), 'wall door either rule'],
  ['without all layers', view('doors sofa labels'), 'wall'],
  ['without what lies on none', view('doors', true), 'sofa label either'],
  ['with all layers again', view(''), 'wall door sofa lamp label either'],
])('reads, finds and measures what is shown of a page, %s', (_, layers, shown) => {
  const { lines } = unpackPageText(packPageText(document, 0, layers))
  expect(lines.map(({ text }) => text.trim())).toEqual(shown.split(' '))
  const places = { wall: 250, door: 215, sofa: 180, lamp: 145, label: 110, either: 75, rule: 40 }
  for (const [text, place] of Object.entries(places)) {
    const isShown = shown.split(' ').includes(text)
    expect(searchPage(document, 0, text, {}, layers) !== null).toBe(isShown)
    const { corners } = findPageCorners(document, 0, [{ x: place, y: place }], 'page', 3, layers)
    expect(corners.length > 0).toBe(isShown)
  }
})
