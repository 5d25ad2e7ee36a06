import { GIFEncoder } from 'gifenc'
import { beforeAll, describe, expect, it } from 'vitest'
import { encodeImage } from '@/core/images/encode'
import { EngineDocument } from '@/engine/document'
import { loadPdfEngine } from '@/engine/loader'
import { name } from '@/engine/objects/values'
import { showElsewhere } from '@/engine/other-viewer'
import { samplePdf } from '@/engine/sample-pdf'
import { embedPicture } from './embedded-pictures'
import {
  createBlankDocumentFile,
  createDocumentCompressed,
  createDocumentFromFlattening,
  createDocumentFromMerge,
  imagesToPdf,
} from './generators'

beforeAll(() => loadPdfEngine())

const pdfFile = (bytes: Uint8Array<ArrayBuffer>, fileName = 'file.pdf') => new File([bytes], fileName)
const QUARTERS = ['#ff0000', '#00ff00', '#0000ff', '#ffff00']

/** A quarter of each colour, from the upper left, row by row. */
function drawQuarters(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No canvas')
  for (const [index, color] of QUARTERS.entries()) {
    context.fillStyle = color
    context.fillRect((index % 2) * (width / 2), Math.floor(index / 2) * (height / 2), width / 2, height / 2)
  }
  return { canvas, context }
}

const cornersOf = (colorAt: (x: number, y: number) => string, width: number, height: number) =>
  [
    [width / 4, height / 4],
    [(width * 3) / 4, height / 4],
    [width / 4, (height * 3) / 4],
    [(width * 3) / 4, (height * 3) / 4],
  ].map(([x = 0, y = 0]) => nearest(colorAt(Math.floor(x), Math.floor(y))))

/** Lossy formats miss a colour by a little. */
const nearest = (color: string) =>
  color.replace(/[0-9a-f]{2}/g, (part) => (Number.parseInt(part, 16) > 127 ? 'ff' : '00'))

