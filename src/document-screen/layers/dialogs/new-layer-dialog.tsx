import { createContext, type ReactNode, use, useCallback, useState } from 'react'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import type { DocumentKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { createLayerAction } from '@/documents/operations/layer-operations'
import { getLayersOfDocument, isVisibleInExport, type LayerRecord } from '@/documents/store/layers'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { groupLayers, type LayerPlacement, layerGroupSections, layerPlacement } from '../layer-model/layer-groups'
import { LayerDialog } from './layer-dialog'
import { LayerForm, type LayerFormValues } from './layer-form'

interface NewLayerRequest {
  readonly documentKey: DocumentKey
  readonly placement?: LayerPlacement | undefined
  /** The dialog is closed by then. */
  readonly onCreated: (layer: LayerRecord) => void
}

interface CreateFormProps {
  readonly request: NewLayerRequest
  readonly onDone: (layer: LayerRecord) => void
  readonly onCancel: () => void
}

const AT_BOTTOM: LayerPlacement = { insertAt: 'bottom', relativeToLayerId: null }

function CreateForm({ request: { documentKey, placement = AT_BOTTOM }, onDone, onCancel }: CreateFormProps) {
  // What others do meanwhile must not change the form under the user's hands.
  const [{ sections, defaultValues }] = useState(() => {
    const layers = getLayersOfDocument(documentKey.documentId)(getState())
    const { insertAt, relativeToLayerId } = placement
    return {
      sections: layerGroupSections(groupLayers(layers)).filter(({ key }) => key !== 'static'),
      defaultValues: {
        label: 'New layer',
        visibleInExport: isExported(layerPlacement(customLayers(documentKey), insertAt, relativeToLayerId).parentId),
        ...placement,
      },
    }
  })
  // The same in each try: the server may have it, though its answer was lost.
  const [id] = useState(newId)
  /** What lies below a layer that isn't exported isn't either. */
  function isExported(parentId: string | undefined): boolean {
    const parent = customLayers(documentKey).find(({ id }) => id === parentId)
    return !parent || isVisibleInExport(parent)
  }
  async function create({ label, visibleInExport, insertAt, relativeToLayerId }: LayerFormValues) {
    const place = layerPlacement(customLayers(documentKey), insertAt, relativeToLayerId)
    const fields = {
      id,
      ...place,
      label: label.trim(),
      isPrivate: false,
      ownerId: getCurrentUserId(getState()),
      visibleInExport: visibleInExport && isExported(place.parentId),
    }
    try {
      onDone(await dispatch(createLayerAction(documentKey, fields)))
    } catch (failure) {
      messageCritical('creating layer', failure)
    }
  }
  return (
    <LayerForm
      isNew
      allowNoChange
      defaultValues={defaultValues}
      insertSections={sections}
      onSubmit={create}
      onCancel={onCancel}
    />
  )
}

const customLayers = ({ documentId }: DocumentKey): LayerRecord[] =>
  Object.values(getLayersOfDocument(documentId)(getState()) ?? {}).filter(
    ({ isStatic, isDeleted }) => !isStatic && !isDeleted,
  )

type OpenNewLayerDialog = (request: NewLayerRequest) => void

const NewLayerContext = createContext<OpenNewLayerDialog>(() => undefined)

/** Lets all that is around an open document ask for a new layer. */
export function NewLayerDialogProvider({ children }: { readonly children: ReactNode }) {
  const [request, setRequest] = useState<NewLayerRequest>()
  const close = useCallback(() => setRequest(undefined), [])
  const done = (layer: LayerRecord) => {
    close()
    request?.onCreated(layer)
  }
  return (
    <NewLayerContext value={setRequest}>
      {children}
      <LayerDialog subject={request} title={() => 'New Layer'} focusTrap={false} onClose={close}>
        {(asked) => <CreateForm request={asked} onDone={done} onCancel={close} />}
      </LayerDialog>
    </NewLayerContext>
  )
}

export const useNewLayerDialog = (): OpenNewLayerDialog => use(NewLayerContext)
