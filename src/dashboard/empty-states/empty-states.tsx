import type { ComponentType, ReactNode } from 'react'
import { SignInButtons } from '@/account/sign-in-buttons'
import { openNewDocumentDialog } from '@/builder/new-document/open-dialog'
import { OpenButton } from '@/document-actions/open-button'
import { DELETED_RETENTION_DAYS } from '@/documents/operations/trash'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { LogoWatermark } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { translate } from '@/ui/messages/lookup'
import type { DashboardStatus } from './dashboard-status'
import { ExampleCard } from './example/example-card'

interface EmptyStateProps {
  readonly icon?: IconDefinition
  readonly title: string
  readonly subtitle: ReactNode
  readonly children?: ReactNode
}

const EmptyState = ({ icon, title, subtitle, children }: EmptyStateProps) => (
  <div className="flex flex-col items-center gap-2 px-6 py-16 text-center">
    {icon && <QlIcon icon={icon} width={32} className="text-fore-200" />}
    <h2 className="text-lg font-semibold text-fore-100">{title}</h2>
    <p className="max-w-md text-sm text-fore-200">{subtitle}</p>
    {children && <div className="mt-4 flex flex-wrap justify-center gap-3">{children}</div>}
  </div>
)

const UploadFile = ({ isSecond = false }: { readonly isSecond?: boolean }) => (
  <OpenButton cta shape="pill" plain={!isSecond} outline={isSecond} color="cloud" options={{ forceUpload: true }}>
    {translate('dashboard.cloudDocuments.button.upload')}
  </OpenButton>
)

const ShareOrUpload = () => (
  <>
    <OpenButton cta shape="pill" plain color="cloud" options={{ forceUpload: true, shareDocument: true }}>
      {translate('dashboard.cloudDocuments.button.share')}
    </OpenButton>
    <UploadFile isSecond />
  </>
)

const CreateNew = () => (
  <Button cta shape="pill" outline ghost onClick={() => openNewDocumentDialog({ withoutAutoUpload: true })}>
    {translate('dashboard.localDocuments.button.new')}
  </Button>
)

/** Nothing at all is there yet. */
const Newcomer = () => (
  <div className="flex flex-col items-center gap-5 px-6 py-16 text-center">
    <LogoWatermark width={150} />
    <div className="max-w-sm">
      <h2 className="text-2xl font-semibold text-fore-100">Open a PDF and draw on it</h2>
      <p className="mt-1 text-fore-200 pointer-coarse:hidden">Drop it anywhere in this window.</p>
    </div>
    <div className="flex items-center gap-3">
      <OpenButton primary plain cta shape="pill">
        Open a file
      </OpenButton>
      <CreateNew />
    </div>
    <ExampleCard />
  </div>
)

export const EMPTY_STATES: Readonly<Record<Exclude<DashboardStatus, 'loading'>, ComponentType>> = {
  empty: Newcomer,
  guestCloud: () => (
    <EmptyState
      title={translate('dashboard.cloudDocuments.guest.headLine')}
      subtitle={translate('dashboard.cloudDocuments.guest.subLine')}
    >
      <SignInButtons />
    </EmptyState>
  ),
  noCloudDoc: () => (
    <EmptyState
      title={translate('dashboard.cloudDocuments.headLine')}
      subtitle={translate('dashboard.cloudDocuments.subLine')}
    >
      <UploadFile />
    </EmptyState>
  ),
  noSharedByMe: () => (
    <EmptyState
      title={translate('dashboard.cloudDocuments.sharedBy.headLine')}
      subtitle={translate('dashboard.cloudDocuments.sharedBy.subLine')}
    >
      <ShareOrUpload />
    </EmptyState>
  ),
  noSharedWithMe: () => (
    <EmptyState
      title={translate('dashboard.cloudDocuments.sharedWith.headLine')}
      subtitle={translate('dashboard.cloudDocuments.sharedWith.subLine')}
    >
      <ShareOrUpload />
    </EmptyState>
  ),
  noLocalDoc: () => (
    <EmptyState
      icon={ICON_DEFINITIONS.localFile}
      title={translate('dashboard.localDocuments.headLine')}
      subtitle={translate('dashboard.localDocuments.subLine')}
    >
      <OpenButton cta shape="pill" plain primary options={{ withoutAutoUpload: true }}>
        {translate('dashboard.localDocuments.button.open')}
      </OpenButton>
      <CreateNew />
    </EmptyState>
  ),
  noDeletedDoc: () => (
    <EmptyState
      icon={ICON_DEFINITIONS.trash}
      title={translate('dashboard.deletedDocuments.headLine')}
      subtitle={translate('dashboard.deletedDocuments.subLine').replace('{days}', String(DELETED_RETENTION_DAYS))}
    />
  ),
  noResults: () => (
    <EmptyState
      icon={ICON_DEFINITIONS.search}
      title={translate('dashboard.search.empty.headLine')}
      subtitle={translate('dashboard.search.empty.subLine')}
    />
  ),
}
