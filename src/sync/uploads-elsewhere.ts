import { debounce } from '@/core/async/calls'
import { getPersistor } from '@/core/store/access'
import { store } from '@/core/store/store'
import {
  type DocumentAnnotations,
  getDocumentAnnotations,
  getPageAnnotationMap,
} from '@/documents/annotations/collection'
import { shareChanges } from '@/documents/opening/document-offload'
import { isCloudDocument, isUploadWanted } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { canvasPageAnnotationSetRevisions } from './annotation-intents/page-collections'
import { enqueueCommands } from './command-queue'
import { getPageKeys } from './upload-contents'
import { findMarkupChanges } from './upload-markups'

const SHARE_MS = 1000

/** The server has the document now: what the window that sent it may not have heard of goes as any other change. */
function sendOwnChanges(documentId: string, before: DocumentAnnotations): void {
  for (const pageKey of getPageKeys(documentId)) {
    const known = new Map(
      Object.values(before[pageKey.pageId] ?? {}).map((record) => [record.id, { record, revision: 1 }]),
    )
    const changes = findMarkupChanges(pageKey, known)
    // The next comparison brings the server's revisions.
    const ids = Object.keys(getPageAnnotationMap(store.getState(), pageKey) ?? {})
    canvasPageAnnotationSetRevisions(ids.map((id) => ({ pageId: pageKey, id, revision: 0 })))
    if (changes.length > 0)
      enqueueCommands(
        pageKey,
        changes.map(({ command }) => command),
      )
  }
}

/**
 * Each window has its own copy of a document's markups. While another one sends the document, it hears of what is drawn
 * here. Returns what ends that, for when this window sends it.
 */
export function followUpload(documentId: string): () => void {
  const read = () => getDocumentAnnotations(store.getState(), { documentId }) ?? undefined
  let before = read()
  let last = before
  const share = debounce(shareChanges, SHARE_MS)
  const stop = store.subscribe(() => {
    const now = read()
    before ??= now
    const document = findDocument(documentId)
    // Refused, it may be put away: then what isn't in the memory isn't deleted.
    if (!isUploadWanted(document)) {
      stop()
      // Where no saved state joins the windows, the other one may not have heard of the last strokes. The server takes none twice.
      if (isCloudDocument(document) && before) sendOwnChanges(documentId, getPersistor() ? before : {})
    } else if (now !== last) {
      last = now
      share().catch((failure) => console.warn('Telling other windows failed', failure))
    }
  })
  return stop
}
