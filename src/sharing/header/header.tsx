import { AccountMenu } from '@/account/account-menu'
import { rootRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import { OpenButton } from '@/document-actions/open-button'
import { getDocumentById } from '@/documents/store/documents-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Logo } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { RouterLink } from '@/ui/kit/link'
import { cx } from '@/ui/style/class-names'
import { Tabs } from '../tabs/tab-strip'
import { TabsCounter } from '../tabs/tabs-dialog'
import { DocumentAction } from './document-action'
import { FullscreenButton } from './fullscreen-button'

interface HeaderProps {
  /** The open document; without one, the list of documents is shown */
  readonly documentId?: string | undefined
  readonly isHome?: boolean
  readonly className?: string
}

/** Above everything on wide screens: the way home, the open documents, and what concerns the one that is shown */
export function Header({ documentId, isHome = documentId === undefined, className }: HeaderProps) {
  const title = useStoreSelector((state) => getDocumentById(documentId)(state)?.title)
  return (
    <header className={cx('dark flex h-10 items-center gap-1 bg-back-200 pr-2 text-fore-100', className)}>
      {/* Its tab shows it; this says so to those who can't see which one that is. */}
      {title && <h1 className="sr-only">{title}</h1>}
      <RouterLink
        to={rootRoute({})}
        aria-label="Documents"
        aria-current={isHome ? 'page' : undefined}
        className={cx(
          'grid h-[34px] w-[42px] shrink-0 place-items-center self-end rounded-t-lg',
          isHome ? 'bg-back-100' : 'hover:bg-back-300',
        )}
      >
        <Logo dark width={18} />
      </RouterLink>
      <Tabs isCanvas={!isHome} />
      <TabsCounter isCanvas={!isHome} />
      <OpenButton
        size={null}
        aria-label="Open a file"
        className="size-7 shrink-0 justify-center rounded-full text-fore-200"
      >
        <QlIcon icon={ICON_DEFINITIONS.plus} width={12} />
      </OpenButton>
      <div className="ml-auto flex shrink-0 items-center gap-1.5">
        {documentId && <DocumentAction documentId={documentId} />}
        <AccountMenu />
        <FullscreenButton />
      </div>
    </header>
  )
}
