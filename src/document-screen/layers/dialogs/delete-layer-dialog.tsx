/*
 * Asks how to delete a layer with its descendants, and then dispatches the deletion. While the
 * dialog is open, the worker is asked whether the page content uses any of these layers; the
 * choice about content is shown unless the answer is no or there is nothing to ask. The two
 * choices become the options of the action, and the line above the buttons says what will be kept.
 */
import { type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import { UnexpectedError } from '@/core/errors'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { capitalizeFirst } from '@/core/values/text'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { deleteLayerTreeAction } from '@/documents/operations/layer-operations'
import { getLayerDescendants, getLayersOfDocument, type LayerMap, type LayerRecord } from '@/documents/store/layers'
import { sdkHasLayersContent } from '@/documents/worker/pdf-worker-client'
import { Alert } from '@/ui/kit/alert'
import { Button } from '@/ui/kit/button/button'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { LayerDialog } from './layer-dialog'

/** The ids under which the file knows a layer and those below it */
function referenceIds(layers: LayerMap | null, layerId: string): string[] {
  // Deleted layers stay in the map with a flag, so they are taken out before the tree is walked.
  const alive = Object.values(layers ?? {}).filter(({ isDeleted }) => !isDeleted)
  // The layer itself is added by hand, so that its own content counts along with that of its
  // descendants.
  const tree = new Set([layerId, ...getLayerDescendants(alive, layerId)])
  // A layer without a reference id adds nothing. If A has the id r1, its child B has none and its
  // child C is deleted, the result is [r1].
  return alive.flatMap(({ id, referenceId }) => (tree.has(id) && referenceId ? [referenceId] : []))
}

/** Whether the pages themselves may have something on the layer or those below it. Until that is known, they may. */
function useHasContent(documentKey: DocumentKey, layerId: string): boolean {
  const document = useContext(DocumentHandleContext)
  const layers = useStoreSelector(getLayersOfDocument(documentKey.documentId))
  // Memoized because the list is a dependency of the effect below: a new array on every render
  // would start the check again each time.
  const ids = useMemo(() => referenceIds(layers, layerId), [layers, layerId])
  // Null when no layer of the tree has a reference id, or when the open document is another one.
  // Then there is nothing to ask, and the answer is no content.
  const handle = ids.length > 0 && document?.id === documentKey.documentId ? document : null
  const [isEmpty, setIsEmpty] = useState(false)
  useEffect(() => {
    // An earlier answer was about other layers or another document, so the state goes back to "may
    // have content" before the new check.
    setIsEmpty(false)
    let isWanted = handle !== null
    if (handle) {
      // Only a clear "no content" hides the choice. A failed check is reported and leaves the
      // state as it was, so the user can still decide.
      sdkHasLayersContent(handle, ids).then(
        (hasContent) => isWanted && setIsEmpty(!hasContent),
        (error) =>
          new UnexpectedError('LAYER_CONTENT_CHECK_FAILED')
            .withCause(error)
            .withData({ documentKey, layerId, error })
            .captureInSentry(),
      )
    }
    // An answer that arrives after the inputs changed or the dialog went away is ignored, and
    // cannot overwrite that of a newer check.
    return () => {
      isWanted = false
    }
  }, [handle, ids, documentKey, layerId])
  return handle !== null && !isEmpty
}

interface ChoiceProps {
  readonly isOn: boolean
  readonly onChange: (isOn: boolean) => void
  readonly children: ReactNode
}

/**
 * The label encloses the checkbox, which ties the text to it without an id.
 */
const Choice = ({ isOn, onChange, children }: ChoiceProps) => (
  <label className="flex cursor-pointer items-center gap-2.5">
    <Checkbox.Root size="sm" checked={isOn} onValueChange={onChange} />
    <span>{children}</span>
  </label>
)

interface DeleteLayerProps {
  readonly documentKey: DocumentKey
  readonly layer: LayerRecord
  readonly onClose: () => void
}

function DeleteLayer({ documentKey, layer, onClose }: DeleteLayerProps) {
  const [deleteContent, setDeleteContent] = useState(true)
  const [deleteAnnotations, setDeleteAnnotations] = useState(true)
  const [isBusy, setIsBusy] = useState(false)
  const hasContent = useHasContent(documentKey, layer.id)
  // What is not deleted is named here. With content present and both choices off, the list is
  // content and annotations, and the text reads "Content and annotations will be moved to the
  // General layer." With both on it is empty, and a non-breaking space keeps the line's height.
  const kept = [...(hasContent && !deleteContent ? ['content'] : []), ...(deleteAnnotations ? [] : ['annotations'])]
  const remove = async () => {
    setIsBusy(true)
    try {
      // The content choice starts as on even when it is not shown, so it counts only together with
      // hasContent.
      const options = { deleteContent: hasContent && deleteContent, deleteAnnotations }
      await dispatch(deleteLayerTreeAction(documentKey, layer.id, options))
    } catch (failure) {
      messageCritical('deleting layer', failure)
    }
    // Reached after a failure too: the message tells of the error, and the dialog closes either
    // way.
    onClose()
  }
  return (
    <div className="flex flex-col gap-3 text-sm">
      <p className="wrap-anywhere">You're about to delete the layer '{layer.label}' and its children.</p>
      {hasContent && (
        <Choice isOn={deleteContent} onChange={setDeleteContent}>
          Delete <b className="font-semibold">Layer Content</b> on Page
        </Choice>
      )}
      <Choice isOn={deleteAnnotations} onChange={setDeleteAnnotations}>
        Delete <b className="font-semibold">Layer Annotations</b>
      </Choice>
      <Alert level="danger">This action cannot be undone. Are you sure?</Alert>
      <p className="text-xs text-fore-200">
        {kept.length > 0 ? `${capitalizeFirst(kept.join(' and '))} will be moved to the General layer.` : '\u00a0'}
      </p>
      <DialogButtons onCancel={onClose}>
        <Button {...MAIN_BUTTON} color="danger" loading={isBusy} onClick={remove}>
          Delete
        </Button>
      </DialogButtons>
    </div>
  )
}

interface DeleteLayerDialogProps extends Omit<DeleteLayerProps, 'layer'> {
  /** None while the dialog is closed */
  readonly layer: LayerRecord | undefined
}

/** Asks what is to become of what lies on a layer, and deletes it with all below it. */
export const DeleteLayerDialog = ({ layer, ...rest }: DeleteLayerDialogProps) => (
  <LayerDialog subject={layer} title={({ label }) => `Deleting ${label}`} className="w-120" onClose={rest.onClose}>
    {(shown) => <DeleteLayer {...rest} layer={shown} />}
  </LayerDialog>
)
