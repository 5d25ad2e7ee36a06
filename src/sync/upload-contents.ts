import { unwrapReference } from '@/annotations/records'
import { retry } from '@/core/async/calls'
import { hasStatus } from '@/core/errors'
import { getState } from '@/core/store/access'
import { deepEqual } from '@/core/values/deep-equal'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { uniqueValues } from '@/core/values/lists'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import {
  BOOKMARK_ACTIONS,
  bookmarkToApi,
  fetchDocumentBookmarks,
  postBookmarkActions,
} from '@/documents/operations/bookmark-requests'
import { customLayersInOrder } from '@/documents/operations/layer-operations'
import {
  createLayerOnServer,
  deleteLayerOnServer,
  fetchDocumentLayers,
  layerToApi,
} from '@/documents/operations/layer-requests'
import {
  addPageCommand,
  deletePageCommand,
  postPageCommands,
  updatePageCommand,
} from '@/documents/operations/page-commands'
import { calibrationOf, getCalibrations, putCalibration } from '@/documents/operations/page-scale-requests'
import { type BookmarkRecord, selectDocumentBookmarks } from '@/documents/store/bookmarks'
import type { DocumentWithPagesApiRecord, SentDetails } from '@/documents/store/document-records'
import { changeDocument, findDocument } from '@/documents/store/documents-slice'
import { isCustomLayer, type LayerRecord } from '@/documents/store/layers'
import { type PageRecord, pageToApi } from '@/documents/store/page-records'
import { type CalibrationRecord, getPageScale } from '@/documents/store/page-scales'
import { getDocumentPages, getPageById } from '@/documents/store/pages-slice'
import { patchDocument, setDocumentTags } from '@/services/document-requests'

/** Gives what is to be sent, if the server lacks anything of its kind. */
export type Sender = () => (() => Promise<unknown>) | undefined

/** Hears of what the server can't take. All else goes on. */
export type Refuse = (what: string) => void

export type DocumentOnServer = DocumentWithPagesApiRecord['document']

export const getPageKeys = (id: string): PageKey[] =>
  getDocumentPages(id)(getState()).map((page) => pageKeyOf({ documentId: id }, page))

/** Whether the server has it just so. It may know more of it, and leaves out what is empty. */
export function isStoredAs(wanted: object, stored: object): boolean {
  const sent = JSON.parse(JSON.stringify(wanted)) as object
  return Object.entries(sent).every(([field, value]) => deepEqual(value ?? null, Reflect.get(stored, field) ?? null))
}

/** Whoever has written a lot by hand has more than the server takes from one person in a few seconds. */
const IN_PORTIONS = { attempts: Infinity, timeout: 3000, abortOn: (failure: unknown) => !hasStatus(failure, 429) }

/** An answer holds for all that was sent together, though only one may be at fault: that one is looked for. */
export async function sendTogether<T>(
  items: readonly T[],
  send: (items: readonly T[]) => Promise<unknown>,
  refuse: (item: T) => void,
): Promise<void> {
  const [first] = items
  if (first === undefined) return
  try {
    await retry(() => send(items), IN_PORTIONS)
  } catch (failure) {
    if (!hasStatus(failure, 400, 413, 422)) throw failure
    if (items.length === 1) {
      console.error('The server refused a part of a document', failure)
      return refuse(first)
    }
    const middle = items.length >> 1
    await sendTogether(items.slice(0, middle), send, refuse)
    await sendTogether(items.slice(middle), send, refuse)
  }
}

interface Kind<T> {
  /** What the server had as the upload began, or went on */
  readonly stored: readonly T[]
  readonly read: () => readonly T[]
  /** In this form, both are compared. */
  readonly toApi: (item: T) => object
  readonly nameOf: (item: T) => string
  /** So many go together. */
  readonly most: number
  readonly send: (items: readonly T[]) => Promise<unknown>
  readonly remove?: (items: readonly T[]) => Promise<unknown>
}

const byId = <T extends { readonly id: string }>(items: readonly T[]): Map<string, T> =>
  new Map(items.map((item) => [item.id, item]))