describe('pictures as PDF files', () => {
  it.each(['png', 'jpeg', 'webp', 'gif', 'tiff', 'bmp'])('takes %s', async (format) => {
    const type = `image/${format}`
    const png = await drawQuarters(62, 30).canvas.convertToBlob()
    const file = new File([await encodeImage(png, type)], `plan.${format}`, { type })
    const result = await imagesToPdf(file, { title: 'Plan.pdf' })
    expect([result.name, result.type]).toEqual(['Plan.pdf', 'application/pdf'])
    const { pages } = await showElsewhere(result)
    expect(pages.map(({ width, height }) => [width, height])).toEqual([[62, 30]])
    expect(pages[0] && cornersOf(pages[0].colorAt, 62, 30)).toEqual(QUARTERS)
  })

  it('keeps what lets the paper through, in files of every depth', async () => {
    const { canvas, context } = drawQuarters(40, 40)
    context.clearRect(0, 0, 20, 20)
    const { pages } = await showElsewhere(
      await imagesToPdf(new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' })),
    )
    expect(pages[0] && cornersOf(pages[0].colorAt, 40, 40)).toEqual(['#ffffff', ...QUARTERS.slice(1)])
  })

  it('shows photos as they were taken, without packing them anew', async () => {
    const jpeg = await (
      await drawQuarters(64, 32).canvas.convertToBlob({ type: 'image/jpeg', quality: 1 })
    ).arrayBuffer()
    for (let orientation = 1; orientation <= 8; orientation++) {
      const tag = Uint8Array.of(0xff, 0xe1, 0, 34, 0x45, 0x78, 0x69, 0x66, 0, 0, 0x4d, 0x4d, 0, 0x2a, 0, 0, 0, 8, 0, 1)
      const entry = Uint8Array.of(1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0)
      const photo = new File([jpeg.slice(0, 2), tag, entry, jpeg.slice(2)], 'photo.jpg', { type: 'image/jpeg' })
      const seen = await createImageBitmap(photo)
      const context = new OffscreenCanvas(seen.width, seen.height).getContext('2d')
      context?.drawImage(seen, 0, 0)
      const colorAt = (x: number, y: number) => {
        const [r = 0, g = 0, b = 0] = context?.getImageData(x, y, 1, 1).data ?? []
        return `#${[r, g, b].map((part) => part.toString(16).padStart(2, '0')).join('')}`
      }
      const result = await imagesToPdf(photo)
      expect(result.size).toBeLessThan(photo.size + 1500)
      const { pages } = await showElsewhere(result)
      expect([pages[0]?.width, pages[0]?.height]).toEqual([seen.width, seen.height])
      expect(pages[0] && cornersOf(pages[0].colorAt, seen.width, seen.height)).toEqual(
        cornersOf(colorAt, seen.width, seen.height),
      )
    }
  })

  it('makes a page of each frame, and names what it can not read', async () => {
    const encoder = GIFEncoder()
    for (let frame = 0; frame < 3; frame++) encoder.writeFrame(new Uint8Array(6), 3, 2, { palette: [[frame, 0, 0]] })
    encoder.finish()
    const { pages } = await showElsewhere(
      await imagesToPdf(new File([encoder.bytes()], 'a.gif', { type: 'image/gif' })),
    )
    expect(pages.map(({ width, height }) => [width, height])).toEqual([
      [3, 2],
      [3, 2],
      [3, 2],
    ])
    for (const type of ['image/png', 'image/gif', 'image/jpeg', 'image/tiff']) {
      await expect(imagesToPdf(new File(['Dear reader'], 'letter', { type }))).rejects.toMatchObject({
        uniqueCode: 'BAD_INPUT_MALFORMED_IMAGE',
        data: { fileName: 'letter' },
      })
    }
    const wide = new File([await drawQuarters(16_400, 2).canvas.convertToBlob()], 'wide.png', { type: 'image/png' })
    await expect(imagesToPdf(wide)).rejects.toMatchObject({
      uniqueCode: 'BAD_INPUT_IMAGE_RESOLUTION',
      data: { width: 16_400, height: 2, maxDimension: 16_384 },
    })
  })
})

describe('files from files', () => {
  it('merges in the order given, with bookmarks', async () => {
    const file = (...colors: string[]) =>
      pdfFile(
        samplePdf(
          colors.map((color) => ({ content: `${color} rg 0 0 200 300 re f` })),
          {
            catalog: '/Outlines 1000 0 R',
            objects: { 1000: '<</First 1001 0 R>>', 1001: `<</Title(${colors[0]})/Dest[100000 0 R/Fit]>>` },
          },
        ),
      )
    const merged = await createDocumentFromMerge({ title: 'All.pdf', files: [file('1 0 0', '0 1 0'), file('0 0 1')] })
    const { pages, outline } = await showElsewhere(merged)
    expect(pages.map(({ colorAt }) => colorAt(9, 9))).toEqual(['#ff0000', '#00ff00', '#0000ff'])
    expect(outline).toEqual(['1 0 0', '0 0 1'])
    await expect(
      createDocumentFromMerge({ title: 'a', files: [file('1 0 0'), pdfFile(new Uint8Array(9))] }),
    ).rejects.toThrow('not_pdf')
  })

  it('flattens annotations into the page', async () => {
    const look = (color: string) => ['/Subtype/Form/BBox[0 0 9 9]', `${color} rg 0 0 9 9 re f`] as const
    const file = samplePdf(
      [
        {
          entries: `/Annots[<</Subtype/Stamp/Rect[0 0 50 50]/AP<</N 1000 0 R>>>>
            <</Subtype/Stamp/Rect[25 0 75 50]/AP<</N 1001 0 R>>>>
            <</Subtype/Square/Rect[100 0 150 50]/C[0 1 0]/IC[0 1 0]>> <</Subtype/Square/F 2/Rect[0 99 99 199]/IC[0 1 0]>>
            1002 0 R]`,
        },
        // Some programs let a copied page have the very links of its original.
        { entries: '/Annots[1002 0 R]' },
      ],
      {
        objects: {
          1000: look('1 0 0'),
          1001: look('0 0 1'),
          1002: '<</Subtype/Link/Rect[0 200 50 250]/Border[0 0 9]/A<</S/URI/URI(https://a.example)>>>>',
        },
      },
    )
    const { pages } = await showElsewhere(await createDocumentFromFlattening({ title: 'a', file: pdfFile(file) }))
    // The link still leads somewhere, and has its frame.
    expect(pages.map(({ annotationCount }) => annotationCount)).toEqual([1, 1])
    expect(pages.map(({ colorAt }) => colorAt(4, 75))).toEqual(['#000000', '#000000'])
    // The last one has no look of its own: viewers draw it.
    const [red, blue, green] = ['#ff0000', '#0000ff', '#00ff00']
    expect([10, 40, 60, 125].map((x) => pages[0]?.colorAt(x, 290))).toEqual([red, blue, blue, green])
    expect(pages[0]?.colorAt(50, 150)).toBe('#ffffff')
  })

  it('leaves texts and strokes above the page for whoever reads them there', async () => {
    const kept = [
      '/Subtype/FreeText/Contents(Paris)',
      '/Subtype/Widget/FT/Tx/V(Anna)',
      '/Subtype/Ink/InkList[[1 1 9 9]]',
    ]
    const drawn = ['/Subtype/Widget/FT/Tx/Ff 8192/V(secret)', '/Subtype/Square']
    const annotations = [...kept, ...drawn].map((entries) => `<<${entries}/Rect[0 0 20 20]>>`)
    const file = pdfFile(samplePdf([{ entries: `/Annots[${annotations.join('')}]` }]))
    const counts = [true, false].map(async (keepsTexts) => {
      const { pages } = await showElsewhere(await createDocumentFromFlattening({ title: 'a', file, keepsTexts }))
      return pages[0]?.annotationCount
    })
    expect(await Promise.all(counts)).toEqual([kept.length, 0])
  })

  it('makes blank pages', async () => {
    const { pages } = await showElsewhere(await createBlankDocumentFile({ title: 'a' }))
    expect(pages.map(({ width, height }) => [width, height])).toEqual([[2385, 3370]])
    const ruled = {
      title: 'a',
      pagesCount: 3,
      pageSize: { width: 100, height: 200 },
      grid: 'GraphOneCm',
      color: '#ffee00',
    }
    const again = await showElsewhere(await createBlankDocumentFile(ruled))
    expect(again.pages.map(({ width, colorAt }) => [width, colorAt(5, 5), colorAt(28, 5) === '#ffee00'])).toEqual(
      Array.from({ length: 3 }, () => [100, '#ffee00', false]),
    )
  })
})

describe('compression', () => {
  /** A photo with soft colours and some grain, on a page where it is a third as large as its pixels. */
  async function photoPage(hasHole: boolean) {
    const canvas = new OffscreenCanvas(1500, 1000)
    const context = canvas.getContext('2d')
    if (!context) throw new Error('No canvas')
    const image = context.createImageData(1500, 1000)
    let seed = 1
    for (let i = 0; i < image.data.length; i += 4) {
      const [x, y] = [(i / 4) % 1500, Math.floor(i / 6000)]
      seed = (seed * 16_807) % 2_147_483_647
      const grain = seed % 13
      image.data.set([x / 8 + grain, y / 6 + grain, 120 + grain, hasHole && x < 750 && y < 500 ? 0 : 255], i)
    }
    context.putImageData(image, 0, 0)
    const document = await EngineDocument.create()
    const page = document.addPage(0, { width: 400, height: 300 })
    const key = page.addResource('XObject', await embedPicture(document.objects, await canvas.convertToBlob()))
    page.addContent(`300 0 0 200 50 50 cm /${key} Do`)
    return document
  }

  it.each([false, true])('makes photos smaller that look the same (with a hole: %s)', async (hasHole) => {
    const file = pdfFile((await photoPage(hasHole)).save())
    const [light, high] = [
      await createDocumentCompressed({ file, title: 'Small.pdf', level: 1 }),
      await createDocumentCompressed({ file, title: 'Small.pdf', level: 3 }),
    ]
    expect(light.size).toBeLessThan(file.size / 5)
    expect(high.size).toBeLessThan(light.size)
    const [before, after] = [await showElsewhere(file), await showElsewhere(high)]
    for (const [x, y] of [
      [60, 60],
      [200, 200],
      [340, 240],
      [20, 20],
    ] as const) {
      const [a, b] = [before, after].map(({ pages }) => pages[0]?.colorAt(x, y) ?? '')
      for (const at of [1, 3, 5]) {
        const [first, second] = [a, b].map((color) => Number.parseInt(color?.slice(at, at + 2) ?? '', 16))
        expect(Math.abs((first ?? 0) - (second ?? 0))).toBeLessThan(12)
      }
    }
  })

  it('never gives back more than it got, and leaves masks and small pictures alone', async () => {
    const file = pdfFile(samplePdf([{ content: 'BT /F1 9 Tf (Hello) Tj ET' }]))
    const same = await createDocumentCompressed({ file, title: 'Other.pdf', level: 3 })
    expect([same.name, same.size <= file.size]).toEqual(['Other.pdf', true])
    const document = await EngineDocument.create()
    const page = document.addPage(0, { width: 100, height: 100 })
    const bits = Uint8Array.from({ length: 100_000 }, (_, i) => (i * 7919) % 251)
    const mask = document.objects.addStream(
      { Type: name('XObject'), Subtype: name('Image'), ImageMask: true, Width: 800, Height: 1000, BitsPerComponent: 1 },
      bits,
    )
    page.addContent(`100 0 0 100 0 0 cm /${page.addResource('XObject', mask)} Do`)
    const result = await createDocumentCompressed({ file: pdfFile(document.save()), title: 'a', level: 3 })
    const again = await EngineDocument.open(new Uint8Array(await result.arrayBuffer()))
    expect(again.page(0).resources?.dictionary('XObject')?.dictionary('Ql0')?.data()).toEqual(bits)
  })
})
