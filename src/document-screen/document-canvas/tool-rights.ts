import { useEffect } from 'react'
import { selectCurrentToolRecord, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { TOOL_COMMANDS } from '@/canvas/tools/tool-commands'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { DocumentKey } from '@/core/values/document-keys'
import { getDocumentById } from '@/documents/store/documents-slice'

/** Whoever may not draw, or hides the layer that is drawn on: nothing that is drawn next could stay or be seen. */
export const isToolRefused =
  (documentKey: DocumentKey) =>
  (state: RootState): boolean => {
    const tool = selectCurrentToolRecord(state)
    const isKnown = getDocumentById(documentKey.documentId)(state) !== null
    return isKnown && tool !== null && TOOL_COMMANDS[tool.name].whyNot?.(state, { documentKey }) !== undefined
  }

/** Lays down what can't be used here, whatever has brought it into the hand. */
export function useToolRights(documentKey: DocumentKey): void {
  const isRefused = useStoreSelector(isToolRefused(documentKey))
  useEffect(() => {
    if (isRefused) dispatch(setCurrentTool('select', null, { reason: 'temporary' }))
  }, [isRefused])
}
