import { useEffect, useRef } from 'react'
import { isTextType } from '@/annotations/kinds'
import { parseAnnotation } from '@/annotations/parse-record'
import { type AnnotationRecord, flattenIfReference } from '@/annotations/records'
import { createDeferred, memoizeLast } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { useLatestRef } from '@/core/hooks/values'
import { onSavingAtLeaving } from '@/core/messaging/leaving'
import { getPersistor, getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import type { RecordChange } from '@/documents/annotations/change-intents'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import {
  pagesOfWork,
  parseWork,
  takeInHand,
  type UnfinishedWork,
  unfinishedWork,
  workLockName,
} from '@/documents/annotations/unfinished-work'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { fetchWholeIfCloud } from '@/documents/operations/cloud-documents'
import { getDocumentPages, getPageById } from '@/documents/store/pages-slice'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import {
  canvasPageAnnotationsCreate,
  canvasPageAnnotationsDelete,
  canvasPageAnnotationsReplaceNoSelect,
} from '@/sync/annotation-intents/page-intents'
import { finishEdit } from '@/sync/changed-fields'
import { tellWords } from '@/sync/lost-words'
import { withComputedBounds } from '../renderers/annotation-bounds'

/** Shorter than it takes to press another key */
const SAVE_INTERVAL_MS = 100

type ReadWork = () => UnfinishedWork | null

/** `last` gives the work as it was last there: its document may go before the next key is saved. */
function keepWork(read: ReadWork, last: ReadWork): () => void {
  const key = newId()
  const userId = getCurrentUserId(getState())
  const end = createDeferred<void>()
  navigator.locks?.request(workLockName(key), () => end.promise).catch(reportError)
  const letGo = takeInHand(key, () => read() !== null)
  let latest = read()
  let saved: string | undefined

  async function save(): Promise<void> {
    latest = read() ?? last() ?? latest
    const val = JSON.stringify(latest)
    if (val === saved) return
    saved = val
    // The database may not have been open yet.
    await unfinishedWork.writeAtOnce([{ key, val, createdAt: Date.now() }]).catch(() => unfinishedWork.set(key, val))
  }
  async function forget(): Promise<void> {
    saved = undefined
    // What has come of it is safe with the state.
    await getPersistor()?.flush()
    // Somebody may have gone on meanwhile.
    if (saved === undefined) await unfinishedWork.del(key)
  }
  // When nothing can be saved, the user hears it from the state.
  const keepUp = () => {
    if (read() !== null) save().catch(() => undefined)
    else if (saved !== undefined) forget().catch(() => undefined)
  }
  const timer = setInterval(keepUp, SAVE_INTERVAL_MS)
  // By now, what can stand by itself is on its page, and saved with it.
  const stopHearing = onSavingAtLeaving(() => {
    if (isLeft()) save().catch(() => undefined)
    else unfinishedWork.writeAtOnce([], [key]).catch(() => undefined)
  })

  function isLeft(): boolean {
    const isOnPages = pagesOfWork(latest ?? {}).every((pageId) => getPageById(pageId)(getState()))
    // Its document may have gone from here under the user's hands: with it, the work may come back. After a sign-out, nothing
    // stays but what lies in documents of this device.
    return isOnPages ? read() !== null : userId === getCurrentUserId(getState())
  }
  return () => {
    clearInterval(timer)
    letGo()
    const ending = isLeft() ? save() : forget()
    ending
      .catch(() => undefined)
      .finally(() => {
        stopHearing()
        end.resolve()
      })
  }
}

/**
 * The one way to keep what is half done: whatever ends the page, it goes on the next time. `read` gives it as it is now, and
 * null as soon as it is finished or given up; what it still gives when its component goes waits until the document opens
 * again.
 */
export function useUnfinishedWork(read: ReadWork): void {
  const latest = useLatestRef(read)
  const work = read()
  const last = useRef(work)
  useEffect(() => {
    if (work) last.current = work
  })
  const hasBegun = work !== null
  useEffect(
    () =>
      hasBegun
        ? keepWork(
            () => latest.current(),
            () => last.current,
          )
        : undefined,
    [hasBegun, latest],
  )
}

// ---- the next time ----

async function finishChange(pageKey: PageKey, { before, after }: RecordChange): Promise<void> {
  if (!after) return
  const markups = getPageAnnotationMap(getState(), pageKey) ?? {}
  if (!before) {
    const { placeholder: _hint, ...made } = after
    const looksOf = ({ content, matrix, geometry }: AnnotationRecord) => [content ?? '', matrix, geometry]
    // The browser may have ended just after it had become a markup.
    const isThere = Object.values(markups).some((markup) => deepEqual(looksOf(markup), looksOf(made)))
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
  if (isTextType(annotation.type) && !annotation.content?.trim()) {
    await canvasPageAnnotationsDelete(pageKey, now)
    return
  }
  if (!deepEqual(annotation, plain)) {
    await canvasPageAnnotationsReplaceNoSelect(pageKey, [{ before: now, after: annotation }])
  }
}

const parseChange = ({ before, after }: RecordChange): RecordChange => ({
  ...(before && { before: parseAnnotation(before) ?? before }),
  after: parseAnnotation(after) ?? undefined,
})

const readWork = async (key: string) => parseWork((await unfinishedWork.get(key))?.val)

/** Whatever nobody is at any more, one after the other. What isn't meant is left to others at the same moment. */
async function forWorkLeftBehind(
  isMeant: (work: UnfinishedWork) => boolean,
  use: (work: UnfinishedWork) => Promise<boolean> | boolean,
): Promise<void> {
  for (const key of (await unfinishedWork.getAllKeys()) as string[]) {
    const take = async () => {
      const work = await readWork(key)
      if (work && (await use(work))) await unfinishedWork.del(key)
    }
    // What is damaged must not keep the rest from coming back.
    const tryToTake = () => take().catch(reportError)
    const work = await readWork(key)
    if (!work || !isMeant(work)) continue
    if (navigator.locks) {
      await navigator.locks.request(workLockName(key), { ifAvailable: true }, (lock) => lock && tryToTake())
    } else await tryToTake()
  }
}

type LeftShape = NonNullable<UnfinishedWork['shape']>

/** Gives the shapes that were left behind to a tool. It answers whether it goes on with one, and keeps it from then on. */
export const resumeShape = (take: (shape: LeftShape) => boolean): Promise<void> =>
  forWorkLeftBehind(
    ({ shape }) => shape !== undefined,
    ({ shape }) => shape !== undefined && take(shape),
  )

async function finishAllWork(documentKey: DocumentKey): Promise<void> {
  const fetchAll = memoizeLast(() => fetchWholeIfCloud(documentKey.documentId))
  const findPage = ({ after }: RecordChange) =>
    getDocumentPages(documentKey.documentId)(getState()).find(({ id }) => id === after?.pageId)
  await forWorkLeftBehind(
    ({ changes = [] }) => changes.some(findPage),
    async ({ changes = [] }) => {
      // Only then it is certain what has become of it. Without a connection, what is here must do.
      await fetchAll().catch(() => undefined)
      for (const change of changes.map(parseChange)) {
        const page = findPage(change)
        if (page) await finishChange(pageKeyOf(documentKey, page), change)
      }
      await getPersistor()?.flush()
      return true
    },
  )
}

/** Puts on the document's pages what was half done when the browser, or another window, ended. */
export function useWorkLeftBehind(document: DocumentHandle | null): void {
  useEffect(() => {
    if (!document) return
    const { documentKey, initPromise } = document
    const finish = () => {
      // Its markups must be known. Whoever opens the document tells of a failure.
      initPromise.then(
        () => finishAllWork(documentKey).catch(reportError),
        () => undefined,
      )
    }
    finish()
    if (!navigator.locks) return
    window.addEventListener('focus', finish)
    return () => window.removeEventListener('focus', finish)
  }, [document])
}
