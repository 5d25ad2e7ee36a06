import { beforeEach, expect, it } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { getState } from '@/core/store/access'
import type { PdfDocumentKey } from '@/core/values/document-keys'
import { DocumentHandleContext, getDocumentHandle } from '@/documents/opening/document-handle'
import { keepFile } from '@/documents/opening/sample-document'
import { addDocument } from '@/documents/store/documents-slice'
import { changeLayer, setDocumentLayers } from '@/documents/store/layers'
import { changePageScales, setPageScales } from '@/documents/store/page-scales'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { find, mount } from '@/ui/kit/mount'
import { MARKUP_LIST_COLUMNS } from './columns'
import { useMarkupRows } from './use-markup-rows'

const annotation = (entries: string) => `<</Type/Annot/Rect[0 0 50 50]/C[1 0 0]${entries}>>`
const FILE_OBJECTS = {
  // 72 points are an inch
  1000: annotation('/NM(length)/Subtype/Line/L[0 0 72 0]/Measure<</Type/Measure/X[<</U(cm)/C .0352777777/D 100>>]>>'),
  1001: annotation('/NM(on a layer)/Subtype/Circle/OC 1002 0 R'),
  1002: '<</Type/OCG/Name(Walls)/__QLOcgUniqueId(walls)>>',
} as const

let documentKey: PdfDocumentKey
let count = 0

function Shown() {
  const { rows } = useMarkupRows(documentKey)
  const { type, length, depth } = MARKUP_LIST_COLUMNS
  return (
    <output>
      {rows
        .map((row) =>
          [type, length, depth]
            .map(({ text }) => text?.(row))
            .join(' ')
            .trim(),
        )
        .join()}
    </output>
  )
}
const shown = () => find('output').textContent

beforeEach(async () => {
  const documentId = `listed ${count++}`
  documentKey = { documentId }
  addDocument({ id: documentId, title: 'Plan', hasRetrievedDataFromDocument: true })
  await keepFile(documentId, [{ entries: '/Annots[1000 0 R 1001 0 R]' }], {
    objects: FILE_OBJECTS,
    catalog: '/OCProperties<</OCGs[1002 0 R]/D<</Order[1002 0 R]>>>>',
  })
  const handle = getDocumentHandle(documentKey)
  await handle.initPromise
  const layer = { id: 'layer', label: 'Walls', isStatic: false, isPrivate: false, referenceId: 'walls' }
  setDocumentLayers(documentId, { layer })
  mount(
    <DocumentHandleContext value={handle}>
      <Shown />
    </DocumentHandleContext>,
  )
  await expect.poll(shown).toBe('Length 2.54 cm,Ellipse')
})

it('measures anew whenever the page has another scale, or shows it otherwise', async () => {
  const { documentId } = documentKey
  const pageId = getPageAtIndex(documentId, 0)(getState())?.id ?? ''
  setPageScales([{ ...METRIC_IDENTITY, factor: 100, unit: 'm', documentId, pageId, isChosen: true }])
  await expect.poll(shown).toBe('Length 2.54 m,Ellipse')
  changePageScales(documentId, [pageId], { precision: 0 })
  await expect.poll(shown).toBe('Length 3 m,Ellipse')
})

it('leaves out what a layer took along, also on a page that nobody has looked at since', async () => {
  changeLayer(documentKey.documentId, 'layer', { isDeleted: true, isAnnotationsDeleted: true })
  await expect.poll(shown).toBe('Length 2.54 cm')
})
