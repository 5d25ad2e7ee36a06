import { trackEvent } from '@/account/usage-events'
import { type AnnotationRecord, isOnlyInFile } from '@/annotations/records'
import { serialQueue } from '@/core/async/calls'
import { Listeners } from '@/core/messaging/listeners'
import { createTabChannel } from '@/core/messaging/tab-channel'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { setAtPath, updateAtPath } from '@/core/store/state-paths'
import { type DocumentKey, isMultiBookDocumentKey, type PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { isOfThisDevice } from '../store/document-records'
import { findDocument, getDocumentById } from '../store/documents-slice'
import { changeLayer, removeLayer } from '../store/layers'
import { deletePages, getDocumentPageIds, getPageById } from '../store/pages-slice'
import { documentPath, getPageAnnotationMap, removeAtPath } from './collection'
import { historySlice } from './saved-history'

export interface AnnotationPlace {
  readonly pageKey: PageKey
  readonly annotation: AnnotationRecord
  /** The record that hides this markup's original in the PDF file. */
  readonly dereferenceId?: string
  /** The id that the markup had before it was removed; it comes back under a new one. */
  readonly fromAnnotation?: string
  /** The id that it shall have when it is added */
  readonly newId?: string | undefined
}

/** A markup before and after an edit; one side is absent when it was made or deleted. */
export interface AnnotationChange {
  readonly before?: AnnotationPlace | null | undefined
  readonly after?: AnnotationPlace | null | undefined
}

/** What an operation is called with; callers may add fields, which the history keeps for the replay. */
interface HistoryPayload {
  readonly documentKey: DocumentKey
  readonly changes?: readonly AnnotationChange[] | null | undefined
  readonly [option: string]: unknown
}

export interface HistoryEntry extends HistoryPayload {
  /** Applied, they undo or redo the step. */
  readonly changes: readonly AnnotationChange[]
  readonly createdAt: number
  /** The intent that replays the entry. */
  readonly action: string
  /** Tells the entry apart after its changes were rewritten. */
  readonly entryId?: string
}

export type HistoryStack = readonly HistoryEntry[]
/** Gives a stack with rewritten entries, for example when applying changes gave a markup a new id. */
export type HistoryUpdate = (entries: HistoryStack) => HistoryStack

export interface HistoryOptions {
  skipHistory?: boolean
  /** Names a step that goes on: all that is done under this name is taken back at once. */
  step?: string | undefined
}

export type HistoryOperation<R = unknown> = (
  documentKey: DocumentKey,
  payload: HistoryPayload,
  options?: HistoryOptions,
) => Promise<R | Record<string, never>>

/** Applies the changes; answers with the opposite ones. */
type HistoryHandler<R> = (payload: HistoryPayload) => Promise<{
  changes: readonly AnnotationChange[]
  result: R
  update?: HistoryUpdate | undefined
}>

/** Gives what takes back both a step and what it went on with. */
type StepJoiner = (step: readonly AnnotationChange[], later: readonly AnnotationChange[]) => readonly AnnotationChange[]

type StackName = 'undo' | 'redo'
type Stacks = Readonly<Record<string, HistoryStack | null>>

declare module '@/core/store/root-state' {
  interface RootState {
    /** The steps of each document, oldest first. */
    canvasHistory?: { readonly undo?: Stacks; readonly redo?: Stacks }
  }
  interface Intents {
    canvasHistoryBookUndo: (documentKey: DocumentKey) => Promise<void>
    canvasHistoryBookRedo: (documentKey: DocumentKey) => Promise<void>
    canvasHistoryBookUndoUpdate: (documentKey: DocumentKey, update: HistoryUpdate) => HistoryStack
    canvasHistoryBookRedoUpdate: (documentKey: DocumentKey, update: HistoryUpdate) => HistoryStack
    canvasHistoryBookUndoAdd: (documentKey: DocumentKey, entry: HistoryEntry) => void
    canvasHistoryBookRedoAdd: (documentKey: DocumentKey, entry: HistoryEntry) => void
    canvasHistoryBookRedoClear: (documentKey: DocumentKey) => void
  }
  interface CentralActions {
    canvasHistoryBookUndo: [documentKey: DocumentKey, entry: HistoryEntry]
    canvasHistoryBookRedo: [documentKey: DocumentKey, entry: HistoryEntry]
    canvasHistoryBookUndoUpdate: [documentKey: DocumentKey, entries: HistoryStack]
    canvasHistoryBookRedoUpdate: [documentKey: DocumentKey, entries: HistoryStack]
  }
}

export const MAX_HISTORY_LENGTH = 50

const stackPaths = { undo: documentPath('canvasHistory', 'undo'), redo: documentPath('canvasHistory', 'redo') }

const getStack = (state: RootState, name: StackName, { documentId }: Pick<DocumentKey, 'documentId'>): HistoryStack =>
  state.canvasHistory?.[name]?.[documentId] ?? []

const setStack = (state: RootState, name: StackName, key: DocumentKey, entries: HistoryStack | null): RootState =>
  setAtPath(state, stackPaths[name](key), entries)

type OperationTriple<N extends string, R> = readonly [name: N, operation: HistoryOperation<R>]

/**
 * Makes an operation undoable: three intents, which do it, undo it and redo it. Each applies its changes with the same
 * handler and notes the opposite ones on the other stack.
 */
export function withHistory<N extends string, R>({
  name,
  handler,
  join,
}: {
  name: N
  handler: HistoryHandler<R>
  join?: StepJoiner
}): readonly [OperationTriple<N, R>, OperationTriple<`${N}Undo`, R>, OperationTriple<`${N}Redo`, R>] {
  const operation =
    (kind: '' | 'Undo' | 'Redo'): HistoryOperation<R> =>
    async (documentKey, payload, { skipHistory = false, step } = {}) => {
      if (!payload.changes?.length) return {}
      const { changes, result, update } = await handler(payload)
      if (!skipHistory && changes.length > 0) {
        const opposite = kind === 'Undo' ? 'Redo' : 'Undo'
        const entry = {
          ...payload,
          changes,
          createdAt: Date.now(),
          action: `${name}${opposite}`,
          entryId: step ?? newId(),
        }
        if (join && step && hasStep(documentKey, step)) {
          canvasHistoryBookUndoUpdate(documentKey, (entries) => goOnWith(entries, entry, join))
        } else if (opposite === 'Undo') canvasHistoryBookUndoAdd(documentKey, entry)
        else canvasHistoryBookRedoAdd(documentKey, entry)
      }
      if (update) {
        canvasHistoryBookUndoUpdate(documentKey, update)
        canvasHistoryBookRedoUpdate(documentKey, update)
      }
      // Whoever does something new after an undo has left the old way.
      if (kind === '' && canRedo(payload.documentKey)(getState())) canvasHistoryBookRedoClear(payload.documentKey)
      return result
    }
  return [
    [name, operation('')],
    [`${name}Undo`, operation('Undo')],
    [`${name}Redo`, operation('Redo')],
  ]
}

const hasStep = (documentKey: DocumentKey, step: string): boolean =>
  getStack(getState(), 'undo', documentKey).some(({ entryId }) => entryId === step)

/** Nothing is left of a step whose end is as its beginning was. */
const goOnWith = (entries: HistoryStack, later: HistoryEntry, join: StepJoiner): HistoryStack =>
  entries.flatMap((entry) => {
    if (entry.entryId !== later.entryId) return entry
    const changes = join(entry.changes, later.changes)
    return changes.length > 0 ? { ...later, changes } : []
  })

/**
 * The documents whose steps a key reaches: its own or, for a combined view, those of its pages. What a reader can't do,
 * they can't take back either.
 */
function documentsOf(state: RootState, documentKey: DocumentKey): readonly DocumentKey[] {
  const keys = isMultiBookDocumentKey(documentKey)
    ? getDocumentPageIds(documentKey)(state).map((pageId) => getPageById(pageId)(state)?.documentKey)
    : [documentKey]
  return keys.flatMap((key) => (key && getDocumentById(key.documentId)(state)?.role !== 'reader' ? [key] : []))
}

function newestEntry(state: RootState, name: StackName, documentKey: DocumentKey): HistoryEntry | undefined {
  let newest: HistoryEntry | undefined
  for (const key of documentsOf(state, documentKey)) {
    const entry = getStack(state, name, key).at(-1)
    if (entry && (entry.createdAt ?? 0) >= (newest?.createdAt ?? 0)) newest = entry
  }
  return newest
}

/** Somebody else may have deleted the markup since. What only the file has goes by other names on its page. */
function isStillPossible({ before }: AnnotationChange): boolean {
  if (!before || isOnlyInFile(before.annotation)) return true
  const markups = getPageAnnotationMap(getState(), before.pageKey)
  return !markups || before.annotation.id in markups
}

/** Hear which step was just undone or redone in this window. */
export const historySteps = new Listeners<[HistoryEntry]>()

interface TakenStep {
  readonly documentId: string
  readonly entryId: string
}

/** A window begins with the steps that the others had saved by then, and what all see can be taken back once. */
const otherWindows = typeof document === 'object' ? createTabChannel<{ taken: TakenStep }>('historySteps') : undefined

// A second undo waits for the first: the entry leaves its stack only when it has been replayed.
const inTurn = serialQueue()

const replay = (name: StackName, action: 'canvasHistoryBookUndo' | 'canvasHistoryBookRedo', event: string) =>
  inTurn(async (documentKey: DocumentKey): Promise<void> => {
    let entry = newestEntry(getState(), name, documentKey)
    while (entry && !entry.changes.some(isStillPossible)) {
      dispatch(action, entry.documentKey, entry)
      entry = newestEntry(getState(), name, documentKey)
    }
    if (!entry) return
    trackEvent(event)
    const { documentId } = entry.documentKey
    if (entry.entryId) otherWindows?.emit('taken', { documentId, entryId: entry.entryId })
    // The step may come from an earlier session: its operation is known by name alone.
    const operation = intentRegistry.map(entry.action as 'canvasHistoryBookUndo') as unknown as HistoryOperation
    await operation(entry.documentKey, { ...entry, changes: entry.changes.filter(isStillPossible) })
    dispatch(action, entry.documentKey, entry)
    historySteps.trigger(entry)
  })

const isSameEntry = (a: HistoryEntry, b: HistoryEntry): boolean =>
  a === b || (a.entryId !== undefined && a.entryId === b.entryId)

const removeFrom =
  (name: StackName) =>
  (state: RootState, documentKey: DocumentKey, entry: HistoryEntry): RootState =>
    setStack(
      state,
      name,
      documentKey,
      getStack(state, name, documentKey).filter((other) => !isSameEntry(other, entry)),
    )

const addTo =
  (name: StackName) =>
  (state: RootState, documentKey: DocumentKey, entry: HistoryEntry): RootState =>
    setStack(state, name, documentKey, [...getStack(state, name, documentKey), entry].slice(-MAX_HISTORY_LENGTH))

const replaceIn =
  (name: StackName) =>
  (state: RootState, documentKey: DocumentKey, entries: HistoryStack): RootState =>
    setStack(state, name, documentKey, entries)

const clearRedo = (state: RootState, documentKey: DocumentKey): RootState => setStack(state, 'redo', documentKey, null)

const updateWith =
  (name: StackName, action: 'canvasHistoryBookUndoUpdate' | 'canvasHistoryBookRedoUpdate') =>
  (documentKey: DocumentKey, update: HistoryUpdate): HistoryStack => {
    const entries = getStack(getState(), name, documentKey)
    const updated = update(entries)
    if (updated !== entries) dispatch(action, documentKey, updated)
    return updated
  }

const { pair } = intentRegistry
export const canvasHistoryBookUndo = pair(
  'canvasHistoryBookUndo',
  replay('undo', 'canvasHistoryBookUndo', 'UX.Canvas.Undo'),
  removeFrom('undo'),
)
export const canvasHistoryBookRedo = pair(
  'canvasHistoryBookRedo',
  replay('redo', 'canvasHistoryBookRedo', 'UX.Canvas.Redo'),
  removeFrom('redo'),
)
const canvasHistoryBookUndoUpdate = pair(
  'canvasHistoryBookUndoUpdate',
  updateWith('undo', 'canvasHistoryBookUndoUpdate'),
  replaceIn('undo'),
)
const canvasHistoryBookRedoUpdate = pair(
  'canvasHistoryBookRedoUpdate',
  updateWith('redo', 'canvasHistoryBookRedoUpdate'),
  replaceIn('redo'),
)
const canvasHistoryBookUndoAdd = pair('canvasHistoryBookUndoAdd', undefined, addTo('undo'))
const canvasHistoryBookRedoAdd = pair('canvasHistoryBookRedoAdd', undefined, addTo('redo'))
const canvasHistoryBookRedoClear = pair('canvasHistoryBookRedoClear', undefined, clearRedo)

otherWindows?.on('taken', ({ value }) => {
  // Of a document of this device, each window has markups of its own: here, the step is still to be seen.
  if (!value || isOfThisDevice(findDocument(value.documentId))) return
  const withoutStep = (entries: HistoryStack) =>
    entries.some(({ entryId }) => entryId === value.entryId)
      ? entries.filter(({ entryId }) => entryId !== value.entryId)
      : entries
  canvasHistoryBookUndoUpdate(value, withoutStep)
  canvasHistoryBookRedoUpdate(value, withoutStep)
})

const hasSteps = (name: StackName) => (documentKey: DocumentKey) => (state: RootState) =>
  documentsOf(state, documentKey).some((key) => getStack(state, name, key).length > 0)

export const canUndo = hasSteps('undo')
export const canRedo = hasSteps('redo')

export interface DocumentHistory {
  readonly undo: HistoryStack | null | undefined
  readonly redo: HistoryStack | null | undefined
}

export const getDocumentHistory = (state: RootState, { documentId }: DocumentKey): DocumentHistory => ({
  undo: state.canvasHistory?.undo?.[documentId],
  redo: state.canvasHistory?.redo?.[documentId],
})

export const setDocumentHistory = (state: RootState, key: DocumentKey, { undo, redo }: DocumentHistory): RootState =>
  setStack(setStack(state, 'undo', key, undo ?? null), 'redo', key, redo ?? null)

export const removeDocumentHistory = (state: RootState, key: DocumentKey): RootState =>
  removeAtPath(removeAtPath(state, stackPaths.undo(key)), stackPaths.redo(key))

/** Removes the steps that touch such a markup. */
const dropSteps =
  (documentKey: Pick<DocumentKey, 'documentId'>, isGone: (place: AnnotationPlace) => boolean) =>
  (state: RootState): RootState => {
    const touches = ({ changes }: HistoryEntry) =>
      changes.some(({ before, after }) => (before && isGone(before)) || (after && isGone(after)))
    const drop = (current: RootState, name: StackName) =>
      getStack(current, name, documentKey).some(touches)
        ? updateAtPath<RootState, HistoryStack>(current, stackPaths[name](documentKey), (entries) =>
            entries.filter((entry) => !touches(entry)),
          )
        : current
    return drop(drop(state, 'undo'), 'redo')
  }

// Without its page or layer, a step can't be taken back. Here and not among the actions of the pages and layers: the
// history reads those, and files must not import each other.
const dropPageSteps = (documentId: string, pageIds: ReadonlySet<string>) =>
  dropSteps({ documentId }, ({ pageKey }) => pageIds.has(pageKey.pageId))
const dropLayerSteps = (documentId: string, layerId: string) =>
  dropSteps({ documentId }, ({ annotation }) => annotation.layerId === layerId)

historySlice.handleExternalAction(deletePages, (state, documentId, pageIds) =>
  dropPageSteps(documentId, new Set(pageIds))(state),
)
historySlice.handleExternalAction(removeLayer, (state, documentId, id) => dropLayerSteps(documentId, id)(state))
historySlice.handleExternalAction(changeLayer, (state, documentId, id, { isDeleted }) =>
  isDeleted ? dropLayerSteps(documentId, id)(state) : state,
)
