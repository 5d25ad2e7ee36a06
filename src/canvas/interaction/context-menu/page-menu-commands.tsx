import { getIsCurrentUserAnonymous } from '@/account/profile'
import { isConnectionFailure, PreconditionError } from '@/core/errors'
import type { QuarterTurns } from '@/core/geometry/angles'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { dispatch } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { canvasPageSelectionSelectAll } from '@/documents/annotations/selection'
import { duplicatePageAction, insertBlankPageAction } from '@/documents/operations/new-pages'
import { deletePageAction, exchangePagesAction, rotatePagesAction } from '@/documents/operations/page-operations'
import { getPageScale } from '@/documents/store/page-scales'
import { can, type DocumentAction } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import type { AnyDocument } from '@/documents/worker/pdf-worker-client'
import { openScaleBanner } from '@/sync/annotation-intents/scale-banner'
import { getAppDialogs } from '@/ui/app-dialogs'
import { type Command, type KeyCommand, runCommand } from '@/ui/commands/command'
import type { CommandGroups } from '@/ui/commands/command-menu'
import { longCommand } from '@/ui/commands/long-command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { type MessageKey, translate } from '@/ui/messages/lookup'
import { getUnlockableAnnotations, unlockPageAnnotations } from '../annotation-flags'

export interface PageTarget {
  readonly pageKey: PageKey
  readonly canEdit: boolean
}

export interface PageOfFile extends PageTarget {
  readonly pdfDocument: AnyDocument
}

type PageCommand = Command<PageOfFile>

const RIGHTS = {
  add: ['document/pages/add', 'contextMenu.page.permission.add'],
  edit: ['document/pages/edit', 'contextMenu.page.permission.edit'],
  delete: ['document/pages/delete', 'contextMenu.page.permission.delete'],
} as const satisfies Record<string, readonly [DocumentAction, MessageKey]>

const needs =
  (right: keyof typeof RIGHTS): PageCommand['whyNot'] =>
  (state, { pageKey, canEdit }) => {
    if (!canEdit) return 'canvas.readOnly'
    const [action, reason] = RIGHTS[right]
    return can(action, getDocumentRole(pageKey)(state)) ? undefined : reason
  }

const failure =
  (during: string): PageCommand['explainFailure'] =>
  (_target, cause) => {
    if (isConnectionFailure(cause)) return undefined
    if (PreconditionError.is(cause)) return cause.message
    return `Oops, something went wrong while ${during}, try again later or contact support`
  }

const pageCommand = (
  label: MessageKey,
  icon: PageCommand['icon'],
  right: keyof typeof RIGHTS,
  run: PageCommand['run'],
): PageCommand => ({
  id: label,
  label: (_state, { pageKey }) => `!${translate(label).replace('{page}', `${pageKey.page}`)}`,
  icon,
  whyNot: needs(right),
  run,
  explainFailure: failure('performing page action'),
})

const moving = (label: MessageKey, icon: PageCommand['icon'], offset: -1 | 1) =>
  pageCommand(label, icon, 'edit', ({ pageKey, pdfDocument }) =>
    dispatch(exchangePagesAction(pageKey, offset, pdfDocument)),
  )

const AddPageAfter = () => <QlIcon icon={ICON_DEFINITIONS.addPage} width={14} className="-scale-y-100" />
const RotateBack = () => <QlIcon icon={ICON_DEFINITIONS.rotate} width={14} className="-scale-x-100" />

/** The whole file is written anew. */
const onceForPage = (command: PageCommand) => longCommand(command, ({ pageKey }) => pageKey.pageId)

const adding = (label: MessageKey, icon: PageCommand['icon'], offset: 0 | 1): PageCommand => ({
  ...onceForPage(
    pageCommand(label, icon, 'add', ({ pageKey, pdfDocument }) =>
      dispatch(insertBlankPageAction(pageKey, offset, pdfDocument)),
    ),
  ),
  explainFailure: failure('adding a new page'),
})

const rotating = (label: MessageKey, icon: PageCommand['icon'], turns: QuarterTurns) =>
  pageCommand(label, icon, 'edit', ({ pageKey, pdfDocument }) =>
    dispatch(rotatePagesAction(pageKey.documentId, [pageKey.pageId], turns, pdfDocument)),
  )

