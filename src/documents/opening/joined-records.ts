import { whileNoOtherTab } from '@/core/messaging/one-tab'
import { dispatch, getPersistor, getState } from '@/core/store/access'
import { mergeChanges } from '@/core/store/merge-changes'
import { deepEqual } from '@/core/values/deep-equal'
import type { DocumentKey } from '@/core/values/document-keys'
import { collectAnnotationData, type DocumentAnnotationData } from '../annotations/document-state'
import { type DocumentRecord, isCloudOrVirtual } from '../store/document-records'
import { getDocumentById, restoreData } from '../store/documents-slice'
import { collectDocumentData, type DocumentDataRecord, readDocumentData, writeDocumentData } from './put-away-data'

type Drawn = Pick<DocumentAnnotationData, 'annotationsCollection' | 'annotationsDeletedQueue'>

/** What the windows had in common of a document when this one last wrote or read its record */
const common = new Map<string, Drawn>()

/** Inside the native window, no saved state joins what several windows draw on a document. Its record does. */
export const needsRecordToJoin = (document: DocumentRecord): boolean => !getPersistor() && !isCloudOrVirtual(document)

const drawnIn = ({ annotationsCollection, annotationsDeletedQueue }: Drawn): Drawn => ({
  annotationsCollection: annotationsCollection ?? {},
  annotationsDeletedQueue: annotationsDeletedQueue ?? {},
})
const drawnHere = (key: DocumentKey) => drawnIn(collectAnnotationData(key, getState()))

/** What another window has written of a document, with what was drawn here since */
export function joinedWithRecord(key: DocumentKey, record: DocumentDataRecord): DocumentDataRecord {
  const { documentId } = key
  const theirs = drawnIn(record)
  const drawn = mergeChanges(common.get(documentId), drawnHere(key), theirs) as Drawn
  common.set(documentId, theirs)
  // Of a document that was put away, only the record knows the pages.
  const isAway = getDocumentById(documentId)(getState())?.offloaded
  return { ...(isAway ? record : collectDocumentData(key, getState())), ...drawn }
}

/** Writes what was drawn here beside what others have written. False when they have it all. */
export async function joinRecord(key: DocumentKey): Promise<boolean> {
  const { documentId } = key
  if (deepEqual(common.get(documentId), drawnHere(key))) return false
  await whileNoOtherTab(`record ${documentId}`, async () => {
    const record = await readDocumentData(documentId)
    if (record) dispatch({ ...restoreData.toBeDispatched(key, joinedWithRecord(key, record)), noBroadcast: true })
    const data = collectDocumentData(key, getState())
    await writeDocumentData(documentId, data)
    common.set(documentId, drawnIn(data))
  })
  return true
}

/** It is in the record alone now, and nothing of it was deleted. */
export const forgetJoined = (documentId: string): void => void common.delete(documentId)
