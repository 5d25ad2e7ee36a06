import { Suspense, useEffect, useState } from 'react'
import { lazyPart, loadPart } from '@/core/async/load-part'
import { type AppDialogs as Dialogs, type IntegrationPage, setAppDialogs } from '@/ui/app-dialogs'
import { SettingsRoot } from './settings/dialog/settings-root'

const ShareModal = lazyPart(async () => (await import('@/sharing/share-dialog/share-dialog')).ShareModal)
const IntegrationDialogs = lazyPart(
  async () => (await import('./integration-dialogs/integration-dialogs')).IntegrationDialogs,
)

const makeTemplateOfPage: Dialogs['makeTemplateOfPage'] = async (page) =>
  (await loadPart(() => import('@/builder/new-document/page-as-template'))).makeTemplateOfPage(page)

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
    setAppDialogs({ openShareModal: (...args) => setShared(args), openIntegrationPage: openPage, makeTemplateOfPage })
    const none = { openShareModal: undefined, openIntegrationPage: undefined, makeTemplateOfPage: undefined }
    return () => setAppDialogs(none)
  }, [])
  const [documentId, view = 'users'] = shared ?? []
  return (
    <Suspense>
      <SettingsRoot />
      {documentId && <ShareModal documentId={documentId} view={view} onClose={() => setShared(undefined)} />}
      {pages.length > 0 && <IntegrationDialogs pages={pages} openPage={openPage} closePage={closePage} />}
    </Suspense>
  )
}
