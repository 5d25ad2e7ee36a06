import {
  type AnnotationRecord,
  copyAnnotationForPage,
  isOnlyInFile,
  type ReferenceAnnotation,
} from '@/annotations/records'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import type { PageKey } from '@/core/values/document-keys'
import { uniqueValues } from '@/core/values/lists'
import {
  FOLLOW_SELECTION,
  type MarkupCommand,
  type PageChangeLists,
  type PageResult,
  type PagesCommandsOptions,
} from '@/documents/annotations/change-intents'
import {
  type AnnotationMap,
  getCreatedQueue,
  getDeletedQueue,
  getPageAnnotationMap,
  setCreatedQueue,
  setDeletedQueue,
  setPageAnnotations,
} from '@/documents/annotations/collection'
import { INVALID_HASH, setPageHash } from '@/documents/annotations/document-state'
import { addToPageSelections, selectableIds, setPageSelection, unselect } from '@/documents/annotations/selection'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { isCloudDocumentKey } from '@/documents/worker/open-documents'
import { enqueueCommand } from './command-queue'
import {
  type IncomingCommand,
  incomingPageCommandsToChanges,
  resolveIncomingReferences,
} from './server-annotations/incoming-commands'

/** A page's part of a step. */
interface AppliedPage extends PageResult {
  /** The user's own work, on its way to the server. */
  readonly isPosted: boolean
}

declare module '@/core/store/root-state' {
  interface Intents {
    /** Takes in what others did. */
    canvasPageAnnotationsCommandsFromWebSocket: (
      pageKey: PageKey,
      commands: readonly IncomingCommand[],
      document: Pick<DocumentHandle, 'data'>,
    ) => Promise<PageChangeLists>
  }
  interface CentralActions {
    canvasAnnotationsCommands: [pageKey: PageKey, changes: PageChangeLists, isPosted: boolean]
    canvasAnnotationsPagesCommands: [
      pages: Readonly<Record<string, AppliedPage>>,
      withSelect: PagesCommandsOptions['withSelect'],
    ]
  }
}

// ---- what the commands mean for the page ----

const hidesMarkupOfFile = ({ type, annotation }: MarkupCommand): boolean =>
  type === 'add' && annotation.type === 'documentDereference'

/** The file's own markups on a page, by what names them there. Looked up once for a whole step, which may hide them all. */
function findStandIns(pageKey: PageKey): ReadonlyMap<string, AnnotationRecord> {
  const records = Object.values(getPageAnnotationMap(getState(), pageKey) ?? {}).filter(isOnlyInFile)
  return new Map(records.map((record) => [record.referenceId, record]))
}

export function groupCommandsByType(commands: readonly MarkupCommand[], pageKey: PageKey): PageChangeLists {
  const lists: Record<MarkupCommand['type'], AnnotationRecord[]> = { add: [], update: [], del: [] }
  for (const { type, annotation } of commands) {
    lists[type].push(annotation)
    // Showing a markup of the file again brings back its stand-in …
    if (type === 'del' && annotation.type === 'documentDereference') {
      lists.add.push(copyAnnotationForPage({ annotation, pageKey }, { type: 'documentReference' }))
    }
  }
  // … and hiding it takes the stand-in off the page.
  const hiding = commands.filter(hidesMarkupOfFile)
  if (hiding.length === 0) return lists
  const standIns = findStandIns(pageKey)
  const deleted = new Set(getDeletedQueue(getState(), pageKey))
  for (const { annotation } of hiding) {
    const standIn = standIns.get((annotation as ReferenceAnnotation).referenceId)
    if (standIn && !deleted.has(annotation.id)) lists.del.push(standIn)
  }
  return lists
}

// ---- the state after them ----

function isNewer(record: AnnotationRecord, stored: AnnotationRecord | undefined): boolean {
  if (!stored?.revision) return true
  return stored.revision < record.revision || (stored.localRevision ?? 1) < (record.localRevision ?? 1)
}

/**
 * What others did, and what was fetched. A markup whose own changes are still on their way keeps them, and only takes
 * over the revision that they now build on: otherwise this page would show something else than the server in the end.
 */
function fromServer(record: AnnotationRecord, stored: AnnotationRecord | undefined, unsent: ReadonlySet<string>) {
  // Lists may hold no more than the id and revision of a markup.
  if (!stored?.type) return record
  if (unsent.has(record.id)) return { ...stored, revision: Math.max(stored.revision, record.revision) }
  // An answer that took its time.
  return record.revision < stored.revision ? stored : record
}

