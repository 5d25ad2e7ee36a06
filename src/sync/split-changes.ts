import { isTextType } from '@/annotations/kinds'
import {
  type AnnotationRecord,
  copyAnnotationForPage,
  flattenIfReference,
  hasSameFlags,
  isOnlyInFile,
  isReferenceAnnotation,
  type ReferenceAnnotation,
} from '@/annotations/records'
import { memoizeLast } from '@/core/async/calls'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { derivedId, newId } from '@/core/values/ids'
import { omitByValue } from '@/core/values/records'
import type { MarkupCommand, PageCommands, WordField } from '@/documents/annotations/change-intents'
import { getAnnotation, getDeletedQueue, getPageAnnotationMap } from '@/documents/annotations/collection'
import type { AnnotationChange, AnnotationPlace, HistoryEntry, HistoryUpdate } from '@/documents/annotations/history'
import { changedFields, joinWords, withFieldsOf, wordsOf, writeWords } from './changed-fields'
import { joinShapes, joinWithOthers, shapeOf } from './joined-edits'
import { noteWritten, tellLostWords } from './lost-words'
import { validateChanges } from './validate-changes'

/** A markup that comes back gets a new id: from now on the history must mean that one. */
interface IdRemap {
  readonly fromAnnotation: string
  readonly toAnnotation: string
}

interface MutablePageCommands extends PageCommands {
  readonly commands: MarkupCommand[]
}

interface SplitChanges {
  /** Applied in their turn, they take the changes back. */
  readonly changes: readonly AnnotationChange[]
  readonly commands: Readonly<Record<string, PageCommands>>
  readonly updates: readonly IdRemap[]
}

const currentOf = ({ pageKey, annotation }: AnnotationPlace): AnnotationRecord | undefined =>
  getAnnotation(getState(), pageKey, annotation.id)

/** What takes a markup off its page; the server compares the revision. */
const removalOf = (place: AnnotationPlace): AnnotationRecord => ({
  ...place.annotation,
  revision: currentOf(place)?.revision || 1,
})

/** Somebody has deleted it since. Nothing can be said of a page whose markups aren't here. */
function isGone({ pageKey, annotation }: AnnotationPlace): boolean {
  const markups = getPageAnnotationMap(getState(), pageKey)
  return Boolean(markups) && !markups?.[annotation.id]
}

/** Edits are told apart by their time: two within a millisecond, too. */
const timeOfEdit = (): string => {
  const beyondMs = Math.floor(Math.random() * 1e6)
  return new Date().toISOString().replace('Z', `${String(beyondMs).padStart(6, '0')}Z`)
}

/** Changes of the markup what the edit changes, whatever others have done to it since. */
function updateOf({ annotation: before, ...place }: AnnotationPlace, after: AnnotationRecord) {
  const known = currentOf({ ...place, annotation: before })
  // First its words, from which the height of a text follows
  const words = wordsOf(before, changedFields(before, after))
  const written = writeWords(before, after, words)
  const { annotation: current, lost } = joinWords(known ?? after, after, words)
  const isWritten = Object.keys(words).length > 0
  if (isWritten) noteWritten(current)
  tellLostWords(lost)
  const changed = changedFields(written, after)
  const annotation = {
    ...withFieldsOf(current, after, changed),
    ...(known && joinShapes(current, written, after, changed)),
    ...(isWritten && { replacedWords: lost.length > 0 ? lost : undefined }),
    localRevision: (known?.localRevision ?? 1) + 1,
    lastEdited: hasSameFlags(before, after) ? timeOfEdit() : (known ?? before).lastEdited,
  }
  return {
    annotation: omitByValue(annotation, undefined) as AnnotationRecord,
    changed: [
      ...changed,
      ...(Object.keys(words) as WordField[]),
      ...(isWritten ? ['replacedWords' as const] : []),
      'lastEdited' as const,
    ],
    wordsBefore: wordsOf(known ?? before, Object.keys(words)),
    shapeBefore: shapeOf(known ?? before, changed),
  }
}

/** As it is now: others may have changed it since the step that is taken back. */
const asComingBack = (place: AnnotationPlace): AnnotationPlace => ({
  ...place,
  annotation: currentOf(place) ?? place.annotation,
  fromAnnotation: place.annotation.id,
})

const idsIn = memoizeLast((deleted: readonly string[] | null | undefined) => new Set(deleted))

/** The same for everybody who makes the same of the same. What was deleted stays so, and its id isn't used again. */
function idFollowing(pageKey: PageKey, origin: string): string {
  const deleted = idsIn(getDeletedQueue(getState(), pageKey))
  for (let round = 0; ; round++) {
    const id = derivedId(`${origin}/${round}`)
    if (!deleted.has(id)) return id
  }
}

