import { toSearchText } from '@/core/text/search-text'
import type { DocumentRecord } from './document-records'

/** Made once for each record, so that every letter typed is quick. */
const searched = new WeakMap<DocumentRecord, string>()

function searchTextOf(document: DocumentRecord): string {
  const known = searched.get(document)
  if (known !== undefined) return known
  const text = toSearchText([document.title, ...(document.tags ?? [])].join('\n'))
  searched.set(document, text)
  return text
}

/** Whether the document's name or one of its tags has the text in it */
export function matchesSearch(text: string): (document: DocumentRecord) => boolean {
  const wanted = toSearchText(text)
  return (document) => searchTextOf(document).includes(wanted)
}