const withIds = (
  queue: readonly string[] | null | undefined,
  records: readonly AnnotationRecord[],
): readonly string[] =>
  records.length > 0 ? uniqueValues([...(queue ?? []), ...records.map(({ id }) => id)]) : (queue ?? [])

/** The one way on which markups of a page change. */
export function applyPageCommands(
  state: RootState,
  pageKey: PageKey,
  { add, update, del }: PageChangeLists,
  isPosted: boolean,
): RootState {
  const stored = getPageAnnotationMap(state, pageKey) ?? {}
  const deletedIds = getDeletedQueue(state, pageKey)
  const createdIds = getCreatedQueue(state, pageKey)
  const deleted = new Set(deletedIds)
  const unsent = new Set(createdIds)

  const records = [...update.filter((record) => isNewer(record, stored[record.id])), ...add]
    // Word of a markup may still come after it was deleted.
    .filter(({ id }) => !deleted.has(id))
    .map((record) => (isPosted ? record : fromServer(record, stored[record.id], unsent)))

  const annotations: Record<string, AnnotationRecord> = { ...stored }
  for (const record of records) annotations[record.id] = record
  for (const { id } of del) delete annotations[id]

  let next = setPageAnnotations(state, pageKey, annotations satisfies AnnotationMap)
  if (del.length > 0) {
    next = setDeletedQueue(next, pageKey, withIds(deletedIds, del))
    next = unselect(
      next,
      pageKey,
      del.map(({ id }) => id),
    )
  }
  // The server never hears of the file's own markups, so nothing would take them out again.
  const sent = isPosted ? records.filter((record) => !isOnlyInFile(record)) : []
  if (sent.length > 0) next = setCreatedQueue(next, pageKey, withIds(createdIds, sent))
  return setPageHash(next, pageKey, INVALID_HASH)
}

export function applyPagesCommands(
  state: RootState,
  pages: Readonly<Record<string, AppliedPage>>,
  withSelect: PagesCommandsOptions['withSelect'],
): RootState {
  const results = Object.values(pages)
  const next = results.reduce(
    (current, { pageKey, changes, isPosted }) => applyPageCommands(current, pageKey, changes, isPosted),
    state,
  )
  if (withSelect === FOLLOW_SELECTION) {
    return addToPageSelections(
      next,
      results.map(({ pageKey, changes }) => ({ pageKey, annotations: changes.add })),
    )
  }
  const [first] = results
  if (!withSelect || !first?.changes.add.length) return next
  return setPageSelection(next, first.pageKey, selectableIds([...first.changes.add, ...first.changes.update]))
}

// ---- the commands themselves ----

const isPostedFrom = (pageKey: PageKey, withPost: boolean): boolean =>
  withPost && isCloudDocumentKey(pageKey)(getState())

/** After the state has changed: the queue reads the revisions there. */
function post(pageKey: PageKey, commands: readonly MarkupCommand[]): void {
  for (const command of commands) enqueueCommand(pageKey, command)
}

const { pair } = intentRegistry

export const canvasAnnotationsCommands = pair(
  'canvasAnnotationsCommands',
  (pageKey, commands, withPost = true) => {
    const changes = groupCommandsByType(commands, pageKey)
    const isPosted = isPostedFrom(pageKey, withPost)
    dispatch('canvasAnnotationsCommands', pageKey, changes, isPosted)
    if (isPosted) post(pageKey, commands)
    return changes
  },
  applyPageCommands,
)

export const canvasAnnotationsPagesCommands = pair(
  'canvasAnnotationsPagesCommands',
  (pagesCommands, { withPost = true, withSelect } = {}) => {
    const pages: Record<string, AppliedPage> = {}
    for (const [key, { pageKey, commands }] of Object.entries(pagesCommands)) {
      const changes = groupCommandsByType(commands, pageKey)
      pages[key] = { pageKey, changes, isPosted: isPostedFrom(pageKey, withPost) }
    }
    dispatch('canvasAnnotationsPagesCommands', pages, withSelect)
    for (const [key, { isPosted, pageKey }] of Object.entries(pages)) {
      if (isPosted) post(pageKey, pagesCommands[key]?.commands ?? [])
    }
    return pages
  },
  applyPagesCommands,
)

export const canvasPageAnnotationsCommandsFromWebSocket = pair(
  'canvasPageAnnotationsCommandsFromWebSocket',
  async (pageKey, commands, document) => {
    const changes = incomingPageCommandsToChanges(pageKey, commands)
    return canvasAnnotationsCommands(pageKey, await resolveIncomingReferences(pageKey, changes, document), false)
  },
)