const MOVE_UP = moving('contextMenu.page.moveUp', ICON_DEFINITIONS.arrowUp, -1)
const MOVE_DOWN = moving('contextMenu.page.moveDown', ICON_DEFINITIONS.arrowDown, 1)
const ADD = [
  adding('contextMenu.page.addBefore', ICON_DEFINITIONS.addPage, 0),
  adding('contextMenu.page.addAfter', AddPageAfter, 1),
]
const DUPLICATE = onceForPage(
  pageCommand('contextMenu.page.duplicate', ICON_DEFINITIONS.duplicatePage, 'add', ({ pageKey, pdfDocument }) =>
    dispatch(duplicatePageAction(pageKey, pdfDocument)),
  ),
)
const DELETE_AT_ONCE = onceForPage(
  pageCommand('contextMenu.page.delete', ICON_DEFINITIONS.trash, 'delete', ({ pageKey, pdfDocument }) =>
    dispatch(deletePageAction(pageKey, pdfDocument)),
  ),
)
const DELETE: PageCommand = {
  ...DELETE_AT_ONCE,
  run(page) {
    const question = askUser({
      title: translate('confirm.title'),
      description: `Page ${page.pageKey.page} will be deleted, with all annotations on it. ${translate('confirm.irreversible')}.`,
      confirmText: translate('actions.confirm'),
    })
    // The menu closes meanwhile.
    void question.then((isSure) => isSure && runCommand(DELETE_AT_ONCE, page))
  },
}
const ROTATE = [
  rotating('contextMenu.page.rotate', ICON_DEFINITIONS.rotate, 1),
  rotating('contextMenu.page.rotateAnti', RotateBack, -1),
]

/** What can be done to a page of a document with so many */
export function pageGroups({ page }: PageKey, pageCount: number): CommandGroups<PageOfFile> {
  const moves = [...(page > 1 ? [MOVE_UP] : []), ...(page < pageCount ? [MOVE_DOWN] : [])]
  return [...(moves.length > 0 ? [moves] : []), ADD, pageCount > 1 ? [DUPLICATE, DELETE] : [DUPLICATE], ROTATE]
}

export const SAVE_AS_TEMPLATE: Command<PageTarget> = {
  id: 'save page as template',
  label: `!${translate('canvas.pages.actions.saveAsTemplate')}`,
  icon: ICON_DEFINITIONS.paper,
  whyNot: (state) => (getIsCurrentUserAnonymous(state) ? 'templates.needAccount' : undefined),
  run: ({ pageKey }) => getAppDialogs().makeTemplateOfPage?.(pageKey),
}

export const PAGE_SCALE: Command<PageTarget> = {
  id: 'page scale',
  label: (state, { pageKey }) =>
    getPageScale(state, pageKey.pageId) ? 'contextMenu.page.editPageScale' : 'contextMenu.page.setPageScale',
  icon: ICON_DEFINITIONS.calibration,
  whyNot: (_state, { canEdit }) => (canEdit ? undefined : 'canvas.readOnly'),
  run: ({ pageKey }) => openScaleBanner({ pageId: pageKey.pageId }),
}

/** For the markups of a page as a whole */
export const PAGE_MARKUP_COMMANDS = {
  unlockAll: {
    id: 'unlock all markups',
    label: 'contextMenu.page.unlockAll',
    icon: ICON_DEFINITIONS.unlock,
    whyNot: (state, { pageKey, canEdit }) => {
      if (!canEdit) return 'canvas.readOnly'
      return getUnlockableAnnotations(state, pageKey).length > 0 ? undefined : 'contextMenu.page.nothingLocked'
    },
    run: ({ pageKey }) => dispatch(unlockPageAnnotations(pageKey)),
  },
  selectAll: {
    id: 'select all markups',
    label: 'contextMenu.annotations.selectAll',
    icon: ICON_DEFINITIONS.selectAnnotations,
    shortcuts: [keyboardShortcuts.selectAllAnnotations],
    run: ({ pageKey }) => canvasPageSelectionSelectAll(pageKey),
  },
} satisfies Record<string, KeyCommand<PageTarget>>
