import { getState } from '@/core/store/access'
import { type DocumentRecord, isDocumentDeleted } from '../store/document-records'
import { changeDocuments } from '../store/documents-slice'
import { getDocumentPageIds } from '../store/pages-slice'

type ById = Readonly<Record<string, DocumentRecord>>

/**
 * Only a server that was set back to a backup tells a lower version of a document than before. What it has lost may be
 * nowhere but here: the user's own documents are again ones of this device, and go there anew.
 */
export function takeBackLost(known: ById, fetched: ById): void {
  const isOlder = ({ id, cloudVersion = 0 }: DocumentRecord) => cloudVersion < (known[id]?.cloudVersion ?? 0)
  if (!Object.values(fetched).some(isOlder)) return
  const lost = Object.values(known).filter((document) => {
    const { [document.id]: found } = fetched
    const isOwn = document.role === 'owner' && document.hasRemoteResources && !isDocumentDeleted(document)
    return isOwn && (!found || isOlder(found))
  })
  const changeOf = ({ id }: DocumentRecord) => {
    const sentPageIds = getDocumentPageIds(id)(getState())
    return [id, { isCloud: false, isUploading: true, sentPageIds }] as const
  }
  changeDocuments(Object.fromEntries(lost.map(changeOf)))
}
