import { useEffect } from 'react'
import { selectCurrentToolRecord, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { getDocumentById } from '@/documents/store/documents-slice'
import { can } from '@/documents/store/role-permissions'
import { isActiveLayerHidden } from '@/documents/store/viewer-state'
import { getDocumentRole } from '@/documents/worker/open-documents'

/**
 * Whoever may not draw, or hides the layer that is drawn on, lays the pen down: nothing that is drawn next could stay or be
 * seen.
 */
export function useToolRights(documentKey: DocumentKey): void {
  const isKnown = useStoreSelector((state) => getDocumentById(documentKey.documentId)(state) !== null)
  const canMarkup = can('document/markup', useStoreSelector(getDocumentRole(documentKey)))
  const isHidden = useStoreSelector(isActiveLayerHidden(documentKey))
  const canDraw = !isKnown || (canMarkup && !isHidden)
  useEffect(() => {
    if (canDraw || selectCurrentToolRecord(getState())?.canInReadOnly) return
    dispatch(setCurrentTool('select', null, { reason: 'temporary' }))
  }, [canDraw])
}
