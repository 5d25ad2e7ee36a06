import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { createWorkerClient, type RpcClient, serveWorkerRpc } from '@/core/messaging/worker-rpc'
import { FONT_FILES } from '@/core/text/font-files'
import { PDF } from '@/engine/objects/library'
import { fontlessPdf, samplePdf } from '@/engine/sample-pdf'
import { type EngineDocumentRef, PDF_SERVICE_NAME, type PdfSdkService } from './contract'

let worker: Worker
let client: RpcClient<PdfSdkService>

beforeAll(() => {
  worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  client = createWorkerClient<PdfSdkService>(worker, PDF_SERVICE_NAME)
})
afterAll(() => worker.terminate())

async function open(bytes: Uint8Array<ArrayBuffer>): Promise<EngineDocumentRef> {
  const answer = await client.getDocumentFromData.withOptions([bytes.buffer], [bytes.buffer])
  if (!('document' in answer)) throw new Error('out of memory')
  return answer.document
}

/** Colours at points of a picture, each as "#rrggbbaa". */
async function colors(picture: Blob | ImageBitmap, ...points: [number, number][]): Promise<string[]> {
  const bitmap = picture instanceof Blob ? await createImageBitmap(picture) : picture
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
  context?.drawImage(bitmap, 0, 0)
  return points.map(([x, y]) => {
    const [r = 0, g = 0, b = 0, a = 0] = context?.getImageData(x, y, 1, 1).data ?? []
    return `#${[r, g, b, a].map((part) => part.toString(16).padStart(2, '0')).join('')}`
  })
}

const RED = '#ff0000ff'
const WHITE = '#ffffffff'

