import { beforeAll, describe, expect, it, vi } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadPdfEngine } from '@/engine/loader'
import { showElsewhere } from '@/engine/other-viewer'
import { findPlacedPictures } from '@/engine/placed-pictures'
import { samplePdf } from '@/engine/sample-pdf'
import type { HeaderFooterParams, PageNumberParams, WatermarkParams } from './contract'
import { getPageText } from './page-text'
import { createDocumentWithHeaderFooter, createDocumentWithPageNumbers, createDocumentWithWatermark } from './stamping'

beforeAll(() => loadPdfEngine())

const fileOf = (count: number, entries = '') =>
  new File(
    [
      samplePdf(
        Array.from({ length: count }, () => ({ content: '', entries })),
        { inherited: '/MediaBox[0 0 600 800]' },
      ),
    ],
    'a.pdf',
  )

const LOOK = {
  fontFamily: 'Noto Sans',
  fontVariant: 'regular',
  fontSize: 12,
  color: '#000000',
  pageRangeStr: 'all',
} as const
const MARGINS = { marginTop: 36, marginBottom: 36, marginLeft: 72, marginRight: 72 }

const NUMBERS: PageNumberParams = {
  ...LOOK,
  ...MARGINS,
  position: 'bottom-right',
  numberStyle: 'decimal',
  prefix: 'none',
  startAt: 1,
}

/** The first line of each page with the place where it begins, as it is seen. */
async function linesOf(file: File) {
  const document = await EngineDocument.open(new Uint8Array(await file.arrayBuffer()))
  return document.pages.map((page, index) => {
    const [line] = getPageText(document, index).lines
    if (!line) return undefined
    const [a, b, c, d, e, f] = page.view().matrix
    const { x, y } = line.bottomLeft
    return { text: line.text.trim(), x: a * x + c * y + e, y: b * x + d * y + f }
  })
}

describe('page numbers', () => {
  it.each<[string, Partial<PageNumberParams>, number, (string | undefined)[]]>([
    [
      'Bates numbers',
      { numberStyle: 'bates', startAt: 99, batesStartNumber: '000099', batesPrefix: 'ABC', batesSuffix: '-X' },
      2,
      ['ABC000099-X', 'ABC000100-X'],
    ],
    [
      'Roman numbers of all',
      { numberStyle: 'roman-lower', prefix: 'page-n-of-p' },
      2,
      ['Page i of ii', 'Page ii of ii'],
    ],
    ['chosen pages', { pageRangeStr: '2-3' }, 4, [undefined, '1', '2', undefined]],
  ])('writes %s', async (_, params, pages, expected) => {
    const result = await createDocumentWithPageNumbers({
      file: fileOf(pages),
      title: 'Done.pdf',
      params: { ...NUMBERS, ...params },
    })
    expect(result.name).toBe('Done.pdf')
    expect((await linesOf(result)).map((line) => line?.text)).toEqual(expected)
    expect((await showElsewhere(result)).pages.map(({ text }) => text.trim() || undefined)).toEqual(expected)
  })

  it.each([0, 90, 180, 270])('stand upright where the margins say on pages turned by %d', async (rotation) => {
    const crop = `/CropBox[50 60 550 760]/Rotate ${rotation}`
    const params = { ...NUMBERS, startAt: 9 }
    const lines = await linesOf(await createDocumentWithPageNumbers({ file: fileOf(2, crop), title: 'a', params }))
    const [width, height] = rotation % 180 ? [700, 500] : [500, 700]
    // The second number is longer, but begins where the first one does.
    for (const line of lines) {
      expect(line?.x).toBeCloseTo(width - 72 - 12 * 0.572, 0)
      expect(Math.abs((line?.y ?? 0) - (height - 36 + 12 * 0.293))).toBeLessThan(1)
    }
  })
})

it('writes headers and footers, also from right to left', async () => {
  const params: HeaderFooterParams = {
    ...LOOK,
    ...MARGINS,
    fontVariant: 'boldItalic',
    cells: [
      { text: '{{ page | number: "decimal", 1, "n-of-p" }}', position: 'top-center' },
      { text: 'שלום (12)', position: 'bottom-left' },
      { text: '', position: 'top-left' },
      { text: '秘密', position: 'bottom-right' },
    ],
  }
  const result = await createDocumentWithHeaderFooter({ file: fileOf(2), title: 'a', params })
  const document = await EngineDocument.open(new Uint8Array(await result.arrayBuffer()))
  expect(getPageText(document, 1).lines.map(({ text }) => text)).toEqual(['2 of 2\n', 'שלום (12)\n'])
  expect(result.size).toBeLessThan(30_000)
})

