import { type AnnotationRecord, isOnlyInFile } from '@/annotations/records'
import { createDeferred, delayResolve, keyedSingleFlight } from '@/core/async/calls'
import { getState } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { type AnnotationMap, getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageHash, INVALID_HASH, setPageHash } from '@/documents/annotations/document-state'
import { type DocumentHandle, getDocumentHandle } from '@/documents/opening/document-handle'
import { isOfThisDevice } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { changePageHere, getDocumentPages, getPageById } from '@/documents/store/pages-slice'
import { applyIncomingCommands } from './apply-commands'
import { hasSameEdit } from './changed-fields'
import { findUnsentDeletions, findUnsentMarkups, whenUnsentIsKnown } from './command-queue'
import {
  fetchDocumentMarkups,
  fetchPageHashCheck,
  fetchPageIndex,
  fetchPageMarkups,
  type StoredMarkup,
} from './markup-requests'
import { incomingPageCommandsToChanges } from './server-annotations/incoming-commands'

type OpenDocument = Pick<DocumentHandle, 'data'>

declare module '@/core/store/root-state' {
  interface Intents {
    canvasPageAnnotationsHashSet: (pageKey: PageKey, hash: string) => void
  }
}

const { pair } = intentRegistry

const canvasPageAnnotationsHashSet = pair('canvasPageAnnotationsHashSet', undefined, setPageHash)

const MOST_AT_ONCE = 512

const toChanges = (pageKey: PageKey, markups: readonly StoredMarkup[]): MarkupCommand[] =>
  incomingPageCommandsToChanges(
    pageKey,
    markups.map((markup) => ({ ...markup, commandType: 'AddAnnot' as const })),
  )

async function fetchByIds(pageKey: PageKey, ids: readonly string[]): Promise<MarkupCommand[]> {
  const batches: Promise<readonly StoredMarkup[]>[] = []
  for (let start = 0; start < ids.length; start += MOST_AT_ONCE) {
    batches.push(fetchPageMarkups(pageKey, ids.slice(start, start + MOST_AT_ONCE)))
  }
  return toChanges(pageKey, (await Promise.all(batches)).flat())
}

/** Opened only if a markup stands for one of the file. */
const fileOf = (documentKey: DocumentKey): OpenDocument => ({ data: () => getDocumentHandle(documentKey).data() })

/** Every tab fetches for itself: markups are not mirrored. */
function noteStatus({ documentId, pageId }: PageKey, status: 'inProgress' | 'done'): void {
  if (getPageById(pageId)(getState())?.cloudAnnotationsStatus === status) return
  changePageHere(documentId, pageId, { cloudAnnotationsStatus: status })
}

/** Records never change in place: another one is an edit, made while an answer was on its way, and newer than that. */
const hasChanged = (id: string, before: AnnotationMap, now: AnnotationMap) => before[id] !== now[id]

/**
 * How a page is here as the server is asked. Whatever is another one by the time of its answer is newer than that. A
 * revision alone doesn't say that a markup is here as it is there: windows save theirs side by side.
 */
function lookAt(pageKey: PageKey) {
  const markups = getPageAnnotationMap(getState(), pageKey) ?? {}
  // The server may not have heard of them when it answers.
  const deleted = findUnsentDeletions(pageKey)
  return {
    pageKey,
    markups,
    isBehind(id: string, revision = 1, stored?: StoredMarkup['annotation']) {
      const known = markups[id]
      if (deleted.has(id)) return false
      return (
        !known || known.revision < revision || (known.revision === revision && !!stored && !hasSameEdit(known, stored))
      )
    },
  }
}

