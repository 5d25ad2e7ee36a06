import { parseAnnotation } from '@/annotations/parse-record'
import type { AnnotationRecord } from '@/annotations/records'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { clearUserData, store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { type Check, isFlag, isListOf, isNumber, isText } from '@/core/values/checks'
import { uniqueValues } from '@/core/values/lists'
import { ownValue, pick, recordsById } from '@/core/values/records'

/** Markups that the user saved under a name, to place them again */
export interface LibraryMarkup {
  readonly id: string
  /** Becomes the subject of whatever is placed. */
  readonly name: string
  readonly tags: readonly string[]
  /** Names the content: a markup that is imported twice is known by it. */
  readonly eTag: string
  /** New with every change; tells whether the server has another one. */
  readonly revision: string
  readonly lastModifiedAt: number
  readonly annotations: readonly AnnotationRecord[]
  readonly [further: string]: unknown
}

interface LibraryFetch {
  readonly status?: 'inProgress' | 'success' | 'offline' | 'error'
  /** In seconds */
  readonly at?: number
  /** Why the server refuses, in its own word */
  readonly reason?: string | undefined
}

type Unsent = true | readonly string[]

interface MarkupsState {
  readonly fetch: LibraryFetch
  readonly collection: Readonly<Record<string, LibraryMarkup>>
  /** What the server doesn't know yet: the fields that were changed, or all. No closed window loses it. */
  readonly unsent: Readonly<Record<string, Unsent>>
  readonly deletedUnsent: Readonly<Record<string, true>>
  /** Placed lately, the last one at the end */
  readonly recent: readonly string[]
}

declare module '@/core/store/root-state' {
  interface RootState {
    markups?: MarkupsState
  }
}

/** What the server takes */
export const MOST_IN_NAME = 255
export const MOST_IN_TAG = 100
export const normalizeTag = (text: string): string => text.replace(/\s+/g, ' ').trim()

const EMPTY: MarkupsState = { fetch: {}, collection: {}, unsent: {}, deletedUnsent: {}, recent: [] }

const parseMarkup = recordParser<LibraryMarkup>(
  {
    id: isText,
    name: isText,
    tags: isListOf(isText),
    eTag: isText,
    revision: isText,
    lastModifiedAt: isNumber,
    annotations: isListOf((annotation) => parseAnnotation(annotation) !== undefined),
  },
  'id',
  'annotations',
)

const slice = defineStore(store, {
  key: 'markups',
  initialState: EMPTY,
  persist: {
    // A refresh ends with its window.
    save: (state) => ({ ...state, fetch: {} }),
    load(stored) {
      const state = likeStart(EMPTY, stored)
      const marks = <Mark>(all: Readonly<Record<string, Mark>>, isMark: Check = isFlag) =>
        soundRecords(all, (mark) => (isMark(mark) ? (mark as Mark) : undefined))
      return {
        fetch: {},
        collection: soundRecords(state.collection, parseMarkup),
        unsent: marks(state.unsent, (mark) => isFlag(mark) || isListOf(isText)(mark)),
        deletedUnsent: marks(state.deletedUnsent),
        recent: state.recent.filter((id) => isText(id)),
      }
    },
  },
  reach: 'windows',
})

const without = <T>(record: Readonly<Record<string, T>>, ids: readonly string[]): Readonly<Record<string, T>> => {
  const gone = new Set(ids)
  return Object.fromEntries(Object.entries(record).filter(([id]) => !gone.has(id)))
}
const marked = (ids: readonly string[]) => Object.fromEntries(ids.map((id) => [id, true as const]))

const joined = (before: Unsent | undefined, changed: readonly string[] | undefined, isKnown: boolean): Unsent =>
  changed && isKnown && before !== true ? uniqueValues([...(before ?? []), ...changed]) : true

/** Of markups that are there already, `changed` names the fields that are new. */
export const putMarkups = slice.defineSliceAction(
  'setItemList',
  (state, markups: readonly LibraryMarkup[], changed?: readonly string[]) => {
    const ids = markups.map(({ id }) => id)
    const unsent = ids.map((id) => [id, joined(state.unsent[id], changed, Boolean(state.collection[id]))])
    return {
      ...state,
      collection: { ...state.collection, ...recordsById(markups) },
      unsent: { ...state.unsent, ...Object.fromEntries(unsent) },
      deletedUnsent: without(state.deletedUnsent, ids),
    }
  },
)
export const removeMarkups = slice.defineSliceAction('removeItems', (state, ids: readonly string[]) => ({
  ...state,
  collection: without(state.collection, ids),
  unsent: without(state.unsent, ids),
  deletedUnsent: { ...state.deletedUnsent, ...marked(ids) },
}))
/** Those that were changed while they were sent stay marked. */
export const markSent = slice.defineSliceAction(
  'markSent',
  (state, sent: Readonly<Record<string, string>>, deleted: readonly string[]) => ({
    ...state,
    unsent: without(
      state.unsent,
      Object.keys(sent).filter((id) => state.collection[id]?.revision === sent[id]),
    ),
    deletedUnsent: without(state.deletedUnsent, deleted),
  }),
)
/** Each window refreshes by itself: one that is closed meanwhile would leave the others waiting for its answer. */
export const setFetch = slice.defineSliceAction('setFetchUser', (state, fetch: LibraryFetch) => ({ ...state, fetch }), {
  noBroadcast: true,
})
/** The server's word holds for all that isn't on its way there. */
export const setFromFetch = slice.defineSliceAction('setFromFetch', (state, markups: readonly LibraryMarkup[]) => {
  const listed = recordsById(markups)
  const own = getUnsent(state).flatMap((markup) => {
    const changed = state.unsent[markup.id]
    if (changed === true || !changed) return [markup]
    const theirs = listed[markup.id]
    // What another device has deleted has gone.
    return theirs ? [{ ...theirs, ...pick(markup, [...changed, 'revision', 'lastModifiedAt']) }] : []
  })
  return { ...state, collection: { ...without(listed, Object.keys(state.deletedUnsent)), ...recordsById(own) } }
})
export const setRecent = slice.defineSliceAction('setRecent', (state, recent: readonly string[]) => ({
  ...state,
  recent,
}))
slice.handleExternalAction(
  clearUserData,
  slice.mapState(() => EMPTY),
)

export const getLibrary = (state: RootState): MarkupsState => slice.getState(state)
export const getMarkups = (state: RootState) => getLibrary(state).collection
export const getMarkup =
  (id: string) =>
  (state: RootState): LibraryMarkup | null =>
    ownValue(getMarkups(state), id) ?? null
export const getMarkupsFetch = (state: RootState): LibraryFetch => getLibrary(state).fetch
export const getRecentMarkups = (state: RootState): readonly string[] => getLibrary(state).recent
export const getUnsent = ({ collection, unsent }: MarkupsState) =>
  Object.keys(unsent).flatMap((id) => collection[id] ?? [])
/** Whether signing out would lose something */
export const hasUnsentMarkups = (state: RootState): boolean => getUnsent(getLibrary(state)).length > 0
