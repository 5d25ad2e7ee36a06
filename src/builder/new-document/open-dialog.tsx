import { lazyPart, loadPart } from '@/core/async/load-part'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import type { OpenNewOptions } from './create-document'
import type { NewDocumentDialogOptions } from './new-document-dialog'

const NewDocumentDialog = lazyPart(async () => (await import('./new-document-dialog')).NewDocumentDialog)

/** Lets the user make a document of blank pages, or of templates. */
export const openNewDocumentDialog = (options: NewDocumentDialogOptions = {}): void =>
  showDialog((props) => <NewDocumentDialog {...props} {...options} />)

/** Ten lined pages, shown at once */
export async function openNotebook(options?: OpenNewOptions): Promise<void> {
  try {
    await (await loadPart(() => import('./create-document'))).createNotebookDocument(options)
  } catch (failure) {
    messageCritical('creating document', failure)
  }
}
