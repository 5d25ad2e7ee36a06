import { type AnnotationRecord, flattenIfReference, mapAnnotationTree } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { translationMatrix } from '@/core/geometry/matrices'
import { tellUser } from '@/core/storage/tell-user'
import { intentRegistry } from '@/core/store/intents'
import { type DocumentKey, isMultiBookDocumentKey, type PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { omitByValue } from '@/core/values/records'
import type { PagesCommandsOptions, PagesResult, RecordChange } from '@/documents/annotations/change-intents'
import {
  type AnnotationChange,
  type HistoryOperation,
  type HistoryOptions,
  withHistory,
} from '@/documents/annotations/history'
import { canvasAnnotationsPagesCommands } from './apply-commands'
import { withDetailScale } from './detail-scales'
import { joinSteps } from './joined-steps'
import { remapHistoryIds, splitChanges } from './split-changes'
import { validateChanges } from './validate-changes'

declare module '@/core/store/root-state' {
  interface Intents {
    canvasAnyAnnotationsChange: HistoryOperation<PagesResult>
    canvasAnyAnnotationsChangeUndo: HistoryOperation<PagesResult>
    canvasAnyAnnotationsChangeRedo: HistoryOperation<PagesResult>
  }
}

// ---- making changes ----

/** From the old group ids to the new ones: what is copied together stays together, apart from its originals. */
export type GroupMap = Map<string, string>

const place = (pageKey: PageKey, annotation: AnnotationRecord) => ({ pageKey, annotation })

export const createChange = (pageKey: PageKey, annotation: AnnotationRecord): AnnotationChange => ({
  after: place(pageKey, annotation),
})

export const deleteChange = (pageKey: PageKey, annotation: AnnotationRecord): AnnotationChange => ({
  before: place(pageKey, annotation),
})

export const replaceChange = (pageKey: PageKey, { before, after, newId: id }: RecordChange): AnnotationChange => ({
  ...(before && { before: place(pageKey, before) }),
  ...(after && { after: { ...place(pageKey, after), newId: id } }),
})

export const moveChange = (from: PageKey, annotation: AnnotationRecord, to: PageKey): AnnotationChange => ({
  before: place(from, annotation),
  after: place(to, annotation),
})

type PasteProps = Partial<Pick<AnnotationRecord, 'userId' | 'page' | 'turns'>>

/** Gives a markup and all that it consists of to its new owner or page. */
export function applyPasteProps(annotation: AnnotationRecord, props: PasteProps): AnnotationRecord {
  const given = omitByValue(props, undefined)
  return mapAnnotationTree(annotation, (part) => ({ ...part, ...given }))
}

export function assignPasteGroup(annotation: AnnotationRecord, groups: GroupMap): AnnotationRecord {
  // The copy of a file's markup belongs to who made the copy, and nobody has answered it.
  const { author: _author, referenceId: _origin, ...copy } = annotation
  const { groupId } = copy
  if (!groupId) return { ...copy, isLocked: false }
  const pasted = groups.get(groupId) ?? newId()
  groups.set(groupId, pasted)
  return { ...copy, isLocked: false, groupId: pasted }
}

/** Down and to the right, so that the copy can be seen beside its original. */
const DUPLICATE_OFFSET = translationMatrix(5, -5)

export function duplicateChange(
  pageKey: PageKey,
  annotation: AnnotationRecord,
  userId: string,
  groups: GroupMap,
): AnnotationChange {
  const moved = applyPasteProps(transformAnnotation(annotation, DUPLICATE_OFFSET), { userId })
  return createChange(pageKey, assignPasteGroup(flattenIfReference(moved), groups))
}

// ---- committing them ----

const operations = withHistory({
  name: 'canvasAnyAnnotationsChange',
  join: joinSteps,
  async handler({ changes, withSelect }) {
    const split = splitChanges(changes ?? [])
    const result = canvasAnnotationsPagesCommands(split.commands, {
      withSelect: withSelect as PagesCommandsOptions['withSelect'],
    })
    const update = split.updates.length > 0 ? remapHistoryIds(split.updates) : undefined
    return { changes: split.changes, result, update }
  },
})
intentRegistry.pairs(operations)
/** Changes markups on any pages, as a step of the history. */
export const [[, canvasAnyAnnotationsChange]] = operations

/** The steps of a combined view are kept with the documents that it shows, which may be open alone as well. */
const historyKeyOf = (documentKey: DocumentKey, [first]: readonly AnnotationChange[]): DocumentKey =>
  isMultiBookDocumentKey(documentKey) ? ((first?.before ?? first?.after)?.pageKey ?? documentKey) : documentKey

/** Applies changes at once and as one step of the history. One invalid markup among them, and nothing is applied. */
export async function commitAnnotationChanges(
  documentKey: DocumentKey,
  changes: readonly AnnotationChange[],
  options?: Pick<PagesCommandsOptions, 'withSelect'>,
  history?: HistoryOptions,
): Promise<PagesResult> {
  try {
    validateChanges(changes)
  } catch (failure) {
    reportError(failure)
    tellUser('Oops, something went wrong while applying changes, try again later or contact support')
    throw failure
  }
  const key = historyKeyOf(documentKey, changes)
  return canvasAnyAnnotationsChange(
    key,
    { documentKey: key, changes: changes.map(withDetailScale), ...options },
    history,
  )
}
