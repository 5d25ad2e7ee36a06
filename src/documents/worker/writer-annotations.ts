import { getIsCurrentUserAnonymous, getUserFullName } from '@/account/profile'
import { getMeasurementUnit } from '@/account/settings'
import {
  type AnnotationRecord,
  hasMeasurementType,
  isReferenceAnnotation,
  mapAnnotationTree,
} from '@/annotations/records'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUser, isGuestUserId } from '@/core/user/current-user'
import type { EngineAnnotationInput, EngineAnnotationMetadata } from '@/pdf-worker/contract'
import { getDocumentUsers } from '../store/documents-slice'
import { parseLinkUriData } from '../store/page-links'
import { scaleOfMeasurement } from '../store/page-scales'
import { getPageById } from '../store/pages-slice'

/** The name under which other programs show who made a markup. */
export function getAuthorName(userId: string, documentId: string | undefined, state: RootState = getState()): string {
  if (isGuestUserId(userId)) return 'Unknown author'
  if (getIsCurrentUserAnonymous(state)) return 'Anonymous'
  const currentUser = getCurrentUser(state)
  const user = userId === currentUser.id ? currentUser : getDocumentUsers(documentId)(state)?.[userId]
  return getUserFullName(user ?? {}, 'Unknown author').trim()
}

function describe(
  record: AnnotationRecord,
  documentId: string | undefined,
  state: RootState,
): EngineAnnotationMetadata {
  const { depthUnit, turns, uri, author, userId } = record
  const uriData = uri ? parseLinkUriData((id) => getPageById(id)(state)?.index ?? 0)(uri) : undefined
  return {
    // A markup of the file that was changed here is still that of its author.
    userName: author || getAuthorName(userId, documentId, state),
    turns,
    ...(uriData && { uriData }),
    scale: scaleOfMeasurement(state, record),
    ...(hasMeasurementType(record) && { depthUnit: depthUnit ?? getMeasurementUnit(state) }),
  }
}

/** A markup with all that the worker, which knows neither store nor users, needs to write it into a file. */
export const toWriterAnnotation =
  (documentId: string | undefined) =>
  (record: AnnotationRecord): EngineAnnotationInput => {
    const state = getState()
    // A page key may carry a function, which can't be posted; the parts of a stamp have it, too.
    const { uri, scaleId, scale, ...fields } = mapAnnotationTree(record, ({ pageKey, ...part }) => part)
    const turns = (record.pageId && getPageById(record.pageId)(state)?.dimensions?.turns) || 0
    return { ...fields, turns, metadata: isReferenceAnnotation(record) ? null : describe(record, documentId, state) }
  }
