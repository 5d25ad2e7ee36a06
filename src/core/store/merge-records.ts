import { diff3Merge } from 'node-diff3'
import { uniqueValues } from '../values/lists'
import { recordsById } from '../values/records'
import { mergeChanges } from './merge-changes'

export type ById<T> = Readonly<Record<string, T>>

/** What I changed since `base` stays as it is, field by field; all else is as theirs. What they have deleted has gone. */
export function mergeRecords<T>(base: ById<T>, mine: ById<T>, theirs: ById<T>): ById<T> {
  const merged = mergeChanges(base, mine, theirs) as Record<string, T>
  for (const id of Object.keys(base)) if (!(id in theirs)) delete merged[id]
  return merged
}

/** The same for a list, whose order both may have changed, too */
export function mergeRecordLists<T extends { readonly id: string }>(
  base: readonly T[],
  mine: readonly T[],
  theirs: readonly T[],
): T[] {
  const merged = mergeRecords(recordsById(base), recordsById(mine), recordsById(theirs))
  const [ours, before, others] = [mine, base, theirs].map((list) => list.map(({ id }) => id)) as [
    string[],
    string[],
    string[],
  ]
  const order = diff3Merge(ours, before, others).flatMap(({ ok, conflict }) => ok ?? [...conflict.b, ...conflict.a])
  return uniqueValues([...order, ...Object.keys(merged)]).flatMap((id) => merged[id] ?? [])
}
