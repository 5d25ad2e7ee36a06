import type { PageHistory } from '@/documents/store/page-steps'
import { getPageHistory } from '@/documents/store/pages-slice'
import type { KeyCommand } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import type { MessageKey } from '@/ui/messages/lookup'
import type { Builder } from './builder-state'
import { BUILDER_SHORTCUTS } from './modes'
import { applyPageHistory, changePagesWithHistory, duplicatePagesWithHistory } from './page-history'

/** What the commands work on: what is selected, or what somebody asked about */
export interface ChosenPages {
  readonly builder: Builder
  readonly ids: readonly string[]
}

type PagesCommand = KeyCommand<ChosenPages>

export const whyNotPages = ({ builder, ids }: ChosenPages): MessageKey | undefined => {
  if (builder.isBusy) return 'builder.whyNot.busy'
  return ids.length === 0 ? 'builder.whyNot.nothingSelected' : undefined
}
const onPages: Pick<PagesCommand, 'whyNot'> = { whyNot: (_state, context) => whyNotPages(context) }

async function travel({ documentId, setExpanded }: Builder, from: keyof PageHistory): Promise<void> {
  const reverse = await applyPageHistory(documentId, from)
  // Pages that have come back are shown as they were.
  if (reverse?.type === 'deletePages' && reverse.expanded) setExpanded.addAll(reverse.expanded)
}

const RotateBack = () => <QlIcon icon={ICON_DEFINITIONS.rotate} width={16} className="-scale-x-100" />

const rotate =
  (quarterTurns: 1 | -1): PagesCommand['run'] =>
  ({ builder: { documentId, selection }, ids }) => {
    selection.serve(ids)
    return changePagesWithHistory(documentId, { type: 'rotatePages', ids, quarterTurns })
  }

export const BUILDER_COMMANDS = {
  undo: {
    id: 'undo a change of pages',
    label: 'builder.action.undo',
    icon: ICON_DEFINITIONS.undo,
    shortcuts: [BUILDER_SHORTCUTS.undo],
    whyNot: (state, { builder }) =>
      getPageHistory(builder.documentId)(state).undo.length === 0 ? 'actions.undo.nothing' : undefined,
    run: ({ builder }) => travel(builder, 'undo'),
  },
  redo: {
    id: 'redo a change of pages',
    label: 'builder.action.redo',
    icon: ICON_DEFINITIONS.redo,
    shortcuts: [BUILDER_SHORTCUTS.redo],
    whyNot: (state, { builder }) =>
      getPageHistory(builder.documentId)(state).redo.length === 0 ? 'builder.whyNot.nothingToRedo' : undefined,
    run: ({ builder }) => travel(builder, 'redo'),
  },
  selectAll: {
    id: 'select all pages',
    label: 'builder.action.select.all',
    shortcuts: [BUILDER_SHORTCUTS.selectAll],
    run: ({ builder: { selection, pageIds } }) => selection.setIds.addAll(pageIds),
  },
  selectNone: {
    id: 'select no pages',
    label: 'builder.action.select.none',
    shortcuts: [BUILDER_SHORTCUTS.selectNone],
    hasKeys: (_state, { ids }) => ids.length > 0,
    run: ({ builder }) => builder.selection.setIds.clear(),
  },
  duplicate: {
    ...onPages,
    id: 'duplicate pages',
    label: 'builder.action.duplicate',
    icon: ICON_DEFINITIONS.copy,
    shortcuts: [BUILDER_SHORTCUTS.duplicate],
    async run({ builder, ids }) {
      builder.selection.serve(ids)
      builder.setExpanded.addAll(await duplicatePagesWithHistory(builder.documentId, ids, builder.expanded))
    },
  },
  delete: {
    ...onPages,
    id: 'delete pages',
    label: 'builder.action.delete',
    icon: ICON_DEFINITIONS.delete,
    shortcuts: [BUILDER_SHORTCUTS.delete],
    async run({ builder: { documentId, expanded, selection }, ids }) {
      const shown = ids.filter((id) => expanded.has(id))
      await changePagesWithHistory(documentId, { type: 'deletePages', ids, expanded: shown })
      selection.setIds.clear()
    },
  },
  rotateAnticlockwise: {
    ...onPages,
    id: 'rotate pages anticlockwise',
    label: 'builder.action.rotate.anticlockwise',
    icon: RotateBack,
    shortcuts: [BUILDER_SHORTCUTS.rotateAnticlockwise],
    run: rotate(-1),
  },
  rotateClockwise: {
    ...onPages,
    id: 'rotate pages clockwise',
    label: 'builder.action.rotate.clockwise',
    icon: ICON_DEFINITIONS.rotate,
    shortcuts: [BUILDER_SHORTCUTS.rotateClockwise],
    run: rotate(1),
  },
} satisfies Record<string, PagesCommand>

export const ADD_FILES: PagesCommand = {
  id: 'add files',
  label: (_state, { builder }) => (builder.pageIds.length > 0 ? '!Add more files' : '!Add files'),
  shortcuts: [BUILDER_SHORTCUTS.add],
  run: ({ builder }) => builder.pickFiles(),
}
