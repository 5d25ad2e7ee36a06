import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { checked, likeStart, orNull, soundRecords } from '@/core/store/stored-values'
import { hasFields, isListOf, isText } from '@/core/values/checks'
import { isPlainObject, mapValues } from '@/core/values/records'

type Stacks = NonNullable<NonNullable<RootState['canvasHistory']>['undo']>
type Stack = NonNullable<Stacks[string]>
type SavedStack = Readonly<Record<string, Stack[number]>>

const savedStacks = new WeakMap<Stack, SavedStack>()

/** By id: of a list, all steps would be saved again with every new one. */
function toSavedStack(stack: Stack | null): SavedStack | null {
  if (!stack) return null
  const known = savedStacks.get(stack)
  if (known) return known
  const saved = Object.fromEntries(stack.map((entry, index) => [entry.entryId ?? index, entry]))
  savedStacks.set(stack, saved)
  return saved
}

const isStep = hasFields({ documentKey: isPlainObject, changes: isListOf(isPlainObject), action: isText })

const toStack = orNull((saved) => Object.values(soundRecords(saved, checked<Stack[number]>(isStep))))

// Apart from the steps themselves: only this is needed before the first screen.
defineStore(store, {
  key: 'canvasHistory',
  initialState: {},
  persist: {
    save: ({ undo = {}, redo = {} }) => ({ undo: mapValues(undo, toSavedStack), redo: mapValues(redo, toSavedStack) }),
    load(stored) {
      const { undo, redo } = likeStart({ undo: {}, redo: {} }, stored)
      return { undo: mapValues(undo, toStack), redo: mapValues(redo, toStack) }
    },
  },
  // Each window takes back its own steps.
  reach: 'window',
})
