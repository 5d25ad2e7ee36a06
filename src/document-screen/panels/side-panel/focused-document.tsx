import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { getDocumentKeyTitle } from '@/documents/store/documents-slice'
import { setFocusedDocumentPageKey } from '@/documents/store/viewer-state'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'

/** In a combined view, what a panel says that works on one of its drawings. `action` ends the sentence. */
export const NoFocusDocument = ({ action }: { readonly action: string }) => (
  <p className="m-4 flex flex-1 items-center justify-center rounded-lg border-2 border-dashed border-fore-500 p-4 text-center text-lg font-semibold whitespace-pre-line text-fore-200">
    {`Select a drawing\n${action}`}
  </p>
)

/** Names the drawing that a panel works on, and lets go of it. */
export function FocusedDocumentChip({ documentKey }: { readonly documentKey: DocumentKey }) {
  const title = useStoreSelector(getDocumentKeyTitle(documentKey))
  return (
    <span className="flex h-6 w-fit max-w-full items-center rounded-md border border-dashed border-fore-500 pl-2 text-xs">
      <span className="truncate">{title}</span>
      <IconButton
        label="Leave this drawing"
        className="size-6 shrink-0"
        onClick={() => setFocusedDocumentPageKey(null)}
      >
        <QlIcon icon={ICON_DEFINITIONS.cross} width={10} />
      </IconButton>
    </span>
  )
}
