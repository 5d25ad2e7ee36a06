import type { ReactNode } from 'react'
import { trackEvent } from '@/account/usage-events'
import { appConfig } from '@/core/platform/environment'
import { isWindowsPlatform } from '@/core/platform/platform'
import { useStoreSelector } from '@/core/store/access'
import { DAY } from '@/core/text/dates'
import { getCurrentUser, isGuestUserId } from '@/core/user/current-user'
import { DAY_MS } from '@/core/values/numbers'
import { pluralize } from '@/core/values/text'
import { canSyncExternalFile } from '@/documents/operations/document-edits'
import { DELETED_RETENTION_DAYS } from '@/documents/operations/trash'
import {
  type DocumentRecord,
  getOwnerName,
  isCloudDocument,
  isDocumentDeleted,
} from '@/documents/store/document-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { translate } from '@/ui/messages/lookup'
import { ExternalSyncStatus } from '../external-sync/external-sync-status'
import { DateFromNow } from './dates'
import { getDocumentSource } from './source'

const Fact = ({ name, children }: { readonly name: string; readonly children: ReactNode }) => (
  <div className="flex justify-between gap-3">
    <dt className="shrink-0">{name}</dt>
    <dd className="min-w-0 text-right text-fore-200">{children}</dd>
  </div>
)

const OpenedDate = ({ date }: { readonly date: number | undefined }) =>
  date ? <DateFromNow date={date} /> : 'Never opened'

function Owner({ document }: { readonly document: DocumentRecord }) {
  const { ownerId = '', users } = document
  const currentUser = useStoreSelector(getCurrentUser)
  const owner = useStoreSelector(getOwnerName(document))
  const known = ownerId === currentUser.id || isGuestUserId(ownerId) ? currentUser : users?.[ownerId]
  const user = { ...(known ?? { id: ownerId }), fullName: owner }
  return (
    <span className="flex items-center justify-end gap-1.5">
      <UserAvatar user={user} size="3xs" noDefaultImage />
      <span className="truncate">{owner}</span>
    </span>
  )
}

function daysUntilGone(deletedAt: number, now = Date.now()): number {
  const passed = Math.floor((now - deletedAt) / DAY_MS)
  return Math.min(DELETED_RETENTION_DAYS, Math.max(0, DELETED_RETENTION_DAYS - passed))
}

function DeletedFacts({ deletedAt }: { readonly deletedAt: number }) {
  const days = daysUntilGone(deletedAt)
  return (
    <>
      <Fact name="Deleted on">{DAY.format(deletedAt)}</Fact>
      <Fact name="Deleted permanently in">
        {days} {pluralize('day', days)}
      </Fact>
    </>
  )
}

/** How the document agrees with the file in a connected drive */
function SyncState({ document }: { readonly document: DocumentRecord }) {
  const isSynced = useStoreSelector(canSyncExternalFile(document.id))
  const { name } = getDocumentSource(document)
  return isSynced && name ? (
    <Fact name={name}>
      <ExternalSyncStatus documentId={document.id} statusOnly />
    </Fact>
  ) : null
}

export function DocumentInfo({ document }: { readonly document: DocumentRecord }) {
  const { deletedAt, openedAt, createdAt, owner } = document
  return (
    <dl className="grid w-full grid-cols-1 gap-1.5 px-4.5 py-3 text-2xs text-fore-300 tabular-nums">
      {isDocumentDeleted(document) && deletedAt ? (
        <DeletedFacts deletedAt={deletedAt} />
      ) : (
        <>
          <Fact name="Last Opened">
            <OpenedDate date={openedAt} />
          </Fact>
          {createdAt && <Fact name="Created">{DAY.format(createdAt)}</Fact>}
          {owner && (
            <Fact name="Owner">
              <Owner document={document} />
            </Fact>
          )}
          <SyncState document={document} />
        </>
      )}
    </dl>
  )
}

// ---- the same document elsewhere ----

const LINK = 'flex min-h-6 w-full items-center justify-center gap-1.5 px-4 text-2xs text-fore-300 hover:text-fore-100'

const isWebAddress = (address: string) => URL.canParse(address) && /^https?:$/.test(new URL(address).protocol)

/** The file that a document was made from. Other people and services say where that is, so only web pages are linked. */
export function ExternalFileLink({ document }: { readonly document: DocumentRecord }) {
  const url = document.fileSource?.url
  const { icon: Icon } = getDocumentSource(document)
  if (typeof url !== 'string' || !url) return null
  const content = (
    <>
      {Icon && <Icon width={12} className="shrink-0" />}
      <span className="truncate">{url}</span>
    </>
  )
  if (!isWebAddress(url)) return <span className={LINK}>{content}</span>
  return (
    <a href={url} target="_blank" rel="noopener noreferrer" className={LINK}>
      {content}
      <QlIcon icon={ICON_DEFINITIONS.openExternal} width={10} className="shrink-0" />
    </a>
  )
}

/** Only where there is a native application to open it */
export function OpenInNativeApp({ document }: { readonly document: DocumentRecord }) {
  if (!appConfig.appDownloadUrl || !isWindowsPlatform() || !isCloudDocument(document)) return null
  return (
    <a
      href={`quillorypdf:openDocument=${document.id}`}
      className={LINK}
      onClick={() => trackEvent('dropoff.clickedtodesktop')}
    >
      {translate('document.openInUWP')}
      <QlIcon icon={ICON_DEFINITIONS.openExternal} width={10} />
    </a>
  )
}
