import { loadPart } from '@/core/async/load-part'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getFileUploads, uploadKey } from '@/services/uploads'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Loading } from '@/ui/kit/loading'
import { Tooltip } from '@/ui/kit/tooltip'
import { getAppTranslation } from '@/ui/messages/lookup'
import { messageError } from '@/ui/toasts/toasts-slice'

async function upload(document: DocumentRecord): Promise<void> {
  const { uploadDocumentToCloud } = await loadPart(() => import('@/sync/local-documents'))
  await uploadDocumentToCloud({ document }).catch((failure) => {
    console.error('Uploading a document failed', failure)
    messageError(`"${document.title}" could not be uploaded. It is still on this device; try again.`)
  })
}

/** For a document that is on this device only: the way into the account's storage */
export function UploadAction({ document }: { readonly document: DocumentRecord }) {
  const { id, isUploading = false } = document
  const progress = useStoreSelector((state) => getFileUploads(state)[uploadKey('cloudDocument', id)]?.progress ?? 0)
  const state = progress === 1 ? 'syncing' : 'uploading'
  const label = getAppTranslation(isUploading ? `header.localDocument.cta.${state}` : 'header.localDocument.cta')
  return (
    <Tooltip content={getAppTranslation('header.localDocument.title')} size="xs" side="bottom">
      <Button
        plain
        size="sm"
        shape="pill"
        disabled={isUploading}
        className="gap-1.5 bg-sky-500 text-white hover:bg-sky-400"
        onClick={() => void upload(document)}
      >
        {isUploading ? <Loading width={14} /> : <QlIcon icon={ICON_DEFINITIONS.cloudUpload} width={16} />}
        {label}
        {isUploading && state === 'uploading' && (
          <span className="tabular-nums">{`${Math.round(progress * 100)}%`}</span>
        )}
      </Button>
    </Tooltip>
  )
}
