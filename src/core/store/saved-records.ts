import { isPlainObject } from '../values/records'

/** Where a value stands in the state, from its root key down. */
export type StateKeys = readonly string[]

/**
 * A root key is saved as one record. Where its value holds something for every document or page, each of them gets a
 * record of its own, so that one stroke of the pen doesn't write all other pages again: the number of levels to go down.
 */
const LEVELS: Record<string, number> = {
  canvasAnnotationsCollection: 2,
  canvasAnnotationsCreatedQueue: 1,
  canvasAnnotationsDeletedQueue: 1,
  canvasAnnotationsChangesets: 1,
  canvasHistory: 2,
  documentLayers: 2,
  documentsPages: 2,
}

type Visit = (keys: StateKeys, value: unknown) => void

function visitRecords(keys: StateKeys, value: unknown, levels: number, visit: Visit): void {
  if (value === undefined) return
  const names = levels > 0 && isPlainObject(value) ? Object.keys(value) : []
  // An empty object is a record, too: a document without markups is not a document whose markups nobody knows.
  if (names.length === 0) visit(keys, value)
  else
    for (const name of names) visitRecords([...keys, name], (value as Record<string, unknown>)[name], levels - 1, visit)
}

function visitChanges(keys: StateKeys, before: unknown, after: unknown, levels: number, visit: Visit): void {
  if (Object.is(before, after)) return
  const areBothSplit = levels > 0 && isPlainObject(before) && isPlainObject(after)
  const names = areBothSplit ? new Set([...Object.keys(before), ...Object.keys(after)]) : []
  if (areBothSplit && Object.keys(before).length > 0 && Object.keys(after).length > 0) {
    for (const name of names) visitChanges([...keys, name], before[name], after[name], levels - 1, visit)
    return
  }
  visitRecords(keys, before, levels, (gone) => visit(gone, undefined))
  visitRecords(keys, after, levels, visit)
}

/** Calls back for every record of a root key whose value has changed; with nothing for a record that is to go. */
export function visitChangedRecords(rootKey: string, before: unknown, after: unknown, visit: Visit): void {
  visitChanges([rootKey], before, after, LEVELS[rootKey] ?? 0, visit)
}
