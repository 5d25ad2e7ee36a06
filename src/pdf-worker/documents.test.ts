import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import type { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { inDocumentQueue } from './document-queue'
import {
  DocumentFetchError,
  downloadDocument,
  getDocumentFromUrl,
  openEngineDocument,
  saveDocumentToBuffer,
  toEngineDocument,
} from './documents'

beforeAll(loadNodeEngine)
afterEach(() => vi.unstubAllGlobals())

const toEvenPercentage = (fraction: number) => Math.round(fraction * 50) * 2

/** A server that answers in pieces of these lengths. */
function serve(lengths: number[], headers: Record<string, string> = {}) {
  const body = () =>
    new ReadableStream({
      start(controller) {
        for (const length of lengths) controller.enqueue(new Uint8Array(length))
        controller.close()
      },
    })
  vi.stubGlobal('fetch', async () => new Response(body(), { headers }))
}

describe('downloading a document', () => {
  it.each([
    ['big steps', [333, 333, 334], '1000', [34, 66, 100]],
    ['small steps', [5, 5, 5, 5], '1000', [2]],
    ['an unknown length', [10, 10], undefined, [100]],
  ])('reports each change once: %s', async (_name, lengths, total, expected) => {
    serve(lengths, total ? { 'Content-Length': total } : {})
    const reported: number[] = []
    const bytes = await downloadDocument('/a.pdf', (progress) => reported.push(progress), toEvenPercentage)
    expect(reported).toEqual(expected)
    expect(bytes?.byteLength).toBe(lengths.reduce((a, b) => a + b))
  })

  it('shares the download, but gives every caller a document of its own', async () => {
    const fetched = vi.fn(async () => new Response(samplePdf([{}])))
    vi.stubGlobal('fetch', fetched)
    const [first, second] = await Promise.all([getDocumentFromUrl('/a.pdf'), getDocumentFromUrl('/a.pdf')])
    expect(fetched).toHaveBeenCalledTimes(1)
    toEngineDocument(first).close()
    expect(toEngineDocument(second).save().length).toBeGreaterThan(0)
    expect(first.doc.ptr).not.toBe(second.doc.ptr)
  })

  it('fails when the server refuses, and can be tried again', async () => {
    vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
    await expect(getDocumentFromUrl('/a.pdf')).rejects.toThrow(DocumentFetchError)
    vi.stubGlobal('fetch', async () => new Response(samplePdf([{}])))
    await expect(getDocumentFromUrl('/a.pdf')).resolves.toHaveProperty('doc')
  })
})

it('gives layers the same lasting id for everybody who opens the file', async () => {
  const file = samplePdf([{}], {
    catalog: '/OCProperties<</OCGs[1000 0 R]/D<</Order[1000 0 R]>>>>',
    objects: { 1000: '<</Type/OCG/Name(Walls)>>' },
  })
  const layersOf = ({ layers }: EngineDocument) => layers.groups.map(({ id, name }) => [id, name])
  const first = await openEngineDocument(file.slice().buffer)
  const second = await openEngineDocument(file.buffer)
  const saved = await openEngineDocument(saveDocumentToBuffer(first))
  const all = [first, second, saved].map(layersOf)
  expect(all).toEqual(all.map(() => [[expect.stringMatching(/./), 'Walls']]))
  expect(new Set(all.flat(2)).size).toBe(2)
})

it('runs the requests of one document one after the other, also after a failure', async () => {
  const log: string[] = []
  const step =
    (name: string, time: number, fails = false) =>
    async () => {
      log.push(`${name} starts`)
      await new Promise((resolve) => setTimeout(resolve, time))
      log.push(`${name} ends`)
      if (fails) throw new Error(name)
    }
  const slow = inDocumentQueue([1], step('slow', 20, true))
  const both = inDocumentQueue([1, 2], step('both', 10))
  const other = inDocumentQueue([3], step('other', 0))
  const last = inDocumentQueue([2], step('last', 0))
  await expect(slow).rejects.toThrow('slow')
  await Promise.all([both, other, last])
  expect(log.filter((entry) => !entry.startsWith('other'))).toEqual([
    'slow starts',
    'slow ends',
    'both starts',
    'both ends',
    'last starts',
    'last ends',
  ])
  expect(log.indexOf('other ends')).toBeLessThan(log.indexOf('slow ends'))
})
