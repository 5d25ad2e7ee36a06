import { expect, test } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { recordsById } from '@/core/values/records'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { addDocument } from '@/documents/store/documents-slice'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { isListedAnnotation, toMarkupRow } from './markup-rows'
import { createRowActions } from './row-actions'

const pageKey = { documentId: 'd', pageId: 'p', page: 1 }
const actions = createRowActions({ documentKey: pageKey, document: {} as never, viewport: null })
const listed = () => Object.values(getPageAnnotationMap(getState(), pageKey) ?? {}).filter(isListedAnnotation)

function rowOf(markup: AnnotationRecord, ...others: readonly AnnotationRecord[]) {
  addDocument({ id: 'd', title: '', role: 'owner' })
  setDocumentPages('d', [{ id: 'p', index: 0 }])
  setWholeState(setPageAnnotations(getState(), pageKey, recordsById([markup, ...others])))
  const place = { pageId: 'p', pageIndex: 0, pageLabel: undefined, authorOf: () => '', layerOf: () => '' }
  return toMarkupRow(markup, place)
}

test('a link of the file can be recoloured again and again: the row of its successor comes back', async () => {
  const annotation = normalizeAnnotation({ type: 'hyperlink', id: 'own', stroke: '#FF0000', strokeOpacity: 1 })
  const row = rowOf(normalizeAnnotation({ type: 'documentReference', id: 'a', referenceId: 'r', annotation }))
  const next = await actions.setColor(row, '#ff0000', '#00ff00')
  await actions.setColor(next, '#00ff00', '#0000ff')
  expect(listed()).toMatchObject([{ type: 'hyperlink', stroke: '#0000ff' }])
})

test('whoever renames one of a group names all of it, again and again', async () => {
  const grouped = { groupId: 'g', userId: 'me' }
  const row = rowOf(
    normalizeAnnotation({ type: 'text', id: 'a', ...grouped }),
    normalizeAnnotation({ type: 'rectangle', id: 'b', ...grouped }),
  )
  for (const [name, before] of [
    ['Text north', 'Text'],
    ['Wall', 'Text north'],
    ['Text', 'Wall'],
  ] as const) {
    await actions.setSubject(row, name, before)
    expect(listed().map(({ subject }) => subject)).toEqual([name, name])
  }
})
