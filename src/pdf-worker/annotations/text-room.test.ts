import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { getPageAnnotations } from '../pages'

beforeAll(loadNodeEngine)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('waits once for a font that never comes, not again for each page', async () => {
  const entries = '/Annots[<</Subtype/FreeText/Rect[0 0 99 20]/Contents(Check)/DA(0 g /Helv 14 Tf)>>]'
  const document = await EngineDocument.open(samplePdf([{ entries }, { entries }]))
  vi.stubGlobal('fetch', () => new Promise(() => undefined))
  vi.useFakeTimers()
  for (const [pageIndex, wait] of [2000, 0].entries()) {
    const found = vi.fn()
    void getPageAnnotations(document, pageIndex).then((records) => found(Object.values(records).length))
    await vi.advanceTimersByTimeAsync(wait)
    await vi.waitFor(() => expect(found).toHaveBeenCalledWith(1), { timeout: 100 })
  }
})
