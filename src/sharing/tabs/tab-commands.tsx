import { getIsCurrentUserAnonymous } from '@/account/profile'
import { lazyPart } from '@/core/async/load-part'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { pushLocation } from '@/core/navigation/browser-history'
import { dispatch } from '@/core/store/access'
import { type ChosenDocuments, DOCUMENT_COMMANDS } from '@/document-actions/document-commands'
import { getTabRoute } from '@/document-actions/open-in-tab'
import { sendToBuilder } from '@/document-actions/send-to-builder'
import { canInviteToDocument } from '@/document-actions/share-access'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { removeAllTabs, removeTab } from '@/documents/store/tabs'
import type { Command, KeyCommand } from '@/ui/commands/command'
import { type CommandGroups, CommandItems } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { DropdownMenu } from '@/ui/kit/menu'
import { neighbourOf, type OpenTab } from './open-tabs'

// ---- by keys ----

interface ShownTabs {
  readonly tabs: readonly OpenTab[]
  /** The one on the screen */
  readonly documentId: string | undefined
}

/** After the last one comes the first. */
const goBy =
  (step: number): Command<ShownTabs>['run'] =>
  ({ tabs, documentId }) => {
    const index = tabs.findIndex(({ document }) => document.id === documentId)
    const next = index >= 0 && tabs[(index + step + tabs.length) % tabs.length]
    if (next) pushLocation(getTabRoute(next.tab))
  }

export const TAB_KEYS: readonly KeyCommand<ShownTabs>[] = [
  {
    id: 'previous tab',
    label: '!Previous document',
    shortcuts: [keyboardShortcuts.navigateToPrevTab],
    run: goBy(-1),
  },
  { id: 'next tab', label: '!Next document', shortcuts: [keyboardShortcuts.navigateToNextTab], run: goBy(1) },
]

// ---- in the menu of a tab ----

interface TabContext extends OpenTab {
  readonly tabs: readonly OpenTab[]
}

/** Whichever tab is closed, its neighbour is shown. */
export function closeTab({ tab, tabs }: Pick<TabContext, 'tab' | 'tabs'>): void {
  dispatch(removeTab(tab))
  pushLocation(getTabRoute(neighbourOf(tabs, tab.id)?.tab))
}

const CLOSING: readonly Command<TabContext>[] = [
  { id: 'close tab', label: 'tab.contextMenu.closeTab', run: closeTab },
  {
    id: 'close other tabs',
    label: 'tab.contextMenu.closeOtherTabs',
    whyNot: (_state, { tabs }) => (tabs.length > 1 ? undefined : '!It is the only one'),
    run({ tab, tabs }) {
      for (const other of tabs) if (other.tab.id !== tab.id) dispatch(removeTab(other.tab))
      pushLocation(getTabRoute(tab))
    },
  },
  {
    id: 'close all tabs',
    label: 'tab.contextMenu.closeAllTabs',
    run() {
      removeAllTabs()
      pushLocation(getTabRoute(undefined))
    },
  },
]

const TagsDialog = lazyPart(async () => (await import('./tags-dialog')).TagsDialog)

type DocumentCommand = Command<ChosenDocuments>

const SEND_TO_BUILDER: DocumentCommand = {
  id: 'send to builder',
  label: 'tab.contextMenu.sendToDocBuilder',
  icon: ICON_DEFINITIONS.merge,
  run: ({ documentIds }) => sendToBuilder(documentIds),
}
const DOWNLOAD: DocumentCommand = {
  ...DOCUMENT_COMMANDS.download,
  whyNot: (state, { documentIds: [id] }) =>
    getDocumentById(id)(state)?.accessRevoked ? '!You no longer have access' : undefined,
}
const SHARE: DocumentCommand = {
  ...DOCUMENT_COMMANDS.share,
  whyNot(state, { documentIds: [id] }) {
    const document = getDocumentById(id)(state)
    if (canInviteToDocument(document)) return undefined
    if (getIsCurrentUserAnonymous(state)) return '!Sign in to share documents'
    return isCloudDocument(document) ? '!Only its owner and admins can share it' : '!Upload it first'
  },
}
const RENAME: DocumentCommand = { ...DOCUMENT_COMMANDS.rename, label: 'tab.contextMenu.renameTab' }
const ADD_TAGS: DocumentCommand = {
  id: 'add tags',
  label: 'tab.contextMenu.addTags',
  icon: ICON_DEFINITIONS.tag,
  whyNot(state, { documentIds: [id] }) {
    if (getIsCurrentUserAnonymous(state)) return '!Sign in to tag documents'
    return isCloudDocument(getDocumentById(id)(state)) ? undefined : '!Upload it first'
  },
  run: ({ documentIds: [id = ''] }) => showDialog((props) => <TagsDialog {...props} documentId={id} />),
}

export function TabMenuItems(context: TabContext) {
  const { id, role } = context.document
  const groups: CommandGroups<ChosenDocuments> = [
    [SEND_TO_BUILDER, DOWNLOAD, SHARE],
    [...(role === 'owner' ? [RENAME] : []), ADD_TAGS],
  ]
  return (
    <>
      <CommandItems groups={[CLOSING]} context={context} />
      <DropdownMenu.Separator />
      <CommandItems groups={groups} context={{ documentIds: [id] }} />
    </>
  )
}
