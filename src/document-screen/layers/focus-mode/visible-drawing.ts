import { useEffect } from 'react'
import { selectCurrentToolRecord, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { isActiveLayerHidden } from '@/documents/store/viewer-state'

/** Whoever hides the layer that is drawn on lays the pen down: what is drawn next couldn't be seen. */
export function useVisibleDrawing(documentKey: DocumentKey): void {
  const isHidden = useStoreSelector(isActiveLayerHidden(documentKey))
  useEffect(() => {
    if (!isHidden || selectCurrentToolRecord(getState())?.canInReadOnly) return
    dispatch(setCurrentTool('select', null, { reason: 'temporary' }))
  }, [isHidden])
}
