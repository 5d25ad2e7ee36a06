/*
 * Lets the user rename a layer and set whether it is visible in an export. The form starts from a
 * snapshot of the layer, and saving sends only the fields that differ from it. The dialog closes
 * once the change has gone through; after a failure it stays open with the user's input.
 */
import { useState } from 'react'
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

function EditForm({ documentKey, layer, onClose }: EditLayerDialogProps & { readonly layer: LayerRecord }) {
  // Others may change the layer meanwhile: only what the user makes of this is written.
  const [start] = useState(() => ({ label: layer.label, visibleInExport: isVisibleInExport(layer) }))
  const save = async (values: LayerFormValues) => {
    const { visibleInExport } = values
    const label = values.label.trim()
    // From Oak and true, the input " Elm " and true gives only the label Elm. "Oak " gives an
    // empty object, since the label is trimmed before it is compared; that is dispatched as well.
    const changes = {
      ...(label !== start.label && { label }),
      ...(visibleInExport !== start.visibleInExport && { visibleInExport }),
    }
    try {
      await dispatch(changeLayerAction(documentKey, layer.id, changes))
      onClose()
    } catch (failure) {
      messageCritical('updating layer', failure)
    }
  }
  // The placement values are there because the form's type asks for them. The row for them appears
  // only for new layers, and save does not read them.
  return (
    <LayerForm
      defaultValues={{ ...start, insertAt: 'bottom', relativeToLayerId: null }}
      onSubmit={save}
      onCancel={onClose}
    />
  )
}

export function EditLayerDialog({ documentKey, layer, onClose }: EditLayerDialogProps) {
  // The key gives another layer a fresh form and snapshot. A change to the same layer keeps its
  // id, and so leaves what the user has typed alone.
  return (
    <LayerDialog subject={layer} title={() => 'Edit Layer'} onClose={onClose}>
      {(edited) => <EditForm key={edited.id} documentKey={documentKey} layer={edited} onClose={onClose} />}
    </LayerDialog>
  )
}