/**
 * What the server has, as far as it is to be brought to what is here. Where it has lost something, others may go on there
 * already: only what it lacks goes there.
 */
function asKnown<T extends { readonly id: string }>(
  id: string,
  stored: readonly T[],
  here: readonly T[],
): readonly T[] {
  if (findDocument(id)?.lostSince === undefined) return stored
  const ids = new Set(stored.map((item) => item.id))
  return here.filter((item) => ids.has(item.id))
}

/** Brings the things of a kind on the server to what they are here. */
function createSender<T extends { readonly id: string }>(id: string, kind: Kind<T>, refuse: Refuse): Sender {
  const known = byId(asKnown(id, kind.stored, kind.read()))
  const sentIds = () => findDocument(id)?.sentPartIds ?? []
  const remember = (items: readonly T[]) => {
    const ids = items.map((item) => item.id)
    if (ids.length > 0) changeDocument(id, { sentPartIds: uniqueValues([...sentIds(), ...ids]) })
  }
  if (kind.remove) remember(kind.read())
  const isKnown = (item: T): boolean => {
    const stored = known.get(item.id)
    return stored === item || (stored !== undefined && isStoredAs(kind.toApi(item), kind.toApi(stored)))
  }
  return () => {
    const here = kind.read()
    const ids = new Set(here.map(({ id }) => id))
    const changed = here.filter((item) => !isKnown(item))
    // What somebody has added on another device stays.
    const gone = kind.remove ? sentIds().flatMap((sentId) => (ids.has(sentId) ? [] : (known.get(sentId) ?? []))) : []
    if (changed.length + gone.length === 0) return undefined
    return async () => {
      if (kind.remove) remember(changed)
      if (gone.length > 0) await kind.remove?.(gone)
      for (const { id } of gone) known.delete(id)
      for (let from = 0; from < changed.length; from += kind.most) {
        const some = changed.slice(from, from + kind.most)
        await sendTogether(some, kind.send, (item) => refuse(kind.nameOf(item)))
        for (const item of some) known.set(item.id, item)
      }
    }
  }
}

// ---- the document and its pages ----

export function detailSender(id: string, { title, tags }: DocumentOnServer): Sender {
  const { role = 'owner', title: titleHere, sentDetails } = findDocument(id) ?? {}
  const remember = (details: SentDetails) => {
    changeDocument(id, { sentDetails: details })
    return details
  }
  // Only its owner names a document.
  let known = sentDetails ?? remember({ title: (role === 'owner' ? title : titleHere) ?? '', tags: tags ?? [] })
  return () => {
    const now = { title: findDocument(id)?.title || known.title, tags: findDocument(id)?.tags ?? [] }
    const AddTags = now.tags.filter((tag) => !known.tags.includes(tag))
    const RemoveTags = known.tags.filter((tag) => !now.tags.includes(tag))
    const hasTags = AddTags.length + RemoveTags.length > 0
    if (now.title === known.title && !hasTags) return undefined
    return async () => {
      if (now.title !== known.title) await patchDocument({ documentId: id }, { title: now.title })
      if (hasTags) await setDocumentTags({ documentId: id }, { AddTags, RemoveTags })
      known = remember(now)
    }
  }
}

