import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { createWorkerClient, type RpcClient } from '@/core/worker-rpc'
import { samplePdf } from '@/engine/sample-pdf'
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
async function colours(picture: Blob | ImageBitmap, ...points: [number, number][]): Promise<string[]> {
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
    expect(await colours(file, ...points)).toEqual([RED, RED, WHITE])
    expect(await colours(await client.drawPage(ref, 0, null, options), ...points)).toEqual([RED, RED, WHITE])
    const clear = await client.rasterizePage(ref, 0, null, { ...options, noBackground: true })
    expect(clear.type).toBe('image/webp')
    expect((await colours(clear, [50, 290]))[0]).toMatch(/00$/)

    const saved = await client.getDocumentBuffer(ref)
    expect(new TextDecoder().decode(saved.slice(0, 5))).toBe('%PDF-')
    await client.disposeDocument(ref)
    await expect(client.getPageCount(ref)).rejects.toMatchObject({ code: 'NOT_FOUND' })
  })
})
