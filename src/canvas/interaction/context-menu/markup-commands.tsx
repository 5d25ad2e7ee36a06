import { defineKeyShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUserId, isSignedIn } from '@/core/user/current-user'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { copySelectedText, getTextSelect, whyUnseen } from '@/documents/store/viewer-state'
import type { Answer, KeyCommand } from '@/ui/commands/command'
import { type CommandGroups, type CommandSubmenu, commandsIn } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { type MessageKey, translate } from '@/ui/messages/lookup'
import { forgetMessage, messageInfo, messageSuccess } from '@/ui/toasts/toasts-slice'
import {
  type AlignEdge,
  alignAnnotations,
  duplicateAnnotations,
  flipAnnotations,
  groupAnnotations,
  removeAnnotations,
} from '../annotation-commands'
import {
  resetLengthOffset,
  resetMeasurementCaptions,
  resetMeasurementScale,
  toggleAnnotationsHidden,
  toggleAnnotationsLock,
  ungroupPageAnnotations,
} from '../annotation-flags'
import {
  bringAnnotationsForward,
  bringAnnotationsToFront,
  sendAnnotationsBackward,
  sendAnnotationsToBack,
} from '../arranging'
import { copySelectionToClipboard, cutSelectionToClipboard } from '../clipboard/copying'
import { pasteAnnotationsAction } from '../clipboard/pasting'
import { groupAsStamp } from '../stamps'
import { ToolGlyph } from '../tool-icons'
import type { MarkupTarget } from './markup-target'

type MarkupCommand = KeyCommand<MarkupTarget>
type MarkupSubmenu = CommandSubmenu<MarkupTarget, MarkupCommand>
type Reason = Answer<MarkupTarget, MessageKey | undefined>

/** The first reason that holds */
const unless =
  (...reasons: readonly (readonly [(target: MarkupTarget) => boolean, MessageKey])[]): Reason =>
  (_state, target) =>
    reasons.find(([holds]) => holds(target))?.[1]

const READ_ONLY = [({ canMarkup }: MarkupTarget) => !canMarkup, 'canvas.readOnly'] as const
const NOTHING = [({ ids }: MarkupTarget) => ids.length === 0, 'contextMenu.annotations.nothingSelected'] as const
const NOT_EDITABLE = [
  ({ editableIds }: MarkupTarget) => editableIds.length === 0,
  'contextMenu.annotations.notEditable',
] as const

const canChange = unless(READ_ONLY, NOTHING, NOT_EDITABLE)

const paste = ({ pageKey, pastePoint }: MarkupTarget) => {
  const point = pastePoint()
  return point && dispatch(pasteAnnotationsAction(pageKey, point))
}
const canPaste: Reason = (state, target) =>
  unless(READ_ONLY, [({ canPaste }) => !canPaste, 'contextMenu.paste.refused'])(state, target) ??
  whyUnseen(target.pageKey)(state)

/** What is needed most */
export const CLIPBOARD_COMMANDS = {
  duplicate: {
    id: 'duplicate markups',
    label: 'actions.duplicate',
    icon: ICON_DEFINITIONS.duplicate,
    whyNot: unless(READ_ONLY, NOTHING),
    run: ({ pageKey, ids }) => dispatch(duplicateAnnotations(pageKey, ids)),
  },
  cut: {
    id: 'cut markups',
    label: 'actions.cut',
    icon: ICON_DEFINITIONS.cut,
    shortcuts: [keyboardShortcuts.cut],
    whyNot: canChange,
    run: ({ pageKey, editableIds }) => dispatch(cutSelectionToClipboard(pageKey, editableIds)),
  },
  copy: {
    id: 'copy markups',
    label: 'actions.copy',
    icon: ICON_DEFINITIONS.copy,
    shortcuts: [keyboardShortcuts.copy],
    whyNot: (state, target) => (getTextSelect(state) ? undefined : unless(NOTHING)(state, target)),
    // Whoever has selected words means them.
    run: ({ pageKey, ids }) => dispatch(copySelectedText()) || dispatch(copySelectionToClipboard(pageKey, ids)),
  },
  paste: {
    id: 'paste markups',
    label: 'actions.paste',
    icon: ICON_DEFINITIONS.paste,
    shortcuts: [keyboardShortcuts.paste],
    whyNot: canPaste,
    run: paste,
  },
  remove: {
    id: 'delete markups',
    label: 'actions.delete',
    icon: ICON_DEFINITIONS.trash,
    // Keyboards without a delete key have a backspace key in its place.
    shortcuts: [keyboardShortcuts.selectionDelete, defineKeyShortcut('backspace')],
    whyNot: canChange,
    run: ({ pageKey, editableIds }) => dispatch(removeAnnotations(pageKey, editableIds)),
  },
} satisfies Record<string, MarkupCommand>

