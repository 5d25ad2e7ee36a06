import { NotFoundError } from '@/core/errors'
import { lowerSignedGrounds, sinkFieldGrounds } from '@/engine/field-grounds'
import { drawBareAnnotations } from '@/engine/generated-appearances'
import type { PdfDictionary, PdfInput, PdfValue } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type { ApplyAnnotationsOptions, EngineAnnotationInput, LayerRenderOptions } from '../contract'
import { annotationsById } from '../pdf-objects'
import { type AnnotationGroups, isGroupMember, registerGroupMember, writeGroupNesting } from './groups'
import { isPdfSubtype, type PdfSubtype, setAnnotationFlag } from './keys'
import { readPdfAnnotation } from './reading'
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
  /** What becomes part of its drawing, the lowest first. */
  readonly flattened: PdfDictionary[]
  /** What was made of annotations that the file had, by their names. */
  readonly successors: Map<string, PdfDictionary>
}

/** Moves an annotation of the file: all of it, or it would jump back when the file is read again. */
function moveAnnotation(annotation: PdfDictionary, dx: number, dy: number) {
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

/** The annotation with the window in which other programs show its comment: they come and go together. */
function withPopup(annotation: PdfDictionary): PdfDictionary[] {
  const popup = annotation.dictionary('Popup')
  // Damaged files name anything there.
  return popup?.has('Rect') ? [annotation, popup] : [annotation]
}

/** Such a markup becomes part of the page's drawing. */
const isToFlatten = (options: ApplyAnnotationsOptions, { isFlattened }: EngineAnnotationInput) =>
  options.withFlattening === true && isFlattened === true

function place({ options, shown, flattened }: Context, annotation: PdfDictionary, record: EngineAnnotationInput) {
  const placed = withPopup(annotation)
  for (const each of placed) shown.delete(each)
  if (isToFlatten(options, record)) flattened.push(annotation)
  else for (const each of placed) shown.add(each)
}

/** The layer of the file that stands for the record's own. */
function findLayer({ page, layers }: Context, { layerId }: EngineAnnotationInput): PdfDictionary | undefined {
  const id = layers?.dict[layerId ?? '']?.ocgId
  const layer = page.document.layers.find(id)
  if (id && !layer) throw new NotFoundError('NOT_FOUND_LAYER', 'Layer not found').withData({ layerId })
  return layer?.dictionary
}

function applyReferenceRecord(context: Context, record: EngineAnnotationInput) {
  const annotation = context.existing.get(record.referenceId ?? '')
  if (!annotation) {
    throw new NotFoundError('NOT_FOUND_ANNOTATION', `The file has no annotation ${record.referenceId}`)
  }
  const layer = findLayer(context, record)
  if (layer) annotation.set('OC', layer)
  moveAnnotation(annotation, record.matrix[4], record.matrix[5])
  const { options, groups } = context
  if (options.withGrouping && !isToFlatten(options, record)) registerGroupMember(annotation, record.groupId, groups)
  setAnnotationFlag(annotation, 'hidden', record.isHidden === true)
  setAnnotationFlag(annotation, 'locked', record.isLocked === true)
  place(context, annotation, record)
}

async function writeRecordToPage(context: Context, record: EngineAnnotationInput) {
  const layer = findLayer(context, record)
  const { page, options, groups } = context
  // No group may be headed by what the page doesn't have.
  const annotation = await writePdfAnnotation(page, record, isToFlatten(options, record) ? undefined : groups)
  if (!annotation) throw new Error(`No way to write a markup of type ${record.type}`)
  annotation.set('OC', layer)
  place(context, annotation, record)
  const { referenceId } = record
  // Of several parts, such as those of an erased line, the lowest one
  if (referenceId && !context.successors.has(referenceId)) context.successors.set(referenceId, annotation)
}

/** Where a shape runs, and by how many numbers at least: without them, it can be seen, but is no markup here. */
const PLACES: Partial<Readonly<Record<PdfSubtype, readonly [key: string, least: number]>>> = {
  Line: ['L', 4],
  Polygon: ['Vertices', 6],
  PolyLine: ['Vertices', 4],
}

/** Form fields, files, other programs' stamps: they are no markups here, so no list of markups could name them. */
async function withoutCounterpart(page: EnginePage): Promise<PdfDictionary[]> {
  const kept = page.annotations.map(async (annotation) => {
    const subtype = annotation.name('Subtype')
    if (!isPdfSubtype(subtype)) return subtype === 'Popup' ? [] : annotation
    const [place = '', least = 0] = PLACES[subtype] ?? []
    if ((annotation.list(place)?.length ?? 0) < least) return annotation
    // Only some of these can be read.
    const isDoubtful = subtype === 'Stamp' || subtype === 'Link'
    return isDoubtful && !(await readPdfAnnotation(page.document, annotation, page.index)) ? annotation : []
  })
  return (await Promise.all(kept)).flat()
}

/** What makes an annotation the answer to another one, or the verdict of a review */
const ANSWER_KEYS = ['IRT', 'RT', 'StateModel', 'State'] as const

function passOnAnswer(from: PdfDictionary, to: PdfDictionary) {
  // Groups are written anew.
  if (isGroupMember(from) || to.has('IRT')) return
  for (const key of ANSWER_KEYS) to.set(key, from.get(key))
}

/**
 * Answers to a comment name it, and so do tags: what was deleted would stay in the file with them. Where another one has
 * taken its place, they answer that.
 */
function forgetAnnotations({ shown, successors }: Context, gone: readonly PdfDictionary[]) {
  const followers = new Map<PdfDictionary | undefined, PdfDictionary | undefined>()
  for (const annotation of gone) {
    const successor = successors.get(annotation.text('NM') ?? '')
    const follower = successor && shown.has(successor) ? successor : undefined
    followers.set(annotation, follower)
    if (follower) passOnAnswer(annotation, follower)
  }
  for (const annotation of shown) {
    const answered = annotation.dictionary('IRT')
    if (followers.has(answered)) annotation.set('IRT', followers.get(answered))
  }
  for (const annotation of gone) annotation.clear()
}

/**
 * Brings a page in line with its markups, for good: drawings that need them for a moment work on a copy of the page.
 * One markup that fails never stops the others: it answers how many did.
 */
export async function applyAnnotationsToEnginePage(
  documentId: string | undefined,
  page: EnginePage,
  records: readonly EngineAnnotationInput[] | null | undefined,
  layers: LayerRenderOptions | null | undefined,
  options: ApplyAnnotationsOptions = {},
): Promise<number> {
  if (!records) return 0
  const existing = annotationsById(documentId, page)
  const shown = new Set(options.includeReferenceAnnotations ? page.annotations : await withoutCounterpart(page))
  const context: Context = {
    page,
    layers: layers ?? null,
    options,
    existing,
    groups: new Map(),
    shown,
    flattened: [],
    successors: new Map(),
  }
  const stateOf = (record: EngineAnnotationInput) => layers?.dict[record.layerId || GENERAL_LAYER]
  const isGeneralHidden = layers?.dict[GENERAL_LAYER]?.isHidden === true
  // Without fonts, only the markups that show text are missing.
  const measured = prepareTextMeasurement(records.filter(({ metadata }) => metadata).map(toRecord))
  await measured.catch((error) => console.error('The fonts of markups are missing', error))

  const applied = records.filter(({ layerId }) => !isGeneralHidden || (layerId || GENERAL_LAYER) !== GENERAL_LAYER)
  // First: what was only moved comes with both, a record that hides the annotation and one that shows it elsewhere.
  const removed = applied.flatMap(({ type, referenceId = '' }) => {
    const annotation = type === 'documentDereference' && existing.get(referenceId)
    return annotation ? withPopup(annotation) : []
  })
  for (const annotation of removed) shown.delete(annotation)
  if (applied.some((record) => record.type === 'documentReference' && isToFlatten(options, record))) {
    await drawBareAnnotations(page)
  }
  let failed = 0
  for (const record of applied) {
    if (record.type === 'documentDereference') continue
    if (options.hideAnnotationsOfHiddenLayers && stateOf(record)?.isHidden) continue
    if (!options.hasLayerSupport && stateOf(record)?.isExcludedFromExport) continue
    try {
      if (record.type === 'documentReference') applyReferenceRecord(context, record)
      else await writeRecordToPage(context, record)
    } catch (error) {
      console.error('Writing a markup failed', record.type, error)
      failed++
    }
  }
  page.annotations = [...shown]
  // Files that are written anew have the rest done as they are saved.
  if (context.flattened.length) sinkFieldGrounds(page, context.flattened)
  else lowerSignedGrounds(page)
  page.flatten(context.flattened)
  const gone = removed.filter((annotation) => !shown.has(annotation))
  forgetAnnotations(context, gone)
  if (options.withGrouping) writeGroupNesting(context.groups)
  return failed
}
