import { withoutMeasuredText } from '@/annotations/measurement/measured-texts'
import { parseAnnotation } from '@/annotations/parse-record'
import {
  type AnnotationRecord,
  asFollower,
  flattenReferenceAnnotation,
  followsPageScale,
  isReferenceAnnotation,
  normalizeAnnotation,
  type ReferenceAnnotation,
  type ResourceReference,
} from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { getState, type Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { derivedId } from '@/core/values/ids'
import type { ConvertedAnnotation, DocumentReferenceAnnotation } from '@/pdf-worker/contract'
import { canvasAnnotationsCommands } from '../annotations/change-intents'
import { type AnnotationMap, getPageAnnotationMap } from '../annotations/collection'
import { LOCAL_DOCUMENT_URI, saveAnnotationResource } from '../annotations/resources'
import type { DocumentHandle } from '../opening/document-handle'
import { getDocumentById } from '../store/documents-slice'
import { getLayersOfDocument, isOnLayer } from '../store/layers'
import { resolveHyperlinkUriData } from '../store/page-links'
import type { PageRecord } from '../store/page-records'
import { getPageScale } from '../store/page-scales'
import { changePageHere, getDocumentPages, getPageById } from '../store/pages-slice'
import { isDataOffloaded } from '../worker/open-documents'
import { saveDocumentFile, sdkGetPageAnnotations } from '../worker/pdf-worker-client'

/** The page whose markups are wanted. They belong to the user, for the file knows nobody of ours. */
export interface PageToRead {
  readonly index: number
  readonly pageId: string
  readonly userId?: string | undefined
}

export type PageMarkupReader = (page: PageToRead) => Promise<AnnotationMap>

/**
 * The same for everybody who reads the file, and each time: two tabs join what they have saved, and would otherwise have
 * every markup twice.
 */
const idFor = (
  pageId: string,
  { referenceId }: { readonly referenceId: string },
  purpose: 'shown' | 'own' | 'hidden',
) => derivedId([pageId, referenceId, purpose].join('/'))

// ---- one markup ----

/** Keeps a picture or snapshot of the file on this device, where all markups find theirs. */
async function storeResource(documentId: string, type: string, key: string, file: Blob): Promise<ResourceReference> {
  if (type === 'snapshot') {
    // For itself, not as a part of the document: copies of the markup in other documents show it, too.
    await saveDocumentFile(key, file)
    return { key, uri: LOCAL_DOCUMENT_URI + key }
  }
  await saveAnnotationResource(key, { file }, { documentId })
  return { key }
}

/** What belongs to a markup's place on the page, such as its author and layer, stands in the reference around it. */
async function toInnerAnnotation(
  documentId: string,
  annotation: ConvertedAnnotation,
  id: string,
): Promise<AnnotationRecord> {
  const { resources, objId, groupObjId, pageNumber, scale, noteLook, ...fields } = resolveHyperlinkUriData(
    documentId,
    annotation,
  )
  const files = (resources ?? []).filter((file) => file !== null)
  const references = files.map((file, index) => storeResource(documentId, fields.type, `${id}${index || ''}`, file))
  const parsed = parseAnnotation({
    ...fields,
    // Once it is changed here, the note is written anew, and must not lose its colour.
    ...noteLook,
    id,
    subject: fields.subject ?? undefined,
    scale: scale ?? undefined,
    resourceReferences: resources && (await Promise.all(references)),
  })
  if (!parsed) throw new UnexpectedError('Damaged annotation')
  const { created, userId, zOrder, revision, page, ...inner } = parsed
  return inner as AnnotationRecord
}

/** Hides a markup of the file. */
const makeDereference = (
  item: Pick<DocumentReferenceAnnotation, 'referenceId'>,
  pageId: string,
  userId = '',
): ReferenceAnnotation => ({
  id: idFor(pageId, item, 'hidden'),
  type: 'documentDereference',
  referenceId: item.referenceId,
  pageId,
  userId,
  page: 0,
  created: '',
  revision: 1,
  zOrder: 0,
  turns: 0,
  matrix: IDENTITY_MATRIX,
  childAnnotations: [],
  opacity: 1,
  stroke: 'none',
  strokeOpacity: 1,
  fill: 'none',
  fillOpacity: 1,
})

/** The records that a markup of the file means for the page: none for what the application has no counterpart for. */
async function prepareFileAnnotation(
  documentId: string,
  { index, pageId, userId }: PageToRead,
  item: DocumentReferenceAnnotation,
): Promise<AnnotationRecord[]> {
  const { annotation, layerReferenceId, pageNumber, created, ...fields } = item
  if (!annotation) return []
  const layers = Object.values(getLayersOfDocument(documentId)(getState()) ?? {})
  const layer = layerReferenceId ? layers.find(({ referenceId }) => referenceId === layerReferenceId) : undefined
  if (layer?.isAnnotationsDeleted) return [makeDereference(item, pageId, userId)]

  const inner = await toInnerAnnotation(documentId, annotation, idFor(pageId, item, 'own'))
  const { pointsPerUnit } = getPageById(pageId)(getState())?.dimensions ?? {}
  const reference: ReferenceAnnotation = {
    ...normalizeAnnotation({
      ...fields,
      id: idFor(pageId, item, 'shown'),
      turns: annotation.turns as AnnotationRecord['turns'],
      page: index + 1,
      pageId,
      userId,
      layerId: layer && !layer.isDeleted ? layer.id : null,
      annotation: withoutMeasuredText(inner, pointsPerUnit),
    }),
    created: created ?? '',
  }
  // The layer will be missing in the file, too: its markups go on without one.
  return layer?.isDeleted ? [flattenReferenceAnnotation(reference), makeDereference(item, pageId, userId)] : [reference]
}

// ---- a page ----

/** The markups that the page's file holds, by id. */
export async function readPageAnnotations(document: DocumentHandle, page: PageToRead): Promise<AnnotationMap> {
  const items = Object.values(await sdkGetPageAnnotations(document, page.index))
  const prepare = (item: DocumentReferenceAnnotation) =>
    prepareFileAnnotation(document.id, page, item).catch((failure): AnnotationRecord[] => {
      reportError(new UnexpectedError('Error preparing annotation').withCause(failure).withData({ item }))
      return []
    })
  const records = (await Promise.all(items.map(prepare))).flat()
  return Object.fromEntries(records.map((record) => [record.id, record]))
}

/** Every tab reads for itself: markups are not mirrored. */
const noteStatus = ({ documentId, pageId }: PageKey, status: PageRecord['documentAnnotationsStatus']): void =>
  changePageHere(documentId, pageId, { documentAnnotationsStatus: status })

/** Leaves out what the page shows already, or hides because the user deleted it. */
export function withoutKnown(found: AnnotationMap, onPage: AnnotationMap | null | undefined, pageId: string) {
  const references = Object.values(onPage ?? {}).filter(isReferenceAnnotation)
  const referenceIds = new Set(references.map(({ referenceId }) => referenceId))
  const ownIds = new Set(references.map((reference) => idFor(pageId, reference, 'own')))
  return Object.values(found).filter((record) =>
    isReferenceAnnotation(record) ? !referenceIds.has(record.referenceId) : !ownIds.has(record.id),
  )
}

/**
 * Once a user has chosen the scale of a page, what the file measured there is written into copies with that instead of
 * its own. Here it stays the file's markup: so it is the same for everybody, whoever may change the document.
 */
export const withPageScale =
  (state: RootState, pageId: string) =>
  (record: AnnotationRecord): readonly AnnotationRecord[] => {
    if (!followsPageScale(record) || !getPageScale(state, pageId)?.isChosen) return [record]
    return [asFollower(record), makeDereference(record, pageId, record.userId)]
  }

/** Adds the markups that the file of a page holds, once. Neither the server nor the undo history hears of them. */
export const loadPageAnnotationsFromFileAction =
  (pageKey: PageKey, readPage: PageMarkupReader): Thunk<Promise<void>> =>
  async (_dispatch, getCurrentState) => {
    const { documentId, pageId } = pageKey
    const getPage = () => getPageById(pageId)(getCurrentState())
    const page = getPage()
    if (!page || page.documentAnnotationsStatus) return
    const userId = getDocumentById(documentId)(getCurrentState())?.ownerId
    noteStatus(pageKey, 'inProgress')
    let found: AnnotationMap
    try {
      found = await readPage({ index: page.index, pageId, userId })
    } catch (failure) {
      // The next one who needs them reads again.
      noteStatus(pageKey, undefined)
      throw failure
    }
    // The page has gone, or is to be read anew.
    if (getPage()?.documentAnnotationsStatus !== 'inProgress') return
    if (isDataOffloaded(pageKey)(getCurrentState())) {
      noteStatus(pageKey, undefined)
      return
    }
    const added = withoutKnown(found, getPageAnnotationMap(getCurrentState(), pageKey), pageId)
    const commands = added.map((annotation) => ({ type: 'add' as const, annotation }))
    if (commands.length > 0) canvasAnnotationsCommands(pageKey, commands, false)
    noteStatus(pageKey, 'done')
  }

/** Brings in the markups of pages that nobody has looked at, where the file has some of those that are wanted. */
const loadUnread =
  (
    document: DocumentHandle,
    isWanted: (record: AnnotationRecord) => boolean,
    isConcerned: (page: PageRecord) => boolean = () => true,
  ): Thunk<Promise<void>> =>
  async (dispatchThunk, getCurrentState) => {
    const state = getCurrentState()
    const pages = getDocumentPages(document.id)(state).filter(
      (page) => !page.documentAnnotationsStatus && isConcerned(page),
    )
    if (pages.length === 0) return
    const userId = getDocumentById(document.id)(state)?.ownerId
    const { annotations } = await document.data()
    const load = async (page: PageRecord) => {
      const found = await annotations({ index: page.index, pageId: page.id, userId })
      if (!Object.values(found).some(isWanted)) return
      await dispatchThunk(loadPageAnnotationsFromFileAction(pageKeyOf(document.documentKey, page), annotations))
    }
    await Promise.all(pages.map(load))
  }

/** What the file measured on pages that got another scale */
export const loadRescaledMeasurements = (document: DocumentHandle): Thunk<Promise<void>> =>
  loadUnread(document, followsPageScale, ({ id }) => getPageScale(getState(), id)?.isChosen === true)

export const loadMarkupsOnLayers = (document: DocumentHandle, layerIds: readonly string[]): Thunk<Promise<void>> =>
  loadUnread(document, (record) => layerIds.some((id) => isOnLayer(record, id)))
