import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { drawBareAnnotations } from './generated-appearances'
import { loadNodeEngine } from './node-engine'
import type { EnginePage } from './page'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** The page looks as it does with its annotations once they are part of it. */
async function expectSameWhenFlat(document: EngineDocument, shown: Uint8ClampedArray): Promise<void> {
  const page = document.page(0)
  await drawBareAnnotations(page)
  page.flatten(page.annotations)
  const flattened = await EngineDocument.open(document.save())
  expect(flattened.page(0).annotations).toEqual([])
  const differences = draw(flattened.page(0)).filter((part, index) => Math.abs(part - (shown[index] ?? 0)) > 8)
  expect(differences.length).toBe(0)
  flattened.close()
  document.close()
}

const draw = (page: EnginePage) =>
  drawPageRegion(page, { zoom: 2, rotation: 0, left: 0, top: 0, width: 400, height: 200 }, {}, (pixels) =>
    pixels.slice(),
  )

it.each([
  ['An attached file', '/Subtype/FileAttachment/Name/PushPin'],
  ['A sound', '/Subtype/Sound'],
  ['A stamp with a standard name', '/Subtype/Stamp/Name/NotApproved'],
  ['A pale stamp', '/Subtype/Stamp/Name/TopSecret/CA 0.4'],
  ['A text box beside a form without fonts', '/Subtype/FreeText/Contents(Words)/DA(/Helv 20 Tf)/BS<</W 0>>'],
  ['The frame of a link', '/Subtype/Link/Border[0 0 3]'],
  ['The dashed frame of a link', '/Subtype/Link/Border[0 0 2[6 2]]'],
  ['The usual frame of a link', '/Subtype/Link'],
  ['The underline of a link', '/Subtype/Link/BS<</S/U/W 2>>'],
])('%s without an appearance is seen, also once it is part of the page, and saved as it was', async (_, entries) => {
  const file = samplePdf([{ entries: '/Annots[1000 0 R]' }], {
    objects: { 1000: `<</Type/Annot/Rect[20 20 160 60]/C[0.8 0.1 0.1]/F 4${entries}>>` },
    catalog: '/AcroForm<</Fields[]>>',
    inherited: '/MediaBox[0 0 200 100]',
  })
  const document = await EngineDocument.open(file)
  const page = document.page(0)
  const shown = draw(page)
  expect(shown.filter((part) => part < 200).length).toBeGreaterThan(500)
  expect(document.save('append')).toEqual(file)

  await expectSameWhenFlat(document, shown)
})

it.each([
  ['/AP<<>>/Border[0 0 0]', '/BS<</W 0>>'],
  ['/Border[0 0 3]', '/BS<</W 3>>'],
])('a text box with %s looks as one with %s', async (...borders) => {
  const [older, newer] = await Promise.all(
    borders.map((border) => {
      const box = `<</Type/Annot/Subtype/FreeText/Contents(Words)/DA(/Helv 20 Tf 0 g)/Rect[20 20 160 60]/F 4${border}>>`
      const objects = { 1000: box }
      return EngineDocument.open(samplePdf([{ entries: '/Annots[1000 0 R]/MediaBox[0 0 200 100]' }], { objects }))
    }),
  )
  expect(older && draw(older.page(0))).toEqual(newer && draw(newer.page(0)))
})

/** With one field, which viewers are to draw */
function openForm(entries: string): Promise<EngineDocument> {
  const field = `<</Type/Annot/Subtype/Widget/Rect[20 20 160 60]/F 4/T(field)/AP<</N 1001 0 R>>${entries}>>`
  const file = samplePdf([{ entries: '/Annots[1000 0 R]' }], {
    objects: {
      1000: field,
      // As it was before anybody wrote there.
      1001: ['/Type/XObject/Subtype/Form/BBox[0 0 140 40]', ''],
      1002: '<</FT/Tx/T(above)/V(Words)/Kids[1000 0 R]>>',
    },
    catalog: `/AcroForm<</NeedAppearances true/DA(/F1 20 Tf 0 g)/DR<</Font<</F1 3 0 R>>>>
      /Fields[${entries.includes('Parent') ? 1002 : 1000} 0 R]>>`,
    inherited: '/MediaBox[0 0 200 100]',
  })
  return EngineDocument.open(file)
}

it.each([
  ['A filled-in text', '/FT/Tx/V(Words)'],
  ['One letter a box', '/FT/Tx/V(Words)/Ff 16777216/MaxLen 8'],
  ['A turned text', '/FT/Tx/V(Words)/MK<</R 90/BC[0 0 1]>>'],
  ['A text that the field above has', '/Parent 1002 0 R'],
  ['A choice', '/FT/Ch/V(Words)/Opt[(Words)(Others)]'],
])('%s in a form that viewers are to draw is seen, also once it is part of the page', async (_, entries) => {
  const document = await openForm(entries)
  const shown = draw(document.page(0))
  expect(shown.filter((part) => part < 200).length).toBeGreaterThan(500)
  await expectSameWhenFlat(document, shown)
})

it('a look that is not said to be a form is seen once it is part of the page', async () => {
  const file = samplePdf([{ entries: '/Annots[1000 0 R]' }], {
    objects: {
      1000: '<</Type/Annot/Subtype/Stamp/Rect[20 20 160 60]/F 4/AP<</N 1001 0 R>>>>',
      1001: ['/BBox[0 0 140 40]', '1 0 0 rg 0 0 140 40 re f'],
    },
    inherited: '/MediaBox[0 0 200 100]',
  })
  const document = await EngineDocument.open(file)
  const shown = draw(document.page(0))
  expect(shown.filter((part) => part < 200).length).toBeGreaterThan(500)
  await expectSameWhenFlat(document, shown)
})

it('a list that unfolds leaves its button behind when it becomes part of the page', async () => {
  const [list, text] = await Promise.all([
    openForm('/FT/Ch/Ff 131072/V(Words)/Opt[(Words)]'),
    openForm('/FT/Tx/V(Words)'),
  ])
  await expectSameWhenFlat(list, draw(text.page(0)))
})

it.each([
  ['with the numbers among them', '', 'דירה 12', '12 הריד'],
  ['line by line', '/Ff 4096', 'דירה 12 ברחוב הרצל', '12 הריד|לצרה בוחרב'],
])('Hebrew words that viewers are to draw stand in their order, %s', async (_, entries, words, lines) => {
  const text = [...`\ufeff${words}`].map((letter) => letter.charCodeAt(0).toString(16).padStart(4, '0'))
  const document = await openForm(`/FT/Tx/V<${text.join('')}>${entries}`)
  await drawBareAnnotations(document.page(0))
  const look = document.page(0).annotations[0]?.dictionary('AP')?.dictionary('N')?.data()
  const drawing = new TextDecoder('windows-1255').decode(look)
  const shown = drawing
    .split(/ Td\b/)
    .map((line) => [...line.matchAll(/\((.*)\) Tj/g)].map(([, part]) => part).join(''))
  expect(shown.filter(Boolean).join('|')).toBe(lines)
})
