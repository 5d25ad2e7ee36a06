import { NotFoundError } from '@/core/errors'
import type { PdfDictionary, PdfInput, PdfValue } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type { ApplyAnnotationsOptions, EngineAnnotationInput, LayerRenderOptions } from '../contract'
import { annotationsById } from '../pdf-objects'
import { type AnnotationGroups, registerGroupMember, setAnnotationFlag, writeGroupNesting } from './keys'
import { prepareTextMeasurement } from './text-drawing'
import { toRecord, writePdfAnnotation } from './writing'

const GENERAL_LAYER = 'general'

/** Every key that holds coordinates on the page, as x, y, x, y, … */
const COORDINATES = ['Rect', 'L', 'Vertices', 'InkList', 'QuadPoints', 'CL'] as const

interface Context {
  readonly page: EnginePage
  readonly layers: LayerRenderOptions | null
  readonly options: ApplyAnnotationsOptions
  /** The annotations that the file had, by name. */
  readonly existing: ReadonlyMap<string, PdfDictionary>
  readonly groups: AnnotationGroups
  /** What the page shows in the end, the lowest first. */
  readonly shown: Set<PdfDictionary>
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

function place({ page, options, shown }: Context, annotation: PdfDictionary, record: EngineAnnotationInput) {
  shown.delete(annotation)
  if (options.withFlattening && record.isFlattened) page.flatten(annotation)
  else shown.add(annotation)
}

/** An annotation's comment window has no sense without it. */
function remove({ shown }: Context, annotation: PdfDictionary) {
  const popup = annotation.dictionary('Popup')
  shown.delete(annotation)
  if (popup) shown.delete(popup)
}

function applyReferenceRecord(context: Context, record: EngineAnnotationInput) {
  const annotation = context.existing.get(record.referenceId ?? '')
  if (!annotation) {
    console.warn('Annotation referenced by', record, 'not found, have', [...context.existing.keys()])
    return
  }
  moveAnnotation(annotation, record.matrix[4], record.matrix[5])
  if (context.options.withGrouping) registerGroupMember(annotation, record.groupId, context.groups)
  setAnnotationFlag(annotation, 'hidden', record.isHidden === true)
  setAnnotationFlag(annotation, 'locked', record.isLocked === true)
  place(context, annotation, record)
}

async function writeRecordToPage(context: Context, record: EngineAnnotationInput) {
  const { page, layers, groups } = context
  const layerId = layers?.dict[record.layerId ?? '']?.ocgId
  const layer = page.document.layers.find(layerId)
  if (layerId && !layer) {
    throw new NotFoundError('NOT_FOUND_LAYER', 'Layer not found').withData({ layerId: record.layerId })
  }
  const annotation = await writePdfAnnotation(page, record, groups)
  if (!annotation) throw new Error(`No way to write a markup of type ${record.type}`)
  annotation.set('OC', layer?.dictionary)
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
  if (!records) return
  const existing = annotationsById(documentId, page)
  const shown = new Set(options.includeReferenceAnnotations ? page.annotations : [])
  const context: Context = { page, layers: layers ?? null, options, existing, groups: new Map(), shown }
  const stateOf = (record: EngineAnnotationInput) => layers?.dict[record.layerId || GENERAL_LAYER]
  const isGeneralHidden = layers?.dict[GENERAL_LAYER]?.isHidden === true
  // Without fonts, only the markups that show text are missing.
  const measured = prepareTextMeasurement(records.filter(({ metadata }) => metadata).map(toRecord))
  await measured.catch((error) => console.error('The fonts of markups are missing', error))

  for (const record of records) {
    if (isGeneralHidden && (record.layerId || GENERAL_LAYER) === GENERAL_LAYER) continue
    if (record.type === 'documentDereference') {
      const removed = existing.get(record.referenceId ?? '')
      if (removed) remove(context, removed)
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
  page.annotations = [...shown]
  if (options.withGrouping) writeGroupNesting(context.groups)
}
