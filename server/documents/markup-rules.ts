/*
 * Decides in memory what adding, updating or deleting a markup does. For each command carryOut
 * checks the sender, the layer and the revision against a Situation, changes its `markups` map at
 * once, and gives back an answer, with the markup before and after where something changed. Later
 * commands of the same batch therefore build on earlier ones, and their order counts. eventsOf
 * then turns such a change into news, split by who could see the markup before and who can see it
 * now.
 */
import { isAtLeast } from '../access/access'
import type { Role } from '../database/tables'
import type { NewEvent } from './events'
import {
  type Annotation,
  type Command,
  referencesOf,
  resourcesOf,
  type StoredMarkup,
  toAnnotation,
  toStored,
} from './markup-records'

/** Each person's own, in every document */
export const PERSONAL_LAYER = 'personal'
/** What lies on no other */
const GENERAL_LAYER = 'general'

export interface CommandResult {
  readonly cmdId: string
  readonly isSuccess: boolean
  readonly annotId?: string
  readonly layerId?: string
  readonly error?: string
  readonly errorCode?: string
  /**
   * Goes with 'Stale' only: the markup as it stands, against which the sender was behind.
   */
  readonly stored?: ReturnType<typeof toStored>
}

/** What stands, as far as the commands touch it. Carrying one out changes `markups`. */
export interface Situation {
  readonly documentId: string
  readonly pages: ReadonlySet<string>
  /**
   * By markupKey. Private markups of other people may be among them: carryOut hides these from the
   * sender, but their ids stay taken.
   */
  readonly markups: Map<string, StoredMarkup>
  /** Layers that only one person sees, with their owners */
  readonly personalLayers: ReadonlyMap<string, string>
}

interface Sender {
  readonly userId: string
  readonly role: Role
  /** Files of other people */
  readonly foreignFiles: ReadonlySet<string>
}

export const markupKey = (pageId: string, id: string) => `${pageId}/${id}`

const refused = ({ id }: Command, error: string, more: Partial<CommandResult> = {}): CommandResult => ({
  cmdId: id,
  isSuccess: false,
  error,
  errorCode: error,
  ...more,
})

/**
 * Without `before` it was added, without `after` deleted, with both updated.
 */
type Change = { readonly before: StoredMarkup | undefined; readonly after: StoredMarkup | undefined }

export interface Outcome {
  readonly result: CommandResult
  /**
   * Missing when the command was refused or found nothing left to do, so that nothing is written
   * or told.
   */
  readonly change?: Change
}

const done = (command: Command, change?: Change): Outcome => ({
  result: {
    cmdId: command.id,
    isSuccess: true,
    annotId: command.annotId,
    ...(change?.after?.layerId && { layerId: change.after.layerId }),
  },
  ...(change && { change }),
})

export interface SentCommand {
  readonly userId: string
  readonly pageId: string
  readonly command: Command
  /** Of its markup, written as JSON */
  readonly length: number
}

/**
 * In characters, not bytes: 2,097,152 still pass, one more is refused.
 */
const MAX_MARKUP = 2 * 2 ** 20

