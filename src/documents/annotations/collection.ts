import { Z_ORDER_STEP } from '@/annotations/drawing-order'
import type { AnnotationRecord } from '@/annotations/records'
import type { QuarterTurns } from '@/core/geometry/angles'
import type { Matrix2D } from '@/core/geometry/matrices'
import type { EdgeRect } from '@/core/geometry/rectangles'
import { registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { getAtPath, setAtPath } from '@/core/store/state-paths'
import type { DocumentKey, PageKey } from '@/core/values/document-keys'
import { loadClipboard, loadMarkups, loadQueues } from './stored-markups'

type ById<T> = Readonly<Record<string, T>>
/** Any key of the document: only its `documentId` decides which entries are meant. */
type AnyDocumentKey = Pick<DocumentKey, 'documentId'>
type AnyPageKey = Pick<PageKey, 'documentId' | 'pageId'>

export type AnnotationMap = ById<AnnotationRecord>
export type DocumentAnnotations = ById<AnnotationMap>
/** Ids of deleted markups, oldest first, each once. */
type Queue = readonly string[] | null
type DocumentQueues = ById<Queue>

/** Properties that are edited together; which of them a markup has depends on its type. */
export type EditGroup =
  'outline' | 'fill' | 'text' | 'caption' | 'color' | 'link' | 'stamp' | 'measure' | 'measureOffsets' | 'strokeStyle'

export type EditedProperties = Readonly<Partial<AnnotationRecord>>

export interface EditionTransform {
  readonly matrix?: Matrix2D
  /** By markup id, where they don't all move alike. */
  readonly matrices?: Readonly<Record<string, Matrix2D>>
  /** The gripper or command that it comes from, for example "translate" or "scaleRC". */
  readonly name: string
  /** Leaves the markups of all other pages where they are. */
  readonly pageId?: string
}

/** What an edition in progress has changed so far. It shows on the selected markups, and is written when it ends. */
export interface Changeset extends Readonly<Partial<Record<EditGroup, EditedProperties>>> {
  /** Replaces a colour wherever the markup uses it. */
  readonly recolor?: { readonly from?: string; readonly to?: string }
  readonly transform?: EditionTransform
  /** Markups without an outline stay without one: others among them have it, and are meant. */
  readonly keepsUnlined?: boolean
}

/** Markups of one page as they were copied, with all that pasting them elsewhere needs. */
export interface ClipboardPayload {
  readonly isCut: boolean
  /** The whole record of the page that they come from. */
  readonly page: { readonly id: string }
  readonly turns: QuarterTurns
  readonly pageId: string
  readonly pageKey: PageKey
  /** Around all of them; empty for none. */
  readonly boundingBox: EdgeRect | Readonly<Record<string, never>>
  readonly annotations: readonly AnnotationRecord[]
  /** Their pictures were copied for the clipboard alone and go when something else is copied. */
  readonly cleanResourcesOnReplace?: boolean
}

/** Below a document's id stand the ids of its pages. */
declare module '@/core/store/root-state' {
  interface RootState {
    canvasAnnotationsCollection: ById<DocumentAnnotations> | null
    canvasAnnotationsDeletedQueue: ById<DocumentQueues> | null
    canvasAnnotationsChangesets?: ById<Changeset | null>
    /** Backs the system's clipboard up. */
    canvasAnnotationsClipboard?: ClipboardPayload | null
  }
}

// Each window has its own copy of the markups, and what they save is joined: whoever opens a document takes it from there.
registerStartValue('canvasAnnotationsCollection', null, { persist: { load: loadMarkups }, reach: 'window' })
registerStartValue('canvasAnnotationsDeletedQueue', null, { persist: { load: loadQueues }, reach: 'window' })
// An edition that was interrupted must not go on with whatever is selected next.
registerStartValue('canvasAnnotationsChangesets', undefined, { persist: false, reach: 'window' })
registerStartValue('canvasAnnotationsClipboard', undefined, { persist: { load: loadClipboard }, reach: 'window' })

type Path = readonly string[]
type PathOf<Key> = (key: Key, ...rest: string[]) => Path

export const documentPath =
  (rootKey: keyof RootState, ...prefix: string[]): PathOf<AnyDocumentKey> =>
  (key, ...rest) => [rootKey, ...prefix, key.documentId, ...rest]

export const pagePath =
  (path: PathOf<AnyDocumentKey>): PathOf<AnyPageKey> =>
  (key, ...rest) =>
    path(key, key.pageId, ...rest)

/** Reads and sets what the state holds for a document or a page. All that lies beside the path is shared. */
export function pathAccessors<T, Key>(path: PathOf<Key>) {
  return [
    (state: RootState, key: Key): T | null | undefined => getAtPath(state, path(key)),
    (state: RootState, key: Key, value: T | null): RootState => setAtPath(state, path(key), value),
  ] as const
}

/** Removes an entry of a document or a page; a state without the entry stays the same object. */
export function removeAtPath(state: RootState, path: Path): RootState {
  const parentPath = path.slice(0, -1)
  const key = path.at(-1) ?? ''
  const parent = getAtPath<Record<string, unknown> | null | undefined>(state, parentPath)
  if (!parent || !(key in parent)) return state
  const { [key]: _removed, ...rest } = parent
  return setAtPath(state, parentPath, rest)
}

export const annotationsCollectionPath = documentPath('canvasAnnotationsCollection')
const pageAnnotationsPath = pagePath(annotationsCollectionPath)

export const [getDocumentAnnotations, setDocumentAnnotations] = pathAccessors<DocumentAnnotations, AnyDocumentKey>(
  annotationsCollectionPath,
)

export const [getPageAnnotationMap, setPageAnnotations] = pathAccessors<AnnotationMap, AnyPageKey>(pageAnnotationsPath)

export const removePageAnnotations = (state: RootState, pageKey: AnyPageKey): RootState =>
  removeAtPath(state, pageAnnotationsPath(pageKey))

export const getAnnotation = (state: RootState, pageKey: AnyPageKey, id: string): AnnotationRecord | undefined =>
  getPageAnnotationMap(state, pageKey)?.[id]

export const setAnnotation = (state: RootState, pageKey: AnyPageKey, record: AnnotationRecord): RootState =>
  setAtPath(state, pageAnnotationsPath(pageKey, record.id), record)

/** Puts a new markup on top of the page. Links that the server found lie above everything and don't count. */
export const nextZOrder =
  (pageKey: AnyPageKey) =>
  (state: RootState): number => {
    const orders = Object.values(getPageAnnotationMap(state, pageKey) ?? {})
      .filter(({ isAutoGenerated }) => !isAutoGenerated)
      .map(({ zOrder }) => zOrder ?? 0)
    return orders.length > 0 ? orders.reduce((a, b) => Math.max(a, b)) + Z_ORDER_STEP : 0
  }

/** It must not grow without bound: the oldest ids go first. */
export const MAX_QUEUE_LENGTH = 5000

const deletedQueuePath = documentPath('canvasAnnotationsDeletedQueue')
export const [getDocumentDeletedQueues, setDocumentDeletedQueues] = pathAccessors<DocumentQueues, AnyDocumentKey>(
  deletedQueuePath,
)
const [getQueue, setQueue] = pathAccessors<readonly string[], AnyPageKey>(pagePath(deletedQueuePath))
export const getDeletedQueue = getQueue
export const setDeletedQueue = (state: RootState, pageKey: AnyPageKey, ids: Queue): RootState =>
  setQueue(state, pageKey, ids && ids.length > MAX_QUEUE_LENGTH ? ids.slice(-MAX_QUEUE_LENGTH) : ids)

/** Stands for no changeset; compared by identity. */
export const EMPTY_CHANGESET: Changeset = Object.freeze({})

export const [getChangesetOrNull, setChangeset] = pathAccessors<Changeset, AnyDocumentKey>(
  documentPath('canvasAnnotationsChangesets'),
)

export const getChangeset = (state: RootState, documentKey: AnyDocumentKey): Changeset =>
  getChangesetOrNull(state, documentKey) ?? EMPTY_CHANGESET

const LOOKS = new Set<string>([
  'outline',
  'keepsUnlined',
  'fill',
  'color',
  'strokeStyle',
  'recolor',
] satisfies (keyof Changeset)[])

/** Such an edition moves nothing, so frames and handles needn't follow it at every step of the hand. */
export const changesOnlyLook = (changeset: Changeset): boolean =>
  changeset !== EMPTY_CHANGESET && Object.keys(changeset).every((part) => LOOKS.has(part))

/** Ends the edition in progress on the document. */
export const clearChangeset = (state: RootState, documentKey: AnyDocumentKey): RootState =>
  getChangeset(state, documentKey) === EMPTY_CHANGESET ? state : setChangeset(state, documentKey, null)

export const getAnnotationsClipboard = (state: RootState): ClipboardPayload | null | undefined =>
  state.canvasAnnotationsClipboard

export const setAnnotationsClipboard = (state: RootState, payload: ClipboardPayload | null): RootState => ({
  ...state,
  canvasAnnotationsClipboard: payload,
})
