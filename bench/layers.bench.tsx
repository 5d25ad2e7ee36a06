/*
 * Measures whether the panel of layers stays quick when a document has thousands of them. One
 * figure compares opening 5,000 layers with opening 50, the other counts late frames while the
 * long list scrolls. Both put the layers into the store first and then mount the same panel
 * element, which finds them by the document's key.
 */
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { LayersPanel } from '@/document-screen/layers/panel/layers-panel'
import { addDocument } from '@/documents/store/documents-slice'
import { setDocumentLayers } from '@/documents/store/layers'
import { figure } from './figure'
import { lateFrames } from './frames'
import { nextFrame, untilPainted, withScreen } from './screen'

const documentKey = { documentId: 'layers' }
const panel = (
  <div style={{ width: 340, height: 800 }}>
    <LayersPanel documentKey={documentKey} />
  </div>
)

/** Nine in ten lie below another one. */
function setLayers(count: number) {
  // Every tenth layer is a parent and the nine after it are its children: layer 27 lies below
  // layer 20, which has no parent.
  const layers = Array.from({ length: count }, (_, index) => ({
    ...{ id: `${index}`, label: `Layer ${index}`, isStatic: false, isPrivate: false, index },
    ...(index % 10 > 0 && { parentId: `${index - (index % 10)}` }),
  }))
  addDocument({ id: documentKey.documentId, title: '', role: 'owner' })
  setDocumentLayers(documentKey.documentId, Object.fromEntries(layers.map((layer) => [layer.id, layer])))
}

async function openingTime(count: number): Promise<number> {
  setLayers(count)
  const times: number[] = []
  for (let i = 0; i < 8; i++) {
    // The clock starts before the panel is mounted and stops at the first row in the document.
    // Filling the store is not part of it.
    const start = performance.now()
    await withScreen(panel, async () => {
      while (!document.querySelector('[role=treeitem]')) await nextFrame()
      times.push(performance.now() - start)
      await untilPainted()
    })
  }
  return Math.min(...times)
}

describe('the list of layers', () => {
  figure('5,000 layers open, against 50', {
    unit: 'times',
    limit: 1.5,
    // A ratio near 1 means that the time hardly depends on the number of layers: 30 ms against 24
    // give 1.25, within the limit.
    measure: async () => (await openingTime(5000)) / (await openingTime(50)),
  })
  figure('frames that are late while 5,000 layers scroll', {
    unit: 'percent',
    limit: 3,
    async measure() {
      await page.viewport(1000, 950)
      setLayers(5000)
      return withScreen(panel, async () => {
        await untilPainted()
        const list = document.querySelector('[role=tree]')
        return lateFrames(async () => {
          for (let frame = 0; frame < 60; frame++) {
            // A round scrolls by up to 3,600 pixels, and the next one goes on from there.
            list?.scrollBy(0, 60)
            await nextFrame()
          }
        })
      })
    },
  })
})