/** Decides one command of a page, as if nobody else were there: whoever calls it has locked the document. */
export function carryOut(situation: Situation, sender: Sender, { pageId, command, length }: SentCommand): Outcome {
  const { markups, personalLayers, pages } = situation
  const { userId, role, foreignFiles } = sender
  const { commandType, annotId, annotation, layerId } = command
  const refuse = (error: string, more?: Partial<CommandResult>): Outcome => ({ result: refused(command, error, more) })
  const key = markupKey(pageId, annotId)
  const known = markups.get(key)
  // A public markup has null here and counts as the sender's own to see. One private to ann stays
  // undefined for bob, who is then answered as if it did not exist.
  const stored = known && (known.privateTo ?? userId) === userId ? known : undefined
  const isAdmin = isAtLeast(role, 'Admin')

  const settle = (after: StoredMarkup | undefined): Outcome => {
    if (after) markups.set(key, after)
    else markups.delete(key)
    return done(command, { before: stored, after })
  }

  if (commandType === 'DeleteAnnot') {
    // Deleting what is gone, or what the sender may not see, succeeds without a change, so a
    // repeated deletion does no harm.
    if (!stored) return done(command)
    return stored.authorId === userId || isAdmin ? settle(undefined) : refuse('Forbidden')
  }
  if (!annotation || annotation.annotationId !== annotId) return refuse('Invalid')
  if (length > MAX_MARKUP) return refuse('Invalid')
  if (referencesOf(annotation).some((id) => foreignFiles.has(id))) return refuse('Forbidden')

  // An update that names no layer leaves the markup where it is: from 'a' it stays on 'a'. The
  // general layer is kept as null, whether it was named or left out.
  const wanted = layerId === undefined && stored ? stored.layerId : layerId
  const layer = !wanted || wanted === GENERAL_LAYER ? null : wanted
  // The personal layer has the same id for everyone, so its owner is the sender. Other layers have
  // an owner only if they are listed as personal.
  const owner = layer === PERSONAL_LAYER ? userId : layer === null ? undefined : personalLayers.get(layer)
  if (owner !== undefined && owner !== userId) return refuse('Forbidden')
  const privateTo = owner ?? null

  if (commandType === 'AddAnnot') {
    // Two may make the same of the same: the second one adds what is different.
    if (stored && command.expectsRevision) return refuse('Stale', { stored: toStored(stored) })
    // The author's repeated add succeeds but keeps the stored content. For others the id is taken,
    // even if they cannot see by what.
    if (known) return stored && stored.authorId === userId ? done(command) : refuse('AnnotId-Conflict')
    if (!pages.has(pageId)) return refuse('NotFound')
    // Who moves others' markups from page to page adds them in their names.
    const authorId = isAdmin && privateTo === null && command.userId ? command.userId : userId
    return settle({ pageId, id: annotId, revision: 1, authorId, layerId: layer, privateTo, record: annotation })
  }

  if (!stored) return refuse('AnnotId-NotFound')
  // `privateTo` is that of the layer aimed at: an Admin may change others' markups, but not draw
  // them into a layer only the Admin sees.
  if (stored.authorId !== userId && (!isAdmin || privateTo !== null)) return refuse('Forbidden')
  // Whoever does not ask for the check overwrites. With it, revision 3 is changed only by a
  // command that knows 3, and becomes 4.
  if (command.expectsRevision && command.currentRevision !== stored.revision)
    return refuse('Stale', { stored: toStored(stored) })
  return settle({ ...stored, revision: stored.revision + 1, layerId: layer, privateTo, record: annotation })
}

/**
 * Without a revision only the id is told, as for a deletion; content and resources stay out.
 */
const describe = (type: Command['commandType'], markup: StoredMarkup, currentRevision?: number) => ({
  pageAnnotation: {
    commandType: type,
    annotId: markup.id,
    ...(currentRevision !== undefined && {
      currentRevision,
      ...(markup.layerId !== null && { layerId: markup.layerId }),
      annotation: toAnnotation(markup) as Annotation,
    }),
  },
  resources: currentRevision === undefined ? {} : resourcesOf(markup.record),
})

/** Who hears what of a change: what only one person may see never existed for the others. */
export function eventsOf(documentId: string, { before, after }: Change): NewEvent[] {
  const tell = (markup: StoredMarkup, told: object, who: { only?: string[]; except?: string[] } = {}): NewEvent => ({
    target: 'ReceivePageData',
    audience: { to: 'listeners', ...who },
    payload: { documentId, pageId: markup.pageId, ...told },
  })
  const only = (userId: string | null) => (userId === null ? {} : { only: [userId] })
  if (!after) return before ? [tell(before, describe('DeleteAnnot', before), only(before.privateTo))] : []
  if (!before) return [tell(after, describe('AddAnnot', after, after.revision), only(after.privateTo))]
  // Clients count an update up by themselves.
  const update = describe('UpdateAnnot', after, after.revision - 1)
  if (before.privateTo === after.privateTo) return [tell(after, update, only(after.privateTo))]
  // The two differ here, and carryOut lets only the owner cross over, so just one of them is null.
  // If revision 3 becomes a private 4, the owner hears an update from 3 and the others a deletion;
  // if it becomes public, the others hear an addition with revision 4.
  const owner = before.privateTo ?? after.privateTo ?? ''
  const forOthers = after.privateTo ? describe('DeleteAnnot', after) : describe('AddAnnot', after, after.revision)
  return [tell(after, update, { only: [owner] }), tell(after, forOthers, { except: [owner] })]
}
