import { sortAnnotations } from '@/annotations/drawing-order'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { CancelledError, UnexpectedError } from '@/core/errors'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { quarterTurnMatrix } from '@/core/geometry/matrices'
import { type Path, rectToPath } from '@/core/geometry/path-commands'
import {
  type EdgeRect,
  rectCenter,
  rectDiagonal,
  rectFromCentre,
  rectHeight,
  rectWidth,
  transformRect,
} from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { type ClipboardPayload, getAnnotationsClipboard } from '@/documents/annotations/collection'
import { LOCAL_DOCUMENT_URI } from '@/documents/annotations/resources'
import { disposeAfter, exportDocumentWithAnnotations } from '@/documents/files/document-export'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { deleteStoredDocument, putDocumentFile } from '@/documents/storage/browser-storage'
import { getLayersOfDocument } from '@/documents/store/layers'
import { getPageById } from '@/documents/store/pages-slice'
import { getHiddenLayerIds } from '@/documents/store/viewer-state'
import { getDocumentPdfFile, sdkSnapshotPage } from '@/documents/worker/pdf-worker-client'
import { buildExportLayers } from '@/pdf-worker/layers'
import { canvasBookAnnotationsCopy, cleanClipboardResources } from '@/sync/annotation-intents/clipboard'
import { forgetMessage, messageCritical, messageError, messageSuccess } from '@/ui/toasts/toasts-slice'
import type { PageMarkups } from '../page-markups'
import { buildClipboardPayload } from './payload'
import { writePromisedAnnotations } from './system-clipboard'

export interface SnapshotRegion {
  readonly pageKey: PageKey
  readonly pageIndex: number
  readonly document: DocumentHandle
  readonly dimensions: PageDimensions
  readonly box: EdgeRect<'page'>
  readonly markups: Pick<PageMarkups, 'annotations' | 'visibleAnnotations'>
  /** A markup in the style of the tool */
  readonly createAnnotation: (geometry: Path, extra: Partial<AnnotationRecord>) => AnnotationRecord
}

/** The markups of the page; those that aren't seen are marked as hidden, for the file may have them, too. */
function markupsAsSeen({ annotations, visibleAnnotations }: SnapshotRegion['markups']): AnnotationRecord[] {
  const visible = new Set(visibleAnnotations())
  return sortAnnotations(
    Object.values(annotations).map((record) => (visible.has(record) ? record : { ...record, isHidden: true })),
  )
}

/** The region, with all that is seen in it, as a PDF of its own */
async function cutOut(region: SnapshotRegion, signal: AbortSignal): Promise<Blob> {
  const { document, pageIndex, dimensions, box, markups } = region
  const state = getState()
  const page = await exportDocumentWithAnnotations(document, {
    pages: [pageIndex],
    annotations: { [pageIndex]: markupsAsSeen(markups) },
    layers: buildExportLayers(getLayersOfDocument(document.id)(state), getHiddenLayerIds(document.id)(state)),
  })
  return disposeAfter(async (prepared) => {
    signal.throwIfAborted()
    const viewClipBox = rectDiagonal(transformRect(box, dimensions.matrix))
    return disposeAfter(getDocumentPdfFile)(await sdkSnapshotPage(prepared, 0, null, { viewClipBox }))
  })(page)
}

/** The cut-out stands upright, as the page is seen. */
function createSnapshot({ box, dimensions, createAnnotation }: SnapshotRegion, fileKey: string): AnnotationRecord {
  const center = rectCenter(box)
  const isAcross = dimensions.turns % 2 === 1
  const [width, height] = isAcross ? [rectHeight(box), rectWidth(box)] : [rectWidth(box), rectHeight(box)]
  const key = newId()
  return createAnnotation(rectToPath(rectFromCentre(center, width, height)), {
    matrix: quarterTurnMatrix(dimensions.turns, center),
    resourceReferences: [{ key, uri: LOCAL_DOCUMENT_URI + key, transientCopyKey: fileKey, mimeType: PDF_MIME_TYPE }],
  })
}

async function makePayload(region: SnapshotRegion, fileKey: string, signal: AbortSignal): Promise<ClipboardPayload> {
  const { pageKey } = region
  const page = getPageById(pageKey.pageId)(getState())
  UnexpectedError.assert(page, 'No page to take a snapshot of', { pageKey })
  const snapshot = createSnapshot(region, fileKey)
  await putDocumentFile(fileKey, PDF_MIME_TYPE, await cutOut(region, signal), fileKey)
  signal.throwIfAborted()
  return buildClipboardPayload(page, [snapshot], pageKey, { cleanResourcesOnReplace: true })
}

const REFUSED = 'snapshot refused'
let running: AbortController | undefined

/**
 * Copies a region of a page, to be pasted anywhere as a markup. Only the latest one counts. Until its file is stored, and
 * whenever that fails, the clipboard holds what it held before.
 */
export async function copySnapshot(region: SnapshotRegion): Promise<void> {
  running?.abort(new CancelledError('CANCELLED_SNAPSHOT', 'Another snapshot is being taken'))
  running = new AbortController()
  const { signal } = running
  const fileKey = newId()
  const making = makePayload(region, fileKey, signal)
  const writing = writePromisedAnnotations(making)
  try {
    const payload = await making
    if (!(await writing)) {
      await deleteStoredDocument(fileKey)
      messageError('The snapshot could not be copied: the browser refused access to the clipboard.', {
        messageId: REFUSED,
      })
      return
    }
    const replaced = getAnnotationsClipboard(getState())
    canvasBookAnnotationsCopy(payload)
    forgetMessage(REFUSED)
    messageSuccess('Snapshot copied to clipboard', { messageId: 'snapshot-copied', extend: true })
    cleanClipboardResources(replaced).catch(reportError)
  } catch (failure) {
    await deleteStoredDocument(fileKey).catch(() => undefined)
    if (!CancelledError.is(failure)) messageCritical('taking the snapshot', failure)
  }
}
