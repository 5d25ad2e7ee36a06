import { beforeAll, expect, it } from 'vitest'
import { cutOut } from './cutting-out'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { loadNodeEngine } from './node-engine'
import { PdfDictionary } from './objects/values'
import type { EnginePage } from './page'
import { readPlainText } from './page-characters'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** One black pixel */
const TINY_JPEG = atob(
  `/9j/2wBDAKBueIx4ZKCMgoy0qqC+8P//8Nzc8P//////////////////////////////////////////////////////////wAALCAABAAEB
AREA/8QAFAABAAAAAAAAAAAAAAAAAAAAA//EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8AF//Z`,
)

const latin1 = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes)

it('keeps what is seen in the region, and nothing of what lies around it', async () => {
  const picture = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+-'
  const note = '/Type/Annot/Subtype/FreeText/F 4'
  const document = await EngineDocument.open(
    samplePdf(
      [
        {
          content: `BT /F1 12 Tf 10 200 Td (Hidden words, then Shown, then hidden again) Tj ET
            BT /F1 12 Tf 10 20 Td (Far away) Tj ET
            /OC /L BDC q 80 0 0 80 40 130 cm /Im Do Q EMC
            q 1 0 0 1 0 -15 cm /Fm Do Q`,
          entries:
            '/Resources<</Font<</F1 3 0 R>>/XObject<</Im 1000 0 R/Fm 1001 0 R>>/Properties<</L 1002 0 R>>>>/Annots[1003 0 R 1004 0 R 1005 0 R]',
        },
      ],
      {
        catalog: '/OCProperties<</OCGs[1002 0 R]/D<</Order[1002 0 R]/OFF[]>>>>',
        objects: {
          1000: ['/Type/XObject/Subtype/Image/Width 8/Height 8/BitsPerComponent 8/ColorSpace/DeviceGray', picture],
          1001: [
            '/Type/XObject/Subtype/Form/BBox[0 0 200 300]/Resources<</Font<</F1 3 0 R>>>>',
            'BT /F1 12 Tf 10 200 Td (Concealed text, too: Visible, concealed) Tj ET',
          ],
          1002: '<</Type/OCG/Name(Layer)>>',
          1003: `<<${note}/Contents(Inside)/Rect[100 190 110 195]>>`,
          1004: `<<${note}/Contents(Outside)/Rect[0 0 20 20]>>`,
          1005: `<<${note}/Contents(On the edge)/Rect[116 184 200 200]>>`,
        },
      },
    ),
  )
  const cut = await cutOut(document.page(0), { left: 95, top: 212, right: 118, bottom: 182 })
  const page = (await EngineDocument.open(cut.save())).page(0)
  // Letters that lie on the edge are half seen.
  expect(readPlainText(page).split(/\s+/).filter(Boolean)).toEqual(['hen', 'S', 'too:'])
  expect(latin1(page.content)).toContain('/OC')
  expect(page.annotations.map((annotation) => annotation.text('Contents'))).toEqual(['Inside'])
  const pictures = Object.values(page.resources?.dictionary('XObject')?.fields() ?? {}).flatMap((object) =>
    object instanceof PdfDictionary && object.name('Subtype') === 'Image' ? [latin1(object.data())] : [],
  )
  expect(pictures).toHaveLength(1)
  expect(pictures[0]).toMatch(/[A-Z]/)
  expect(pictures[0]).not.toMatch(/[0-9]/)
})

it('keeps the part of a picture that is one pixel, though its dictionary speaks of more', async () => {
  const picture = '/Type/XObject/Subtype/Image/BitsPerComponent 8/ColorSpace/DeviceGray/Filter/DCTDecode'
  const document = await EngineDocument.open(
    samplePdf([{ content: 'q 100 0 0 100 50 50 cm /Im Do Q', entries: '/Resources<</XObject<</Im 1000 0 R>>>>' }], {
      objects: { 1000: [`${picture}/Width 200/Height 100`, TINY_JPEG] },
    }),
  )
  const cut = await cutOut(document.page(0), { left: 100, top: 100, right: 200, bottom: 0 })
  const region = { zoom: 1, rotation: 0, left: 0, top: 0, width: 100, height: 100 } as const
  const dark = drawPageRegion(cut.page(0), region, {}, (pixels) =>
    Array.from({ length: 100 * 100 }, (_, at) => (pixels[at * 4] ?? 0) < 100).filter(Boolean),
  )
  expect(dark).toHaveLength(50 * 50)
})

