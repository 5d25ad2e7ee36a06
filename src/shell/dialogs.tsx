import { Suspense, useEffect, useState } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { type AppDialogs as Dialogs, type IntegrationPage, setAppDialogs } from '@/ui/app-dialogs'

const ShareModal = lazyPart(async () => (await import('@/sharing/share-dialog/share-dialog')).ShareModal)
const IntegrationDialogs = lazyPart(
  async () => (await import('./integration-dialogs/integration-dialogs')).IntegrationDialogs,
)

type Shared = Parameters<Dialogs['openShareModal']>

/** What every screen can open, and what stays open while the screens change */
export function AppDialogs() {
  const [shared, setShared] = useState<Shared>()
  const [pages, setPages] = useState<readonly IntegrationPage[]>([])
  const closePage = (id: string) => setPages((open) => open.filter(({ dialogId }) => dialogId !== id))
  const openPage = (page: IntegrationPage) =>
    setPages((open) => [...open.filter(({ dialogId }) => dialogId !== page.dialogId), page])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what they do doesn't change
  useEffect(() => {
    setAppDialogs({ openShareModal: (...args) => setShared(args), openIntegrationPage: openPage })
    return () => setAppDialogs({ openShareModal: undefined, openIntegrationPage: undefined })
  }, [])
  const [documentId, view = 'users'] = shared ?? []
  return (
    <Suspense>
      {documentId && <ShareModal documentId={documentId} view={view} onClose={() => setShared(undefined)} />}
      {pages.length > 0 && <IntegrationDialogs pages={pages} openPage={openPage} closePage={closePage} />}
    </Suspense>
  )
}
