import { Navigate } from 'react-router'
import { documentRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getActiveTabId } from '@/documents/store/tabs'
import { EmptyPage } from './empty-page'

/** The document that was open last, or an invitation to open one */
export function StartPage() {
  const last = useStoreSelector((state) => {
    const id = getActiveTabId(state)
    return id && getDocumentById(id)(state) ? id : undefined
  })
  return last ? <Navigate to={documentRoute({ documentId: last })} replace /> : <EmptyPage />
}
