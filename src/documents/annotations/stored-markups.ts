import { ANNOTATION_CHECKS } from '@/annotations/parse-record'
import type { AnnotationRecord } from '@/annotations/records'
import { isAnnotationType } from '@/annotations/vocabulary'
import { checked, checkedOr, leaveOut, orNull, recordParser, soundRecords } from '@/core/store/stored-values'
import { type Check, hasFields, isFlag, isListOf, isMapOf, isNumber, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import type { ClipboardPayload, DocumentAnnotations } from './collection'

type ById<T> = Readonly<Record<string, T>>

const isSimple = (check: Check) => [isText, isNumber, isFlag].includes(check)

type Command = { readonly type?: unknown } | null

/** Without the checks that tell more: a document may have a million points. */
const isGeometry: Check = (value) => Array.isArray(value) && value.every((command: Command) => isText(command?.type))

/** Less strict than for what comes from outside: we wrote these ourselves, and nothing of them may get lost. */
const parseMarkup = recordParser<AnnotationRecord>(
  {
    ...Object.fromEntries(Object.entries(ANNOTATION_CHECKS).filter(([, check]) => isSimple(check))),
    type: isAnnotationType,
    matrix: ANNOTATION_CHECKS.matrix,
    geometry: isGeometry,
    bounds: isPlainObject,
  },
  'id',
  'type',
)

const loadPage = orNull((markups) => soundRecords(markups, parseMarkup))
const loadDocument = orNull((pages) => soundRecords(pages, loadPage))
export const loadMarkups = orNull((stored) => soundRecords(stored, loadDocument) as ById<DocumentAnnotations>)

const isEmptyOr =
  (check: Check): Check =>
  (value) =>
    value === null || check(value)

type Queues = ById<readonly string[] | null>
const isQueues = isEmptyOr(isMapOf(isEmptyOr(isListOf(isText))))
export const loadQueues = orNull((stored) => soundRecords(stored, checked<Queues>(isQueues)))

const isHashes = isEmptyOr(isMapOf(isEmptyOr(isText)))
export const loadHashes = (stored: unknown) => soundRecords(stored, checked<ById<string | null>>(isHashes))

const isClipboard = hasFields({ page: isPlainObject, pageKey: isPlainObject, annotations: isListOf(isPlainObject) })

export const loadClipboard = orNull((stored) => {
  const payload = checkedOr<ClipboardPayload | null>(null, isClipboard)(stored)
  if (!payload || payload.annotations.every((annotation) => parseMarkup(annotation))) return payload
  leaveOut(stored)
  return null
})
