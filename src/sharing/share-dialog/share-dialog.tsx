import { useEffect, useState } from 'react'
import { useIsOnline } from '@/account/online'
import { useStoreSelector } from '@/core/store/access'
import { useCloseWhenGone } from '@/document-actions/close-when-gone'
import { canInviteToDocument } from '@/document-actions/share-access'
import { Thumbnail } from '@/document-actions/thumbnails/thumbnail'
import { fetchDocumentAction } from '@/documents/operations/document-fetching'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { cx } from '@/ui/style/class-names'
import { Invite, useInvitation } from './invite'
import { ShareLinkSettings } from './links'
import { SharedWith } from './people'

type ShareView = 'users' | 'invite' | 'share'

/** From who has the document to what gives it to others; going on slides in from the right. */
const ORDER: readonly ShareView[] = ['users', 'invite', 'share']

const BACK: Readonly<Record<ShareView, { readonly to: ShareView; readonly label: string } | null>> = {
  users: null,
  invite: { to: 'users', label: 'Permissions' },
  share: { to: 'invite', label: 'Back to Invite' },
}

/** Others share the document, too: what is known here stands until the server has told who has it, and its links. */
function useSharingNews(documentId: string, isOnline: boolean): void {
  useEffect(() => {
    if (!isOnline) return
    fetchDocumentAction({ documentId }).catch((failure) =>
      console.warn('Fetching the people of a document failed', failure),
    )
  }, [documentId, isOnline])
}

interface ShareContentProps {
  readonly document: DocumentRecord
  readonly firstView: ShareView
}

function ShareContent({ document, firstView }: ShareContentProps) {
  const [view, setView] = useState(firstView === 'invite' && !canInviteToDocument(document) ? 'users' : firstView)
  const [before, setBefore] = useState(view)
  const show = (next: ShareView) => {
    setBefore(view)
    setView(next)
  }
  const way = ORDER.indexOf(view) - ORDER.indexOf(before)
  const back = BACK[view]
  const isOnline = useIsOnline()
  useSharingNews(document.id, isOnline)
  const invitation = useInvitation()
  return (
    <div className="flex min-h-0 grow max-md:flex-col">
      <div className="relative flex shrink-0 flex-col items-center justify-center gap-3 bg-back-200 p-6 max-md:py-4 md:w-[280px]">
        {back && (
          <Button size="sm" className="absolute top-3 left-3 gap-1.5" onClick={() => show(back.to)}>
            <QlIcon icon={ICON_DEFINITIONS.arrowLeft} width={12} />
            {back.label}
          </Button>
        )}
        <div className="max-md:hidden">
          <Thumbnail document={document} size={160} />
        </div>
        <p className="max-w-full text-center font-semibold wrap-anywhere max-md:pt-6">{document.title}</p>
      </div>
      <div
        key={view}
        className={cx(
          'flex min-h-0 min-w-0 grow flex-col p-6 duration-200',
          way > 0 && 'animate-in fade-in-0 slide-in-from-right-2',
          way < 0 && 'animate-in fade-in-0 slide-in-from-left-2',
        )}
      >
        {!isOnline && (
          <p role="status" className="mr-8 mb-4 rounded-md bg-back-300 px-3 py-2 text-sm">
            You are offline. Documents can be shared again as soon as the connection is back.
          </p>
        )}
        <fieldset disabled={!isOnline} className="flex min-h-0 min-w-0 grow flex-col disabled:opacity-50">
          {view === 'users' && <SharedWith document={document} openInvite={() => show('invite')} />}
          {view === 'invite' && (
            <Invite document={document} invitation={invitation} openShareSettings={() => show('share')} />
          )}
          {view === 'share' && <ShareLinkSettings document={document} />}
        </fieldset>
      </div>
    </div>
  )
}

interface ShareModalProps {
  readonly documentId: string | undefined
  readonly view: 'invite' | 'users'
  readonly onClose: () => void
}

/** Who has a document, who shall have it, and the links to it */
export function ShareModal({ documentId, view, onClose }: ShareModalProps) {
  const document = useStoreSelector(getDocumentById(documentId))
  useCloseWhenGone(documentId, onClose)
  if (!document || !isCloudDocument(document)) return null
  return (
    <Dialog.Root open onOpenChange={(isOpen) => isOpen || onClose()}>
      <Dialog.Content
        aria-describedby={undefined}
        className="flex h-[32rem] max-h-full w-[57rem] max-w-full flex-col overflow-hidden p-0 max-lg:h-full"
      >
        <Dialog.Title className="sr-only">Share</Dialog.Title>
        <ShareContent document={document} firstView={view} />
        <Dialog.Close className="absolute top-3 right-3" />
      </Dialog.Content>
    </Dialog.Root>
  )
}
