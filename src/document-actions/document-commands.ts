import { loadPart } from '@/core/async/load-part'
import { canShareFiles } from '@/core/files/device-files'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { joinList, pluralize } from '@/core/values/text'
import { restoreDocumentsAction } from '@/documents/operations/trash'
import { type DocumentRecord, isCloudDocument, isDocumentDeleted } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { explainTooLarge } from '@/services/uploads'
import { getAppDialogs } from '@/ui/app-dialogs'
import type { Command } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { askToDelete, askToDeletePermanently, askToRename } from './delete-and-rename'
import { downloadDocuments, shareDocumentFile } from './download'
import { openDocuments } from './open-in-tab'
import { sendToBuilder } from './send-to-builder'
import { canInviteToDocument } from './share-access'

export interface ChosenDocuments {
  readonly documentIds: readonly string[]
  /** Called once it is done, and not when the user has changed their mind. */
  readonly onDone?: (() => void) | undefined
}

type DocumentCommand = Command<ChosenDocuments>

const findDocuments = (state: RootState, { documentIds }: ChosenDocuments): DocumentRecord[] =>
  documentIds.flatMap((id) => getDocumentById(id)(state) ?? [])

/** Calls back unless the user has changed their mind. */
const toRun =
  (run: (documents: readonly DocumentRecord[]) => unknown): DocumentCommand['run'] =>
  async (context) => {
    if ((await run(findDocuments(getState(), context))) !== false) context.onDone?.()
  }

/** What asks first isn't at work while the question is open. */
const toAsk =
  (ask: (documents: readonly DocumentRecord[]) => Promise<boolean>): DocumentCommand['run'] =>
  (context) =>
    void toRun(ask)(context)

const idsOf = (documents: readonly DocumentRecord[]) => documents.map(({ id }) => id)

/** "Open document" or "Open documents" */
const countedLabel =
  (verb: string): DocumentCommand['label'] =>
  (_state, { documentIds }) =>
    `!${verb} ${pluralize('document', documentIds.length)}`

async function uploadDocuments(
  documents: readonly DocumentRecord[],
  onUploaded?: (documentId: string) => void,
): Promise<void> {
  const { uploadDocumentsToCloud } = await loadPart(() => import('@/sync/local-documents'))
  await uploadDocumentsToCloud(idsOf(documents), onUploaded)
}

const explainUpload: DocumentCommand['explainFailure'] = (context, failure) => {
  const left = findDocuments(getState(), context).filter((document) => !isCloudDocument(document))
  const titles = joinList(left.map(({ title }) => `"${title}"`))
  return `${titles} could not be uploaded, and ${left.length === 1 ? 'is' : 'are'} still on this device. ${explainTooLarge(failure) ?? 'Try again.'}`
}

const openShareDialog = (documentId: string, view: 'invite' | 'users'): void =>
  getAppDialogs().openShareModal?.(documentId, view)

/** What is on this device alone must go to where others can see it. */
async function shareDocument(document: DocumentRecord): Promise<void> {
  const share = () => openShareDialog(document.id, 'invite')
  if (isCloudDocument(document)) share()
  else await uploadDocuments([document], share)
}

/** What can be done with one or several documents, wherever they are shown */
export const DOCUMENT_COMMANDS = {
  open: {
    id: 'open documents',
    label: countedLabel('Open'),
    icon: ICON_DEFINITIONS.openDocument,
    run: toRun((documents) => openDocuments(idsOf(documents))),
  },
  share: {
    id: 'share document',
    label: '!Share with others',
    icon: ICON_DEFINITIONS.usersAlt,
    run: toRun(([document]) => document && shareDocument(document)),
    explainFailure: explainUpload,
  },
  shareFile: {
    id: 'share file',
    label: '!Share PDF file',
    icon: ICON_DEFINITIONS.androidShare,
    run: toRun(([document]) => document && shareDocumentFile(document.id)),
  },
  upload: {
    id: 'upload documents',
    label: countedLabel('Upload'),
    icon: ICON_DEFINITIONS.cloudUpload,
    run: toRun((documents) => uploadDocuments(documents)),
    explainFailure: explainUpload,
  },
  combine: {
    id: 'combine documents',
    label: '!Combine/Merge',
    icon: ICON_DEFINITIONS.mergeAlt,
    run: toRun((documents) => sendToBuilder(idsOf(documents))),
  },
  download: {
    id: 'download documents',
    label: '!Download to device',
    icon: ICON_DEFINITIONS.download,
    run: toRun((documents) => downloadDocuments(idsOf(documents))),
  },
  rename: {
    id: 'rename document',
    label: '!Rename',
    icon: ICON_DEFINITIONS.edit,
    run: toRun(([document]) => document && askToRename(document)),
  },
  delete: {
    id: 'delete documents',
    label: 'actions.delete',
    icon: ICON_DEFINITIONS.delete,
    run: toAsk(askToDelete),
  },
  restore: {
    id: 'restore documents',
    label: '!Restore',
    icon: ICON_DEFINITIONS.undo,
    run: toRun((documents) => void restoreDocumentsAction(idsOf(documents))),
  },
  deletePermanently: {
    id: 'delete documents permanently',
    label: '!Delete permanently',
    icon: ICON_DEFINITIONS.delete,
    isDanger: true,
    run: toAsk(askToDeletePermanently),
  },
} satisfies Record<string, DocumentCommand>

/** Whether the document can be shared, if need be after its upload */
export const canShareDocument = (document: DocumentRecord): boolean =>
  getAppDialogs().openShareModal !== undefined && (!isCloudDocument(document) || canInviteToDocument(document))

interface OfferedCommands {
  /** What most people come for */
  readonly main: readonly DocumentCommand[]
  readonly others: readonly DocumentCommand[]
}

const given = <T>(isOffered: boolean, command: T): readonly T[] => (isOffered ? [command] : [])

/** What can be done with these documents, and by this user */
export function getOfferedCommands(documents: readonly DocumentRecord[]): OfferedCommands {
  const { open, share, shareFile, upload, combine, download, rename, restore, deletePermanently } = DOCUMENT_COMMANDS
  if (documents.every(isDocumentDeleted)) return { main: [], others: [restore, deletePermanently] }
  const [single] = documents.length === 1 ? documents : []
  return {
    main: [
      open,
      ...given(single !== undefined && isCloudDocument(single) && canShareDocument(single), share),
      ...given(single !== undefined && canShareFiles(), shareFile),
      ...given(!documents.some(isCloudDocument), upload),
    ],
    others: [combine, download, ...given(single?.role === 'owner', rename), DOCUMENT_COMMANDS.delete],
  }
}
