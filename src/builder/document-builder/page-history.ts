import { useSyncExternalStore } from 'react'
import { serialQueue } from '@/core/async/calls'
import { Listeners } from '@/core/messaging/listeners'
import { setUnsaved } from '@/core/storage/unsaved-work'
import { dispatch, getState } from '@/core/store/access'
import { uniqueValues } from '@/core/values/lists'
import { withDocument } from '@/documents/opening/document-handle'
import { forgetVirtualTitle } from '@/documents/operations/document-edits'
import { type InsertedPages, insertFilesAsPagesAction, type TitledSource } from '@/documents/operations/imported-pages'
import { duplicatePagesAction } from '@/documents/operations/new-pages'
import { freePageResource } from '@/documents/operations/page-files'
import { rotatePagesAction } from '@/documents/operations/page-operations'
import type { PageRecord } from '@/documents/store/page-records'
import type { PageHistory, PageStep, PageStepType } from '@/documents/store/page-steps'
import {
  addPages,
  deletePages,
  getDocumentPageIds,
  getDocumentPages,
  getPageById,
  getPageHistory,
  orderPages,
  rememberOnlyPageStep,
  rememberPageStep,
  turnPageStep,
} from '@/documents/store/pages-slice'
import type { NewPagesPlace } from '../new-document/blank-document/blank-fields'

const pageIdsOf = (documentId: string) => getDocumentPageIds(documentId)(getState())

function findPages(ids: readonly string[]): PageRecord[] {
  const pages = ids.flatMap((id) => getPageById(id)(getState()) ?? [])
  return pages.sort((a, b) => a.index - b.index)
}

// ---- order ----

/** Pages that the list doesn't name keep their places at the end. */
function putInOrder(documentId: string, wanted: readonly string[]): void {
  const before = pageIdsOf(documentId)
  const present = new Set(before)
  orderPages(documentId, uniqueValues([...wanted.filter((id) => present.has(id)), ...before]))
}

/** The pages together, in the order that they have, in front of another one or at the end */
export function movedPageIds(ids: readonly string[], moving: ReadonlySet<string>, before: string | null): string[] {
  const target = before === null ? ids.length : ids.indexOf(before)
  const isStaying = (id: string) => !moving.has(id)
  return [
    ...ids.slice(0, target).filter(isStaying),
    ...ids.filter((id) => moving.has(id)),
    ...ids.slice(target).filter(isStaying),
  ]
}

// ---- steps ----

type Take<Type extends PageStepType> = (
  documentId: string,
  step: PageStep<Type>,
) => PageStep | undefined | Promise<PageStep | undefined>

/** Each changes the pages and answers with the step that leads back; with none when there was nothing to change. */
const STEPS: { readonly [Type in PageStepType]: Take<Type> } = {
  addPages(documentId, { pages, expanded }) {
    const ids = [...pageIdsOf(documentId)]
    for (const page of pages) ids.splice(page.index, 0, page.id)
    addPages(documentId, pages)
    putInOrder(documentId, ids)
    return { type: 'deletePages', ids: pages.map(({ id }) => id), expanded }
  },
  deletePages(documentId, { ids, expanded }) {
    const pages = findPages(ids)
    if (pages.length === 0) return undefined
    deletePages(
      documentId,
      pages.map(({ id }) => id),
    )
    return { type: 'addPages', pages, expanded }
  },
  movePages(documentId, { ids, before }) {
    const order = pageIdsOf(documentId)
    const moving = new Set(ids)
    const next = movedPageIds(order, moving, before)
    if (next.every((id, index) => id === order[index])) return undefined
    putInOrder(documentId, next)
    const first = order.findIndex((id) => moving.has(id))
    const end = first + moving.size
    // Pages that stood apart find back by the whole order only.
    return order.slice(first, end).every((id) => moving.has(id))
      ? { type: 'movePages', ids, before: order[end] ?? null }
      : { type: 'orderPages', ids: order }
  },
  orderPages(documentId, { ids }) {
    const order = pageIdsOf(documentId)
    putInOrder(documentId, ids)
    return { type: 'orderPages', ids: order }
  },
  async rotatePages(documentId, step) {
    const ids = findPages(step.ids).map(({ id }) => id)
    await withDocument({ documentId }, (document) =>
      dispatch(rotatePagesAction(documentId, ids, step.quarterTurns, document)),
    )
    return { ...step, quarterTurns: step.quarterTurns === 1 ? -1 : 1 }
  },
}

const take = (documentId: string, step: PageStep) => (STEPS[step.type] as Take<PageStepType>)(documentId, step)

// ---- files that nobody needs ----

/** The files of all pages that are there or can come back */
function namedSources(documentId: string): Set<string | undefined> {
  const { undo, redo }: PageHistory = getPageHistory(documentId)(getState())
  const kept = [...undo, ...redo].flatMap((step) => (step.type === 'addPages' ? step.pages : []))
  return new Set([...getDocumentPages(documentId)(getState()), ...kept].map((page) => page.resourceReference?.id))
}

