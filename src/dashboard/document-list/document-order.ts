import { getState } from '@/core/store/access'
import { type DocumentRecord, getOwnerName } from '@/documents/store/document-records'
import { DOCUMENT_SORT_OPTIONS, type DocumentSortKey, type SortedField } from '@/documents/store/document-sorting'

/** Derived once for each record; records never change. */
function lowerCaseOf(read: (document: DocumentRecord) => string | undefined) {
  const known = new WeakMap<DocumentRecord, string>()
  return (document: DocumentRecord): string => {
    let text = known.get(document)
    if (text === undefined) {
      text = read(document)?.toLowerCase() ?? ''
      known.set(document, text)
    }
    return text
  }
}

const titleOf = lowerCaseOf(({ title }) => title)
const sourceOf = lowerCaseOf(({ fileSource }) => fileSource?.name)

type Compare = (a: DocumentRecord, b: DocumentRecord) => number

const TEXT_ORDER = new Intl.Collator(undefined, { numeric: true })
const byText =
  (read: (document: DocumentRecord) => string | undefined): Compare =>
  (a, b) =>
    TEXT_ORDER.compare(read(a) ?? '', read(b) ?? '')
const byNumber =
  (read: (document: DocumentRecord) => number | undefined): Compare =>
  (a, b) =>
    Math.max(0, read(a) ?? 0) - Math.max(0, read(b) ?? 0)

const bySource = byText(sourceOf)

const ORDERS: Readonly<Record<SortedField, Compare>> = {
  name: byText(titleOf),
  location: (a, b) => Number(Boolean(a.isCloud)) - Number(Boolean(b.isCloud)) || bySource(a, b),
  author: byText((document) => getOwnerName(document)(getState())),
  // What the user has just made isn't older than all others. What others share doesn't hide what was opened last.
  lastOpened: byNumber(({ openedAt, createdAt, role }) => openedAt ?? (role === 'owner' ? createdAt : undefined)),
  deleted: byNumber(({ deletedAt }) => deletedAt),
  created: byNumber(({ createdAt }) => createdAt),
  updated: byNumber(({ updatedAt }) => updatedAt),
  updatedByMeAt: byNumber(({ updatedByMeAt }) => updatedByMeAt),
  pages: byNumber(({ pageCount }) => pageCount),
}

export function sortDocuments(documents: readonly DocumentRecord[], key: DocumentSortKey): DocumentRecord[] {
  const compare = ORDERS[key.replace(/(Asc|Desc)$/, '') as SortedField]
  const direction = DOCUMENT_SORT_OPTIONS[key].sortConfig === 'asc' ? 1 : -1
  // Of equals, the newest stands first. The parts of one document are of the same moment, and stand in their order. The id
  // decides in the end, so that none change places whenever the list is made anew.
  return documents.toSorted(
    (a, b) => direction * compare(a, b) || ORDERS.created(b, a) || ORDERS.name(a, b) || (a.id < b.id ? 1 : -1),
  )
}