/** How many bytes a region from 100, 100 to 200, 200 has that the page doesn't show there */
function differentPixels(cut: EnginePage, page: EnginePage): number {
  const draw = (shown: EnginePage, left: number, top: number) =>
    drawPageRegion(shown, { zoom: 1, rotation: 0, left, top, width: 100, height: 100 }, {}, (pixels) => pixels.slice())
  const wanted = draw(page, 100, page.mediaBox.top - 200)
  return draw(cut, 0, 0).filter((value, at) => value !== wanted[at]).length
}

it('takes paths out only where none of the places that show them lies in the region', async () => {
  const document = await EngineDocument.open(
    samplePdf(
      [
        {
          content: `q 1 0 0 1 0 200 cm /Fm Do Q q 0.6 0.8 -0.8 0.6 150 20 cm /Fm Do Q
            q 0 0 300 300 re 120 120 20 20 re W* n 1 0 0 rg 110 110 30 30 re f Q
            0 0 1 rg 50 150 m 50 210 130 210 130 150 c f 5 5 10 10 re f`,
          entries: '/Resources<</XObject<</Fm 1000 0 R>>>>',
        },
      ],
      {
        objects: {
          1000: ['/Type/XObject/Subtype/Form/BBox[0 0 300 300]', '0.9 0.5 0 rg 10 10 60 60 re f 0 0 m 100 90 l S'],
        },
      },
    ),
  )
  const page = document.page(0)
  const cut = (await cutOut(page, { left: 100, top: 200, right: 200, bottom: 100 })).page(0)
  expect(differentPixels(cut, page)).toBe(0)
  expect(latin1(cut.content)).not.toMatch(/\b5 5\b/)
})

it('writes a clip once for all that it surrounds', async () => {
  const clip = '100 100 m 290 110 l 280 290 l 110 280 l h W n'
  const document = await EngineDocument.open(
    samplePdf(
      [
        {
          content: `0 0 m 300 0 l 150 299 l h W n q ${clip} 1 0 0 rg 90 90 50 50 re f 0 1 0 RG 100 150 m 200 160 l S
            /Mark BMC 0 0 1 rg 150 100 20 90 re f EMC BT /F1 9 Tf 150 190 Td (in) Tj 0 90 Td (out) Tj ET Q
            0.5 g 100 180 30 9 re f`,
        },
      ],
      { inherited: '/MediaBox[0 0 300 300]/Resources<</Font<</F1 3 0 R>>>>' },
    ),
  )
  const page = document.page(0)
  const cut = (await cutOut(page, { left: 100, top: 200, right: 200, bottom: 100 })).page(0)
  expect(readPlainText(cut)).toBe('in')
  expect(latin1(cut.content).match(/\b290 110 l\b/g)).toHaveLength(3)
  expect(differentPixels(cut, page)).toBe(0)
})

it('keeps thick lines that reach into the region from outside', async () => {
  const thick = '80 90 m 80 210 l S'
  const document = await EngineDocument.open(
    samplePdf(
      [
        {
          content: `q 1 0 0 RG 50 w ${thick} Q q /Wide gs 0 1 0 RG 100 220 m 200 220 l S Q
            q 10 0 0 10 0 0 cm 0 0 1 RG 4 w 21 8 m 21 16 l S Q q 60 w /Fm Do Q 1 w 50 50 m 60 50 l S`,
          entries: '/Resources<</XObject<</Fm 1000 0 R>>/ExtGState<</Wide<</LW 60>>>>>>',
        },
      ],
      { objects: { 1000: ['/Type/XObject/Subtype/Form/BBox[0 0 300 300]', '120 80 m 180 80 l S'] } },
    ),
  )
  const page = document.page(0)
  const cut = (await cutOut(page, { left: 100, top: 200, right: 200, bottom: 100 })).page(0)
  expect(differentPixels(cut, page)).toBe(0)
  expect(latin1(cut.content)).not.toMatch(/\b50 50\b/)
})
