import { useSyncExternalStore } from 'react'
import { loadPart } from '@/core/async/load-part'
import { isConnectionFailure, type QuilloryError } from '@/core/errors'
import { findFileType, getFileExtension, PDF_AND_IMAGE_MIME_LIST } from '@/core/files/file-types'
import { Listeners } from '@/core/messaging/listeners'
import { getHistory, pushLocation } from '@/core/navigation/browser-history'
import { documentRoute, pdfToolRoute } from '@/core/navigation/routes'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import type { UploadOptions } from '@/sync/local-documents'
import { withActions } from '@/ui/toasts/toast-actions'
import { forgetMessage, messageError, type ToastContent } from '@/ui/toasts/toasts-slice'

/** The next message about a file that could not be opened takes the place of the last one. */
const NOT_OPENED = 'document not opened'

let opening: File | null = null
const listeners = new Listeners()

function setOpening(next: File | null): void {
  opening = next
  listeners.trigger()
}

/** The file that was picked last, until its document is there */
export const useOpeningFile = (): File | null => useSyncExternalStore(listeners.add, () => opening)

const failures = new Listeners<[documentId: string]>()
/** For the screen of a document that can't be shown, which says why */
export const tellNotOpened = (documentId: string): void => failures.trigger(documentId)

/** Until the document's pages are known, it is known that they won't be, or the user is elsewhere. False for the second. */
function untilShown(documentId: string): Promise<boolean> {
  const isSettled = () =>
    getDocumentPageIds(documentId)(getState()).length > 0 ||
    getHistory().location.pathname !== documentRoute({ documentId })
  return new Promise((resolve) => {
    const finish = (isGood: boolean) => {
      for (const stop of stops) stop()
      resolve(isGood)
    }
    const check = () => isSettled() && finish(true)
    const onFailure = (failed: string) => failed === documentId && finish(false)
    const stops = [store.subscribe(check), getHistory().listen(check), failures.add(onFailure)]
    check()
  })
}

/** The file is not to blame when the code that reads it can't be fetched. */
const unreachable = ({ name }: File) => `"${name}" could not be opened yet. Check your connection, then try again.`

/** The server makes PDFs of these, and says why it could not. Its tool has more to tell, and tries once more. */
function whyNoDrawing(file: File, failure: unknown): ToastContent {
  const { name } = file
  if (isConnectionFailure(failure)) return unreachable(file)
  const { reason } = ((failure as Partial<QuilloryError>).data ?? {}) as { readonly reason?: string }
  if (reason) return `"${name}" could not be opened. ${reason}`
  return withActions(`"${name}" is a drawing of a CAD program. Make a PDF of it first, then open that.`, {
    'DWG to PDF': () => pushLocation(pdfToolRoute({ name: 'convert-dwg-to-pdf' })),
  })
}

async function whyNot(file: File, failure: unknown): Promise<ToastContent> {
  if (getFileExtension(file.name) === 'dwg') return whyNoDrawing(file, failure)
  const isOpenable = PDF_AND_IMAGE_MIME_LIST.includes(await findFileType(file).catch(() => ''))
  return isOpenable
    ? `"${file.name}" could not be read. Try again, or get it once more from where it came from.`
    : `"${file.name}" is neither a PDF nor a picture. Save it as a PDF in the program that made it, then open that.`
}

export interface OpenFileOptions extends UploadOptions {
  /** Leaves the user where they are. */
  readonly withoutNavigation?: boolean | undefined
}

/** Shows the document of a file, which from then on is kept on this device; false when that failed and was said. */
export async function openFile(file: File, { withoutNavigation, ...upload }: OpenFileOptions = {}): Promise<boolean> {
  setOpening(file)
  // Not once a document is shown: after a failure, that is the one from before, and the message belongs above it.
  forgetMessage(NOT_OPENED)
  let isFetched = false
  try {
    const { openLocalFile } = await loadPart(() => import('@/sync/local-documents'))
    isFetched = true
    const { id } = await openLocalFile(file, upload)
    if (withoutNavigation) return true
    pushLocation(documentRoute({ documentId: id }))
    return await untilShown(id)
  } catch (failure) {
    console.error('Opening a file failed', failure)
    const reason = isFetched ? await whyNot(file, failure) : unreachable(file)
    messageError(reason, { messageId: NOT_OPENED })
    return false
  } finally {
    if (opening === file) setOpening(null)
  }
}
