import { sortAnnotations, Z_ORDER_STEP } from '@/annotations/drawing-order'
import type { AnnotationRecord, ResourceReference } from '@/annotations/records'
import { isPassingFailure, UnexpectedError } from '@/core/errors'
import type { PagePoint } from '@/core/geometry/points'
import { getState, type Thunk } from '@/core/store/access'
import { getCurrentUserId, isSignedIn } from '@/core/user/current-user'
import type { DocumentKey, PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { pluralize } from '@/core/values/text'
import { getAnnotationsClipboard, nextZOrder } from '@/documents/annotations/collection'
import { findAnnotationFile, LOCAL_DOCUMENT_URI, saveAnnotationResource } from '@/documents/annotations/resources'
import { canvasPageSelectionSet } from '@/documents/annotations/selection'
import { restoreStoredDocument } from '@/documents/storage/browser-storage'
import { getDocumentPageIds, getPageById } from '@/documents/store/pages-slice'
import { canvasPageAnnotationsPaste } from '@/sync/annotation-intents/page-intents'
import { announce } from '@/ui/toasts/announce'
import { messageInfo } from '@/ui/toasts/toasts-slice'
import { canTakeMarkups, selectTargetLayerId } from '../new-annotations'
import { contentToAnnotation, type PasteTarget } from './pasted-markups'
import type { PastePayload } from './payload'
import { placeAround } from './placing'
import { type PasteContent, readClipboard, readClipboardEvent } from './system-clipboard'

/** Without a connection, it may still come. */
const isFileMissing = (failure: unknown) => !isSignedIn(getState()) || !isPassingFailure(failure)

/**
 * A snapshot that was made for the clipboard gets its file for good: the clipboard's own goes with the next copy. A picture
 * of another document gets one of its own, for the other one goes with that document. Null where the file is only in the
 * browser in which it was copied.
 */
async function keepResource(
  { transientCopyKey, ...reference }: ResourceReference,
  documentKey: DocumentKey | undefined,
): Promise<ResourceReference | null> {
  if (transientCopyKey) {
    const isKept = await restoreStoredDocument(transientCopyKey, reference.key)
    return isKept ? { ...reference, uri: LOCAL_DOCUMENT_URI + reference.key } : null
  }
  if (!documentKey) return reference
  let file: Blob
  try {
    file = await findAnnotationFile(reference.key, reference.uri)
  } catch (failure) {
    return isFileMissing(failure) ? null : reference
  }
  if (reference.uri?.startsWith(LOCAL_DOCUMENT_URI)) return reference
  const key = newId()
  await saveAnnotationResource(key, { file }, { documentId: documentKey.documentId })
  return { key, ...(reference.mimeType && { mimeType: reference.mimeType }) }
}

const isThere = <T>(one: T | null): one is T => one !== null

/** With a document, whose pictures are to be its own. Null where one is missing: nobody would see more than a grey box. */
async function keepResources(
  annotation: AnnotationRecord,
  documentKey?: DocumentKey,
): Promise<AnnotationRecord | null> {
  const { resourceReferences = [], childAnnotations = [] } = annotation
  if (resourceReferences.length + childAnnotations.length === 0) return annotation
  const files = await Promise.all(resourceReferences.map((file) => keepResource(file, documentKey)))
  const parts = await Promise.all(childAnnotations.map((part) => keepResources(part, documentKey)))
  if (!files.every(isThere) || !parts.every(isThere)) return null
  return { ...annotation, resourceReferences: files, childAnnotations: parts }
}

async function withKeptResources({ annotations, turns }: PastePayload, pageKey: PageKey): Promise<PageContent> {
  const pageIds = getDocumentPageIds(pageKey)(getState())
  const kept = annotations.map((annotation) =>
    keepResources(annotation, pageIds.includes(annotation.pageId ?? '') ? undefined : pageKey),
  )
  const found = (await Promise.all(kept)).filter(isThere)
  return { annotations: found, turns, missing: annotations.length - found.length }
}

interface PageContent extends PastePayload {
  /** So many were left out, for their pictures are in another browser. */
  readonly missing?: number
  /** What comes from another program was made for its place, near which it has room. */
  readonly isPlaced?: boolean
}

/** As markups for a page; null when there is nothing for it. */
async function toPageContent(content: PasteContent | null, target: PasteTarget): Promise<PageContent | null> {
  if (content?.type === 'annotations') return withKeptResources(content.annotations, target.pageKey)
  const annotation = content && (await contentToAnnotation(content, target))
  if (!annotation) return null
  return { annotations: [annotation], turns: target.dimensions.turns, isPlaced: true }
}

declare global {
  interface WindowEventMap {
    /** The tool that shows a frame around what it has copied drops it then. */
    canvasAnnotationPaste: Event
  }
}

/** Pastes what was copied around a point of a page, on top of all others, and selects it. */
export const pasteAnnotationsAction =
  (pageKey: PageKey, point: PagePoint, event?: ClipboardEvent): Thunk<Promise<void>> =>
  async () => {
    if (!canTakeMarkups(pageKey)) return
    dispatchEvent(new Event('canvasAnnotationPaste'))
    const dimensions = getPageById(pageKey.pageId)(getState())?.dimensions
    UnexpectedError.assert(dimensions, 'Page dimensions not found', { pageKey })
    const own = getAnnotationsClipboard(getState())
    const content = event ? readClipboardEvent(event) : await readClipboard()
    if (content === 'refused') {
      messageInfo('Nothing was pasted: this page may not read the clipboard. The keyboard pastes without a question.')
      return
    }
    const payload: PageContent | null =
      (await toPageContent(content, { pageKey, point, dimensions })) ??
      (own ? await withKeptResources(own, pageKey) : null)
    if (payload?.missing) {
      const what = payload.missing === 1 ? 'A picture or snapshot was' : `${payload.missing} pictures or snapshots were`
      messageInfo(`${what} not pasted: the files are only in the browser in which they were copied.`)
      if (payload.annotations.length === 0) return
    }
    if (!payload?.annotations.length) {
      messageInfo('Nothing in your clipboard.')
      return
    }
    const state = getState()
    const lowest = nextZOrder(pageKey)(state)
    const sorted = { ...payload, annotations: sortAnnotations(payload.annotations) }
    const placed = payload.isPlaced ? payload.annotations : placeAround(sorted, point, dimensions.turns)
    const pasted = placed.map((annotation, place) => ({
      ...annotation,
      page: pageKey.page,
      layerId: selectTargetLayerId(pageKey)(state),
      isLocked: false,
      isAutoGenerated: false,
      zOrder: lowest + place * Z_ORDER_STEP,
    }))
    const result = await canvasPageAnnotationsPaste(pageKey, pasted, getCurrentUserId(state))
    const added = result?.changes.add ?? []
    if (added.length === 0) return
    canvasPageSelectionSet(
      pageKey,
      added.map(({ id }) => id),
    )
    announce(`${added.length} ${pluralize('annotation', added.length)} pasted on page ${pageKey.page}`)
  }
