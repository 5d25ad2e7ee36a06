import { dispatch } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { changeLayerAction } from '@/documents/operations/layer-operations'
import { isVisibleInExport, type LayerRecord } from '@/documents/store/layers'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { LayerDialog } from './layer-dialog'
import { LayerForm, type LayerFormValues } from './layer-form'

interface EditLayerDialogProps {
  readonly documentKey: DocumentKey
  /** None while the dialog is closed */
  readonly layer: LayerRecord | undefined
  readonly onClose: () => void
}

export function EditLayerDialog({ documentKey, layer, onClose }: EditLayerDialogProps) {
  const save = async ({ id }: LayerRecord, { label, visibleInExport }: LayerFormValues) => {
    try {
      await dispatch(changeLayerAction(documentKey, id, { label: label.trim(), visibleInExport }))
      onClose()
    } catch (failure) {
      messageCritical('updating layer', failure)
    }
  }
  return (
    <LayerDialog subject={layer} title={() => 'Edit Layer'} onClose={onClose}>
      {(edited) => (
        <LayerForm
          defaultValues={{
            label: edited.label,
            visibleInExport: isVisibleInExport(edited),
            insertAt: 'bottom',
            relativeToLayerId: null,
          }}
          onSubmit={(values) => save(edited, values)}
          onCancel={onClose}
        />
      )}
    </LayerDialog>
  )
}
