import { lazyPart, loadPart } from '@/core/async/load-part'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import type { NewDocumentDialogOptions } from './new-document/new-document-dialog'

const ToolDialog = lazyPart(async () => (await import('./pdf-tools/tool-page/tool-dialog')).ToolDialog)
const NewDocumentDialog = lazyPart(async () => (await import('./new-document/new-document-dialog')).NewDocumentDialog)

/** Shows the PDF tools over the screen: all of them, or the named one at work. */
export const openToolDialog = (tool?: string): void => showDialog((props) => <ToolDialog {...props} tool={tool} />)

/** Lets the user make a document of blank pages, or of templates. */
export const openNewDocumentDialog = (options: NewDocumentDialogOptions = {}): void =>
  showDialog((props) => <NewDocumentDialog {...props} {...options} />)

/** Ten lined pages, shown at once */
export async function openNotebook(): Promise<void> {
  try {
    await (await loadPart(() => import('./new-document/create-document'))).createNotebookDocument()
  } catch (failure) {
    messageCritical('creating document', failure)
  }
}