it('leaves letters that its fonts lack to the browser, and cuts none off', async () => {
  const cells = [{ text: 'مرحبا', position: 'top-left' }]
  // Of a line that runs in both directions, Firefox measures only a part.
  const reach = vi.spyOn(TextMetrics.prototype, 'actualBoundingBoxRight', 'get').mockReturnValue(9)
  const result = await createDocumentWithHeaderFooter({
    file: fileOf(1),
    title: 'a',
    params: { ...LOOK, ...MARGINS, cells },
  })
  reach.mockRestore()
  const document = await EngineDocument.open(new Uint8Array(await result.arrayBuffer()))
  const [[, size] = []] = findPlacedPictures(document.pages)
  // A word in letters of 12 points.
  expect(size?.width).toBeGreaterThan(15)
  expect(size?.width).toBeLessThan(60)
})

describe('watermarks', () => {
  const mark: WatermarkParams = {
    ...LOOK,
    text: 'DRAFT',
    color: '#ff0000',
    opacity: 0.5,
    position: 'center-center',
    rotation: 'none',
    placement: 'above',
    scalePercent: 50,
  }
  const redFile = () =>
    new File(
      [samplePdf([{ content: '0 0 1 rg 0 0 600 800 re f' }, {}], { inherited: '/MediaBox[0 0 600 800]' })],
      'a.pdf',
    )

  it('spans the wanted part of the page, in the middle', async () => {
    const result = await createDocumentWithWatermark({ file: fileOf(1), title: 'a', params: mark })
    const document = await EngineDocument.open(new Uint8Array(await result.arrayBuffer()))
    const [line] = getPageText(document, 0).lines
    expect([line?.bottomLeft.x, line?.bottomRight.x].map((x) => Math.round(x ?? 0))).toEqual([150, 450])
  })

  it('lies above or under what the page shows', async () => {
    const imageFile = new File([await redSquare(100, 50)], 'a.png', { type: 'image/png' })
    const look = async (placement: 'above' | 'below', opacity: number) => {
      const params = { ...mark, imageFile, placement, opacity, scalePercent: null }
      const { pages } = await showElsewhere(await createDocumentWithWatermark({ file: redFile(), title: 'a', params }))
      return pages.map(({ colorAt }) => [colorAt(300, 400), colorAt(245, 400)])
    }
    expect(await look('above', 1)).toEqual([
      ['#ff0000', '#0000ff'],
      ['#ff0000', '#ffffff'],
    ])
    expect(await look('below', 1)).toEqual([
      ['#0000ff', '#0000ff'],
      ['#ff0000', '#ffffff'],
    ])
    expect((await look('above', 0.5))[1]?.[0]).toMatch(/^#ff(7[e-f]|80){2}$/)
  })

  it('fills the page as a mosaic and turns with its diagonal', async () => {
    const params = { ...mark, mosaic: true, scalePercent: 20, rotation: 'diagonal', underline: true } as const
    const result = await createDocumentWithWatermark({ file: fileOf(50), title: 'a', params })
    const document = await EngineDocument.open(new Uint8Array(await result.arrayBuffer()))
    const { lines } = getPageText(document, 49)
    expect(lines.length).toBeGreaterThan(10)
    const [line] = lines
    const angle = Math.atan2(
      (line?.bottomRight.y ?? 0) - (line?.bottomLeft.y ?? 0),
      (line?.bottomRight.x ?? 0) - (line?.bottomLeft.x ?? 0),
    )
    expect(angle).toBeCloseTo(Math.atan2(800, 600), 2)
    // All pages share one drawing.
    expect(result.size).toBeLessThan(20_000)
  })
})

async function redSquare(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No canvas')
  context.fillStyle = '#ff0000'
  context.fillRect(0, 0, width, height)
  return canvas.convertToBlob()
}
