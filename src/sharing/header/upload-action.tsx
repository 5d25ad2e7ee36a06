import type { MouseEvent } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { uploadAndTell } from '@/document-actions/upload'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getFileUploads, uploadKey } from '@/services/uploads'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { Loading } from '@/ui/kit/loading'
import { Popover } from '@/ui/kit/popover'
import { ProgressRing } from '@/ui/kit/progress'
import { translate } from '@/ui/messages/lookup'

interface UploadProps {
  readonly document: DocumentRecord
}

const RING = 'size-3.5 rounded-full ring-2 ring-current/30 ring-inset'

/** Starts the upload, and then shows how far it is. */
function UploadButton({ document, ...rest }: UploadProps & ButtonProps) {
  const { id, isUploading = false } = document
  const progress = useStoreSelector((state) => {
    const upload = getFileUploads(state)[uploadKey('cloudDocument', id)]
    // Without a connection, it waits and begins again.
    return upload && upload.status !== 'failed' ? upload.progress : 0
  })
  const state = progress === 1 ? 'syncing' : 'uploading'
  const isSending = progress > 0 && progress < 1
  return (
    <Button
      plain
      color="cloud"
      shape="pill"
      size={null}
      disabled={isUploading}
      onClick={(event: MouseEvent) => {
        // Around it, a press asks what it is good for.
        event.stopPropagation()
        void uploadAndTell(document)
      }}
      {...rest}
    >
      {!isUploading && <QlIcon icon={ICON_DEFINITIONS.cloudUpload} width={16} />}
      {isUploading &&
        (isSending ? <ProgressRing progress={progress} thickness={16} className={RING} /> : <Loading width={14} />)}
      {translate(isUploading ? `header.localDocument.cta.${state}` : 'header.localDocument.cta')}
      {isUploading && state === 'uploading' && <span className="tabular-nums">{`${Math.round(progress * 100)}%`}</span>}
    </Button>
  )
}

function Explanation({ document }: UploadProps) {
  const [before, after] = translate('header.localDocument.dialog.title').split('{syncing}')
  return (
    <div className="flex flex-col items-center gap-2 text-center">
      <QlIcon icon={ICON_DEFINITIONS.localFile} width={40} className="text-fore-300" />
      <p className="font-semibold">
        {before}
        <span className="text-cloud-100">{translate('header.localDocument.dialog.title.syncing')}</span>
        {after}
      </p>
      <p className="text-sm text-fore-200">{translate('header.localDocument.dialog.description')}</p>
      <UploadButton document={document} className="h-9 gap-2 px-4 text-sm font-semibold" />
      <p className="text-xs text-yellow-400">{translate('header.localDocument.dialog.info')}</p>
    </div>
  )
}

/** For a document that is on this device only: the way into the account's storage, and why to take it */
export const UploadAction = ({ document }: UploadProps) => (
  <div className="flex items-center gap-3">
    <Popover.Root>
      <Popover.Trigger asChild>
        <Button size={null} className="hidden h-8 rounded-md px-2 text-left text-2xs leading-tight xl:flex">
          <span>
            <span className="block text-white">{translate('header.localDocument.title')}</span>
            <span className="flex items-center gap-1 text-yellow-400 underline">
              <QlIcon icon={ICON_DEFINITIONS.warning} width={10} />
              {translate('header.localDocument.subtitle')}
            </span>
          </span>
        </Button>
      </Popover.Trigger>
      <Popover.Content align="end" sideOffset={14} className="w-[280px] p-4">
        <Explanation document={document} />
      </Popover.Content>
    </Popover.Root>
    <UploadButton document={document} className="h-[26px] gap-1.5 px-3 text-xs font-semibold" />
  </div>
)
