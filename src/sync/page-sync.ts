import { type AnnotationRecord, isOnlyInFile } from '@/annotations/records'
import { keyedSingleFlight } from '@/core/async/calls'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import type { DocumentKey, PageKey } from '@/core/values/document-keys'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { type AnnotationMap, getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageHash, INVALID_HASH, setPageHash } from '@/documents/annotations/document-state'
import { type DocumentHandle, getDocumentHandle } from '@/documents/opening/document-handle'
import { getPageById, setCloudAnnotationsStatus } from '@/documents/store/pages-slice'
import { applyIncomingCommands } from './apply-commands'
import { findUnsentDeletions, findUnsentMarkups, whenUnsentIsKnown } from './command-queue'
import { fetchPageHashCheck, fetchPageIndex, fetchPageMarkups, type StoredMarkup } from './markup-requests'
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
function noteStatus(pageId: string, status: 'inProgress' | 'done'): void {
  if (getPageById(pageId)(getState())?.cloudAnnotationsStatus === status) return
  dispatch({ ...setCloudAnnotationsStatus.toBeDispatched(pageId, status), noBroadcast: true })
}

/** Records never change in place: another one is an edit, made while an answer was on its way, and newer than that. */
const hasChanged = (id: string, before: AnnotationMap, now: AnnotationMap) => before[id] !== now[id]

async function fetchDifferences(pageKey: PageKey, document: OpenDocument): Promise<void> {
  const markupsNow = () => getPageAnnotationMap(getState(), pageKey) ?? {}
  const before = markupsNow()
  // The server may not have heard of them when it answers.
  const deleted = findUnsentDeletions(pageKey)
  const { hash, annotations } = await fetchPageIndex(pageKey)
  const onServer = new Map(annotations.map(({ id, revision }) => [id, revision ?? 1]))
  const isBehind = (id: string, revision: number) => !deleted.has(id) && (before[id]?.revision ?? 0) < revision
  const wanted = [...onServer].filter(([id, revision]) => isBehind(id, revision)).map(([id]) => id)
  const fetched = await fetchByIds(pageKey, wanted)

  const now = markupsNow()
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
  const isQuiet = Object.keys({ ...before, ...now }).every((id) => !hasChanged(id, before, now))
  canvasPageAnnotationsHashSet(pageKey, isQuiet ? hash : INVALID_HASH)
}

const running = keyedSingleFlight<string, void>()

/** Brings the markups of a page to what the server has, and what the user has done since. */
export function syncPageAnnotations(pageKey: PageKey, document?: OpenDocument | null): Promise<void> {
  return running(pageKey.pageId, async () => {
    await whenUnsentIsKnown()
    const state = getState()
    const hash = getPageHash(state, pageKey)
    const isKnown = hash && hash !== INVALID_HASH && getPageAnnotationMap(state, pageKey)
    if (!isKnown || !(await fetchPageHashCheck(pageKey, hash))) {
      if (!isKnown) noteStatus(pageKey.pageId, 'inProgress')
      await fetchDifferences(pageKey, document ?? fileOf(pageKey))
    }
    noteStatus(pageKey.pageId, 'done')
  })
}

export const canvasPageAnnotationsHashFetch = pair('canvasPageAnnotationsHashFetch', (pageKey, document) =>
  syncPageAnnotations(pageKey, document as OpenDocument | undefined),
)

const PAGES_AT_ONCE = 8

/** Brings the markups of these pages up to date, a few at a time. */
export async function syncBookAnnotations(pageKeys: readonly PageKey[], document?: OpenDocument): Promise<void> {
  const left = [...pageKeys]
  const work = async () => {
    for (let next = left.shift(); next; next = left.shift()) await syncPageAnnotations(next, document)
  }
  await Promise.all(Array.from({ length: PAGES_AT_ONCE }, work))
}
