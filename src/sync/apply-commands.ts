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
  getDeletedQueue,
  getPageAnnotationMap,
  setDeletedQueue,
  setPageAnnotations,
} from '@/documents/annotations/collection'
import { INVALID_HASH, setPageHash } from '@/documents/annotations/document-state'
import { addToPageSelections, selectableIds, setPageSelection, unselect } from '@/documents/annotations/selection'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { isOfThisDevice } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { isCloudDocumentKey } from '@/documents/worker/open-documents'
import { enqueueCommands, whenUnsentIsKnown, withUnsentEdits } from './command-queue'
import { tellReplacedWords } from './lost-words'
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

function groupCommandsByType(commands: readonly MarkupCommand[], pageKey: PageKey): PageChangeLists {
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

/** The one way on which markups of a page change. */
export function applyPageCommands(
  state: RootState,
  pageKey: PageKey,
  { add, update, del }: PageChangeLists,
  isPosted: boolean,
): RootState {
  const stored = getPageAnnotationMap(state, pageKey) ?? {}
  const records = [
    ...update.filter((record) => isNewer(record, stored[record.id])),
    // An answer may take its time.
    ...add.filter(({ id, revision }) => isPosted || !((stored[id]?.revision ?? 0) > revision)),
  ]

  const annotations: Record<string, AnnotationRecord> = { ...stored }
  for (const record of records) annotations[record.id] = record
  for (const { id } of del) delete annotations[id]

  let next = setPageAnnotations(state, pageKey, annotations satisfies AnnotationMap)
  if (del.length > 0) {
    const deletedBefore = getDeletedQueue(state, pageKey) ?? []
    next = setDeletedQueue(next, pageKey, uniqueValues([...deletedBefore, ...del.map(({ id }) => id)]))
    next = unselect(
      next,
      pageKey,
      del.map(({ id }) => id),
    )
  }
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

const { pair } = intentRegistry

export const canvasAnnotationsCommands = pair(
  'canvasAnnotationsCommands',
  (pageKey, commands, withPost = true) => {
    const changes = groupCommandsByType(commands, pageKey)
    const isPosted = isPostedFrom(pageKey, withPost)
    dispatch('canvasAnnotationsCommands', pageKey, changes, isPosted)
    if (isPosted) enqueueCommands(pageKey, commands)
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
      if (isPosted) enqueueCommands(pageKey, pagesCommands[key]?.commands ?? [])
    }
    return pages
  },
  applyPagesCommands,
)

/** What the user has done since stays: the server will have it in a moment. */
const keepUnsent = (pageKey: PageKey, commands: readonly MarkupCommand[]): MarkupCommand[] =>
  commands.flatMap((command) => {
    const annotation = command.type === 'del' ? command.annotation : withUnsentEdits(pageKey, command.annotation)
    return annotation ? { ...command, annotation } : []
  })

/** Takes in what the server has, or tells of others. */
export async function applyIncomingCommands(
  pageKey: PageKey,
  commands: readonly MarkupCommand[],
  document: Pick<DocumentHandle, 'data'>,
): Promise<PageChangeLists> {
  await whenUnsentIsKnown()
  if (isOfThisDevice(findDocument(pageKey.documentId))) return { add: [], update: [], del: [] }
  const resolved = await resolveIncomingReferences(pageKey, commands, document)
  for (const { type, annotation } of resolved) if (type !== 'del') tellReplacedWords(annotation)
  return canvasAnnotationsCommands(pageKey, keepUnsent(pageKey, resolved), false)
}

export const canvasPageAnnotationsCommandsFromWebSocket = pair(
  'canvasPageAnnotationsCommandsFromWebSocket',
  (pageKey, commands, document) =>
    applyIncomingCommands(pageKey, incomingPageCommandsToChanges(pageKey, commands), document),
)
