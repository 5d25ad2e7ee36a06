import { lazy, Suspense, useEffect, useSyncExternalStore } from 'react'
import { Navigate, Route, Routes, useMatch, useParams } from 'react-router'
import { loadPart } from '@/core/async/load-part'
import { getHistory, HistoryRouter, replaceLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { getState, useStoreSelector } from '@/core/store/access'
import { selectUiValue } from '@/core/store/ui-state'
import { EmptyPage } from '@/document-screen/plain-page/empty-page'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { addActiveTab, getActiveTabId, setActiveTab } from '@/documents/store/tabs'
import { OpenFailure, type OpenFailureType } from '@/documents/worker/open-failure'
import { ErrorBoundary } from '@/ui/failures/error-boundary'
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
const Messages = lazy(async () => ({ default: (await loadPart(() => import('@/ui/toasts/toast-banners'))).Messages }))
const loadDocumentPage = () => loadPart(() => import('@/document-screen/plain-page/document-page'))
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

const REASONS: Readonly<Record<OpenFailureType, string>> = {
  passwordRequired: 'This document is locked with a password, so it can’t be opened here yet.',
  invalidPDF: 'This document is damaged and can’t be opened.',
  sourceNotFound: 'The file of this document is no longer on this device. Open it again to see it with your markups.',
  unknownIssue: 'This document could not be opened. Load the page again, or open the file once more.',
}

/** Back to what was open before */
function leaveDocument(documentId: string, failure: unknown): void {
  console.error('Opening a document failed', failure)
  const reason = failure instanceof OpenFailure ? failure.type : 'unknownIssue'
  const isKnown = getDocumentById(documentId)(getState()) !== null
  const message = isKnown ? REASONS[reason] : 'This document is not on this device. Open its file to see it.'
  messageError(message, { messageId: `${documentId} not opened` })
  // Else it would be tried again at once.
  if (getActiveTabId(getState()) === documentId) setActiveTab(undefined)
  // The user may have opened another one meanwhile.
  if (getHistory().location.pathname === documentRoute({ documentId })) replaceLocation('/')
}

function DocumentOfAddress() {
  const { documentId = '' } = useParams()
  const isKnown = useStoreSelector((state) => getDocumentById(documentId)(state) !== null)
  const isOpen = useStoreSelector((state) => getDocumentPageIds(documentId)(state).length > 0)
  useEffect(() => {
    if (!isKnown) leaveDocument(documentId, new OpenFailure('sourceNotFound'))
    else if (isOpen) addActiveTab({ id: documentId, documentId })
  }, [documentId, isKnown, isOpen])
  if (!isKnown) return null
  const onOpenDocumentError = (failure: unknown) => leaveDocument(documentId, failure)
  return <DocumentPage key={documentId} documentKey={{ documentId }} onOpenDocumentError={onOpenDocumentError} />
}

/** The document that was open last, or an invitation to open one */
function Start() {
  const last = useStoreSelector((state) => {
    const id = getActiveTabId(state)
    return id && getDocumentById(id)(state) ? id : undefined
  })
  return last ? <Navigate to={documentRoute({ documentId: last })} replace /> : <EmptyPage />
}

function Screen() {
  const theme = useThemeMode()
  // The frame around a document is dark in both themes. The class stands here: a dark region inside a light one mixes both.
  const mode = useMatch(documentRoute.route()) ? 'dark' : theme
  useEffect(() => void loadDocumentPage(), [])
  return (
    <RootStyleProvider mode={mode} className={cx(mode, 'size-full')}>
      <ErrorBoundary withoutRouter>
        <ComponentsRoot className="size-full">
          <DropZone>
            <Routes>
              <Route path={documentRoute.route()} element={<DocumentOfAddress />} />
              <Route path="*" element={<Start />} />
            </Routes>
          </DropZone>
        </ComponentsRoot>
        <Suspense>
          <Messages />
        </Suspense>
      </ErrorBoundary>
    </RootStyleProvider>
  )
}

export const App = () => (
  <HistoryRouter>
    <Screen />
  </HistoryRouter>
)
