import { expect, it } from 'vitest'
import { sortAnnotations } from '@/annotations/drawing-order'
import { type AnnotationRecord, flattenIfReference, isReferenceAnnotation } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { scaleMatrix } from '@/core/geometry/matrices'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import { pageKeyOf } from '@/core/values/document-keys'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { canvasHistoryBookRedo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { disposeAfter, exportDocumentWithAnnotations } from '@/documents/files/document-export'
import { loadPageAnnotationsFromFileAction } from '@/documents/files/file-markups'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { keepFile } from '@/documents/opening/sample-document'
import { addDocument } from '@/documents/store/documents-slice'
import { changePageHere, getPageAtIndex } from '@/documents/store/pages-slice'
import { sdkGetPageAnnotations } from '@/documents/worker/pdf-worker-client'
import { canvasPageAnnotationsDelete, canvasPageAnnotationsReplace } from './annotation-intents/page-intents'

const note = '<</Type/Annot/Subtype/Text/Rect[150 0 170 20]/NM(note)/C[1 .8 0]/T(Bob)>>'
const square = (name: string, left: number) =>
  `<</Type/Annot/Subtype/Square/Rect[${left} 0 ${left + 20} 20]/NM(${name})/C[1 0 0]/BS<</W 2>>>>`

it('shows what is in the file, keeps what the user made of it, and writes that into an export', async () => {
  const documentKey = { documentId: 'marked' }
  addDocument({ id: 'marked', title: 'Marked' })
  const annotations = ['deleted', 'recoloured', 'moved', 'left'].map((name, index) => square(name, index * 30)).join('')
  await keepFile('marked', [{ entries: `/Annots[${annotations}${note}]` }])
  const handle = getDocumentHandle(documentKey)
  await handle.initPromise
  const page = getPageAtIndex('marked', 0)(getState())
  if (!page) throw new Error('no page')
  const pageKey = pageKeyOf(documentKey, page)

  const load = async () => store.dispatch(loadPageAnnotationsFromFileAction(pageKey, (await handle.data()).annotations))
  const onPage = () => sortAnnotations(Object.values(getPageAnnotationMap(getState(), pageKey) ?? {}))
  const named = (name: string) =>
    onPage().find((record) => isReferenceAnnotation(record) && record.referenceId === name)
  const change = (before: AnnotationRecord | undefined, after: Partial<AnnotationRecord>) =>
    canvasPageAnnotationsReplace(pageKey, [{ before, after: { ...(before as AnnotationRecord), ...after } }])

  await load()
  const [deleted, recolored, enlarged] = [named('deleted'), named('recoloured'), named('note')]
  if (!deleted || !recolored || !enlarged) throw new Error('not read')
  await canvasPageAnnotationsDelete(pageKey, deleted)
  await canvasHistoryBookUndo(documentKey)
  expect(onPage()).toHaveLength(5)
  await canvasHistoryBookRedo(documentKey)
  await change(recolored, { ...flattenIfReference(recolored), stroke: '#0000ff' })
  await change(named('moved'), { matrix: [1, 0, 0, 1, 0, 50] })
  await change(enlarged, transformAnnotation(enlarged, scaleMatrix(1.5)))
  const changed = onPage()

  // As after a restart of the application.
  changePageHere(documentKey.documentId, page.id, { documentAnnotationsStatus: undefined })
  await load()
  expect(onPage()).toEqual(changed)

  const exported = await exportDocumentWithAnnotations(handle, { annotations: [onPage()], withGrouping: true })
  const written = Object.values(await disposeAfter((file) => sdkGetPageAnnotations(file, 0))(exported))
  const seen = written.map(({ annotation, referenceBounds: { left, top } }) => [
    Math.round(left),
    top,
    annotation?.stroke,
  ])
  expect(seen).toEqual([
    [60, 50, '#ff0000'],
    [90, 0, '#ff0000'],
    [30, 0, '#0000ff'],
    [230, 5, null],
  ])
  // What is written anew looks as before, and is still Bob's.
  expect(written.at(-1)?.annotation).toMatchObject({ type: 'note', noteLook: { fill: '#ffcc00' }, author: 'Bob' })
})