/** The scale that a measurement has brought along from its file holds on its own page alone. */
function forPage({ pageKey, annotation }: AnnotationPlace): Pick<AnnotationPlace, 'pageKey' | 'annotation'> {
  if (!annotation.scale || annotation.pageId === pageKey.pageId) return { pageKey, annotation }
  const { scale: _ofItsPage, ...measurement } = annotation
  return { pageKey, annotation: measurement }
}

/** Taking this record away shows the file's own markup again. */
const hidingRecordOf = (place: AnnotationPlace, id = newId()): AnnotationRecord =>
  copyAnnotationForPage(place, { type: 'documentDereference', revision: 1, id })

// ---- what only the file has ----

type FilePlace = AnnotationPlace & { readonly annotation: ReferenceAnnotation }

const isInFile = (place: AnnotationPlace): place is FilePlace => isOnlyInFile(place.annotation)

/** What hides a markup of the file and what takes its place: two people who change it at once make one copy. */
const idFromFile = ({ pageKey, annotation }: FilePlace, purpose: 'copy' | 'hidden'): string =>
  idFollowing(pageKey, [pageKey.pageId, annotation.referenceId, purpose].join('/'))

/** By what names them in the file */
const findHidden = (pageKey: PageKey): ReadonlySet<string> =>
  new Set(
    Object.values(getPageAnnotationMap(getState(), pageKey) ?? {}).flatMap((record) =>
      isReferenceAnnotation(record) && record.type === 'documentDereference' ? [record.referenceId] : [],
    ),
  )

/** What the change makes of the file's markup, for whoever finds that somebody else has made something of it, too. */
function copyCommand({ annotation: before }: FilePlace, after: AnnotationRecord): Omit<MarkupCommand, 'type'> {
  const original = isReferenceAnnotation(after) ? before : flattenIfReference(before)
  const changed = changedFields(original, after).filter((field) => field !== 'id')
  return {
    annotation: after,
    changed,
    wordsBefore: wordsOf(original, changed),
    shapeBefore: shapeOf(original, changed),
  }
}

/** These change on the way to the server and back. */
const NOT_SEEN = new Set(['lastEdited', 'created', 'resourceReferences', 'page', 'pageId', 'version', 'referenceId'])

export const isSeenChanged = (before: AnnotationRecord, now: AnnotationRecord): boolean =>
  changedFields(before, now).some((field) => !NOT_SEEN.has(field) && (before[field] || now[field]))

/** Whether others have changed it since, too: then it doesn't go when this user takes back what they did. */
const isChangedByOthers = (place: AnnotationPlace): boolean =>
  isSeenChanged(place.annotation, currentOf(place) ?? place.annotation)

/**
 * Turns changes into the commands that carry them out, page by page, and into the changes that undo them. A change means
 * what differs between before and after: that is done to the markup as it is by now, and to none that has gone.
 *
 * Markups that only the PDF file has can't be edited there. They are hidden by a record that names them
 * ("documentDereference"), and a markup of our own takes their place.
 */
