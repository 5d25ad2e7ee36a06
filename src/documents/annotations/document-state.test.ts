import { expect, it } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { normalizeAnnotation } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { addDocument } from '../store/documents-slice'
import { setPageScales } from '../store/page-scales'
import { deletePages, setDocumentPages } from '../store/pages-slice'
import { setAnnotation } from './collection'
import './document-state'

it('keeps nothing of pages that were deleted', () => {
  const ids = ['first', 'second', 'third', 'last']
  addDocument({ id: 'plan', title: 'Plan' })
  setDocumentPages(
    'plan',
    ids.map((id, index) => ({ id, index })),
  )
  for (const pageId of ids) {
    const key = { documentId: 'plan', pageId }
    setWholeState(setAnnotation(getState(), key, normalizeAnnotation({ type: 'rectangle' })))
    setPageScales([{ ...METRIC_IDENTITY, ...key }])
  }
  deletePages('plan', ['first'])
  deletePages('plan', ['second', 'third'])
  const state = JSON.stringify(getState())
  expect(ids.filter((id) => state.includes(`"${id}"`))).toEqual(['last'])
})
