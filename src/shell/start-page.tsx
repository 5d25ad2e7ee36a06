import { useEffect, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { documentRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getActiveTab } from '@/documents/store/tabs'
import { EmptyPage } from './empty-page'

/** The router's name for the address with which the window began */
const FIRST = 'default'

let isStarting = true

/** When the application starts, the document that was open last. Whoever comes here later wanted to leave it. */
export function StartPage() {
  const { key } = useLocation()
  const [goesOn] = useState(isStarting && key === FIRST)
  useEffect(() => {
    isStarting = false
  }, [])
  const last = useStoreSelector((state) => {
    const id = getActiveTab(state)?.documentId
    return id && getDocumentById(id)(state) ? id : undefined
  })
  return last && goesOn ? <Navigate to={documentRoute({ documentId: last })} replace /> : <EmptyPage />
}
