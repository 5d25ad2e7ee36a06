import {
  type AnnotationRecord,
  copyAnnotationForPage,
  hasSameFlags,
  hideInFile,
  isOnlyInFile,
  type ReferenceAnnotation,
} from '@/annotations/records'
import { composeMatrices, invertMatrix, type Matrix2D } from '@/core/geometry/matrices'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { omitByValue } from '@/core/values/records'
import type { MarkupCommand, PageCommands, WordField } from '@/documents/annotations/change-intents'
import { getAnnotation } from '@/documents/annotations/collection'
import type { AnnotationChange, AnnotationPlace, HistoryEntry, HistoryUpdate } from '@/documents/annotations/history'
import { changedFields, joinWords, withFieldsOf, wordsOf, writeWords } from './changed-fields'
import { tellLostWords } from './lost-words'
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

const isAlmostSame = (a: Matrix2D, b: Matrix2D) => a.every((value, index) => Math.abs(value - (b[index] ?? 0)) < 0.01)

/** Where the edit puts the markup. If somebody else has moved it since, both moves stand. */
function matrixAfter(current: AnnotationRecord, before: AnnotationRecord, after: AnnotationRecord): Matrix2D {
  if (isAlmostSame(current.matrix, before.matrix)) return after.matrix
  return composeMatrices(current.matrix, invertMatrix(before.matrix), after.matrix)
}

/** Changes of the markup what the edit changes, whatever others have done to it since. */
function updateOf({ annotation: before, ...place }: AnnotationPlace, after: AnnotationRecord) {
  const known = currentOf({ ...place, annotation: before })
  if (!known) console.warn('CURRENT ANNOTATION NOT FOUND IN UPDATE', before.id)
  // First its words, from which the height of a text follows
  const words = wordsOf(before, changedFields(before, after))
  const written = writeWords(before, after, words)
  const { annotation: current, lost } = joinWords(known ?? after, after, words)
  tellLostWords(lost)
  const changed = changedFields(written, after)
  const annotation = {
    ...withFieldsOf(current, after, changed),
    ...(known && changed.includes('matrix') && { matrix: matrixAfter(current, written, after) }),
    localRevision: (known?.localRevision ?? 1) + 1,
    lastEdited: hasSameFlags(before, after) ? new Date().toISOString() : (known ?? before).lastEdited,
  }
  return {
    annotation: omitByValue(annotation, undefined) as AnnotationRecord,
    changed: [...changed, ...(Object.keys(words) as WordField[]), 'lastEdited' as const],
    wordsBefore: wordsOf(known ?? before, Object.keys(words)),
  }
}

/** As it is now: others may have changed it since the step that is taken back. */
const asComingBack = (place: AnnotationPlace): AnnotationPlace => ({
  ...place,
  annotation: currentOf(place) ?? place.annotation,
  fromAnnotation: place.annotation.id,
})

/** The scale that a measurement has brought along from its file holds on its own page alone. */
function forPage({ pageKey, annotation }: AnnotationPlace): Pick<AnnotationPlace, 'pageKey' | 'annotation'> {
  if (!annotation.scale || annotation.pageId === pageKey.pageId) return { pageKey, annotation }
  const { scale: _ofItsPage, ...measurement } = annotation
  return { pageKey, annotation: measurement }
}

/** Taking this record away shows the file's own markup again. */
const hidingRecordOf = (place: AnnotationPlace, id = newId()): AnnotationRecord =>
  copyAnnotationForPage(place, { type: 'documentDereference', revision: 1, id })

/**
 * Turns changes into the commands that carry them out, page by page, and into the changes that undo them.
 *
 * Markups that only the PDF file has can't be edited there. They are hidden by a record that names them
 * ("documentDereference"), and a markup of our own takes their place.
 */
export function splitChanges(changes: readonly AnnotationChange[]): SplitChanges {
  validateChanges(changes)
  const commands: Record<string, MutablePageCommands> = {}
  const updates: IdRemap[] = []

  const push = (pageKey: PageKey, added: MarkupCommand) => {
    const page = commands[pageKey.pageId] ?? { pageKey, commands: [] }
    commands[pageKey.pageId] = page
    page.commands.push(added)
  }
  const command = (pageKey: PageKey, type: MarkupCommand['type'], annotation: AnnotationRecord) => {
    push(pageKey, { type, annotation })
    return annotation
  }

  /** Adds the markup under a new id. */
  const add = (place: AnnotationPlace, overrides?: Partial<AnnotationRecord>, previous?: AnnotationRecord) => {
    const { fromAnnotation, dereferenceId: _hidden, ...rest } = place
    const annotation = command(place.pageKey, 'add', copyAnnotationForPage(forPage(place), overrides, previous))
    if (fromAnnotation) updates.push({ fromAnnotation, toAnnotation: annotation.id })
    return { ...rest, annotation }
  }

  const remove = (place: AnnotationPlace) => command(place.pageKey, 'del', removalOf(place))

  const create = (after: AnnotationPlace): AnnotationChange => {
    if (!isOnlyInFile(after.annotation)) return { before: add(after) }
    command(after.pageKey, 'del', hidingRecordOf(after, after.dereferenceId))
    return { before: after }
  }

  const takeAway = (before: AnnotationPlace): AnnotationChange => {
    if (!isOnlyInFile(before.annotation)) {
      remove(before)
      return { after: asComingBack(before) }
    }
    const { id } = command(before.pageKey, 'add', hideInFile(before))
    return { after: { ...before, dereferenceId: id } }
  }

  const replace = (before: AnnotationPlace, after: AnnotationPlace): AnnotationChange => {
    if (isOnlyInFile(before.annotation)) {
      const { id: dereferenceId } = command(after.pageKey, 'add', hideInFile(before))
      const asOurs: Partial<ReferenceAnnotation> = { isPersistentReference: true }
      const added = add(after, after.annotation.type === 'documentReference' ? asOurs : {})
      return { before: { ...added, dereferenceId }, after: before }
    }
    if (isOnlyInFile(after.annotation)) {
      command(after.pageKey, 'del', hidingRecordOf(after, before.dereferenceId))
      remove(before)
      return { before: after, after: asComingBack(before) }
    }
    // The server knows a markup by its page and type, so one that changes them is another.
    if (before.annotation.type !== after.annotation.type || before.pageKey.pageId !== after.pageKey.pageId) {
      remove(before)
      return { before: add(after, {}, before.annotation), after: asComingBack(before) }
    }
    push(after.pageKey, { type: 'update', ...updateOf(before, after.annotation) })
    return { before: after, after: before }
  }

  const inverse = changes.map(({ before, after }): AnnotationChange => {
    if (before && after) return replace(before, after)
    if (before) return takeAway(before)
    return after ? create(after) : {}
  })
  return { changes: inverse, commands, updates }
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
