import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { clearUserData, store } from '@/core/store/store'
import { recordParser, soundRecords } from '@/core/store/stored-values'
import { isFlag, isListOf, isOneOf, isText } from '@/core/values/checks'
import { deepEqual } from '@/core/values/deep-equal'
import { uniqueValues } from '@/core/values/lists'

/** Where a document is to be. Out of the trash, "gone" is for good. */
type Place = 'list' | 'trash' | 'gone'

/** What is to become of a document, and the server hasn't done yet */
export interface DocumentWish {
  readonly place?: Place | undefined
  /** The server hasn't heard of its deletion, and only what lies in the trash goes for good. */
  readonly isTrashUnsent?: boolean | undefined
  readonly added?: readonly string[] | undefined
  readonly removed?: readonly string[] | undefined
}

type Wishes = Readonly<Record<string, DocumentWish>>

declare module '@/core/store/root-state' {
  interface RootState {
    documentWishes?: Wishes
  }
}

const parseWish = recordParser<DocumentWish>({
  place: isOneOf('list', 'trash', 'gone'),
  isTrashUnsent: isFlag,
  added: isListOf(isText),
  removed: isListOf(isText),
})

/**
 * Thousands of documents can be deleted, restored or tagged in one go. Whatever ends the page in the middle, the rest
 * follows.
 */
const slice = defineStore(store, {
  key: 'documentWishes',
  initialState: {} as Wishes,
  persist: { load: (stored) => soundRecords(stored, parseWish) },
  reach: 'windows',
})
slice.handleExternalAction(
  clearUserData,
  slice.mapState(() => ({})),
)

const without = (wishes: Wishes, ids: ReadonlySet<string>): Wishes =>
  Object.fromEntries(Object.entries(wishes).filter(([id]) => !ids.has(id)))

/** The last wish holds: a document that is restored before it was deleted stays. */
export const wishForPlace = slice.defineSliceAction('place', (wishes, ids: readonly string[], place: Place) => ({
  ...wishes,
  ...Object.fromEntries(
    ids.map((id) => [id, { ...wishes[id], place, isTrashUnsent: place === 'gone' && wishes[id]?.place === 'trash' }]),
  ),
}))

const joined = (before: readonly string[] = [], more: readonly string[], less: readonly string[]) =>
  uniqueValues([...before, ...more]).filter((tag) => !less.includes(tag))

export const wishForTags = slice.defineSliceAction(
  'tags',
  (wishes, ids: readonly string[], added: readonly string[], removed: readonly string[]) => ({
    ...wishes,
    ...Object.fromEntries(
      ids.map((id) => [
        id,
        {
          ...wishes[id],
          added: joined(wishes[id]?.added, added, removed),
          removed: joined(wishes[id]?.removed, removed, added),
        },
      ]),
    ),
  }),
)

/** The server's tags of a document, with what is wished for and may not have been there yet when it told them. */
export function withWishedTags(state: RootState, id: string, tags: readonly string[]): readonly string[] {
  const { added = [], removed = [] } = slice.getState(state)[id] ?? {}
  return joined(tags, added, removed)
}

/** These were carried out or refused. What was wished for since still holds. Other windows have copies of them. */
export const forgetWishes = slice.defineSliceAction('forget', (wishes, done: Wishes) => {
  const settled = Object.keys(done).filter((id) => deepEqual(wishes[id], done[id]))
  return without(wishes, new Set(settled))
})

export const getDocumentWishes = (state: RootState): Wishes => slice.getState(state)
