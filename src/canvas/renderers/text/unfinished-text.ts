import { useEffect } from 'react'
import { parseAnnotation } from '@/annotations/parse-record'
import type { AnnotationRecord } from '@/annotations/records'
import { createDeferred } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { useLatestRef } from '@/core/hooks/values'
import { getPersistor, getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { unfinishedTexts } from '@/documents/annotations/unfinished-texts'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { fetchWholeIfCloud } from '@/documents/operations/cloud-documents'
import { getDocumentPages, getPageById } from '@/documents/store/pages-slice'
import { applyEdition } from '@/sync/annotation-edition'
import {
  canvasPageAnnotationsCreate,
  canvasPageAnnotationsReplaceNoSelect,
} from '@/sync/annotation-intents/page-intents'
import { withComputedBounds } from '../annotation-bounds'

/** Shorter than it takes to press another key */
const SAVE_INTERVAL_MS = 100

/** As long as it is held, somebody still writes. */
const lockName = (key: string): string => `unfinished text ${key}`

function keepText(read: () => AnnotationRecord | null): () => void {
  const key = newId()
  const userId = getCurrentUserId(getState())
  const end = createDeferred<void>()
  navigator.locks?.request(lockName(key), () => end.promise).catch(reportError)
  let saved: string | undefined
  const timer = setInterval(() => {
    const text = JSON.stringify(read())
    if (text === saved) return
    saved = text
    // When nothing can be saved, the user hears it from the state.
    unfinishedTexts.set(key, text).catch(() => undefined)
  }, SAVE_INTERVAL_MS)
  return () => {
    clearInterval(timer)
    const text = read()
    const forget = async () => {
      // The document has gone from here under the writer's hands: with it, the words may come back. After a sign-out,
      // nothing stays.
      const isSameUser = userId === getCurrentUserId(getState())
      if (isSameUser && text?.pageId && !getPageById(text.pageId)(getState())) {
        return unfinishedTexts.set(key, JSON.stringify(text))
      }
      // Not before the markup is safe
      await getPersistor()?.flush()
      await unfinishedTexts.del(key)
    }
    forget()
      .catch(() => undefined)
      .finally(() => end.resolve())
  }
}

/** Keeps a markup while somebody writes in it: as it will be, or null when nobody does. */
export function useKeptText(text: AnnotationRecord | null): void {
  const latest = useLatestRef(text)
  const isWritten = Boolean(text?.content?.trim())
  useEffect(() => (isWritten ? keepText(() => latest.current) : undefined), [isWritten, latest])
}

async function putOnPage(pageKey: PageKey, { placeholder: _hint, ...text }: AnnotationRecord): Promise<void> {
  const markups = getPageAnnotationMap(getState(), pageKey) ?? {}
  const { id, content = '', matrix, geometry } = text
  const before = markups[id]
  if (before) {
    const after = applyEdition(before, { text: { content } }, getPageById(pageKey.pageId)(getState())?.dimensions)
    if (after !== before) await canvasPageAnnotationsReplaceNoSelect(pageKey, [{ before, after }])
    return
  }
  // The browser may have ended just after the words had become a markup.
  const isThere = Object.values(markups).some(
    (markup) => markup.content === content && deepEqual([markup.matrix, markup.geometry], [matrix, geometry]),
  )
  if (!isThere) await canvasPageAnnotationsCreate(pageKey, withComputedBounds(text))
}

async function bringBack(documentKey: DocumentKey, key: string): Promise<void> {
  const text = parseAnnotation(JSON.parse((await unfinishedTexts.get(key))?.val ?? 'null'))
  const page = getDocumentPages(documentKey.documentId)(getState()).find(({ id }) => id === text?.pageId)
  if (!text || !page) return
  await putOnPage(pageKeyOf(documentKey, page), text)
  await getPersistor()?.flush()
  await unfinishedTexts.del(key)
}

async function bringBackTexts(documentKey: DocumentKey): Promise<void> {
  const keys = (await unfinishedTexts.getAllKeys()) as string[]
  // Only then it is certain which words have become a markup. Without a connection, what is here must do.
  if (keys.length > 0) await fetchWholeIfCloud(documentKey.documentId).catch(() => undefined)
  for (const key of keys) {
    // Damaged words must not keep the others from coming back.
    const bringItBack = () => bringBack(documentKey, key).catch(reportError)
    if (navigator.locks) {
      await navigator.locks.request(lockName(key), { ifAvailable: true }, (lock) => lock && bringItBack())
    } else await bringItBack()
  }
}

/** Puts on the document's pages what was being written when the browser ended. */
export function useUnfinishedTexts(document: DocumentHandle | null): void {
  useEffect(() => {
    // Its markups must be known. Whoever opens the document tells of a failure.
    document?.initPromise.then(
      () => bringBackTexts(document.documentKey).catch(reportError),
      () => undefined,
    )
  }, [document])
}
