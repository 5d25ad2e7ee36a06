import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { checked, likeStart, orNull, soundRecords } from '@/core/store/stored-values'
import { hasFields, isText } from '@/core/values/checks'
import { isPlainObject, mapValues } from '@/core/values/records'

type Stacks = NonNullable<NonNullable<RootState['canvasHistory']>['undo']>
type Stack = NonNullable<Stacks[string]>
type Step = Stack[number]
type Change = Step['changes'][number]

/** Of a markup that was there before and after a step, only what differs is saved twice: a long stroke is a long text. */
interface SavedChange extends Change {
  readonly differs?: { readonly fields: object; readonly gone: readonly string[] }
}
/** By number: thousands of changes are written in parts. */
type SavedStep = Omit<Step, 'changes'> & { readonly changes: Readonly<Record<string, SavedChange>> }
type SavedStack = Readonly<Record<string, SavedStep>>

function toSavedChange(change: Change): SavedChange {
  const { before, after } = change
  if (!before || !after) return change
  const [old, now] = [before.annotation, after.annotation] as [object, object]
  const fields = Object.fromEntries(Object.entries(now).filter(([name, value]) => Reflect.get(old, name) !== value))
  const gone = Object.keys(old).filter((name) => !(name in now))
  const { annotation: _annotation, ...place } = after
  return { before, after: place as typeof after, differs: { fields, gone } }
}

function fromSavedChange({ differs, ...change }: SavedChange): Change {
  const { before, after } = change
  if (!differs || !before || !after) return change
  const annotation = { ...before.annotation, ...differs.fields }
  for (const name of differs.gone) Reflect.deleteProperty(annotation, name)
  return { before, after: { ...after, annotation } }
}

const savedSteps = new WeakMap<Step, SavedStep>()

function toSavedStep(step: Step): SavedStep {
  const known = savedSteps.get(step)
  if (known) return known
  const changes = Object.fromEntries(step.changes.map((change, index) => [index, toSavedChange(change)]))
  const saved = { ...step, changes } as SavedStep
  savedSteps.set(step, saved)
  return saved
}

// Earlier versions saved a list.
const fromSavedStep = ({ changes, ...step }: SavedStep): Step =>
  ({ ...step, changes: Object.values(changes).map(fromSavedChange) }) as unknown as Step

const savedStacks = new WeakMap<Stack, SavedStack>()

/** By id: of a list, all steps would be saved again with every new one. */
function toSavedStack(stack: Stack | null): SavedStack | null {
  if (!stack) return null
  const known = savedStacks.get(stack)
  if (known) return known
  const saved = Object.fromEntries(stack.map((entry, index) => [entry.entryId ?? index, toSavedStep(entry)]))
  savedStacks.set(stack, saved)
  return saved
}

const areChanges = (changes: unknown) =>
  typeof changes === 'object' && Object.values(changes ?? {}).every(isPlainObject)
const isStep = hasFields({ documentKey: isPlainObject, changes: areChanges, action: isText })

const toStack = orNull((saved) => Object.values(soundRecords(saved, checked<SavedStep>(isStep))).map(fromSavedStep))

// Apart from the steps themselves: only this is needed before the first screen.
export const historySlice = defineStore(store, {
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
