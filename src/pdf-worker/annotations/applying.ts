import { NotFoundError } from '@/core/errors'
import type { PdfDictionary, PdfInput, PdfValue } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type { ApplyAnnotationsOptions, EngineAnnotationInput, LayerRenderOptions } from '../contract'
import { ANNOTATION_FLAGS, type AnnotationFlag, annotationsById } from '../pdf-objects'
import { writePdfAnnotation } from './writing'

const GENERAL_LAYER = 'general'

/** Every key that holds coordinates on the page, as x, y, x, y, … */
const COORDINATES = ['Rect', 'L', 'Vertices', 'InkList', 'QuadPoints', 'CL'] as const

interface Context {
  readonly page: EnginePage
  readonly layers: LayerRenderOptions | null
  readonly options: ApplyAnnotationsOptions
  /** The annotations that the file had, by name. */
  readonly existing: ReadonlyMap<string, PdfDictionary>
}

/** Moves an annotation of the file: all of it, or it would jump back when the file is read again. */
export function moveAnnotation(annotation: PdfDictionary, dx: number, dy: number) {
  if (!dx && !dy) return
  const shift = (list: readonly PdfValue[]): PdfInput[] =>
    list.map((entry, index) => {
      if (typeof entry === 'number') return entry + (index % 2 ? dy : dx)
      return Array.isArray(entry) ? shift(entry as readonly PdfValue[]) : entry
    })
  for (const key of COORDINATES) {
    const list = annotation.list(key)
    if (list) annotation.set(key, shift(list))
  }
}

export function setAnnotationFlag(annotation: PdfDictionary, flag: AnnotationFlag, isSet: boolean) {
  const flags = annotation.number('F') ?? 0
  const next = isSet ? flags | ANNOTATION_FLAGS[flag] : flags & ~ANNOTATION_FLAGS[flag]
  if (next !== flags) annotation.set('F', next)
}

function place({ page, options }: Context, annotation: PdfDictionary, record: EngineAnnotationInput) {
  page.annotations = [...page.annotations.filter((other) => other !== annotation), annotation]
  if (options.withFlattening && record.isFlattened) page.flatten(annotation)
}

function applyReferenceRecord(context: Context, record: EngineAnnotationInput) {
  const annotation = context.existing.get(record.referenceId ?? '')
  if (!annotation) {
    console.warn('Annotation referenced by', record, 'not found, have', [...context.existing.keys()])
    return
  }
  moveAnnotation(annotation, record.matrix[4], record.matrix[5])
  setAnnotationFlag(annotation, 'hidden', record.isHidden === true)
  setAnnotationFlag(annotation, 'locked', record.isLocked === true)
  place(context, annotation, record)
}

async function writeRecordToPage(context: Context, record: EngineAnnotationInput) {
  const annotation = await writePdfAnnotation(context.page, record)
  if (!annotation) return
  const groupId = context.layers?.dict[record.layerId ?? '']?.ocgId
  if (groupId) {
    const group = context.page.document.layers.find(groupId)
    if (!group) throw new NotFoundError('NOT_FOUND_LAYER', 'Layer not found').withData({ layerId: record.layerId })
    annotation.set('OC', group.dictionary)
  }
  place(context, annotation, record)
}

/**
 * Brings a page in line with its markups, for good: drawings that need them for a moment work on a copy of the page.
 * One markup that fails never stops the others.
 */
export async function applyAnnotationsToEnginePage(
  documentId: string | undefined,
  page: EnginePage,
  records: readonly EngineAnnotationInput[] | null | undefined,
  layers: LayerRenderOptions | null | undefined,
  options: ApplyAnnotationsOptions = {},
): Promise<void> {
  const context: Context = { page, layers: layers ?? null, options, existing: annotationsById(documentId, page) }
  if (!records) return
  if (!options.includeReferenceAnnotations) page.annotations = []
  const stateOf = (record: EngineAnnotationInput) => layers?.dict[record.layerId || GENERAL_LAYER]
  const isGeneralHidden = layers?.dict[GENERAL_LAYER]?.isHidden === true

  for (const record of records) {
    if (isGeneralHidden && (record.layerId || GENERAL_LAYER) === GENERAL_LAYER) continue
    if (record.type === 'documentDereference') {
      const removed = context.existing.get(record.referenceId ?? '')
      page.annotations = page.annotations.filter((annotation) => annotation !== removed)
      continue
    }
    if (options.hideAnnotationsOfHiddenLayers && stateOf(record)?.isHidden) continue
    if (!options.hasLayerSupport && stateOf(record)?.isExcludedFromExport) continue
    try {
      if (record.type === 'documentReference') applyReferenceRecord(context, record)
      else await writeRecordToPage(context, record)
    } catch (error) {
      console.error('Writing a markup failed', record.type, error)
    }
  }
}