export const PASTE_IN_PLACE = {
  ...CLIPBOARD_COMMANDS.paste,
  id: 'paste in place',
  label: 'contextMenu.page.pasteInPlace',
  shortcuts: [keyboardShortcuts.pasteInPlace],
} satisfies MarkupCommand

export const LOCK: MarkupCommand = {
  id: 'lock markups',
  label: 'actions.lock',
  icon: ICON_DEFINITIONS.lock,
  shortcuts: [keyboardShortcuts.lockAnnotations],
  isToggle: true,
  whyNot: unless(READ_ONLY, NOTHING),
  run: ({ pageKey, ids }) => dispatch(toggleAnnotationsLock(pageKey, ids)),
}
const UNLOCK: MarkupCommand = { ...LOCK, label: 'actions.unlock', icon: ICON_DEFINITIONS.unlock }

/** Only by its key: what is hidden has no menu that would bring it back. */
export const HIDE = {
  id: 'hide markups',
  label: 'actions.hide',
  shortcuts: [keyboardShortcuts.hideAnnotations],
  isToggle: true,
  whyNot: unless(READ_ONLY, NOTHING),
  run: ({ pageKey, ids }) => dispatch(toggleAnnotationsHidden(pageKey, ids)),
} satisfies MarkupCommand

const GROUP: MarkupCommand = {
  id: 'group markups',
  label: 'contextMenu.annotations.group',
  icon: ICON_DEFINITIONS.groupAnnotations,
  whyNot: unless(
    READ_ONLY,
    NOT_EDITABLE,
    [({ canGroup }) => !canGroup, 'contextMenu.annotations.onlyOne'],
    [({ isOnSeveralLayers }) => isOnSeveralLayers, 'contextMenu.annotations.severalLayers'],
  ),
  run: ({ pageKey, editableIds }) => groupAnnotations(pageKey, editableIds),
}
const UNGROUP: MarkupCommand = {
  id: 'ungroup markups',
  label: 'contextMenu.annotations.ungroup',
  icon: ICON_DEFINITIONS.ungroupAnnotations,
  whyNot: unless(READ_ONLY),
  run: ({ pageKey, editableIds }) => dispatch(ungroupPageAnnotations(pageKey, editableIds)),
}

const canStamp = unless(
  READ_ONLY,
  NOTHING,
  NOT_EDITABLE,
  [({ canStamp }) => !canStamp, 'contextMenu.annotations.noStampParts'],
  [({ isOnSeveralLayers }) => isOnSeveralLayers, 'contextMenu.annotations.severalLayers'],
)

const MAKE_STAMP: MarkupCommand = {
  id: 'make stamp',
  label: 'contextMenu.annotations.makeStamp',
  icon: () => <ToolGlyph name="stamp" />,
  whyNot: (state, target) => (isSignedIn(state) ? canStamp(state, target) : 'contextMenu.annotations.signInForStamps'),
  async run({ pageKey, editableIds }) {
    const state = getState()
    const annotations = editableIds.flatMap((id) => getPageAnnotationMap(state, pageKey)?.[id] ?? [])
    const messageId = `stamp of ${editableIds.join()}`
    // Its pictures go to the server first, which takes a while over a slow line.
    messageInfo('Saving the stamp…', { messageId, timeout: 'none' })
    try {
      const entry = await dispatch(groupAsStamp(pageKey, annotations, getCurrentUserId(state)))
      if (entry) messageSuccess(translate('contextMenu.annotations.stampAdded'), { messageId })
    } catch (failure) {
      forgetMessage(messageId)
      throw failure
    }
  },
  explainFailure: () => 'The stamp could not be saved. Your markups are unchanged; try again when you are online.',
}

// ---- arranging, flipping and aligning ----

const arranging = (
  name: 'bringToFront' | 'bringForward' | 'sendBackward' | 'sendToBack',
  icon: MarkupCommand['icon'],
  arrange: typeof bringAnnotationsToFront,
): MarkupCommand => ({
  id: name,
  label: `contextMenu.arrange.${name}`,
  icon,
  run: ({ pageKey, editableIds }) => dispatch(arrange(pageKey, editableIds)),
})

const ARRANGE: MarkupSubmenu = {
  label: 'contextMenu.arrange.arrange',
  icon: ICON_DEFINITIONS.arrange,
  whyNot: canChange,
  groups: [
    [
      arranging('bringToFront', ICON_DEFINITIONS.bringFront, bringAnnotationsToFront),
      arranging('bringForward', ICON_DEFINITIONS.bringForward, bringAnnotationsForward),
      arranging('sendBackward', ICON_DEFINITIONS.sendBackward, sendAnnotationsBackward),
      arranging('sendToBack', ICON_DEFINITIONS.sendBack, sendAnnotationsToBack),
    ],
  ],
}

// The texts name what is seen: from left to right, the markup is mirrored at an upright line.
const isOne = [({ hasMany }: MarkupTarget) => !hasMany, 'contextMenu.annotations.onlyOne'] as const

