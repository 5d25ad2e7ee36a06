import {
  composeMatrices,
  IDENTITY_MATRIX,
  matrixScaleX,
  matrixScaleY,
  scaleMatrix,
  translationMatrix,
} from '@/core/geometry/matrices'
import { rectToPath } from '@/core/geometry/path-commands'
import { rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { ContentBuilder } from '@/engine/content-builder'
import { readDrawing } from '@/engine/content-reader'
import { EngineDocument } from '@/engine/document'
import { Copier } from '@/engine/objects/copying'
import type { PdfDictionary } from '@/engine/objects/values'
import { appearancePlacement, normalAppearance } from '@/engine/page'
import { extractPicture } from '@/engine/pictures'
import { normalizeRect } from '../pdf-objects'
import { type AnnotationSource, type ReadFields, readAppearanceFrame, readShapeStyle } from './annotation-source'
import { PRIVATE_KEYS } from './keys'

/** The picture that an annotation shows, as large and turned as it is shown; null where there is none. */
export async function readImage({ annotation, document }: AnnotationSource): Promise<ReadFields<'image'> | null> {
  const form = normalAppearance(annotation)
  const placement = form && appearancePlacement(annotation, form)
  const [shown] = placement ? readDrawing(form, placement).pictures : []
  const file = shown && (await extractPicture(document, shown.picture))
  if (!file) return null
  const width = matrixScaleX(shown.matrix)
  const height = matrixScaleY(shown.matrix)
  return {
    ...readShapeStyle(annotation),
    type: 'image',
    geometry: rectToPath({ left: 0, top: 0, right: width, bottom: height }),
    matrix: composeMatrices(scaleMatrix(1 / width, 1 / height), shown.matrix),
    resources: [new Blob([file.bytes], { type: file.mimeType })],
  }
}

/** The markup fades its drawing by itself. */
function unfade(form: PdfDictionary) {
  const states = form.dictionary('Resources')?.dictionary('ExtGState')
  for (const key of states?.keys() ?? []) states?.dictionary(key)?.assign({ ca: 1, CA: 1 })
}

/** The drawing of an annotation as a document of one page, exactly as large as the drawing. */
async function extractSnapshotDocument({ document, annotation, bounds }: AnnotationSource): Promise<Blob | null> {
  const form = normalAppearance(annotation)
  if (!form) return null
  try {
    const [x1 = bounds.left, y1 = bounds.top, x2 = bounds.right, y2 = bounds.bottom] = form.numbers('BBox') ?? []
    const box = normalizeRect({ left: x1, top: y1, right: x2, bottom: y2 })
    const snapshot = await EngineDocument.create()
    try {
      const copier = new Copier(document.objects, snapshot.objects)
      const copy = copier.copy(form)
      copy.set('Matrix', [...IDENTITY_MATRIX])
      if (annotation.dictionary(PRIVATE_KEYS.style)?.has('Opacity')) unfade(copy)
      for (const [original, layer] of copier.layers) {
        snapshot.layers.adopt(layer, document.layers.findByDictionary(original)?.isVisible ?? true)
      }
      const page = snapshot.addPage(0, { width: rectWidth(box), height: rectHeight(box) })
      new ContentBuilder(snapshot.objects).picture(copy, translationMatrix(-box.left, -box.top)).drawOn(page)
      return new Blob([snapshot.save()], { type: 'application/pdf' })
    } finally {
      snapshot.close()
    }
  } catch (error) {
    console.error('Error extracting snapshot data', error)
    return null
  }
}

export async function readSnapshot(source: AnnotationSource): Promise<ReadFields<'snapshot'>> {
  const frame = readAppearanceFrame(source.annotation)
  return {
    ...readShapeStyle(source.annotation),
    type: 'snapshot',
    geometry: rectToPath(frame?.box ?? source.bounds),
    ...(frame && { matrix: frame.matrix }),
    resources: [await extractSnapshotDocument(source)],
  }
}
