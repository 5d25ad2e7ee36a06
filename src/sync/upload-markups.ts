import { getUserFullName } from '@/account/profile'
import { type AnnotationRecord, isOnlyInFile } from '@/annotations/records'
import { SHARED_COMMAND } from '@/core/platform/server-word'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUser, isGuestUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import { derivedId } from '@/core/values/ids'
import { groupedBy } from '@/core/values/lists'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { getAnnotation, getDeletedQueue, getPageAnnotationMap } from '@/documents/annotations/collection'
import { findDocument } from '@/documents/store/documents-slice'
import { fetchDocumentMarkups, postBulkAnnotationCommands } from './markup-requests'
import { toApiAnnotation } from './server-annotations/annotation-records'
import { buildCommandBatch, type OutgoingCommand } from './server-annotations/outgoing-commands'
import { getPageKeys, isStoredAs, type Refuse, type Sender, sendTogether } from './upload-contents'

const MOST_COMMANDS = 300

/** A markup that the server has */
interface Sent {
  readonly revision: number
  /** As it was sent; missing where the server may have it otherwise. */
  readonly record?: AnnotationRecord | undefined
}

interface Change {
  readonly pageKey: PageKey
  readonly command: MarkupCommand
  /** Missing where it is deleted */
  readonly record?: AnnotationRecord
}

/**
 * Who drew before signing in has drawn it all the same. What a collaborator brings back of somebody else belongs to the
 * collaborator on the server, so it says who made it.
 */
function inMakersName(documentId: string, markup: AnnotationRecord): AnnotationRecord {
  const { id } = getCurrentUser(getState())
  if (isGuestUserId(markup.userId)) return { ...markup, userId: id }
  const { role, users } = findDocument(documentId) ?? {}
  const { firstName, lastName } = users?.[markup.userId] ?? {}
  if (markup.userId === id || markup.author || role !== 'collaborator' || !(firstName || lastName)) return markup
  return { ...markup, author: getUserFullName({ firstName, lastName }) }
}

/** Those of the file came with it. */
const ownMarkups = (pageKey: PageKey): AnnotationRecord[] =>
  Object.values(getPageAnnotationMap(getState(), pageKey) ?? {}).filter((markup) => !isOnlyInFile(markup))

/** What has become of the markups of a page since they were sent */
export function findMarkupChanges(pageKey: PageKey, sent: ReadonlyMap<string, Sent>): Change[] {
  const markups = ownMarkups(pageKey)
  const ids = new Set(markups.map(({ id }) => id))
  const changed = markups.flatMap((record): Change[] => {
    const known = sent.get(record.id)
    if (known?.record === record) return []
    const annotation = { ...inMakersName(pageKey.documentId, record), revision: (known?.revision ?? 0) + 1 }
    return [{ pageKey, record, command: { type: known ? 'update' : 'add', annotation } }]
  })
  const deleted = new Set(getDeletedQueue(getState(), pageKey))
  const userId = getCurrentUser(getState()).id
  const gone = [...sent].flatMap(([id, { revision, record }]): Change[] => {
    // What somebody has drawn on another device stays.
    if (ids.has(id) || !(record || deleted.has(id))) return []
    return [{ pageKey, command: { type: 'del', annotation: { id, userId, revision } as AnnotationRecord } }]
  })
  return [...changed, ...gone]
}

/** A markup is added once, whoever has it and however often it is sent: what was deleted meanwhile stays so. */
const toCommand = ({ pageKey: { pageId }, command }: Change): OutgoingCommand =>
  command.type === 'add'
    ? { ...command, id: SHARED_COMMAND + derivedId(`${pageId}/${command.annotation.id}`) }
    : command

async function post(documentId: string, changes: readonly Change[]): Promise<ReadonlySet<string>> {
  const entries = await Promise.all(
    [...groupedBy(changes, ({ pageKey }) => pageKey.pageId)].map(async ([pageId, onPage]) => {
      const [{ pageKey }] = onPage as [Change]
      return [pageId, await buildCommandBatch(pageKey, onPage.map(toCommand))] as const
    }),
  )
  const answers = await postBulkAnnotationCommands({ documentId }, Object.fromEntries(entries))
  const refused = Object.values(answers)
    .flat()
    .filter(({ isSuccess }) => !isSuccess)
  if (refused.length > 0) console.error('The server refused markups', refused)
  const annotIds = new Map(entries.flatMap(([, { commands }]) => commands.map(({ id, annotId }) => [id, annotId])))
  return new Set(refused.map(({ cmdId }) => annotIds.get(cmdId) ?? ''))
}

