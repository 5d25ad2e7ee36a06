import { intentRegistry } from '@/core/store/intents'
import { type ClipboardPayload, setAnnotationsClipboard } from '@/documents/annotations/collection'
import { deleteStoredDocument } from '@/documents/storage/browser-storage'

declare module '@/core/store/root-state' {
  interface Intents {
    canvasBookAnnotationsCopy: (payload: ClipboardPayload) => void
    canvasBookAnnotationsClearClipboard: () => void
  }
}

export const canvasBookAnnotationsCopy = intentRegistry.pair(
  'canvasBookAnnotationsCopy',
  undefined,
  setAnnotationsClipboard,
)
intentRegistry.pair('canvasBookAnnotationsClearClipboard', undefined, (state) => setAnnotationsClipboard(state, null))

/** Deletes the files that were copied for the clipboard alone. To be called when it holds something else. */
export async function cleanClipboardResources(replaced: ClipboardPayload | null | undefined): Promise<void> {
  if (!replaced?.cleanResourcesOnReplace) return
  const keys = replaced.annotations.flatMap(({ resourceReferences = [] }) =>
    resourceReferences.flatMap(({ transientCopyKey }) => transientCopyKey ?? []),
  )
  await Promise.all(keys.map((key) => deleteStoredDocument(key)))
}