const flipping = (axis: 'x' | 'y', asOne: boolean): MarkupCommand => ({
  id: `flip ${axis} ${asOne}`,
  label: `contextMenu.flip.${axis === 'x' ? 'flipY' : 'flipX'}${asOne ? 'Group' : ''}`,
  icon: axis === 'x' ? ICON_DEFINITIONS.flipX : ICON_DEFINITIONS.flipY,
  ...(asOne && { whyNot: unless(isOne) }),
  run: ({ pageKey, editableIds }) => dispatch(flipAnnotations(pageKey, editableIds, axis, asOne)),
})
const EACH = [flipping('x', false), flipping('y', false)]
const AS_ONE = [flipping('x', true), flipping('y', true)]

const FLIP: MarkupSubmenu = {
  label: 'contextMenu.flip.flip',
  icon: ICON_DEFINITIONS.flipX,
  whyNot: canChange,
  groups: [EACH],
}
const FLIP_SELECTION = { ...FLIP, groups: [EACH, AS_ONE] }

const aligning = (
  edge: AlignEdge,
  name: 'Top' | 'Bottom' | 'Left' | 'Right' | 'CenterX' | 'CenterY',
): MarkupCommand => ({
  id: `align ${edge}`,
  label: `contextMenu.align.align${name}`,
  icon: ICON_DEFINITIONS[`align${name}`],
  run: ({ pageKey, ids }) => dispatch(alignAnnotations(pageKey, ids, edge)),
})

const ALIGN: MarkupSubmenu = {
  label: 'contextMenu.align.align',
  icon: ICON_DEFINITIONS.alignLeft,
  // What is locked stays, and the others come to it.
  whyNot: unless(READ_ONLY, isOne, [({ isLocked }) => isLocked, 'contextMenu.annotations.notEditable']),
  groups: [
    [
      aligning('top', 'Top'),
      aligning('bottom', 'Bottom'),
      aligning('left', 'Left'),
      aligning('right', 'Right'),
      aligning('centerY', 'CenterY'),
      aligning('centerX', 'CenterX'),
    ],
  ],
}

// ---- measurements ----

const UNCHANGED = 'contextMenu.resetMeasures.unchanged'

const RESET_CAPTION: MarkupCommand = {
  id: 'reset captions',
  label: 'contextMenu.resetMeasures.captionPosition',
  whyNot: unless(READ_ONLY, NOT_EDITABLE, [({ hasMovedCaptions }) => !hasMovedCaptions, UNCHANGED]),
  run: ({ pageKey, editableIds }) => dispatch(resetMeasurementCaptions(pageKey, editableIds)),
}
const RESET_LEADER: MarkupCommand = {
  id: 'reset leader lines',
  label: 'contextMenu.resetMeasures.leaderLine',
  whyNot: unless(READ_ONLY, NOT_EDITABLE, [({ hasMovedLeaders }) => !hasMovedLeaders, UNCHANGED]),
  run: ({ pageKey, editableIds }) => dispatch(resetLengthOffset(pageKey, editableIds)),
}
const USE_PAGE_SCALE: MarkupCommand = {
  id: 'use page scale',
  label: 'contextMenu.resetMeasures.usePageScale',
  whyNot: unless(READ_ONLY, NOT_EDITABLE),
  run: ({ pageKey, editableIds }) => dispatch(resetMeasurementScale(pageKey, editableIds)),
}

type MenuFacts = Pick<MarkupTarget, 'hasGroups' | 'isLocked' | 'hasMeasurements' | 'hasLengths' | 'hasOwnScales'>

/** What can be done to markups, but for what `CLIPBOARD_COMMANDS` has. Only a selection is grouped and aligned. */
export function markupGroups(facts: MenuFacts, isSelection: boolean): CommandGroups<MarkupTarget, MarkupCommand> {
  const { hasGroups, isLocked, hasMeasurements, hasLengths, hasOwnScales } = facts
  const ungroup = hasGroups ? [UNGROUP] : []
  const lock = isLocked ? UNLOCK : LOCK
  const measures = [RESET_CAPTION, ...(hasLengths ? [RESET_LEADER] : []), ...(hasOwnScales ? [USE_PAGE_SCALE] : [])]
  return [
    isSelection ? [GROUP, ...ungroup, MAKE_STAMP, lock] : [...ungroup, lock],
    isSelection ? [ARRANGE, FLIP_SELECTION, ALIGN] : [ARRANGE, FLIP],
    ...(hasMeasurements ? [measures] : []),
  ]
}

const EVERYTHING = { hasGroups: true, isLocked: false, hasMeasurements: true, hasLengths: true, hasOwnScales: true }
const { duplicate, remove } = CLIPBOARD_COMMANDS

/**
 * Whatever a menu offers works by its key, too. Those of the clipboard come as events of their own: only with them does a
 * browser give it away without asking.
 */
export const MARKUP_KEYS = [duplicate, remove, HIDE, ...commandsIn(markupGroups(EVERYTHING, true))]
