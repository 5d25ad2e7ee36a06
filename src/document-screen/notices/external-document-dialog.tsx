import { type ReactNode, useState } from 'react'
import { pushLocation } from '@/core/navigation/browser-history'
import { rootRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import {
  aboutDriveOf,
  exportDocumentToCloud,
  handleExternalSyncError,
  reauthorizeFileSource,
} from '@/document-actions/external-sync/write-back'
import {
  setDocumentStatusAction,
  unlinkExternalStorageAction,
  updateExternalSyncAction,
} from '@/documents/operations/document-edits'
import { deleteDocumentsAction } from '@/documents/operations/trash'
import { DOCUMENT_STATUS, type DocumentRecord } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { type DriveKey, driveKeyOfSource } from '@/integrations/cloud-drives/drives'
import { getFileSourceInfo } from '@/integrations/cloud-drives/file-sources'
import { refusalOf } from '@/services/refusals'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { type MessageKey, T, translate } from '@/ui/messages/lookup'
import { forgetMessage, messageCritical, messageError } from '@/ui/toasts/toasts-slice'

/** Where the vendors explain who may change a shared file */
const SHARING_HELP: Readonly<Record<DriveKey, string>> = {
  googledrive: 'https://support.google.com/drive/answer/2494822',
  onedrive: 'https://support.microsoft.com/office/9fcc2f7d-de0c-4cec-93b0-a82024800c07',
  sharepoint: 'https://support.microsoft.com/office/1fe37332-0f9a-4719-970e-d2578da4941c',
  dropbox: 'https://help.dropbox.com/share/set-folder-permissions',
}

interface Choice {
  /** The beginning of its message keys */
  readonly text: string
  readonly look?: 'main' | 'danger'
  /** Leaves the dialog open when it fails, or answers false. */
  readonly run?: () => Promise<unknown> | undefined
  readonly button?: string
  readonly footer?: string
  readonly children?: ReactNode
}

interface Situation {
  readonly text: string
  readonly choices: readonly Choice[]
}

function readonlySituation({ id, fileSource }: DocumentRecord): Situation {
  const key = driveKeyOfSource(fileSource)
  async function refresh() {
    try {
      await updateExternalSyncAction({ documentId: id, syncEnabled: true })
    } catch (failure) {
      const reason = refusalOf(failure)
      if (reason === 'InsufficientPermission') messageError('Read-only permission', aboutDriveOf(id))
      else if (reason) await handleExternalSyncError(failure, id)
      else messageError('The drive can’t be reached now.', aboutDriveOf(id))
      throw failure
    }
  }
  const permissions: Choice = {
    text: 'readonly.changePermissions',
    run: refresh,
    children: key && (
      <a href={SHARING_HELP[key]} target="_blank" rel="noreferrer" className="text-sm underline">
        {translate('document.external.readonly.changePermissions.button')}
      </a>
    ),
  }
  return {
    text: 'readonly',
    choices: [
      ...(key ? [permissions] : []),
      { text: 'readonly.keepCopy', look: 'main', run: () => unlinkExternalStorageAction(id) },
      { text: 'readonly.viewOnly', run: () => undefined },
    ],
  }
}

const conflictSituation = ({ id }: DocumentRecord): Situation => ({
  text: 'conflict',
  choices: [
    {
      text: 'conflict.overwrite',
      look: 'main',
      run: () => exportDocumentToCloud(id, { isOverwrite: true, isManual: true }),
    },
    { text: 'conflict.disableSync', run: () => updateExternalSyncAction({ documentId: id, syncEnabled: false }) },
  ],
})

const notFoundSituation = ({ id }: DocumentRecord): Situation => ({
  text: 'notFound',
  choices: [
    {
      text: 'notFound.keep',
      look: 'main',
      run: () => unlinkExternalStorageAction(id),
      footer: 'notFound.keep.footer',
    },
    {
      text: 'notFound.delete',
      look: 'danger',
      async run() {
        const { failures } = await deleteDocumentsAction([id])
        if (failures.length > 0) {
          messageCritical('deleting the document', failures[0])
          throw failures[0]
        }
        pushLocation(rootRoute())
      },
    },
  ],
})

const accountSituation = ({ id, fileSource }: DocumentRecord): Situation => ({
  text: 'incorrectAccount',
  choices: [
    {
      text: 'incorrectAccount',
      look: 'main',
      run: () => reauthorizeFileSource(id),
      button: fileSource?.sourceUserEmail ? 'incorrectAccount.button' : 'incorrectAccount.button.alt',
      footer: 'incorrectAccount.footer',
    },
  ],
})

const SITUATIONS: Readonly<Record<number, ((document: DocumentRecord) => Situation) | undefined>> = {
  [DOCUMENT_STATUS.readonly]: readonlySituation,
  [DOCUMENT_STATUS.conflict]: conflictSituation,
  [DOCUMENT_STATUS.notFound]: notFoundSituation,
  [DOCUMENT_STATUS.incorrectAccount]: accountSituation,
}

/** What a document in a drive needs from its user: a right, a decision, or another account */
export function ExternalDocumentDialog({ documentId }: { readonly documentId: string }) {
  const document = useStoreSelector(getDocumentById(documentId))
  const [leftId, setLeftId] = useState<string>()
  const situation = document && SITUATIONS[document.status ?? 0]?.(document)
  if (!situation || leftId === documentId) return null
  const { name: sourceName = 'the drive', icon: Logo } = getFileSourceInfo(document.fileSource)
  const values = { sourceName, title: document.title ?? '' }
  const say = (key: string) => <T t={`document.external.${key}` as MessageKey} {...values} />
  function close() {
    setDocumentStatusAction(documentId, 0)
    forgetMessage(aboutDriveOf(documentId).messageId)
  }
  const isAccount = situation.text === 'incorrectAccount'
  // Without the right account the document isn't in order, whoever looks away.
  const leave = isAccount ? () => setLeftId(documentId) : close
  return (
    <Dialog.Root open onOpenChange={(isOpen) => isOpen || leave()}>
      <Dialog.Content mode="dark" focusTrap={false} className={isAccount ? 'w-140 p-6' : 'w-240 p-6'}>
        <div className="flex items-start gap-3 pr-8">
          {Logo && <Logo width={isAccount ? 52 : 28} className="shrink-0" />}
          <div>
            {/* The title of this one says so itself. */}
            {situation.text !== 'readonly' && (
              <p className="text-xs font-semibold text-fore-200">{translate('document.external.actionRequired.tag')}</p>
            )}
            <Dialog.Title className="text-lg">{say(`${situation.text}.title`)}</Dialog.Title>
            <Dialog.Description className="mt-1 text-sm text-fore-200">
              {say(`${situation.text}.description`)}
            </Dialog.Description>
          </div>
        </div>
        <Dialog.Close className="absolute top-3 right-3" />
        <div className="mt-6 grid grid-cols-[repeat(auto-fit,minmax(220px,1fr))] gap-3">
          {situation.choices.map(({ text, look, run, children, footer, button = `${text}.button` }) => (
            <section key={text} className="flex flex-col gap-2 rounded-xl border border-fore-500 p-4">
              <h3 className="font-semibold">
                {isAccount ? document.fileSource?.sourceUserEmail : say(`${text}.title`)}
              </h3>
              <p className="flex-1 text-sm text-fore-200">{isAccount ? document.title : say(`${text}.description`)}</p>
              {children}
              <Button
                size="sm"
                className="justify-center"
                outline={!look}
                plain={Boolean(look)}
                color={look === 'danger' ? 'danger' : 'primary'}
                onClick={async () => {
                  try {
                    if ((await run?.()) !== false) close()
                  } catch (failure) {
                    // The user has been told, and can choose again.
                    console.warn('A choice for a document in a drive failed', failure)
                  }
                }}
              >
                {children ? 'Refresh' : say(button)}
              </Button>
              {footer && <p className="text-2xs text-fore-200">{say(footer)}</p>}
            </section>
          ))}
        </div>
      </Dialog.Content>
    </Dialog.Root>
  )
}
