/*
 * Checks the markup commands that clients send and shapes stored markups into what clients get
 * back. On the way in, `isBatch` checks the commands, and through them any annotation with its
 * nested parts. On the way out, `toStored` joins the annotation, with the server's own values laid
 * over it, to the files it refers to. Nothing here touches the database or keeps state.
 */
import { type Check, hasFields, isFlag, isListOf, isNumber, isOneOf, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import { isId, maybe } from '../http/field-checks'

/** What the server knows of a markup; it gives all else back as it came. */
export interface Annotation {
  readonly annotationId: string
  readonly userId?: string
  readonly resourceReferences?: readonly string[]
  readonly childAnnotations?: readonly Annotation[]
  readonly [further: string]: unknown
}

/**
 * `isCommand` checks the fields one by one without tying them to `commandType`: an AddAnnot
 * without an annotation passes, so later code has to look for itself.
 */
export interface Command {
  readonly id: string
  readonly commandType: 'AddAnnot' | 'UpdateAnnot' | 'DeleteAnnot'
  readonly annotId: string
  /** Its author */
  readonly userId: string
  readonly currentRevision?: number
  readonly expectsRevision?: boolean
  readonly annotation?: Annotation
  readonly layerId?: string
}

export interface Batch {
  readonly commands: readonly Command[]
  readonly resources?: readonly { id: string; mimeType: string; data: string }[]
}

/**
 * The outermost markup has depth 0, so parts down to depth 20 pass and one at 21 fails the whole
 * markup. This also bounds the recursion of `referencesOf` for markups that were checked.
 */
const MAX_DEPTH = 20

/** What somebody keeps for later needs no id of its own. */
export function isKeptAnnotation(value: unknown, depth = 0): boolean {
  // The depth is tested before going into the children, so the descent stops at the limit however
  // deep the value goes on.
  if (!isPlainObject(value) || depth > MAX_DEPTH) return false
  const { childAnnotations: children, resourceReferences: references } = value
  return (
    maybe(isListOf(isId))(references) &&
    (children === undefined ||
      children === null ||
      (Array.isArray(children) && children.every((child) => isKeptAnnotation(child, depth + 1))))
  )
}

/**
 * The id is asked of the outermost markup alone; nested parts pass without one. `isKeptAnnotation`
 * must come first, as it makes sure there is an object to read the id from.
 */
const isAnnotation: Check = (value) => isKeptAnnotation(value) && isId((value as Annotation).annotationId)

const isCommand = hasFields({
  id: isId,
  commandType: isOneOf('AddAnnot', 'UpdateAnnot', 'DeleteAnnot'),
  annotId: isId,
  userId: isText,
  currentRevision: maybe(isNumber),
  expectsRevision: maybe(isFlag),
  annotation: maybe(isAnnotation),
  layerId: maybe(isId),
})

export const isBatch: Check = hasFields({
  commands: isListOf(isCommand),
  resources: maybe(isListOf(hasFields({ id: isId, data: isText }))),
})

/** All files that a markup shows, those of its parts too */
export const referencesOf = ({ resourceReferences, childAnnotations }: Annotation): string[] => [
  ...new Set([...(resourceReferences ?? []), ...(childAnnotations ?? []).flatMap(referencesOf)]),
]

/**
 * A null `privateTo` means that the markup isn't reserved for one person, and a null `layerId`
 * that it names no layer.
 */
export interface StoredMarkup {
  readonly pageId: string
  readonly id: string
  readonly revision: number
  readonly authorId: string
  readonly layerId: string | null
  /** Only this person sees it */
  readonly privateTo: string | null
  readonly record: Annotation
}

/**
 * References `['a', 'b', 'a']` give two entries, under `a` and `b`, with `/resources/a` and
 * `/resources/b` as their addresses.
 */
export const resourcesOf = (record: Annotation) =>
  Object.fromEntries(referencesOf(record).map((id) => [id, { id, uri: `/resources/${id}` }]))

/** As clients get it. Its author and revision are ours, whatever the record says. */
export const toAnnotation = ({ record, authorId, pageId, revision, layerId }: StoredMarkup): Annotation => ({
  ...record,
  userId: authorId,
  pageId,
  revision,
  ...(layerId !== null && { layerId }),
})

/**
 * A null layer is left out rather than sent as null.
 */
export const toStored = (markup: StoredMarkup) => ({
  annotationId: markup.id,
  currentRevision: markup.revision,
  ...(markup.layerId !== null && { layerId: markup.layerId }),
  annotation: toAnnotation(markup),
  resources: resourcesOf(markup.record),
})
