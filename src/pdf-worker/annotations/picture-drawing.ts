import { ontoBox, snapshotFrame } from '@/annotations/geometry/snapshot-frame'
import type { AnnotationRecord, ResourceReference } from '@/annotations/records'
import { NotFoundError } from '@/core/errors'
import { composeMatrices, IDENTITY_MATRIX, scaleMatrix, translationMatrix } from '@/core/geometry/matrices'
import { pathBounds } from '@/core/geometry/path-commands'
import { pageBoxToRect } from '@/core/geometry/rectangles'
import { volatileDocumentKey } from '@/core/values/document-keys'
import { ContentBuilder } from '@/engine/content-builder'
import type { EngineDocument } from '@/engine/document'
import { drawBareAnnotations } from '@/engine/generated-appearances'
import { Copier } from '@/engine/objects/copying'
import { name, type PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { drawInOneColor } from '@/engine/single-color'
import { toEngineDocument } from '../documents'
import { embedPicture } from '../embedded-pictures'
import { deferScopeAsync, pdfHost } from '../request-scope'
import { drawTogether, type Sheet } from './appearances'
import type { OfType } from './markup'

/** What a document shows several times is stored in it once. */
const embedded = new WeakMap<EngineDocument, Map<string, Promise<PdfDictionary>>>()

function embedOnce(document: EngineDocument, key: string, embed: () => Promise<PdfDictionary>): Promise<PdfDictionary> {
  const known = embedded.get(document) ?? new Map<string, Promise<PdfDictionary>>()
  embedded.set(document, known)
  const picture = known.get(key) ?? embed()
  known.set(key, picture)
  picture.catch(() => known.delete(key))
  return picture
}

function firstReference({ id, resourceReferences }: AnnotationRecord): ResourceReference {
  const reference = resourceReferences?.[0]
  if (reference) return reference
  throw new NotFoundError('NOT_FOUND_ANNOTATION_RESOURCE', 'annotation has no resource reference').withData({ id })
}

export async function drawImage({ content }: Sheet, document: EngineDocument, record: OfType<'image'>) {
  const reference = firstReference(record)
  const picture = await embedOnce(document, reference.key, async () => {
    const { arrayBuffer, mimeType } = await pdfHost.getImageFromResourceReference(reference)
    return embedPicture(document.objects, new Blob([arrayBuffer], { type: mimeType }))
  })
  const placement = composeMatrices(ontoBox(pathBounds(record.geometry ?? [])), record.matrix)
  content.picture(picture, placement, record.opacity)
}

// ---- snapshots ----

/** The page in a document of which it is no page. */
function copyPageDrawing(page: EnginePage, { objects, layers }: EngineDocument): ContentBuilder {
  const { objects: source, layers: sourceLayers } = page.document
  const copier = new Copier(source, objects)
  const { left, bottom, right, top } = page.cropBox
  const group = page.dictionary.dictionary('Group')
  const form = objects.addStream(
    {
      Type: name('XObject'),
      Subtype: name('Form'),
      BBox: [left, bottom, right, top],
      Resources: page.resources ? copier.copy(page.resources) : {},
      Group: group && copier.copy(group),
    },
    page.content,
  )
  const drawing = new ContentBuilder(objects).picture(form, IDENTITY_MATRIX)
  for (const [original, layer] of copier.layers) {
    layers.adopt(layer, sourceLayers.findByDictionary(original)?.isVisible ?? true)
  }
  return drawing
}

/** The snapshot's page as people see it, one unit wide and high. */
async function embedSnapshot(
  document: EngineDocument,
  { key, isRemote }: ResourceReference,
  color: string | null | undefined,
): Promise<PdfDictionary> {
  return deferScopeAsync(async (defer) => {
    const context = { resourceId: isRemote ? key : null, documentKey: volatileDocumentKey(key) }
    const ref = await pdfHost.getDocument(key, context)
    if (!ref) {
      throw new NotFoundError('NOT_FOUND_SNAPSHOT_DOCUMENT', "couldn't open snapshot document").withData({ key })
    }
    defer(() => pdfHost.releaseDocument(key))
    const original = toEngineDocument(ref)
    // What is changed for this drawing stays out of the snapshot itself.
    const copy = await original.extractPage(original.page(0))
    defer(() => copy.close())
    const page = copy.page(0)
    await drawBareAnnotations(page)
    page.flatten(page.annotations)
    if (color) drawInOneColor(page, color)
    const { width, height, matrix } = page.view()
    // The view's y runs down.
    const upright = composeMatrices(matrix, scaleMatrix(1 / width, -1 / height), translationMatrix(0, 1))
    return copyPageDrawing(page, document).toForm(pageBoxToRect(page.cropBox), upright)
  })
}

export async function drawSnapshot(sheet: Sheet, document: EngineDocument, record: OfType<'snapshot'>) {
  const reference = firstReference(record)
  const form = await embedOnce(document, `snapshot ${reference.key} ${record.color ?? ''}`, () =>
    embedSnapshot(document, reference, record.color),
  )
  const { placement } = snapshotFrame(record)
  drawTogether(sheet, record.opacity, ({ content }) => content.picture(form, placement))
}
