import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadPdfEngine } from '@/engine/loader'
import { showElsewhere } from '@/engine/other-viewer'
import { samplePdf } from '@/engine/sample-pdf'
import type { LayerRenderState } from './contract'
import { applyLayersToDocument } from './file-layers'

beforeAll(() => loadPdfEngine())

const PLAN = samplePdf(
  [
    {
      content: '/OC /W BDC 1 0 0 rg 0 0 20 20 re f EMC /OC /D BDC q 0 0 1 rg 30 0 20 20 re f Q EMC 60 0 20 20 re f',
      entries: '/Resources<</Properties<</W 1000 0 R/D 1001 0 R>>>>',
    },
  ],
  {
    catalog: '/OCProperties<</OCGs[1000 0 R 1001 0 R]/D<</Order[1000 0 R 1001 0 R]>>>>',
    objects: {
      1000: '<</Type/OCG/Name(Walls)/__QLOcgUniqueId(walls)/Usage<</View<</ViewState/ON>>>>>>',
      1001: '<</Type/OCG/Name(Doors)/__QLOcgUniqueId(doors)>>',
    },
  },
)

const [RED, BLUE, PAPER] = ['#ff0000', '#0000ff', '#ffffff']

it.each<[string, LayerRenderState, string[]]>([
  ['shows what is visible', {}, [RED, BLUE, RED]],
  ['hides what starts hidden', { isHidden: true }, [PAPER, BLUE, RED]],
  ['shows what lost its layer', { isDeleted: true, isHidden: true }, [RED, BLUE, RED]],
  ['has nothing of deleted content', { isDeleted: true, isContentDeleted: true }, [PAPER, BLUE, RED]],
])('another viewer %s', async (_, walls, colors) => {
  const document = await EngineDocument.open(PLAN.slice())
  const dict = { a: { referenceId: 'walls', ...walls }, b: { referenceId: 'doors' }, c: { name: 'New' } }
  applyLayersToDocument(document, { dict })
  const { pages } = await showElsewhere(new Blob([document.save()]))
  expect([10, 40, 70].map((x) => pages[0]?.colorAt(x, 290))).toEqual(colors)
})
