import { useEffect, useState } from 'react'
import { lazyPart, loadPart } from '@/core/async/load-part'
import { useWayBack } from '@/core/navigation/browser-history'
import { HelpRoot } from '@/help/help-root'
import { type AppDialogs as Dialogs, type IntegrationPage, setAppDialogs } from '@/ui/app-dialogs'
import { DialogBoundary } from '@/ui/failures/error-boundary'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { SettingsRoot } from './settings/dialog/settings-root'

const ShareModal = lazyPart(async () => (await import('@/sharing/share-dialog/share-dialog')).ShareModal)
const IntegrationDialogs = lazyPart(async () => (await import('./integration-dialogs')).IntegrationDialogs)

const makeTemplateOfPage: Dialogs['makeTemplateOfPage'] = async (page) =>
  (await loadPart(() => import('@/builder/new-document/page-as-template'))).makeTemplateOfPage(page)

const MemberListDialog = lazyPart(
  async () => (await import('@/sharing/collaboration/member-list-dialog')).MemberListDialog,
)
const openMemberList = (documentId: string) =>
  showDialog((props) => <MemberListDialog {...props} documentId={documentId} />)

type Shared = Parameters<Dialogs['openShareModal']>

/** What every screen can open, and what stays open while the screens change */
export function AppDialogs() {
  const [shared, setShared] = useState<Shared>()
  const [pages, setPages] = useState<readonly IntegrationPage[]>([])
  useWayBack(() => {
    setShared(undefined)
    setPages([])
  })
  const closePage = (id: string) => setPages((open) => open.filter(({ dialogId }) => dialogId !== id))
  const openPage = (page: IntegrationPage) =>
    setPages((open) => [...open.filter(({ dialogId }) => dialogId !== page.dialogId), page])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what they do doesn't change
  useEffect(() => {
    const own = {
      openShareModal: (...args: Shared) => setShared(args),
      openMemberList,
      openIntegrationPage: openPage,
      makeTemplateOfPage,
    }
    setAppDialogs(own)
    return () => setAppDialogs(Object.fromEntries(Object.keys(own).map((name) => [name, undefined])))
  }, [])
  const [documentId, view = 'users'] = shared ?? []
  return (
    <>
      <SettingsRoot />
      <HelpRoot />
      <DialogBoundary onFail={() => setShared(undefined)}>
        {documentId && <ShareModal documentId={documentId} view={view} onClose={() => setShared(undefined)} />}
      </DialogBoundary>
      <DialogBoundary onFail={() => setPages([])}>
        {pages.length > 0 && <IntegrationDialogs pages={pages} openPage={openPage} closePage={closePage} />}
      </DialogBoundary>
    </>
  )
}
