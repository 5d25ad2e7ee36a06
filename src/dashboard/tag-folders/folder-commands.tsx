/*
 * Defines what can be done with a folder and picks the commands that fit the situation. A menu
 * passes the same context to the choice of commands, to their labels and to their runs. Creating
 * opens a dialog that is loaded on demand, moving is left to the drop code, and deleting offers an
 * undo in its message.
 */
import { lazyPart } from '@/core/async/load-part'
import { type FolderPath, removeTagFolderAction, restoreTagFolderAction } from '@/documents/store/tag-folders'
import type { Command } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { getRichMessage, translate } from '@/ui/messages/lookup'
import { withActions } from '@/ui/toasts/toast-actions'
import { messageSuccess } from '@/ui/toasts/toasts-slice'
import { folderName, moveIntoFolder } from './folder-drop'

export interface FolderContext {
  readonly path: FolderPath
  /** How many documents it shows */
  readonly count: number
  /** What is chosen in the list */
  readonly selectedIds: readonly string[]
}

const UNDO_TIME = 10_000

/**
 * The removed folder is held by the undo callback and put back at the same path, so its inner
 * folders depend on that value being passed on.
 */
function deleteFolder(path: FolderPath): void {
  const folder = removeTagFolderAction(path)
  const text = getRichMessage('tagFolders.notifications.deletedSuccessfully')({ folderName: folderName(path) })
  messageSuccess(withActions(text, { Undo: () => restoreTagFolderAction(path, folder) }), {
    messageId: `tag-folder-deletion-${path.join('-')}`,
    timeout: UNDO_TIME,
  })
}

const CreateFolderDialog = lazyPart(async () => (await import('./create-folder-dialog')).CreateFolderDialog)

export const askForFolder = (parent: FolderPath): void =>
  showDialog((props) => <CreateFolderDialog parent={parent} {...props} />)

const FOLDER_COMMANDS = {
  create: {
    id: 'create folder',
    // At home this is a message key. Elsewhere it is finished text, marked by the leading "!",
    // because the folder's name has to be put in.
    label: (_state, { path }) =>
      path.length === 0
        ? 'dashboard.document.tagFolders.new'
        : `!${translate('dashboard.document.tagFolders.newInside').replace('{within}', folderName(path))}`,
    icon: ICON_DEFINITIONS.folder,
    run: ({ path }) => askForFolder(path),
  },
  moveHere: {
    id: 'move into folder',
    label: (_state, { path, selectedIds }) => `!Move ${selectedIds.length} selected into "${folderName(path)}"`,
    icon: ICON_DEFINITIONS.plus,
    run: ({ path, selectedIds }) => moveIntoFolder(selectedIds, path),
  },
  delete: {
    id: 'delete folder',
    label: (_state, { path }) =>
      `!${translate('dashboard.document.tagFolders.delete').replace('{tagFolder}', folderName(path))}`,
    icon: ICON_DEFINITIONS.delete,
    // The context's count decides whether to ask: with 0 documents the folder goes at once, with 3
    // it goes after a yes.
    async run({ path, count }) {
      const question = {
        title: `Delete "${folderName(path)}"`,
        description: 'This will not delete any documents within this folder.',
        confirmText: 'Delete',
      }
      if (count === 0 || (await askUser(question))) deleteFolder(path)
    },
  },
} satisfies Record<string, Command<FolderContext>>

/**
 * At home with nothing chosen, just creating is left; in a folder with two documents chosen, all
 * three are offered.
 */
export const getFolderCommands = ({ path, selectedIds }: FolderContext): readonly Command<FolderContext>[] => [
  FOLDER_COMMANDS.create,
  ...(selectedIds.length > 0 ? [FOLDER_COMMANDS.moveHere] : []),
  // Home is where folders are.
  ...(path.length > 0 ? [FOLDER_COMMANDS.delete] : []),
]
