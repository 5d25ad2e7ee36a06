import type { PageDimensions } from '@/annotations/page-dimensions'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { composeMatrices, quarterTurnMatrix, uniformScaleMatrix } from '@/core/geometry/matrices'
import { rectToPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { rectFromCentre, squareAroundPoint, ZERO_RECT } from '@/core/geometry/rectangles'
import { type PageKey, volatileDocumentKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { LOCAL_DOCUMENT_URI } from '@/documents/annotations/resources'
import { pdfDataCache } from '@/documents/worker/open-documents'
import { saveDocumentFile, sdkGetPageDimensions } from '@/documents/worker/pdf-worker-client'
import { messageError } from '@/ui/toasts/toasts-slice'
import { withComputedBounds } from '../../renderers/annotation-bounds'
import { createAnnotationBaseForPage } from '../new-annotations'
import { createImageAnnotation } from './image-markups'
import { centreOf, middleWithRoom } from './image-placement'
import { placeAround } from './placing'
import type { PasteContent } from './system-clipboard'

/** Where something is pasted. */
export interface PasteTarget {
  readonly pageKey: PageKey
  readonly point: PagePoint
  readonly dimensions: PageDimensions
}

/** At most this part of the page's width and height. */
const SNAPSHOT_SIZE = 0.5

/** Shows the first page of a PDF, around the point. */
async function pdfToSnapshotAnnotation(
  file: Blob,
  { pageKey, point: wanted, dimensions }: PasteTarget,
): Promise<AnnotationRecord> {
  const id = newId()
  try {
    const document = await pdfDataCache.get(id, { documentKey: volatileDocumentKey(id), documentFile: file })
    const { width, height } = await sdkGetPageDimensions(document, 0)
    await saveDocumentFile(id, file)
    const scale = SNAPSHOT_SIZE * Math.min(dimensions.width / width, dimensions.height / height)
    const point = middleWithRoom(wanted, { width: width * scale, height: height * scale }, dimensions)
    const snapshot = normalizeAnnotation({
      ...createAnnotationBaseForPage(pageKey),
      type: 'snapshot',
      geometry: rectToPath(rectFromCentre(point, width, height)),
      matrix: composeMatrices(uniformScaleMatrix(scale, point), quarterTurnMatrix(dimensions.turns, point)),
      resourceReferences: [{ key: id, uri: LOCAL_DOCUMENT_URI + id, mimeType: PDF_MIME_TYPE }],
    })
    return withComputedBounds(snapshot)
  } catch (failure) {
    messageError('This PDF could not be pasted: it is damaged or protected, or this device has no room for it.')
    throw failure
  } finally {
    // It stays open for the first drawing.
    await pdfDataCache.release(id)
  }
}

const FONT_SIZE = 16

/** Around the point. Its lines get no longer than half of the page, wherever that is. */
function textToAnnotation(text: string, { pageKey, point, dimensions }: PasteTarget): AnnotationRecord {
  const { turns } = dimensions
  const centre = centreOf(dimensions)
  const draft = normalizeAnnotation({
    ...createAnnotationBaseForPage(pageKey),
    type: 'text',
    content: text,
    bounds: squareAroundPoint(centre, 2),
    matrix: quarterTurnMatrix(turns, centre),
    stroke: '#000000',
    strokeWidth: FONT_SIZE,
  })
  const box = autosizeTextAnnotation(draft, dimensions)
  const { right: width, bottom: height } = box.bounds ?? ZERO_RECT
  const middle = middleWithRoom(point, { width, height }, dimensions)
  return placeAround({ annotations: [box], turns }, middle, turns)[0] ?? box
}

/** What was copied elsewhere, as a markup of the page. */
export async function contentToAnnotation(
  content: Exclude<PasteContent, { type: 'annotations' }>,
  target: PasteTarget,
): Promise<AnnotationRecord | null> {
  if (content.type === 'text') return content.text.trim() ? textToAnnotation(content.text, target) : null
  if (content.type === 'pdf') return pdfToSnapshotAnnotation(content.blob, target)
  return createImageAnnotation({ ...createAnnotationBaseForPage(target.pageKey), ...target, file: content.blob })
}
