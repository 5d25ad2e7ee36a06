import { type MouseEvent, useState } from 'react'
import { DateFromNow } from '@/document-actions/details/dates'
import { DocumentSourceName, getDocumentSource } from '@/document-actions/details/source'
import { DocumentUsers } from '@/document-actions/details/users'
import { uploadAndTell } from '@/document-actions/upload'
import { type DocumentRecord, isDocumentDeleted } from '@/documents/store/document-records'
import { getAppDialogs } from '@/ui/app-dialogs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Loading } from '@/ui/kit/loading'
import { Tooltip } from '@/ui/kit/tooltip'
import { translate } from '@/ui/messages/lookup'
import { stopPress } from './entry-gestures'
import type { RowSize } from './row-columns'

interface CellProps {
  readonly document: DocumentRecord
}

const OnlyHere = () => (
  <Tooltip
    size="xs"
    contentClassName="w-[190px]"
    content={
      <>
        {translate('dashboard.document.type.local.tooltip.title')}
        <span className="mt-1 block font-normal text-fore-200">
          {translate('dashboard.document.type.local.tooltip.description')}
        </span>
      </>
    }
  >
    <span className="shrink-0 text-fore-300">
      <QlIcon icon={ICON_DEFINITIONS.infoAlt} width={12} />
    </span>
  </Tooltip>
)

/** Where the document lives */
export function LocationItem({ document, withHint = false }: CellProps & { readonly withHint?: boolean }) {
  const source = getDocumentSource(document)
  const { icon: Icon } = source
  return (
    <span className="flex items-center gap-1.5">
      {Icon && <Icon width={14} className="shrink-0" />}
      <span className="truncate">
        <DocumentSourceName source={source} short />
      </span>
      {withHint && !document.isCloud && <OnlyHere />}
    </span>
  )
}

interface LastOpenedProps extends CellProps {
  readonly never: string
}

/** In the trash, when it came there */
export function LastOpened({ document, never }: LastOpenedProps) {
  const date = isDocumentDeleted(document) ? document.deletedAt : document.openedAt
  return date ? <DateFromNow date={date} /> : never
}

const SHARE = 'flex h-5 cursor-pointer items-center gap-1 rounded-full text-2xs font-medium'

interface ShareButtonProps extends CellProps {
  readonly size: RowSize
  readonly isOutlined?: boolean
}

/** Who else has it, or the way to share it; what is on this device alone goes up first. */
export function ShareButton({ document, size, isOutlined = false }: ShareButtonProps) {
  const [isWaiting, setIsWaiting] = useState(false)
  const { isCloud, userCount = 0 } = document
  const { openShareModal } = getAppDialogs()
  const isShared = userCount > 1
  const avatars = isShared && size !== 'sm' && (
    <DocumentUsers document={document} size={18} avatarClassName="border border-(--entry)" />
  )
  const unshared = isOutlined ? <QlIcon icon={ICON_DEFINITIONS.plus} width={8} /> : 'Share'
  const shareLabel = isShared ? userCount - 1 : unshared
  const isWorking = document.isUploading || isWaiting
  if (isCloud && !openShareModal) return avatars || null
  const press = async (event: MouseEvent) => {
    event.stopPropagation()
    if (isWorking) return
    if (isCloud) return openShareModal?.(document.id, 'invite')
    setIsWaiting(true)
    await uploadAndTell(document)
    setIsWaiting(false)
  }
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-busy={isWorking}
      aria-label={isCloud ? `Share "${document.title}"` : `Upload "${document.title}"`}
      className={isOutlined && !avatars ? `${SHARE} border border-fore-500 px-2` : `${SHARE} -mx-1 px-1`}
      onClick={press}
      onDoubleClick={stopPress.onDoubleClick}
    >
      {isWorking && <Loading className="size-3" />}
      {avatars || (
        <>
          {!isWorking && (
            <QlIcon icon={isCloud ? ICON_DEFINITIONS.usersAlt : ICON_DEFINITIONS.cloudUpload} width={12} />
          )}
          {isCloud ? shareLabel : translate('dashboard.uploadDocument.short')}
        </>
      )}
    </button>
  )
}
