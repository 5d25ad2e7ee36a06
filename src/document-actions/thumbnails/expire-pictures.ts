import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { expireImages } from '@/ui/kit/cached-image/image-cache'
import { DOCUMENT_PICTURES } from './cloud-picture'

type Entries = ReturnType<typeof getDocumentEntries>

/** Markups don't raise the version, but the date. */
const isNewer = (before: DocumentRecord, now: DocumentRecord) =>
  (now.version ?? 0) > (before.version ?? 0) || (now.updatedAt ?? 0) > (before.updatedAt ?? 0)

function findStale(before: Entries, now: Entries): ReadonlySet<string> {
  const stale = new Set<string>()
  for (const id in before) {
    const [old, current] = [before[id], now[id]]
    if (old?.isCloud && old !== current && (!current || isNewer(old, current))) stale.add(id)
  }
  return stale
}

/** The server draws new pictures of what has changed, and those of documents that are gone are nobody's any more. */
export function expireDocumentPictures(): () => void {
  let known = getDocumentEntries(getState())
  return store.subscribe(() => {
    const entries = getDocumentEntries(getState())
    if (entries === known) return
    const stale = findStale(known, entries)
    known = entries
    if (stale.size === 0) return
    const isStale = (urlKey: string) => {
      const [kind, documentId = ''] = urlKey.split('/')
      return kind === DOCUMENT_PICTURES && stale.has(documentId)
    }
    expireImages(isStale).catch((failure) => console.warn('Old pictures could not be deleted', failure))
  })
}
