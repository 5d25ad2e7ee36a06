import { useMemo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { shallowEqualObjects } from '@/core/values/records'
import type { LayerRecord } from '@/documents/store/layers'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'

const REASONS = {
  add: 'layers.permission.add',
  edit: 'layers.permission.edit',
  delete: 'layers.permission.delete',
} as const

type Reason = (typeof REASONS)[keyof typeof REASONS] | undefined

/** A reason means that it isn't allowed. */
export interface LayerPermissions {
  /** Nothing is drawn on the document, so no layer is in use. */
  readonly cannotWrite: boolean
  readonly addLayerDisabledReason: Reason
  readonly editLayerDisabledReason: (layer: LayerRecord) => Reason
  readonly deleteLayerDisabledReason: (layer: LayerRecord) => Reason
}

export function useLayersPermissions(documentKey: DocumentKey): LayerPermissions {
  const rights = useStoreSelector((state) => {
    const role = getDocumentRole(documentKey)(state)
    return {
      canWrite: can('document/markup', role),
      canAdd: can('document/layers/add', role),
      canEdit: can('document/layers/edit', role),
      canDelete: can('document/layers/delete', role),
    }
  }, shallowEqualObjects)
  return useMemo(
    () => ({
      cannotWrite: !rights.canWrite,
      addLayerDisabledReason: rights.canWrite && rights.canAdd ? undefined : REASONS.add,
      editLayerDisabledReason: () => (rights.canEdit ? undefined : REASONS.edit),
      deleteLayerDisabledReason: () => (rights.canDelete ? undefined : REASONS.delete),
    }),
    [rights],
  )
}