/** A step that can no longer be taken back frees the files that only it could bring back. */
function remember(documentId: string, step: PageStep, store = rememberPageStep): void {
  const before = namedSources(documentId)
  store(documentId, step)
  const after = namedSources(documentId)
  for (const id of before) {
    if (!id || after.has(id)) continue
    freePageResource(id).catch((failure) => console.warn('A file that no page needs was not deleted', failure))
  }
}

/** A step begins when the one before has ended, however quickly the keys come. */
const inTurn = serialQueue()

async function takeAndRemember(documentId: string, step: PageStep, store = rememberPageStep): Promise<void> {
  const reverse = await take(documentId, step)
  if (reverse) remember(documentId, reverse, store)
}

/** Changes the pages of a combined document so that it can be undone. */
export const changePagesWithHistory = inTurn(takeAndRemember)

/** These pages have done their service, and make room for the next document. Whoever still wants them undoes it. */
export async function clearBuilder(documentId: string, ids = pageIdsOf(documentId)): Promise<void> {
  await changePagesWithHistory(documentId, { type: 'deletePages', ids })
  forgetVirtualTitle(documentId)
}

/**
 * The document is made, and the next one has a history of its own: files of all former ones would fill the disk. Its pages can
 * still be brought back.
 */
export const endDocument = inTurn(async (documentId: string, ids: readonly string[]): Promise<void> => {
  await takeAndRemember(documentId, { type: 'deletePages', ids }, rememberOnlyPageStep)
  forgetVirtualTitle(documentId)
})

/** Takes the last step back, or again. Answers with the step that would reverse this. */
export const applyPageHistory = inTurn(
  async (documentId: string, from: keyof PageHistory): Promise<PageStep | undefined> => {
    const step = getPageHistory(documentId)(getState())[from].at(-1)
    if (!step) return undefined
    // What is no longer there to be changed makes way for the step before.
    const reverse = (await take(documentId, step)) ?? step
    turnPageStep(documentId, from, reverse)
    return reverse
  },
)

/** Copies behind the last of the pages; answers with those of pages that are shown one by one. */
export const duplicatePagesWithHistory = inTurn(
  async (
    documentId: string,
    ids: readonly string[],
    expanded: ReadonlySet<string> = new Set(),
  ): Promise<readonly string[]> => {
    const sources = findPages(ids).map(({ id }) => id)
    const copies = await withDocument({ documentId }, (document) =>
      dispatch(duplicatePagesAction(documentId, sources, document)),
    )
    const copyIds = copies.map(({ id }) => id)
    putInOrder(documentId, pageIdsOf(documentId))
    const expandedCopies = copyIds.filter((_, index) => expanded.has(sources[index] ?? ''))
    remember(documentId, { type: 'deletePages', ids: copyIds, expanded: expandedCopies })
    return expandedCopies
  },
)

// ---- files ----

const placePages = inTurn(async (documentId: string, pages: readonly PageRecord[], findStart: () => number) => {
  const start = findStart()
  await takeAndRemember(documentId, {
    type: 'addPages',
    pages: pages.map((page, position) => ({ ...page, index: start + position })),
  })
})

/** So many calls are reading files. That goes on while the builder isn't on the screen. */
let reading = 0
const listeners = new Listeners()

function changeReading(by: 1 | -1): void {
  reading += by
  // Their pages are kept, but not the way there.
  setUnsaved('files on their way into the builder', reading > 0)
  listeners.trigger()
}

export const useIsReadingFiles = (): boolean => useSyncExternalStore(listeners.add, () => reading > 0)

interface AddFilesOptions {
  /** Beside which page they go; by default, and if it has gone when they are read, at the end */
  readonly place?: NewPagesPlace | undefined
  /** Files that can't be read are left out; without it, nothing is added then. */
  readonly onFileFailure?: ((file: File, failure: unknown) => void) | undefined
}

/** Makes pages of files, which are one step in the history. */
export async function addToVirtualDocument(
  documentId: string,
  source: readonly TitledSource[] | Promise<readonly TitledSource[]>,
  { place, onFileFailure }: AddFilesOptions = {},
): Promise<InsertedPages> {
  const findStart = () => {
    const ids = pageIdsOf(documentId)
    const found = ids.indexOf(place?.pageId ?? '')
    if (found < 0) return ids.length
    return place?.placement === 'before' ? found : found + 1
  }
  changeReading(1)
  try {
    const files = await source
    const options = { withSetUiProps: true, dryRun: true, onFileFailure }
    const added = await dispatch(insertFilesAsPagesAction({ documentId }, files, findStart() - 1, options))
    if (added.pages.length > 0) await placePages(documentId, added.pages, findStart)
    return added
  } finally {
    changeReading(-1)
  }
}