/** So much the clocks of two devices may differ. */
const CLOCKS_MS = 60_000

const timeOf = ({ lastEdited, created }: { readonly lastEdited?: string; readonly created?: string }): number =>
  Date.parse(lastEdited ?? created ?? '') || 0

/**
 * Whether the server lacks what is here. It may have been changed on another device since; and what is older than the
 * server's loss and isn't there was deleted.
 */
function isMissed(record: AnnotationRecord, lostSince: number | undefined, stored?: object | null): boolean {
  const [here, there] = [timeOf(record), timeOf(stored ?? {})]
  return lostSince === undefined ? here >= there : here > Math.max(lostSince - CLOCKS_MS, there)
}

const describe = ({ pageKey, command }: Change) => `a markup on page ${pageKey.page} (${command.annotation.type})`

interface MarkupSender {
  readonly send: Sender
  /** To be called when the server has all of them: from now on, its revisions count. */
  readonly takeRevisions: () => void
}

export async function markupSender(documentId: string, refuse: Refuse): Promise<MarkupSender> {
  /** By page and id */
  const sent = new Map<string, Map<string, Sent>>()
  const sentOf = ({ pageId }: Pick<PageKey, 'pageId'>) => {
    const onPage = sent.get(pageId) ?? new Map<string, Sent>()
    sent.set(pageId, onPage)
    return onPage
  }
  const { lostSince } = findDocument(documentId) ?? {}
  const pageKeys = new Map(getPageKeys(documentId).map((pageKey) => [pageKey.pageId, pageKey]))
  for await (const { markups } of fetchDocumentMarkups(documentId))
    for (const { pageId, annotationId: id = '', currentRevision: revision = 1, annotation } of markups) {
      const pageKey = pageKeys.get(pageId)
      const record = pageKey && getAnnotation(getState(), pageKey, id)
      const isSame =
        record &&
        isStoredAs(toApiAnnotation({ ...inMakersName(documentId, record), revision }, { pageKey }), annotation ?? {})
      const isKnown = isSame || (record && !isMissed(record, lostSince, annotation))
      sentOf({ pageId }).set(id, { revision, record: isKnown ? record : undefined })
    }

  async function sendSome(changes: readonly Change[]): Promise<void> {
    const take = (change: Change) => {
      const { pageKey, command, record } = change
      if (record) sentOf(pageKey).set(record.id, { record, revision: command.annotation.revision })
      else sentOf(pageKey).delete(command.annotation.id)
    }
    const send = async (some: readonly Change[]) => {
      const refused = await post(documentId, some)
      for (const change of some) if (refused.has(change.command.annotation.id)) refuse(describe(change))
    }
    await sendTogether(changes, send, (change) => refuse(describe(change)))
    for (const change of changes) take(change)
  }

  return {
    send() {
      const changes = getPageKeys(documentId)
        .flatMap((pageKey) => findMarkupChanges(pageKey, sentOf(pageKey)))
        .filter(({ record }) => !record || isMissed(record, lostSince))
      if (changes.length === 0) return undefined
      return async () => {
        for (let from = 0; from < changes.length; from += MOST_COMMANDS)
          await sendSome(changes.slice(from, from + MOST_COMMANDS))
      }
    },
    takeRevisions() {
      for (const pageKey of getPageKeys(documentId)) {
        const onPage = sentOf(pageKey)
        const markups = Object.entries(getPageAnnotationMap(getState(), pageKey) ?? {}).map(([id, markup]) => {
          const { revision } = onPage.get(id) ?? {}
          return [id, revision === undefined ? markup : { ...inMakersName(documentId, markup), revision }]
        })
        if (markups.length > 0) dispatch('canvasPageAnnotationsSet', pageKey, Object.fromEntries(markups))
      }
    },
  }
}