describe('the PDF worker', () => {
  it('draws heavy pages in strips that fit together', async () => {
    const lines = Array.from(
      { length: 9000 },
      (_, i) => `${(i * 37) % 200} ${(i * 91) % 300} m ${(i * 53) % 200} 150 l S`,
    )
    const ref = await open(samplePdf([{ content: `0.3 w ${lines.join('\n')}`, entries: '/Rotate 90' }]))
    const pixelsOf = async (picture: Blob | ImageBitmap) => {
      const bitmap = picture instanceof Blob ? await createImageBitmap(picture) : picture
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
      context?.drawImage(bitmap, 0, 0)
      return context?.getImageData(0, 0, bitmap.width, bitmap.height).data ?? []
    }
    const alone = await pixelsOf(await client.rasterizePage(ref, 0, null, { scale: 0.5 }))
    // The first drawing doesn't wait until the others have started.
    for (let time = 0; time < 3; time++) {
      const together = await pixelsOf(await client.drawPage(ref, 0, null, { scale: 0.5 }))
      expect(together.length).toBe(alone.length)
      // A line that is cut at a strip's edge may be a shade lighter or darker there.
      expect(together.findIndex((part, index) => Math.abs(part - (alone[index] ?? 0)) > 16)).toBe(-1)
      await new Promise((resolve) => setTimeout(resolve, 500))
    }
    await client.disposeDocument(ref)
  })

  it('draws with fonts that have to be fetched, and without those that can not be had', async () => {
    const face = 'NotoSansJP-Regular.otf'
    const ink = async () => {
      const ref = await open(fontlessPdf('Japan1', 'UniJIS-UCS2-H', 'Ryumin', '3042'))
      const picture = await client.drawPage(ref, 0, null, { scale: 0.36 })
      await client.disposeDocument(ref)
      const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
      context?.drawImage(picture, 0, 0)
      const { data } = context?.getImageData(0, 0, picture.width, picture.height) ?? { data: [] }
      return data.filter((part, index) => index % 4 === 0 && part < 128).length
    }
    await client.loadFallbackFonts([{ name: face, url: new URL('/nowhere.otf', location.href).href }])
    const without = await ink()
    await client.loadFallbackFonts([{ name: face, url: new URL(FONT_FILES.japanese, location.href).href }])
    expect(await ink()).toBeGreaterThan(without + 300)
  })

  it('opens, draws as file and as bitmap, saves and closes', async () => {
    // 101 pixels wide: rows that are no multiple of four bytes must not shear.
    const ref = await open(samplePdf([{ content: '1 0 0 rg 0 0 10 300 re f' }]))
    const options = {
      scale: 1 / 2.7777778,
      viewClipBox: [
        { x: 0, y: 0 },
        { x: 101, y: 300 },
      ],
    } as const
    const points: [number, number][] = [
      [2, 2],
      [2, 290],
      [50, 290],
    ]
    const file = await client.rasterizePage(ref, 0, null, options)
    expect(file.type).toBe('image/bmp')
    expect(file.size).toBe(54 + 304 * 300)
    expect(await colors(file, ...points)).toEqual([RED, RED, WHITE])
    expect(await colors(await client.drawPage(ref, 0, null, options), ...points)).toEqual([RED, RED, WHITE])
    const clear = await client.rasterizePage(ref, 0, null, { ...options, noBackground: true })
    expect(clear.type).toBe('image/webp')
    expect((await colors(clear, [50, 290]))[0]).toMatch(/00$/)

    const saved = await client.getDocumentBuffer(ref)
    expect(new TextDecoder().decode(saved.slice(0, 5))).toBe('%PDF-')
    await client.disposeDocument(ref)
    await expect(client.getPageCount(ref)).rejects.toMatchObject({ code: 'NOT_FOUND' })
  })

  it('draws for several at once, and goes on after a picture that is too large', async () => {
    const fills = ['1 0 0', '0 1 0', '0 0 1']
    const refs = await Promise.all(fills.map((fill) => open(samplePdf([{ content: `${fill} rg 0 0 200 300 re f` }]))))
    const [first] = refs
    const refusal = expect(first && client.drawPage(first, 0, null, { scale: 500 })).rejects.toMatchObject({
      code: 'MEMORY',
    })
    const bitmaps = await Promise.all(refs.map((ref) => client.drawPage(ref, 0, null, { scale: 1 })))
    const shown = await Promise.all(bitmaps.map((bitmap) => colors(bitmap, [5, 5], [500, 800])))
    expect(shown).toEqual([
      [RED, RED],
      ['#00ff00ff', '#00ff00ff'],
      ['#0000ffff', '#0000ffff'],
    ])
    await refusal
  })

  it('shows what stands of a page that takes hours, gives it up, and does everything else meanwhile', async () => {
    const parts: ImageBitmap[] = []
    const onPagePart = (_: string, part: ImageBitmap) => parts.push(part)
    const stopHost = serveWorkerRpc({ onPagePart }, PDF_SERVICE_NAME, { interface: worker })
    const pattern = '/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 600 800]/XStep 1/YStep 1/Resources<<>>'
    const endless = {
      content: '1 0 0 rg 0 700 100 100 re f /Pattern cs /P scn 0 0 600 600 re f '.repeat(1000),
      entries: '/MediaBox[0 0 600 800]/Resources<</Pattern<</P 1000 0 R>>>>',
    }
    const objects = { 1000: [pattern, '0 0 m 600 800 l S'] as const }
    const ref = await open(samplePdf([endless, { content: '1 0 0 rg 0 0 200 300 re f' }], { objects }))
    let hasEnded = false
    const drawing = client.drawPage(ref, 0, null, { scale: 1, partsId: 'slow' }).finally(() => {
      hasEnded = true
    })
    const refusal = expect(drawing).rejects.toMatchObject({ code: 'LIMIT_REACHED' })
    expect(await colors(await client.drawPage(ref, 1, null, { scale: 1 }), [5, 5])).toEqual([RED])
    expect((await client.getDocumentBuffer(ref)).byteLength).toBeGreaterThan(0)
    expect(hasEnded).toBe(false)
    await refusal
    const [part] = parts
    expect(part && (await colors(part, [5, 5]))).toEqual([RED])
    stopHost()
    // Without trying again.
    await expect(client.drawPage(ref, 0, null, { scale: 1 })).rejects.toMatchObject({ code: 'LIMIT_REACHED' })
  })

  it('takes scans in printing colours', async () => {
    const [number, large] = [3, 4]
    const tags = [
      ...[
        [256, number, 1, 1],
        [257, number, 1, 1],
        [258, number, 4, 114],
        [259, number, 1, 1],
        [262, number, 1, 5],
      ],
      ...[
        [273, large, 1, 110],
        [277, number, 1, 4],
        [278, number, 1, 1],
        [279, large, 1, 4],
      ],
    ]
    const tiff = new DataView(new ArrayBuffer(122))
    tiff.setUint32(0, 0x49492a00)
    tiff.setUint32(4, 8, true)
    tiff.setUint16(8, tags.length, true)
    for (const [index, [tag = 0, kind = 0, count = 0, value = 0]] of tags.entries()) {
      tiff.setUint16(10 + index * 12, tag, true)
      tiff.setUint16(12 + index * 12, kind, true)
      tiff.setUint32(14 + index * 12, count, true)
      tiff.setUint32(18 + index * 12, value, true)
    }
    // Magenta and yellow make red.
    tiff.setUint32(110, 0x00ffff00)
    for (let at = 114; at < 122; at += 2) tiff.setUint16(at, 8, true)
    const file = new File([tiff], 'scan.tif', { type: 'image/tiff' })
    const ref = await client.getDocumentFromFile(await client.convertImageToPdf(file))
    expect(await colors(await client.drawPage(ref, 0, null, { scale: 1 }), [0, 0])).toEqual([RED])
  })

  it('reads text and stamps pages, with fonts of its own', async () => {
    const file = new File([samplePdf([{ content: 'BT /F1 12 Tf 20 50 Td (Kitchen) Tj ET' }, {}])], 'plan.pdf')
    const look = { fontFamily: 'Noto Sans', fontVariant: 'bold', fontSize: 12, pageRangeStr: 'all' } as const
    const margins = { marginTop: 9, marginBottom: 9, marginLeft: 9, marginRight: 9 }
    const numbers = { ...look, ...margins, position: 'top-left', numberStyle: 'decimal', prefix: 'page-n', startAt: 7 }
    const stamped = await client.createDocumentWithPageNumbers({ file, title: 'Plan.pdf', params: numbers })
    const ref = await client.getDocumentFromFile(stamped)
    const texts = [await client.getPageText(ref, 0), await client.getPageText(ref, 1)]
    expect(texts.map(({ lines }) => lines.map(({ text }) => text))).toEqual([['Page 7\n', 'Kitchen\n'], ['Page 8\n']])
    expect(await client.searchPage(ref, 0, 'kitchen')).toHaveLength(1)
    expect(await client.searchPage(ref, 1, 'kitchen')).toBeNull()
  })

  it('tells a missing password and what is no PDF apart', async () => {
    const letter = new TextEncoder().encode('Dear reader')
    await expect(open(letter)).rejects.toMatchObject({ isError: true, message: 'not_pdf' })
    const pdf = await PDF.load(samplePdf([{}]))
    pdf.setProtection({ userPassword: 'secret', ownerPassword: 'owner' })
    await expect(open(Uint8Array.from(await pdf.save()))).rejects.toMatchObject({ message: 'passwordRequired' })
  })
})
