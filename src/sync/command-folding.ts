import type { AnnotationRecord } from '@/annotations/records'
import type { PageKey } from '@/core/values/document-keys'
import { WORD_FIELDS } from '@/documents/annotations/change-intents'
import { joinEdit } from './changed-fields'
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
  /** Words of others that give way to those that are sent */
  readonly lost?: readonly string[]
}

/** Tabs don't see each other's edits before the server has them: each may lack what the other one changed. */
function joinEdits(commands: readonly QueuedCommand[]): AnnotationRecord {
  const [newest] = commands
    .map(({ command }) => command.annotation)
    .toSorted((a, b) => b.revision - a.revision || (b.localRevision ?? 1) - (a.localRevision ?? 1))
  const edits = commands.filter(({ command }) => command.type === 'update')
  return edits.reduce(
    (joined, { command: { annotation, changed } }) => joinEdit(joined, { annotation, changed }).annotation,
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
  // Those of the first that changed them count.
  const wordsBefore = Object.assign({}, ...commands.map(({ command }) => command.wordsBefore).toReversed())
  return {
    ...place,
    sent: {
      id,
      type: isNew ? 'add' : 'update',
      annotation: { ...annotation, revision },
      changed,
      wordsBefore,
      expectsRevision: true,
    },
  }
}

/** Words that another tab has written go by themselves: the server's answer says what they have to be merged with. */
const goesOnFrom = (commands: readonly QueuedCommand[], { command: { wordsBefore = {} } }: QueuedCommand): boolean =>
  WORD_FIELDS.every((field) => {
    const last = commands.findLast(({ command }) => command.wordsBefore?.[field] !== undefined)
    return !last || wordsBefore[field] === undefined || (last.command.annotation[field] ?? '') === wordsBefore[field]
  })

/**
 * Makes one command of all that concern a markup. What may have reached the server already stays as it was sent, in front
 * of what came later.
 */
export function foldCommands(
  commands: Iterable<QueuedCommand>,
  tried: readonly SentTogether[] = [],
): readonly FoldedCommand[] {
  const triedWith = new Map(tried.flatMap((ids) => ids.map((id) => [id, ids] as const)))
  const groups: [QueuedCommand, ...QueuedCommand[]][] = []
  const latest = new Map<SentTogether | string, [QueuedCommand, ...QueuedCommand[]]>()
  for (const queued of commands) {
    const { pageKey, command } = queued
    const together = triedWith.get(queued.id)
    const key = together ?? `${pageKey.pageId}/${command.annotation.id}`
    const group = latest.get(key)
    if (group && (together || goesOnFrom(group, queued))) group.push(queued)
    else {
      const next: [QueuedCommand] = [queued]
      groups.push(next)
      latest.set(key, next)
    }
  }
  return groups.map(foldMarkup)
}
