import { Slot } from 'radix-ui'
import { type ReactElement, useState } from 'react'
import { AccountMenu } from '@/account/account-menu'
import { isAnonymousUser } from '@/account/profile'
import { SignInButtons } from '@/account/sign-in-buttons'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute, rootRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { OpenButton } from '@/document-actions/open-button'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getActiveTab } from '@/documents/store/tabs'
import { openHelp } from '@/help/help-dialog'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Logo } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Drawer } from '@/ui/kit/dialog/drawer'
import { FOOTER_BAR, FooterButton } from '@/ui/kit/footer-button'
import { Popover } from '@/ui/kit/popover'
import { CreateButton } from './create-button'

const SLOT = 'h-full min-w-0 flex-1 justify-center rounded-none text-fore-200'

function HomeOrBack() {
  const documentId = useStoreSelector((state) => {
    const id = getActiveTab(state)?.documentId
    return getDocumentById(id)(state) ? id : undefined
  })
  if (!documentId) {
    return (
      <FooterButton label="Home" onClick={() => pushLocation(rootRoute())}>
        <Logo dark width={26} />
      </FooterButton>
    )
  }
  return (
    <FooterButton
      label="Back to document"
      icon={ICON_DEFINITIONS.backToDocument}
      onClick={() => pushLocation(documentRoute({ documentId }))}
    />
  )
}

/** Only who has an account has a place for files. */
function SignInSheet({ children }: { readonly children: ReactElement }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Slot.Root onClick={() => setIsOpen(true)}>{children}</Slot.Root>
      <Drawer withClose open={isOpen} onClose={() => setIsOpen(false)} label="Log in to upload files">
        <div className="flex flex-col items-center gap-4 p-6 text-center">
          <p className="px-8 font-semibold">Keep your documents safe, and have them on every device</p>
          <SignInButtons />
        </div>
      </Drawer>
    </>
  )
}

interface DashboardFooterProps {
  readonly isSearching: boolean
  /** Absent while there is nothing to search */
  readonly onSearch: (() => void) | undefined
}

export function DashboardFooter({ isSearching, onSearch }: DashboardFooterProps) {
  const isAnonymous = isAnonymousUser(useStoreSelector(getCurrentUser))
  return (
    <nav aria-label="Documents" className={FOOTER_BAR}>
      <HomeOrBack />
      <span className="flex flex-1 items-center justify-center">
        <AccountMenu>
          <Popover.Close asChild>
            <Button size="sm" className="w-full justify-center text-sm" onClick={() => openHelp('menu')}>
              <QlIcon icon={ICON_DEFINITIONS.helpCircle} width={14} />
              Help
            </Button>
          </Popover.Close>
        </AccountMenu>
      </span>
      <span className="flex flex-1 items-center justify-center">
        <CreateButton size={35} />
      </span>
      {onSearch && (
        <FooterButton label="Search" icon={ICON_DEFINITIONS.search} aria-expanded={isSearching} onClick={onSearch} />
      )}
      {isAnonymous ? (
        <SignInSheet>
          <Button size={null} aria-label="Upload a file" className={SLOT}>
            <QlIcon icon={ICON_DEFINITIONS.cloudUpload} width={24} />
          </Button>
        </SignInSheet>
      ) : (
        <OpenButton size={null} aria-label="Upload a file" className={SLOT} options={{ forceUpload: true }}>
          <QlIcon icon={ICON_DEFINITIONS.cloudUpload} width={24} />
        </OpenButton>
      )}
    </nav>
  )
}
