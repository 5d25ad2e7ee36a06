import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { loadNodeEngine } from './node-engine'
import { readPageLabels } from './page-labels'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

it.each([
  // Many programs say that they count, and some say so again for each part.
  ['/Nums[0<</S/D>>2<</S/D/St 3>>]', undefined],
  ['/Nums[0<</S/r>>2<</S/D>>]', ['D2', 'r1', 'D3', 'D1']],
  ['/Kids[1000 0 R]', ['D2', 'r1', 'D3', 'D1']],
])('pages labelled %s keep what they are called, unless they are only counted', async (tree, labels) => {
  // Damaged, it runs in circles.
  const circles = `<</Kids[${'1000 0 R '.repeat(12)}1001 0 R]>>`
  const objects = { 1000: circles, 1001: '<</Nums[0<</S/r>>2<</S/D>>]>>' }
  const file = samplePdf([{}, {}, {}, {}], { catalog: `/PageLabels<<${tree}>>`, objects })
  const document = await EngineDocument.open(file)
  document.movePage(3, 0)
  document.addPage(2, { width: 9, height: 9 })
  document.removePage(3)
  expect(readPageLabels(document)?.map((label) => `${label?.style}${label?.number}`)).toEqual(labels)
  expect(document.objects.catalog.has('PageLabels')).toBe(labels !== undefined)
})
