import { beforeAll, expect, test } from 'vitest'
import { MemoryError } from '@/core/errors'
import { damageFile } from '@/engine/damage'
import { EngineDocument } from '@/engine/document'
import { PdfOpenError, PdfRangeError } from '@/engine/errors'
import { loadPdfEngine } from '@/engine/loader'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { applyBookmarksToDocument, getDocumentBookmarks } from './bookmarks'
import { openEngineDocument } from './documents'
import { applyLayersToDocument, getDocumentLayers, hasLayersContent } from './file-layers'
import { searchPage } from './page-search'
import { getPageText } from './page-text'
import { flattenPage } from './pages'
import { snapToPagePoints } from './snapping'

beforeAll(loadNodeEngine)

const FILE = samplePdf(
  [
    {
      content: `BT /F1 12 Tf 20 200 Td (The plan of the sec-) Tj 0 -14 Td (ond floor) Tj ET /F Do
        /OC /L BDC q 1 0 0 RG 10 10 m 50 80 90 10 120 40 c S Q EMC 5 5 30 40 re S`,
      entries: `/Resources<</Font<</F1 3 0 R>>/XObject<</F 1002 0 R>>/Properties<</L 1000 0 R>>>>
        /Annots[<</Type/Annot/Subtype/Square/Rect[9 9 50 50]/C[1 0 0]>> 1005 0 R]`,
    },
    { content: '0 1 0 rg 0 0 9 9 re f' },
  ],
  {
    catalog: `/OCProperties<</OCGs[1000 0 R 1001 0 R]/D<</Order[1000 0 R[1001 0 R]]/OFF[1001 0 R]>>>>/Outlines 1003 0 R
      /AcroForm<</Fields[1005 0 R]/DA(/F1 9 Tf)>>`,
    objects: {
      1000: '<</Type/OCG/Name(Walls)>>',
      1001: '<</Type/OCG/Name(Doors)/Usage<</Export<</ExportState/OFF>>>>>>',
      1002: ['/Subtype/Form/BBox[0 0 99 99]/OC 1001 0 R/Matrix[1 0 0 1 9 9]', '0 0 m 40 40 l S'],
      1003: '<</First 1004 0 R/Last 1004 0 R/Count 1>>',
      1004: '<</Title(Plan)/Parent 1003 0 R/Dest[100002 0 R/XYZ 1 2 0]>>',
      1005: '<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/V(x)/Rect[60 60 90 80]/DA(/F1 9 Tf)>>',
    },
  },
)

async function workOnEverything(document: EngineDocument) {
  const layers = getDocumentLayers(document)
  hasLayersContent(
    document,
    document.layers.groups.map(({ id }) => id ?? ''),
  )
  const entries = getDocumentBookmarks(document).map((mark) => ({ ...mark, pageIndex: mark.pageNumber - 1 }))
  for (let index = 0; index < Math.min(5, document.pageCount); index++) {
    getPageText(document, index)
    searchPage(document, index, 'second')
    snapToPagePoints(document, index, [{ x: 9, y: 9 }], `${index}`, 9, { left: 0, top: 0, right: 99, bottom: 99 }, 20)
    await flattenPage(document.page(index))
  }
  applyBookmarksToDocument(document, { null: entries })
  const dict = Object.values(layers ?? {}).map((layer) => [
    layer.id,
    { ...layer, isDeleted: layer.index === 0, isContentDeleted: true },
  ])
  applyLayersToDocument(document, { dict: Object.fromEntries(dict) })
  const again = await EngineDocument.open(document.save())
  again.close()
}

const isExpected = (error: unknown) => [MemoryError, PdfOpenError, PdfRangeError].some((kind) => error instanceof kind)

test('what damaged files hold is read and rewritten as far as it can be', async () => {
  const [from = 0, to = 150] = (process.env.DAMAGE_SEEDS ?? '').split('-').filter(Boolean).map(Number)
  let used = 0
  for (let seed = from; seed < to; seed++) {
    try {
      const document = await openEngineDocument(damageFile(FILE, seed).buffer)
      await workOnEverything(document)
      document.close()
      used++
    } catch (error) {
      if (!isExpected(error)) throw new Error(`Seed ${seed}`, { cause: error })
      await loadPdfEngine()
    }
  }
  expect(used).toBeGreaterThan((to - from) / 3)
})
