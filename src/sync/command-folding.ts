import type { AnnotationRecord } from '@/annotations/records'
import type { PageKey } from '@/core/values/document-keys'
import { withFieldsOf } from './changed-fields'
import type { QueuedCommand, SentTogether } from './command-store'
import type { OutgoingCommand } from './server-annotations/outgoing-commands'

/** All that was done to a markup, sent as one command. */
export interface FoldedCommand {
  readonly pageKey: PageKey
  readonly annotationId: string
  readonly ids: SentTogether
  /** When the last of it was done */
  readonly madeAt: number
  /** Missing where the end is as the beginning was. */
  readonly sent?: OutgoingCommand & { readonly id: string }
}

/** Tabs don't see each other's edits before the server has them: each may lack what the other one changed. */
function joinEdits(commands: readonly QueuedCommand[]): AnnotationRecord {
  const [newest] = commands
    .map(({ command }) => command.annotation)
    .toSorted((a, b) => b.revision - a.revision || (b.localRevision ?? 1) - (a.localRevision ?? 1))
  const edits = commands.filter(({ command }) => command.type === 'update')
  return edits.reduce(
    (joined, { command: { annotation, changed } }) =>
      changed ? withFieldsOf(joined, annotation, changed) : { ...annotation, revision: joined.revision },
    newest as AnnotationRecord,
  )
}

function foldMarkup(commands: readonly [QueuedCommand, ...QueuedCommand[]]): FoldedCommand {
  const [first] = commands
  const last = commands.findLast(({ command }) => command.type === 'del') ?? commands.at(-1) ?? first
  const { id } = last
  const place = {
    pageKey: first.pageKey,
    annotationId: first.command.annotation.id,
    ids: commands.map((queued) => queued.id),
    madeAt: last.madeAt,
  }
  const isNew = first.command.type === 'add'
  if (last.command.type === 'del') {
    return isNew ? place : { ...place, sent: { id, type: 'del', annotation: last.command.annotation } }
  }
  const annotation = joinEdits(commands)
  // A markup whose first answer hasn't come yet stands at 1 by now.
  const revision = isNew ? 1 : (annotation.revision || 1) + 1
  const changed = commands.every(({ command }) => command.changed)
    ? [...new Set(commands.flatMap(({ command }) => command.changed ?? []))]
    : undefined
  return {
    ...place,
    sent: {
      id,
      type: isNew ? 'add' : 'update',
      annotation: { ...annotation, revision },
      changed,
      expectsRevision: true,
    },
  }
}

/**
 * Makes one command of all that concern a markup. What may have reached the server already stays as it was sent, in front
 * of what came later.
 */
export function foldCommands(
  commands: Iterable<QueuedCommand>,
  tried: readonly SentTogether[] = [],
): readonly FoldedCommand[] {
  const triedWith = new Map(tried.flatMap((ids) => ids.map((id) => [id, ids] as const)))
  const groups = new Map<SentTogether | string, [QueuedCommand, ...QueuedCommand[]]>()
  for (const queued of commands) {
    const { pageKey, command } = queued
    const key = triedWith.get(queued.id) ?? `${pageKey.pageId}/${command.annotation.id}`
    const group = groups.get(key)
    if (group) group.push(queued)
    else groups.set(key, [queued])
  }
  return [...groups.values()].map(foldMarkup)
}
