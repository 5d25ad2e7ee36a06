import { useEffect } from 'react'
import { parseAnnotation } from '@/annotations/parse-record'
import { flattenIfReference } from '@/annotations/records'
import { createDeferred, memoizeLast } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { useLatestRef } from '@/core/hooks/values'
import { onLeaving, onSavingAtLeaving } from '@/core/messaging/leaving'
import { getPersistor, getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import type { RecordChange } from '@/documents/annotations/change-intents'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { pagesOfWork, parseWork, type UnfinishedWork, unfinishedWork } from '@/documents/annotations/unfinished-work'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { fetchWholeIfCloud } from '@/documents/operations/cloud-documents'
import { getDocumentPages, getPageById } from '@/documents/store/pages-slice'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import {
  canvasPageAnnotationsCreate,
  canvasPageAnnotationsReplaceNoSelect,
} from '@/sync/annotation-intents/page-intents'
import { finishEdit } from '@/sync/changed-fields'
import { tellWords } from '@/sync/lost-words'
import { withComputedBounds } from '../renderers/annotation-bounds'

/** Shorter than it takes to press another key */
const SAVE_INTERVAL_MS = 100

/** As long as it is held, somebody is still at it. */
const lockName = (key: string): string => `unfinished work ${key}`

type ReadWork = () => UnfinishedWork | null

function keepWork(read: ReadWork): () => void {
  const key = newId()
  const userId = getCurrentUserId(getState())
  const end = createDeferred<void>()
  navigator.locks?.request(lockName(key), () => end.promise).catch(reportError)
  let latest = read()
  let saved: string | undefined
  const save = () => {
    latest = read() ?? latest
    const val = JSON.stringify(latest)
    if (val === saved) return
    saved = val
    // When nothing can be saved, the user hears it from the state.
    unfinishedWork.writeAtOnce([{ key, val, createdAt: Date.now() }]).catch(() =>
      // The database wasn't open yet.
      unfinishedWork.set(key, val).catch(() => undefined),
    )
  }
  const timer = setInterval(save, SAVE_INTERVAL_MS)
  const stopHearing = onLeaving(save)

  async function forget(): Promise<void> {
    // What has come of it is safe with the state, which is saved by and by, or as the page is left.
    const stop = onSavingAtLeaving(() => void unfinishedWork.del(key).catch(() => undefined))
    await getPersistor()?.flush()
    stop()
    await unfinishedWork.del(key)
  }
  return () => {
    clearInterval(timer)
    stopHearing()
    const isSameUser = userId === getCurrentUserId(getState())
    const isOnPages = pagesOfWork(latest ?? {}).every((pageId) => getPageById(pageId)(getState()))
    // Its document has gone from here under the user's hands: with it, the work may come back. After a sign-out, nothing
    // stays.
    if (isSameUser && !isOnPages) save()
    const ending = isSameUser && !isOnPages ? Promise.resolve() : forget()
    ending.catch(() => undefined).finally(() => end.resolve())
  }
}

/**
 * The one way to keep what is half done: whatever ends the page, it goes on the next time. `read` gives it as it is now, or
 * null while there is nothing.
 */
export function useUnfinishedWork(read: ReadWork): void {
  const latest = useLatestRef(read)
  const hasBegun = read() !== null
  useEffect(() => (hasBegun ? keepWork(() => latest.current()) : undefined), [hasBegun, latest])
}

// ---- the next time ----

async function finishChange(pageKey: PageKey, { before, after }: RecordChange): Promise<void> {
  if (!after) return
  const markups = getPageAnnotationMap(getState(), pageKey) ?? {}
  if (!before) {
    const { placeholder: _hint, ...made } = after
    const { content, matrix, geometry } = made
    // The browser may have ended just after it had become a markup.
    const isThere = Object.values(markups).some((markup) =>
      deepEqual([markup.content, markup.matrix, markup.geometry], [content, matrix, geometry]),
    )
    if (!isThere) await canvasPageAnnotationsCreate(pageKey, withComputedBounds(made))
    return
  }
  const now = markups[before.id]
  const written = after.content === before.content ? '' : (after.content ?? '')
  if (!now) return tellWords('Somebody has deleted the text in which you had written', written)
  if (!canEditAnnotation(now, getCurrentUserId(getState()), getDocumentRole(pageKey)(getState()), true)) {
    return tellWords('You can no longer change the text in which you had written', written)
  }
  const plain = flattenIfReference(now)
  const { annotation, lost } = finishEdit(plain, before, after)
  tellWords('Somebody has changed what you were writing', lost.join('\n'))
  if (!deepEqual(annotation, plain)) {
    await canvasPageAnnotationsReplaceNoSelect(pageKey, [{ before: now, after: annotation }])
  }
}

const parseChange = ({ before, after }: RecordChange): RecordChange => ({
  ...(before && { before: parseAnnotation(before) ?? before }),
  after: parseAnnotation(after) ?? undefined,
})

async function finishWork(documentKey: DocumentKey, key: string, fetchAll: () => Promise<unknown>): Promise<void> {
  const { changes = [] } = parseWork((await unfinishedWork.get(key))?.val) ?? {}
  const pages = getDocumentPages(documentKey.documentId)(getState())
  const onPages = changes.map(parseChange).flatMap((change) => {
    const page = pages.find(({ id }) => id === change.after?.pageId)
    return page ? { pageKey: pageKeyOf(documentKey, page), change } : []
  })
  if (onPages.length === 0) return
  // Only then it is certain what has become of it. Without a connection, what is here must do.
  await fetchAll().catch(() => undefined)
  for (const { pageKey, change } of onPages) await finishChange(pageKey, change)
  await getPersistor()?.flush()
  await unfinishedWork.del(key)
}

async function finishAllWork(documentKey: DocumentKey): Promise<void> {
  const fetchAll = memoizeLast(() => fetchWholeIfCloud(documentKey.documentId))
  for (const key of (await unfinishedWork.getAllKeys()) as string[]) {
    // What is damaged must not keep the rest from coming back.
    const finish = () => finishWork(documentKey, key, fetchAll).catch(reportError)
    if (navigator.locks) {
      await navigator.locks.request(lockName(key), { ifAvailable: true }, (lock) => lock && finish())
    } else await finish()
  }
}

/** Puts on the document's pages what was half done when the browser, or another window, ended. */
export function useWorkLeftBehind(document: DocumentHandle | null): void {
  useEffect(() => {
    if (!document) return
    const finish = () => {
      // Its markups must be known. Whoever opens the document tells of a failure.
      document.initPromise.then(
        () => finishAllWork(document.documentKey).catch(reportError),
        () => undefined,
      )
    }
    finish()
    if (!navigator.locks) return
    window.addEventListener('focus', finish)
    return () => window.removeEventListener('focus', finish)
  }, [document])
}