/** The files of new pages go first. */
export function pageSender(
  id: string,
  { pages: stored }: DocumentOnServer,
  sendFiles: (pages: readonly PageRecord[]) => Promise<void>,
): Sender {
  const toSend = (page: PageRecord) => ({ ...pageToApi(page, id), revision: undefined })
  const here = getDocumentPages(id)(getState()).map(toSend)
  const known = new Map<string, object>(asKnown(id, stored, here).map((page) => [page.id, page]))
  const revisions = new Map(stored.map((page) => [page.id, page.revision ?? 1]))
  return () => {
    const pages = getDocumentPages(id)(getState())
    const ids = new Set(pages.map((page) => page.id))
    const changed = pages.filter((page) => !isStoredAs(toSend(page), known.get(page.id) ?? {}))
    const sentPageIds = findDocument(id)?.sentPageIds ?? []
    // What somebody has added on another device stays.
    const gone = sentPageIds.filter((pageId) => !ids.has(pageId) && known.has(pageId))
    if (changed.length + gone.length === 0) return undefined
    return async () => {
      await sendFiles(changed)
      changeDocument(id, { sentPageIds: uniqueValues([...sentPageIds, ...changed.map((page) => page.id)]) })
      await postPageCommands(id, [
        ...changed.map((page) =>
          known.has(page.id) ? updatePageCommand(page, id, revisions.get(page.id)) : addPageCommand(page, id),
        ),
        // Last: a document is never without pages.
        ...gone.map((pageId) => deletePageCommand({ id: pageId, index: 0, revision: revisions.get(pageId) ?? 1 })),
      ])
      for (const page of changed) {
        known.set(page.id, toSend(page))
        revisions.set(page.id, (revisions.get(page.id) ?? 0) + 1)
      }
      for (const pageId of gone) known.delete(pageId)
    }
  }
}

// ---- layers, bookmarks, scales ----

export async function layerSender(id: string, refuse: Refuse): Promise<Sender> {
  const stored = await fetchDocumentLayers({ documentId: id })
  const kind: Kind<LayerRecord> = {
    stored: (stored ?? []).filter(isCustomLayer),
    read: () => customLayersInOrder({ documentId: id }, getState()),
    toApi: layerToApi,
    nameOf: ({ label }) => `the layer “${label}”`,
    most: 1,
    send: (layers) => Promise.all(layers.map((layer) => createLayerOnServer({ documentId: id }, layer))),
    remove: (layers) => Promise.all(layers.map((layer) => deleteLayerOnServer({ documentId: id }, layer.id))),
  }
  return createSender(id, kind, refuse)
}

const MOST_BOOKMARKS = 200

export async function bookmarkSender(id: string, refuse: Refuse): Promise<Sender> {
  const kind: Kind<BookmarkRecord> = {
    stored: await fetchDocumentBookmarks(id),
    read: () => selectDocumentBookmarks(getState(), id),
    toApi: bookmarkToApi,
    nameOf: ({ title }) => `the bookmark “${title}”`,
    most: MOST_BOOKMARKS,
    send: (bookmarks) => postBookmarkActions(id, bookmarks, BOOKMARK_ACTIONS.ADD),
    async remove(bookmarks) {
      for (let from = 0; from < bookmarks.length; from += MOST_BOOKMARKS)
        await postBookmarkActions(id, bookmarks.slice(from, from + MOST_BOOKMARKS), BOOKMARK_ACTIONS.DELETE)
    },
  }
  return createSender(id, kind, refuse)
}

interface ScaleOfPage {
  /** The page's */
  readonly id: string
  readonly calibration: CalibrationRecord
}

/** Measurements may have had a scale of their own before their page had one. */
function findScale({ documentId, pageId }: PageKey): ScaleOfPage | undefined {
  const state = getState()
  const markups = Object.values(getPageAnnotationMap(state, { documentId, pageId }) ?? {})
  const scale = getPageScale(state, pageId) ?? markups.map((markup) => unwrapReference(markup)?.scale).find(Boolean)
  return scale && { id: pageId, calibration: calibrationOf(scale) }
}

export async function scaleSender(id: string, refuse: Refuse): Promise<Sender> {
  const { calibrations } = await getCalibrations({ documentId: id })
  const kind: Kind<ScaleOfPage> = {
    stored: Object.entries(calibrations).map(([pageId, calibration]) => ({ id: pageId, calibration })),
    read: () => getPageKeys(id).flatMap((pageKey) => findScale(pageKey) ?? []),
    toApi: ({ calibration }) => calibration,
    nameOf: ({ id: pageId }) => `the scale of page ${(getPageById(pageId)(getState())?.index ?? 0) + 1}`,
    most: 1,
    send: (scales) =>
      Promise.all(scales.map(({ id: pageId, calibration }) => putCalibration({ pageId, documentId: id }, calibration))),
  }
  return createSender(id, kind, refuse)
}
