/*
 * Defines the commands of the markup library and the menus made of them, along with the work
 * behind them: exporting, importing, recolouring, deleting and editing. A command gets a target
 * with the library panel's state and the ids to work on, so the same definition serves one markup,
 * a selection or the whole library. Before it runs, whyNot can give a reason that rules it out,
 * and undefined means it is allowed. Work that takes time is started without waiting, so exporting
 * and importing tell the user about their failures themselves.
 */
import { startTransition } from 'react'
import { recolorAnnotations } from '@/annotations/recolor'
import { BadInputError } from '@/core/errors'
import { chooseFile } from '@/core/files/choose-file'
import { getState, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { newUpperUuid } from '@/core/values/ids'
import { pluralize } from '@/core/values/text'
import { deleteMarkups, duplicateMarkups, editMarkupInfo, updateMarkups } from '@/sync/markup-library/library-changes'
import { refreshAndTell } from '@/sync/markup-library/library-sync'
import { getMarkup, getMarkupsFetch } from '@/sync/markup-library/saved-markups'
import type { Command } from '@/ui/commands/command'
import type { CommandGroups } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { messageCritical, messageError, messageInfo, messageSuccess } from '@/ui/toasts/toasts-slice'
import type { LibraryTarget } from './library-context'
import { changeLibraryView, selectLibraryView } from './library-view'
import { exportMarkups, importMarkupLibraryFile, LIBRARY_FILE_EXTENSION } from './markup-file'
import { MarkupLibraryForm } from './markup-form'

type LibraryCommand = Command<LibraryTarget>

const count = (ids: readonly string[]) => `${ids.length} ${pluralize('markup', ids.length)}`

/**
 * Only the offline status blocks changes. While a fetch is in progress they remain possible.
 */
const isLibraryOffline = (state: RootState): boolean => getMarkupsFetch(state).status === 'offline'
const whyNotChange = (state: RootState) =>
  isLibraryOffline(state) ? ('canvas.markupLibrary.whyNotOffline' as const) : undefined
const whyNotAll = (_: RootState, { ids }: LibraryTarget) =>
  ids.length === 0 ? ('canvas.markupLibrary.empty.title' as const) : undefined
/**
 * An empty library is named as the reason before being offline is.
 */
const whyNotChangeAll = (state: RootState, target: LibraryTarget) => whyNotAll(state, target) ?? whyNotChange(state)

// ---- files ----

async function exportAndTell(ids: readonly string[]): Promise<void> {
  // Without a timeout the message stays until the finally block takes it away, whether the export
  // worked or not.
  const stopTelling = messageInfo('Exporting your markups...', { timeout: 'none' })
  try {
    await exportMarkups(ids)
  } catch (failure) {
    // The failure ends here, so callers can start the export with void and need no handler of
    // their own.
    messageCritical('exporting your markups', failure)
  } finally {
    stopTelling?.()
  }
}

/**
 * Shared by the success message and the two specific failure messages of an import.
 */
const IMPORT = 'markup library import'

function tellImportFailure(failure: unknown): void {
  // Only the message of a BadInputError is compared with the known reasons. The texts below must
  // match the thrown ones exactly, or the failure ends up in the general branch.
  const reason = BadInputError.is(failure) ? failure.message : ''
  if (reason === 'Unsupported version')
    messageError(
      'The markuplibrary file is from a newer version of Quillory Projects.  Please update your app and try again.',
      { messageId: IMPORT, timeout: 10_000 },
    )
  else if (reason === 'Malformed zip')
    messageError('Could not read the markup library file.  Please re-export it and try again.', {
      messageId: IMPORT,
      timeout: 10_000,
    })
  else messageCritical('importing your markups', failure)
}

/** What came in is selected, so that it can be tagged at once. */
async function importFromDevice({ library }: Pick<LibraryTarget, 'library'>): Promise<void> {
  const file = await chooseFile(LIBRARY_FILE_EXTENSION)
  // No file was chosen, so nothing is told.
  if (!file) return
  try {
    const added = await importMarkupLibraryFile(file)
    if (added.length === 0) return
    const ids = added.map(({ id }) => id)
    // There may be thousands of them.
    startTransition(() => {
      // Turning the mode on leaves the selection alone, whereas turning it off clears it. The next
      // line then replaces what was selected before with the imported markups.
      library.setIsSelecting(true)
      library.setSelection(new Set(ids))
    })
    messageSuccess(`${count(ids)} imported`, { messageId: IMPORT })
  } catch (failure) {
    tellImportFailure(failure)
  }
}

// ---- markups ----

export function recolorMarkups(ids: readonly string[], color: string): void {
  const state = getState()
  // An id whose markup no longer exists yields an empty list and drops out. All markups are read
  // from the same state, and each gets an eTag of its own below.
  const markups = ids.flatMap((id) => getMarkup(id)(state) ?? [])
  updateMarkups(
    markups.map(({ id, annotations }) => ({
      id,
      annotations: recolorAnnotations(annotations, color),
      eTag: newUpperUuid(),
    })),
  )
}

async function deleteAfterAsking(ids: readonly string[]): Promise<void> {
  const markups = pluralize('markup', ids.length)
  const isSure = await askUser({
    title: `Delete ${markups}?`,
    description: `Are you sure you want to delete the selected ${markups}? Once deleted, this action cannot be undone.`,
    confirmText: `Delete ${count(ids)}`,
  })
  // The ids are those from the moment of asking; a selection changed while the dialog is open has
  // no effect on them.
  if (isSure) deleteMarkups(ids)
}

async function exportAfterAsking(ids: readonly string[]): Promise<void> {
  const isSure = await askUser({
    title: `Export ${pluralize('markup', ids.length)}?`,
    description: `You're about to export ${count(ids)} from your Markup Library. Once it's done, your markups will be saved to your device.`,
    confirmText: `Export ${count(ids)}`,
    color: 'primary',
  })
  if (isSure) await exportAndTell(ids)
}

function editInfo(id: string): void {
  const markup = getMarkup(id)(getState())
  // The markup may have been deleted by now, and then no dialog opens.
  if (!markup) return
  const { name, tags, annotations } = markup
  // Name and tags as they stood when the dialog opened. They fill the form and are also handed on
  // with the new values, so the change can be told from its starting point.
  const before = { name, tags }
  showDialog((dialog) => (
    <MarkupLibraryForm
      {...dialog}
      title="Edit info"
      annotations={annotations}
      defaultValues={before}
      onSubmit={(info) => {
        editMarkupInfo(id, before, info)
        dialog.onClose()
      }}
    />
  ))
}

const select: LibraryCommand = {
  id: 'library multi-selection',
  label: '!Multi-selection',
  icon: ICON_DEFINITIONS.multiSelect,
  // Only begins the selecting. The markup whose menu was used isn't selected by this.
  run: ({ library }) => library.setIsSelecting(true),
}

/**
 * The menu of one markup, the menu of the library and the footer all draw on these. The keys stay
 * known to the type checker through satisfies, which the footer needs to name the tags and color
 * commands.
 */
export const MARKUP_COMMANDS = {
  duplicate: {
    id: 'library duplicate',
    label: '!Duplicate',
    icon: ICON_DEFINITIONS.duplicate,
    whyNot: whyNotChange,
    run: ({ ids }) => void duplicateMarkups(ids),
  },
  editInfo: {
    id: 'library edit',
    label: '!Edit info',
    icon: ICON_DEFINITIONS.edit,
    whyNot: whyNotChange,
    // Works on the first id alone and does nothing if there is none.
    run: ({ ids: [id] }) => id && editInfo(id),
  },
  color: {
    id: 'library color',
    label: '!Edit color',
    icon: ICON_DEFINITIONS.colorPicker,
    whyNot: whyNotChange,
    // The window needs a place to open at, so without one nothing happens. The footer passes no
    // place and shows the same content in its own popover; the tags command works alike.
    run: ({ ids, at, library }) => at && library.openWindow({ kind: 'color', ids, at }),
  },
  tags: {
    id: 'library tags',
    label: '!Add tags',
    icon: ICON_DEFINITIONS.tag,
    whyNot: whyNotChange,
    run: ({ ids, at, library }) => at && library.openWindow({ kind: 'tags', ids, at }),
  },
  export: {
    id: 'library export',
    label: '!Export',
    icon: ICON_DEFINITIONS.export,
    whyNot: whyNotChange,
    run: ({ ids }) => void exportAndTell(ids),
  },
  remove: {
    id: 'library delete',
    label: '!Delete',
    icon: ICON_DEFINITIONS.trash,
    isDanger: true,
    whyNot: whyNotChange,
    run: ({ ids }) => void deleteAfterAsking(ids),
  },
} satisfies Record<string, LibraryCommand>

/** The menu of one markup */
export const MARKUP_MENU: CommandGroups<LibraryTarget> = [
  [select, MARKUP_COMMANDS.duplicate, MARKUP_COMMANDS.editInfo, MARKUP_COMMANDS.color, MARKUP_COMMANDS.tags],
  [MARKUP_COMMANDS.export],
  [MARKUP_COMMANDS.remove],
]

// ---- the whole library ----

export const IMPORT_MARKUPS: LibraryCommand = {
  id: 'library import',
  label: '!Import to library',
  keepsMenuOpen: true,
  icon: ICON_DEFINITIONS.import,
  whyNot: whyNotChange,
  run: (target) => void importFromDevice(target),
}

/**
 * Fixed groups and groups without a title are left out, as folding is remembered by title.
 */
const titlesOf = ({ library }: LibraryTarget) =>
  library.groups.flatMap(({ title, isFixed }) => (isFixed ? [] : (title ?? [])))
/**
 * The argument is the state a group must be in for the command to have work: true for collapsing,
 * false for expanding. Say the titles are A and B, and only A is collapsed. Both commands are
 * allowed, since B can be closed and A opened. Once B is collapsed too, collapsing gives the
 * reason that all are closed.
 */
const whyNotFold =
  (isOpen: boolean) =>
  (
    state: RootState,
    target: LibraryTarget,
  ): '!All are open' | '!All are closed' | 'canvas.markupLibrary.noGroups' | undefined => {
    const { collapsed } = selectLibraryView(state)
    const titles = titlesOf(target)
    if (titles.length === 0) return 'canvas.markupLibrary.noGroups'
    if (titles.some((title) => collapsed.includes(title) !== isOpen)) return undefined
    return isOpen ? '!All are closed' : '!All are open'
  }

const RefreshIcon = () => {
  const isBusy = useStoreSelector((state) => getMarkupsFetch(state).status === 'inProgress')
  return <QlIcon icon={ICON_DEFINITIONS.refresh} width={14} className={isBusy ? 'animate-spin' : undefined} />
}

/** Works on all that is shown: while somebody searches, on what was found by its name. */
export const LIBRARY_MENU: CommandGroups<LibraryTarget> = [
  [
    { ...select, whyNot: whyNotAll },
    {
      id: 'library select all',
      label: '!Select all',
      icon: ICON_DEFINITIONS.select,
      whyNot: whyNotAll,
      run({ ids, library }) {
        library.setIsSelecting(true)
        library.setSelection(new Set(ids))
      },
    },
  ],
  [
    IMPORT_MARKUPS,
    {
      ...MARKUP_COMMANDS.export,
      id: 'library export all',
      label: '!Export library',
      whyNot: whyNotChangeAll,
      // Unlike the export of chosen markups, this asks first, because it takes all ids of the
      // target.
      run: ({ ids }) => void exportAfterAsking(ids),
    },
    {
      id: 'library refresh',
      label: '!Refresh library',
      icon: RefreshIcon,
      keepsMenuOpen: true,
      // Has no whyNot, so it can also be used while the library is offline.
      run: () => refreshAndTell(true),
    },
  ],
  [{ ...MARKUP_COMMANDS.remove, id: 'library delete all', label: '!Delete all', whyNot: whyNotChangeAll }],
  [
    {
      id: 'library expand',
      label: '!Expand all',
      whyNot: whyNotFold(false),
      keepsMenuOpen: true,
      // Empties the whole list, including titles of groups that aren't shown at the moment.
      run: () => changeLibraryView({ collapsed: [] }),
    },
    {
      id: 'library collapse',
      label: '!Collapse all',
      whyNot: whyNotFold(true),
      keepsMenuOpen: true,
      run: (target) => changeLibraryView({ collapsed: titlesOf(target) }),
    },
  ],
  [
    {
      id: 'library recent',
      label: '!Recently used',
      icon: ICON_DEFINITIONS.history,
      keepsMenuOpen: true,
      isOn: (state) => selectLibraryView(state).showRecent,
      // Reads the state at the time of the click, so that it flips the current value and not one
      // from an earlier render.
      run: () => changeLibraryView({ showRecent: !selectLibraryView(getState()).showRecent }),
    },
  ],
]
