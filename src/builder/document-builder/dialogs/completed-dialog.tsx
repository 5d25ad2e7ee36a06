import { useState } from 'react'
import { saveFiles } from '@/core/files/device-files'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { formatBytes } from '@/core/values/sizes'
import { pluralize } from '@/core/values/text'
import { openDocuments } from '@/document-actions/open-in-tab'
import { Thumbnail } from '@/document-actions/thumbnails/thumbnail'
import { canSignIn } from '@/services/session/stored-session'
import { uploadDocumentsToCloud } from '@/sync/local-documents'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { SplitButton } from '../../pdf-tools/follow-ups/split-button'
import { trackQuickTool } from '../../quick-tools'
import { useBuilder } from '../builder-state'
import { type CompletedOutput, getBuilderTitle } from '../outputs'
import { endDocument } from '../page-history'

interface FollowUp {
  readonly label: (output: CompletedOutput) => string
  /** What the user reads when it fails: "something went wrong while …" */
  readonly activity: string
  readonly run: (output: CompletedOutput, title: string) => unknown
}

const documentsOf = ({ documents }: CompletedOutput) => pluralize('document', documents.length)
const idsOf = ({ documents }: CompletedOutput) => documents.map(({ id }) => id)

const FOLLOW_UPS = {
  download: {
    label: ({ files }) => `Download ${files.length > 1 ? 'ZIP' : 'PDF'}`,
    activity: 'downloading file(s)',
    run: ({ files }, title) => saveFiles(files, `${title}.zip`),
  },
  open: {
    label: (output) => `Open ${documentsOf(output)}`,
    activity: 'opening documents',
    run: (output) => openDocuments(idsOf(output)),
  },
  upload: {
    label: (output) => `Upload ${documentsOf(output)} (Cloud)`,
    activity: 'uploading documents',
    run(output) {
      openDocuments(idsOf(output))
      // It takes its time, and what is put together next must not go at its end.
      // They go one after the other, and the list shows the newest first: so the first part goes last.
      uploadDocumentsToCloud(idsOf(output).toReversed()).catch((failure) => console.error('Uploading failed', failure))
    },
  },
} satisfies Record<string, FollowUp>

type FollowUpName = keyof typeof FOLLOW_UPS
const SETTING = 'defaultDocumentBuilderCompletedActionMode'
const OFFERED = (Object.keys(FOLLOW_UPS) as FollowUpName[]).filter((name) => name !== 'upload' || canSignIn)

interface CompletedDialogProps {
  readonly output: CompletedOutput
  readonly onClose: () => void
}

/** What was made, and what the user may want to do with it next. The last choice is the first offer of next time. */
export function CompletedDialog({ output, onClose }: CompletedDialogProps) {
  const { documentId, mode, selection } = useBuilder()
  const title = useStoreSelector(getBuilderTitle(documentId, mode))
  const stored = useStoreSelector(selectUserLocalSetting(SETTING))
  const preferred = OFFERED.find((name) => name === stored) ?? 'download'
  const [isBusy, setIsBusy] = useState(false)
  const { documents, files, usedPages } = output
  const [first] = documents
  const size = files.reduce((sum, file) => sum + file.size, 0)

  async function follow(name: FollowUpName): Promise<void> {
    trackQuickTool(mode, 'FollowupAction', { action: name })
    if (name !== preferred) dispatch(setUserLocalSetting(SETTING, name))
    setIsBusy(true)
    try {
      await FOLLOW_UPS[name].run(output, title)
      if (usedPages.length === 0) return selection.serve([...selection.ids])
      await endDocument(documentId, usedPages)
      onClose()
    } catch (failure) {
      messageCritical(FOLLOW_UPS[name].activity, failure)
    } finally {
      setIsBusy(false)
    }
  }
  const toAction = (name: FollowUpName) => ({ label: FOLLOW_UPS[name].label(output), run: () => follow(name) })
  return (
    <Dialog.Root open onOpenChange={(isOpen) => isOpen || onClose()}>
      <Dialog.Content className="w-[26rem] items-center p-6 text-center">
        <Dialog.Close className="absolute top-3 right-3" />
        <Dialog.Title className="flex items-center gap-2 self-start text-lg">
          <QlIcon icon={ICON_DEFINITIONS.tickSymbol} width={18} className="text-lime-600" />
          {output.title}
        </Dialog.Title>
        {first && (
          <div className="mt-5 mb-3 flex h-36 items-center justify-center">
            <Thumbnail document={first} size={144} />
          </div>
        )}
        <p className="font-semibold text-md">
          {documents.length} {documentsOf(output)} ready
        </p>
        <Dialog.Description className="max-w-full truncate text-fore-200 text-sm">
          {first?.title}
          {documents.length > 1 && ` and ${documents.length - 1} more`}
        </Dialog.Description>
        <div className="mt-5">
          <SplitButton
            main={toAction(preferred)}
            others={OFFERED.filter((name) => name !== preferred).map(toAction)}
            disabled={isBusy}
          />
        </div>
        <p className="mt-1.5 text-2xs text-fore-200 tabular-nums">(~{formatBytes(size)})</p>
      </Dialog.Content>
    </Dialog.Root>
  )
}
