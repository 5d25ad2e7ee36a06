import type { ReactNode } from 'react'
import { AccountMenu } from '@/account/account-menu'
import { useThemeMode } from '@/account/theme-mode'
import { selectBuilderView } from '@/builder/kept-view'
import { rootRoute, toolRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import { OpenCreateMenu } from '@/dashboard/open-create-menu'
import { getDocumentById } from '@/documents/store/documents-slice'
import { HelpMenu } from '@/help/menu/help-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Logo, LogoCanvas } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { RouterLink } from '@/ui/kit/link'
import { cx } from '@/ui/style/class-names'
import { useMessagesBelow } from '@/ui/toasts/bars'
import { Tabs } from '../tabs/tab-strip'
import { TabsCounter } from '../tabs/tabs-dialog'
import { DocumentAction } from './document-action'
import { FullscreenButton } from './fullscreen-button'

export type HeaderPlace = 'documents' | 'builder' | 'document'

interface PlaceTabProps {
  readonly to: string
  readonly label: string
  readonly isActive: boolean
  readonly children: ReactNode
}

/** The way to a page that isn't a document. The one that is shown takes the colour of the page below, and runs into it. */
function PlaceTab({ to, label, isActive, children }: PlaceTabProps) {
  const theme = useThemeMode()
  return (
    <RouterLink
      to={to}
      draggable={false}
      aria-label={label}
      title={label}
      aria-current={isActive ? 'page' : undefined}
      className={cx(
        'grid h-full w-[42px] shrink-0 place-items-center text-fore-200',
        isActive && `${theme} rounded-t-xl bg-back-100 text-fore-100 first:rounded-tl-none`,
      )}
    >
      <span className={cx('grid size-[30px] place-items-center rounded-full', !isActive && 'hover:bg-back-300')}>
        {children}
      </span>
    </RouterLink>
  )
}

interface HeaderProps {
  readonly place: HeaderPlace
  /** The one that is open */
  readonly documentId?: string | undefined
  readonly className?: string
}

/** Above everything on wide screens: the way home, the open documents, and what concerns the one that is shown */
export function Header({ place, documentId, className }: HeaderProps) {
  const title = useStoreSelector((state) => getDocumentById(documentId)(state)?.title)
  const { mode } = useStoreSelector(selectBuilderView)
  const isHome = place === 'documents'
  return (
    <header
      ref={useMessagesBelow()}
      className={cx(
        'dark flex h-[40px] [--control:var(--bar-control)] items-center bg-back-200 pr-1.5 text-fore-100',
        className,
      )}
    >
      {/* Its tab shows it; this says so to those who can't see which one that is. */}
      {title && <h1 className="sr-only">{title}</h1>}
      <PlaceTab to={rootRoute()} label="Documents" isActive={isHome}>
        {isHome ? <Logo auto width={16} /> : <LogoCanvas width={16} />}
      </PlaceTab>
      <PlaceTab to={toolRoute({ name: mode })} label="Document builder" isActive={place === 'builder'}>
        <QlIcon icon={ICON_DEFINITIONS.merge} width={16} />
      </PlaceTab>
      <Tabs documentId={documentId} />
      <div className="flex shrink-0 items-center gap-1 px-2">
        <TabsCounter isCanvas={place === 'document'} />
        <OpenCreateMenu>
          <Button
            size={null}
            aria-label="Open or create a document"
            className="size-control justify-center rounded-full text-fore-200"
          >
            <QlIcon icon={ICON_DEFINITIONS.plus} width={12} />
          </Button>
        </OpenCreateMenu>
      </div>
      <div className="ml-auto flex shrink-0 items-center gap-1.5">
        {documentId && <DocumentAction documentId={documentId} />}
        {/* Beside a document, its sidebar has it. */}
        {place !== 'document' && (
          <HelpMenu>
            <IconButton label="Help" icon={ICON_DEFINITIONS.helpCircle} />
          </HelpMenu>
        )}
        <AccountMenu />
        <FullscreenButton />
      </div>
    </header>
  )
}