/** Takes in what the server has, and answers whether nothing else was done meanwhile. */
async function takeIn(
  { pageKey, markups: before }: ReturnType<typeof lookAt>,
  onServer: ReadonlySet<string>,
  fetched: readonly MarkupCommand[],
  document: OpenDocument,
): Promise<boolean> {
  const now = getPageAnnotationMap(getState(), pageKey) ?? {}
  const ownNew = findUnsentMarkups(pageKey)
  const isMissed = (record: AnnotationRecord) => !(record.id in now) && !onServer.has(record.id)
  const isGone = (record: AnnotationRecord) =>
    !onServer.has(record.id) && !ownNew.has(record.id) && !isOnlyInFile(record) && !hasChanged(record.id, before, now)
  const commands: MarkupCommand[] = [
    ...fetched.filter(({ annotation }) => !hasChanged(annotation.id, before, now)),
    // A crash may have come between their way into the queue and into the saved state.
    ...[...ownNew.values()].filter(isMissed).map((annotation) => ({ type: 'add' as const, annotation })),
    ...Object.values(now)
      .filter(isGone)
      .map((annotation) => ({ type: 'del' as const, annotation })),
  ]
  if (commands.length > 0) await applyIncomingCommands(pageKey, commands, document)
  return Object.keys({ ...before, ...now }).every((id) => !hasChanged(id, before, now))
}

/** Documents of which all markups are on their way at once. Where they are too many for that, a page in view comes first. */
const arriving = new Map<string, Promise<void>>()

async function fetchDifferences(pageKey: PageKey, document: OpenDocument): Promise<void> {
  const seen = lookAt(pageKey)
  const { hash, annotations } = await fetchPageIndex(pageKey)
  await arriving.get(pageKey.documentId)
  const { isBehind } = lookAt(pageKey)
  const wanted = annotations.filter(({ id, revision }) => isBehind(id, revision)).map(({ id }) => id)
  const fetched = await fetchByIds(pageKey, wanted)
  const isQuiet = await takeIn(seen, new Set(annotations.map(({ id }) => id)), fetched, document)
  canvasPageAnnotationsHashSet(pageKey, isQuiet ? hash : INVALID_HASH)
}

const running = keyedSingleFlight<string, void>()

/** Brings the markups of a page to what the server has, and what the user has done since. */
export function syncPageAnnotations(pageKey: PageKey, document?: OpenDocument | null): Promise<void> {
  return running(pageKey.pageId, async () => {
    await whenUnsentIsKnown()
    const state = getState()
    if (isOfThisDevice(findDocument(pageKey.documentId))) return
    const hash = getPageHash(state, pageKey)
    const isKnown = hash && hash !== INVALID_HASH && getPageAnnotationMap(state, pageKey)
    if (!isKnown || !(await fetchPageHashCheck(pageKey, hash))) {
      if (!isKnown) noteStatus(pageKey, 'inProgress')
      await fetchDifferences(pageKey, document ?? fileOf(pageKey))
    }
    noteStatus(pageKey, 'done')
  })
}

export const canvasPageAnnotationsHashFetch = pair('canvasPageAnnotationsHashFetch', (pageKey, document) =>
  syncPageAnnotations(pageKey, document as OpenDocument | undefined),
)

async function takeInAll(documentId: string, onMore: () => void): Promise<void> {
  await whenUnsentIsKnown()
  const pages = new Map(
    getDocumentPages(documentId)(getState()).map((page) => {
      const seen = lookAt(pageKeyOf({ documentId }, page))
      return [page.id, { seen, onServer: new Set<string>(), wanted: [] as StoredMarkup[] }]
    }),
  )
  for await (const { markups, isLast } of fetchDocumentMarkups(documentId)) {
    if (!isLast) onMore()
    for (const markup of markups) {
      const { annotationId = '', currentRevision, annotation } = markup
      const page = pages.get(markup.pageId)
      page?.onServer.add(annotationId)
      if (page?.seen.isBehind(annotationId, currentRevision, annotation)) page.wanted.push(markup)
    }
  }
  for (const { seen, onServer, wanted } of pages.values()) {
    await takeIn(seen, onServer, toChanges(seen.pageKey, wanted), fileOf({ documentId }))
    // Each may take a moment, and the user goes on between them.
    if (wanted.length > 0) await delayResolve(undefined, 0)
  }
}

/** Brings the markups of all pages to what the server has, and what the user has done since. */
export async function syncDocumentAnnotations(documentId: string): Promise<void> {
  const arrival = createDeferred()
  arriving.set(documentId, arrival.promise)
  try {
    await takeInAll(documentId, arrival.resolve)
  } finally {
    arrival.resolve()
    if (arriving.get(documentId) === arrival.promise) arriving.delete(documentId)
  }
}