export function splitChanges(changes: readonly AnnotationChange[]): SplitChanges {
  validateChanges(changes)
  const commands: Record<string, MutablePageCommands> = {}
  const updates: IdRemap[] = []
  const hidden = new Map<string, ReadonlySet<string>>()

  function isHidden({ pageKey, annotation }: FilePlace): boolean {
    const onPage = hidden.get(pageKey.pageId) ?? findHidden(pageKey)
    hidden.set(pageKey.pageId, onPage)
    return onPage.has(annotation.referenceId)
  }

  const push = (pageKey: PageKey, added: MarkupCommand) => {
    const page = commands[pageKey.pageId] ?? { pageKey, commands: [] }
    commands[pageKey.pageId] = page
    page.commands.push(added)
  }
  const command = (
    pageKey: PageKey,
    type: MarkupCommand['type'],
    annotation: AnnotationRecord,
    more?: Partial<MarkupCommand>,
  ) => {
    push(pageKey, { ...more, type, annotation })
    return annotation
  }

  /** Adds the markup under a new id. */
  const add = (
    place: AnnotationPlace,
    overrides?: Partial<AnnotationRecord>,
    previous?: AnnotationRecord,
    more?: Partial<MarkupCommand>,
  ) => {
    const { fromAnnotation, dereferenceId: _hidden, newId: _id, ...rest } = place
    const annotation = command(place.pageKey, 'add', copyAnnotationForPage(forPage(place), overrides, previous), more)
    if (fromAnnotation) updates.push({ fromAnnotation, toAnnotation: annotation.id })
    return { ...rest, annotation }
  }

  const hide = (place: FilePlace): string => {
    const id = idFromFile(place, 'hidden')
    const hiding = copyAnnotationForPage(place, { type: 'documentDereference', id })
    return command(place.pageKey, 'add', hiding, { changed: [] }).id
  }

  const remove = (place: AnnotationPlace) => command(place.pageKey, 'del', removalOf(place))

  const create = (after: AnnotationPlace): AnnotationChange => {
    const { fromAnnotation } = after
    // The parts of a stamp that was taken apart have ids that follow from its own, too.
    const id = fromAnnotation ? idFollowing(after.pageKey, `${fromAnnotation}/back`) : after.newId
    if (id && getAnnotation(getState(), after.pageKey, id)) {
      // Somebody else has brought it back, and earlier steps go on with that.
      if (fromAnnotation) updates.push({ fromAnnotation, toAnnotation: id })
      return {}
    }
    if (!isOnlyInFile(after.annotation)) {
      return { before: id ? add(after, { id }, undefined, { changed: [] }) : add(after) }
    }
    command(after.pageKey, 'del', hidingRecordOf(after, after.dereferenceId))
    return { before: after }
  }

  const takeAway = (before: AnnotationPlace): AnnotationChange => {
    if (isInFile(before)) return isHidden(before) ? {} : { after: { ...before, dereferenceId: hide(before) } }
    if (isGone(before)) return {}
    remove(before)
    return { after: asComingBack(before) }
  }

  const update = (before: AnnotationPlace, after: AnnotationPlace): AnnotationChange => {
    push(after.pageKey, { type: 'update', ...updateOf(before, after.annotation) })
    return { before: after, after: before }
  }

  const replaceInFile = (before: FilePlace, after: AnnotationPlace): AnnotationChange => {
    const id = idFromFile(before, 'copy')
    const made = copyCommand(before, after.annotation)
    if (!isHidden(before)) {
      const dereferenceId = hide(before)
      const asOurs: Partial<ReferenceAnnotation> = { isPersistentReference: true }
      const overrides = {
        id,
        lastEdited: timeOfEdit(),
        ...(after.annotation.type === 'documentReference' && asOurs),
      }
      return { before: { ...add(after, overrides, undefined, made), dereferenceId }, after: before }
    }
    const copy = getAnnotation(getState(), before.pageKey, id)
    if (!copy) return {}
    const { annotation } = joinWithOthers(copy, made)
    return update({ ...before, annotation: copy }, { ...after, annotation })
  }

  const replace = (before: AnnotationPlace, after: AnnotationPlace): AnnotationChange => {
    if (isInFile(before)) return replaceInFile(before, after)
    if (isGone(before)) {
      const isWritten = isTextType(after.annotation.type) && after.annotation.content !== before.annotation.content
      return isWritten && after.annotation.content?.trim() ? { before: add(after) } : {}
    }
    if (isInFile(after)) {
      if (after.annotation.annotation && isChangedByOthers(before)) {
        const { id } = before.annotation
        // What was only moved still stands for the file's markup.
        const original = isReferenceAnnotation(before.annotation)
          ? { ...after.annotation, isPersistentReference: true }
          : flattenIfReference(after.annotation)
        return update(before, { ...after, annotation: { ...original, id } })
      }
      command(after.pageKey, 'del', hidingRecordOf(after, before.dereferenceId))
      remove(before)
      return { before: after, after: asComingBack(before) }
    }
    // The server knows a markup by its page and type, so one that changes them is another.
    if (before.annotation.type !== after.annotation.type || before.pageKey.pageId !== after.pageKey.pageId) {
      remove(before)
      const { annotation } = updateOf(before, after.annotation)
      return { before: add({ ...after, annotation }, {}, before.annotation), after: asComingBack(before) }
    }
    return update(before, after)
  }

  const inverse = changes.map(({ before, after }): AnnotationChange => {
    if (before && after) return replace(before, after)
    if (before) return takeAway(before)
    return after ? create(after) : {}
  })
  return { changes: inverse.filter(({ before, after }) => before || after), commands, updates }
}

/** Makes the history's steps name the markups by their new ids. */
export function remapHistoryIds(updates: readonly IdRemap[]): HistoryUpdate {
  const newIds = new Map(updates.toReversed().map(({ fromAnnotation, toAnnotation }) => [fromAnnotation, toAnnotation]))

  const hasNewId = (place: AnnotationPlace | null | undefined) => !!place && newIds.has(place.annotation.id)
  const hasNewIds = ({ before, after }: AnnotationChange) => hasNewId(before) || hasNewId(after)
  const isConcerned = ({ changes }: HistoryEntry) => changes.some(hasNewIds)

  function remapPlace(place: AnnotationPlace): AnnotationPlace {
    const id = newIds.get(place.annotation.id)
    if (!id) return place
    const annotation = { ...place.annotation, id }
    return place.fromAnnotation ? { ...place, annotation, fromAnnotation: id } : { ...place, annotation }
  }

  const remapChange = ({ before, after }: AnnotationChange): AnnotationChange => ({
    ...(before && { before: remapPlace(before) }),
    ...(after && { after: remapPlace(after) }),
  })

  return (entries) =>
    entries.some(isConcerned)
      ? entries.map((entry) => (isConcerned(entry) ? { ...entry, changes: entry.changes.map(remapChange) } : entry))
      : entries
}
