import type { AnnotationRecord } from '@/annotations/records'
import { deepEqual } from '@/core/values/deep-equal'
import type { PageKey } from '@/core/values/document-keys'
import { type MarkupCommand, WORD_FIELDS } from '@/documents/annotations/change-intents'
import { joinEdit } from './changed-fields'
import type { QueuedCommand, SentTogether } from './command-store'
import type { OutgoingCommand } from './server-annotations/outgoing-commands'

/** All that was done to a markup, sent as one command. */
export interface FoldedCommand {
  readonly pageKey: PageKey
  readonly annotationId: string
  readonly ids: SentTogether
  readonly commands: readonly QueuedCommand[]
  /** When the last of it was done */
  readonly madeAt: number
  /** Missing where the end is as the beginning was. */
  readonly sent?: OutgoingCommand & { readonly id: string }
  /** Words of others that give way to those that are sent */
  readonly lost?: readonly string[]
}

/** Nobody here has the whole markup. */
const isPartAlone = (commands: readonly QueuedCommand[]): boolean => commands.every(({ command }) => command.isPart)

/** Tabs don't see each other's edits before the server has them: each may lack what the other one changed. */
function joinEdits(commands: readonly QueuedCommand[]): AnnotationRecord {
  const [newest] = commands
    .filter(({ command }) => !command.isPart || isPartAlone(commands))
    .map(({ command }) => command.annotation)
    .toSorted((a, b) => b.revision - a.revision || (b.localRevision ?? 1) - (a.localRevision ?? 1))
  const edits = commands.filter(({ command }) => command.type === 'update')
  return edits.reduce(
    (joined, { command: { annotation, changed } }) => joinEdit(joined, { annotation, changed }).annotation,
    newest as AnnotationRecord,
  )
}

export function foldMarkup(commands: readonly [QueuedCommand, ...QueuedCommand[]]): FoldedCommand {
  const [first] = commands
  const last = commands.findLast(({ command }) => command.type === 'del') ?? commands.at(-1) ?? first
  const { id } = last
  const place = {
    pageKey: first.pageKey,
    annotationId: first.command.annotation.id,
    ids: commands.map((queued) => queued.id),
    commands,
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
  const shapeBefore = Object.assign({}, ...commands.map(({ command }) => command.shapeBefore).toReversed())
  return {
    ...place,
    sent: {
      id,
      type: isNew ? 'add' : 'update',
      annotation: { ...annotation, revision },
      changed,
      isPart: isPartAlone(commands) || undefined,
      wordsBefore,
      shapeBefore,
      expectsRevision: true,
    },
  }
}

const JOINED_FIELDS = [...WORD_FIELDS, 'matrix', 'geometry'] as const

/**
 * What another tab has written, moved or rubbed out goes by itself: the server's answer says what it has to be merged with.
 */
const goesOnFrom = (commands: readonly QueuedCommand[], { command }: QueuedCommand): boolean =>
  JOINED_FIELDS.every((field) => {
    const valueBefore = ({ wordsBefore, shapeBefore }: MarkupCommand) => ({ ...wordsBefore, ...shapeBefore })[field]
    const [before, last] = [valueBefore(command), commands.findLast((one) => valueBefore(one.command) !== undefined)]
    return !last || before === undefined || deepEqual(last.command.annotation[field] ?? '', before)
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
