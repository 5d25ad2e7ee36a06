import { brotliCompressSync } from 'node:zlib'
import { beforeAll, describe, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { loadNodeEngine } from './node-engine'
import { name } from './objects/values'
import type { EnginePage, PageRotation } from './page'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** The colour at a point of the page's view. */
const colorAt = (page: EnginePage, x: number, y: number, rotation: PageRotation = 0) =>
  drawPageRegion(
    page,
    { zoom: 1, rotation, left: x, top: y, width: 1, height: 1 },
    {},
    ([r = 0, g = 0, b = 0]) => `#${[r, g, b].map((part) => part.toString(16).padStart(2, '0')).join('')}`,
  )

const RED = '#ff0000'
const BLUE = '#0000ff'
const WHITE = '#ffffff'
const square = (color: string, x: number, y: number) => `${color} rg ${x} ${y} 20 20 re f`
const redAt = (x: number, y: number) => ({ content: square('1 0 0', x, y) })

/** Draws a file again after both ways of saving. */
async function afterSaving(document: EngineDocument, check: (again: EngineDocument) => void) {
  for (const mode of ['full', 'append'] as const) {
    const again = await EngineDocument.open(document.save(mode))
    check(again)
    again.close()
  }
}

describe('a document', () => {
  it('shows what is packed with Brotli, and passes it on packed as all know it', async () => {
    const packed = (text: string) => String.fromCharCode(...brotliCompressSync(text))
    const file = samplePdf([{ entries: '/Contents 1000 0 R' }], {
      objects: { 1000: ['/Filter/BrotliDecode', packed(square('1 0 0', 10, 10))] },
    })
    const document = await EngineDocument.open(file)
    expect(colorAt(document.page(0), 20, 280)).toBe(RED)
    expect(new TextDecoder('latin1').decode(document.save())).not.toContain('Brotli')
  })

  it.each([
    ['whose name holds a blank', '/BaseFont/Arial Narrow/Widths[7 8 9]', 3],
    ['with very many widths', `/BaseFont/Arial/Widths[${'7 '.repeat(200_000)}]`, 200_000],
  ])('keeps a font %s', async (_, entries, count) => {
    const file = samplePdf([{}], { catalog: '/Font 1000 0 R', objects: { 1000: `<</Type/Font${entries}/Last 1>>` } })
    await afterSaving(await EngineDocument.open(file), ({ objects }) => {
      const font = objects.catalog.dictionary('Font')
      expect([font?.list('Widths')?.length, font?.number('Last')]).toEqual([count, 1])
    })
  })

  it('draws what was changed, again and again, and saves it either way', async () => {
    const document = await EngineDocument.open(samplePdf([redAt(10, 10), {}]))
    const page = document.page(0)
    expect(colorAt(page, 20, 280)).toBe(RED)
    page.addContent(square('0 0 1', 100, 100))
    expect(colorAt(page, 110, 190)).toBe(BLUE)
    page.addContent(square('0 0 1', 150, 100))
    await afterSaving(document, (again) => {
      expect(again.pageCount).toBe(2)
      expect([colorAt(again.page(0), 20, 280), colorAt(again.page(0), 110, 190)]).toEqual([RED, BLUE])
      expect(colorAt(again.page(0), 160, 190)).toBe(BLUE)
    })
  })

  it('keeps what pages take from above when they move, go and are copied', async () => {
    const inherited = '/MediaBox[0 0 200 300]/Rotate 90/CropBox[0 0 100 300]'
    const document = await EngineDocument.open(samplePdf([redAt(0, 0), redAt(20, 0), redAt(40, 0)], { inherited }))
    document.exchangePages(0, 2)
    document.movePage(2, 0)
    document.movePage(0, 2)
    document.removePage(1)
    document.insertPages(1, [document.page(0)])
    const blank = document.addPage(3, { width: 50, height: 60 })
    expect([blank.rotation, blank.cropBox.right]).toEqual([0, 50])
    const target = await EngineDocument.create()
    target.insertPages(0, document.pages)
    for (const result of [document, target]) {
      await afterSaving(result, (again) => {
        expect(again.pages.map((page) => [page.rotation, page.view().width])).toEqual([
          [90, 300],
          [90, 300],
          [90, 300],
          [0, 50],
        ])
        // Turned by a quarter, x of the page runs down.
        expect(again.pages.slice(0, 3).map((page) => [colorAt(page, 5, 5), colorAt(page, 5, 45)])).toEqual([
          [WHITE, RED],
          [WHITE, RED],
          [RED, WHITE],
        ])
      })
    }
  })

  it('copies one page without dragging its document along', async () => {
    const annotation = '<</Type/Annot/Subtype/Square/Rect[10 10 30 30]/P 100000 0 R/NM(a)>>'
    const pages = Array.from({ length: 300 }, () => redAt(0, 0))
    const [first, ...rest] = pages
    const source = await EngineDocument.open(
      samplePdf([{ ...first, entries: '/Annots[1000 0 R]' }, ...rest], { objects: { 1000: annotation } }),
    )
    const copy = await source.extractPage(source.page(0))
    expect(copy.save().length).toBeLessThan(2000)
    expect(copy.page(0).annotations[0]?.dictionary('P')).toBe(copy.page(0).dictionary)
  })

  it('draws form fields, also on copies of their page', async () => {
    const look = ['/Type/XObject/Subtype/Form/BBox[0 0 20 20]', '1 0 0 rg 0 0 20 20 re f'] as const
    const widget = '<</Type/Annot/Subtype/Widget/Parent 1001 0 R/Rect[0 0 20 20]/AP<</N 1002 0 R>>/P 100000 0 R>>'
    const field = '<</FT/Tx/T(city)/V(Rome)/Kids[1000 0 R]>>'
    const source = await EngineDocument.open(
      samplePdf([{ entries: '/Annots[1000 0 R]' }], {
        catalog: '/AcroForm<</Fields[1001 0 R]>>',
        objects: { 1000: widget, 1001: field, 1002: look },
      }),
    )
    const copy = await source.extractPage(source.page(0))
    expect([colorAt(source.page(0), 10, 290), colorAt(copy.page(0), 10, 290)]).toEqual([RED, RED])
    expect(copy.objects.catalog.dictionary('AcroForm')?.dictionaries('Fields')[0]?.text('V')).toBe('Rome')
  })

  it('draws fields whose file has lost its form, and pages that have no number of their own', async () => {
    const widget = '<</Subtype/Widget/FT/Tx/T(city)/Rect[0 0 20 20]/AP<</N 1002 0 R>>>>'
    const source = await EngineDocument.open(
      samplePdf([], {
        inherited: `/MediaBox[0 0 200 300]/Kids[<</Type/Page/Parent 2 0 R/Annots[${widget}]>>]/Count 1`,
        objects: { 1002: ['/Subtype/Form/BBox[0 0 20 20]', '1 0 0 rg 0 0 20 20 re f'] },
      }),
    )
    expect(colorAt(source.page(0), 10, 290)).toBe(RED)
  })

  it.each<[PageRotation, PageRotation, [number, number]]>([
    [0, 0, [20, 270]],
    [90, 0, [20, 20]],
    [0, 90, [20, 20]],
    [180, 0, [170, 20]],
    [90, 180, [270, 170]],
    [270, 0, [270, 170]],
  ])('shows a page turned by %i and %i where its view says', async (own, extra, [x, y]) => {
    // The crop box starts elsewhere and has no whole size.
    const crop = '/MediaBox[-50 -50 500 500]/CropBox[7.5 9 198.2 299.4]'
    const document = await EngineDocument.open(
      samplePdf([{ ...redAt(20, 20), entries: `/Rotate ${own}` }], { inherited: crop }),
    )
    const page = document.page(0)
    const { matrix, width, height } = page.view(extra)
    const [a, b, c, d, e, f] = matrix
    const [viewX, viewY] = [a * 30 + c * 30 + e, b * 30 + d * 30 + f]
    expect(viewX).toBeGreaterThan(0)
    expect(viewX).toBeLessThan(width)
    expect(viewY).toBeLessThan(height)
    expect(Math.hypot(viewX - x, viewY - y)).toBeLessThan(15)
    // At high zoom the edges of the square stand within a pixel of where they belong.
    const zoom = 20
    const edge = (offset: number) =>
      drawPageRegion(
        page,
        { zoom, rotation: extra, left: (viewX - 11) * zoom + offset, top: viewY * zoom, width: 40, height: 1 },
        {},
        (pixels) => [...pixels].findIndex((part, index) => index % 4 === 1 && part < 128) >> 2,
      )
    expect(Math.abs(edge(0) - 20)).toBeLessThanOrEqual(1)
  })

  it('makes annotations part of the drawing, turned ones too', async () => {
    const form = ['/Type/XObject/Subtype/Form/BBox[0 0 20 10]/Matrix[0 1 -1 0 0 0]', '1 0 0 rg 0 0 10 10 re f'] as const
    const annotation = '<</Type/Annot/Subtype/Stamp/Rect[100 100 110 120]/AP<</N 1001 0 R>>>>'
    const document = await EngineDocument.open(
      samplePdf([{ content: '2 0 0 2 0 0 cm', entries: '/Annots[1000 0 R]' }], {
        objects: { 1000: annotation, 1001: form },
      }),
    )
    const page = document.page(0)
    const look = () => [colorAt(page, 105, 195), colorAt(page, 105, 185)]
    expect(look()).toEqual([RED, WHITE])
    page.flatten(page.annotations)
    expect(page.annotations).toEqual([])
    expect(look()).toEqual([RED, WHITE])
  })

  it('writes names and numbers as they were read', async () => {
    const document = await EngineDocument.open(
      samplePdf([{}], {
        objects: { 1000: '<</A#20b#e9 1/Small 0.0000001234/Text(\\)\\\\x)>>' },
        catalog: '/X 1000 0 R',
      }),
    )
    document.objects.catalog.set('Added', { Name: name('a b/é'), Tiny: 1.5e-9 })
    await afterSaving(document, ({ objects }) => {
      const read = objects.catalog.dictionary('X')
      expect(read?.number('Small')).toBeCloseTo(1.234e-7, 12)
      expect(read?.text('Text')).toBe(')\\x')
      expect(read?.keys()).toContain('A b\xe9')
      expect(objects.catalog.dictionary('Added')?.name('Name')).toBe('a b/é')
      expect(objects.catalog.dictionary('Added')?.number('Tiny')).toBe(1.5e-9)
    })
  })
})
