import { lazy, Suspense, useEffect, useSyncExternalStore } from 'react'
import { Navigate, Route, Routes, useParams } from 'react-router'
import { HistoryRouter, replaceLocation } from '@/core/browser-history'
import { documentRoute } from '@/core/routes'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue } from '@/core/store/ui-state'
import { EmptyPage } from '@/document-screen/plain-page/empty-page'
import { getDocumentById } from '@/documents/store/documents-slice'
import { addActiveTab, getActiveTabId, removeAllTabs } from '@/documents/store/tabs'
import { ErrorBoundary } from '@/ui/error-boundary'
import { ComponentsRoot } from '@/ui/kit/event-bus'
import { cx } from '@/ui/style/class-names'
import { RootStyleProvider } from '@/ui/style/themes'
import { messageError } from '@/ui/toasts/toasts-slice'
import { DropZone } from './drop-zone'

declare module '@/core/store/ui-state' {
  interface UiState {
    themeMode?: 'dark' | 'light'
  }
}

// The empty page shows before the icons and all that a document needs are there.
const Messages = lazy(async () => ({ default: (await import('@/ui/toasts/toast-banners')).Messages }))
const loadDocumentPage = () => import('@/document-screen/plain-page/document-page')
const DocumentPage = lazy(async () => ({ default: (await loadDocumentPage()).DocumentPage }))

const darkness = window.matchMedia('(prefers-color-scheme: dark)')

function followDarkness(listener: () => void) {
  darkness.addEventListener('change', listener)
  return () => darkness.removeEventListener('change', listener)
}

/** Until the user chooses a theme here, that of the system holds. */
function useThemeMode() {
  const isSystemDark = useSyncExternalStore(followDarkness, () => darkness.matches)
  return useStoreSelector(selectUiValue('themeMode')) ?? (isSystemDark ? 'dark' : 'light')
}

function forgetDocument(failure: unknown): void {
  console.error('Opening a document failed', failure)
  messageError('This document could not be opened. It may be damaged, or no longer be on this device.')
  removeAllTabs()
  replaceLocation('/')
}

function DocumentOfAddress() {
  const { documentId = '' } = useParams()
  const isKnown = useStoreSelector((state) => getDocumentById(documentId)(state) !== null)
  useEffect(() => {
    if (isKnown) addActiveTab({ id: documentId })
    else forgetDocument('No document has this id')
  }, [documentId, isKnown])
  if (!isKnown) return null
  return (
    <Suspense>
      <DocumentPage key={documentId} documentKey={{ documentId }} onOpenDocumentError={forgetDocument} />
    </Suspense>
  )
}

/** The document that was open last, or an invitation to open one */
function Start() {
  const last = useStoreSelector((state) => {
    const id = getActiveTabId(state)
    return id && getDocumentById(id)(state) ? id : undefined
  })
  return last ? <Navigate to={documentRoute({ documentId: last })} replace /> : <EmptyPage />
}

export function App() {
  const mode = useThemeMode()
  useEffect(() => void loadDocumentPage(), [])
  return (
    <RootStyleProvider mode={mode} className={cx(mode, 'size-full')}>
      <ErrorBoundary withoutRouter>
        <ComponentsRoot className="size-full">
          <DropZone>
            <HistoryRouter>
              <Routes>
                <Route path={documentRoute.route()} element={<DocumentOfAddress />} />
                <Route path="*" element={<Start />} />
              </Routes>
            </HistoryRouter>
          </DropZone>
        </ComponentsRoot>
        <Suspense>
          <Messages />
        </Suspense>
      </ErrorBoundary>
    </RootStyleProvider>
  )
}
