/*
 * Renders the top of the tool editor: a title, the subject for new markups, and buttons for the
 * tool and the panel. Changes of the subject go to the tool through `canvasToolUpdate`. Tools that
 * `isCustomTool` accepts also get buttons to remove or replace them in the current favourite
 * toolbar. Removing, pinning and unpinning close the tool menu before they do their work.
 */
import type { ReactNode } from 'react'
import { trackEvent } from '@/account/usage-events'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { canvasToolUpdate, isCustomTool } from '@/canvas/toolbox/current-tool'
import { selectCurrentFavoriteToolbar } from '@/canvas/toolbox/favorite-toolbars'
import { removeFavoriteToolbarTool } from '@/canvas/toolbox/tool-changes'
import { closeToolMenu, dispatchToolMenuUpdate, TOOL_MENU_ACTIONS } from '@/canvas/toolbox/tool-menu'
import { getState } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { PopConfirm } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { pinSelectionPanel, unpinAndCloseSelectionPanel } from '../selection/menu-state'
import { PinButton } from '../selection/pin-button'
import { SubjectField } from './subject-editor'

/**
 * `isPinned` is the new state, not the one before the press. Unpinning also closes the selection
 * panel.
 */
function togglePin(isPinned: boolean): void {
  closeToolMenu()
  trackEvent('Canvas.UX.ToolPanelPinned', { isPinned })
  if (isPinned) pinSelectionPanel(true)
  else unpinAndCloseSelectionPanel()
}

/** For a tool of one of the user's own toolbars */
function FavoriteToolActions({ tool }: { readonly tool: ToolDefinition }) {
  // Runs after the confirmation. The menu closes at once and doesn't wait for the removal to
  // succeed.
  function remove() {
    // Read at the moment of the press, so this component needn't follow the store for it. Without
    // a current favourite toolbar nothing is removed, and the menu still closes.
    const toolbar = selectCurrentFavoriteToolbar(getState())
    closeToolMenu()
    // A failure has been told.
    if (toolbar) removeFavoriteToolbarTool({ toolbarId: toolbar.id, toolId: tool.id }).catch(() => undefined)
  }
  // Turns the tool menu into a picker instead of closing it. `toolId` tells which tool the picked
  // one replaces.
  const replace = () =>
    dispatchToolMenuUpdate({
      view: 'toolPicker',
      viewType: 'replace',
      action: TOOL_MENU_ACTIONS.OPEN,
      location: 'favorites',
      toolId: tool.id,
    })
  return (
    <>
      <PopConfirm title="Are you sure?" onConfirm={remove}>
        <IconButton label={translate('tools.favTooltip.remove.button')} icon={ICON_DEFINITIONS.trash} side="top" />
      </PopConfirm>
      <IconButton label={translate('tools.replaceTool')} icon={ICON_DEFINITIONS.replace} onClick={replace} side="top" />
    </>
  )
}

/**
 * Tools without a panel have no subject to edit. Calibration and the markup library are excluded
 * by name, whatever their traits say.
 */
const hasSubject = ({ name }: ToolDefinition) =>
  TOOL_TRAITS[name].panel !== null && name !== 'calibration' && name !== 'markupLibrary'

interface ToolEditorHeaderProps {
  readonly tool: ToolDefinition
  /**
   * Shown unless the caller says no.
   */
  readonly showPin?: boolean
  readonly subtitle?: string | undefined
  /** Beside the pin */
  readonly actions?: ReactNode
}

/** Names the tool, and what its markups will be about. */
export function ToolEditorHeader({ tool, showPin = true, subtitle, actions }: ToolEditorHeaderProps) {
  // An empty visible name also falls back to the internal one. The result serves the title and
  // stands in for a missing subject.
  const name = tool.visibleName || tool.name
  // A signature has a sentence of its own. For the others the name goes into the translated text,
  // so "Edit {tool}" with "Pen" would give "Edit Pen", and each language can put the name where it
  // belongs.
  const title =
    tool.name === 'signature'
      ? translate('tools.editSignatureTool')
      : translate('tools.editTool').replace('{tool}', name)
  return (
    <header className="flex shrink-0 items-start gap-1 py-2 pr-2 pl-4">
      <div className="min-w-0 flex-1 py-1">
        <h2 className="truncate text-sm font-semibold capitalize">{title}</h2>
        {subtitle && <p className="truncate text-fore-200 text-xs">{subtitle}</p>}
        {hasSubject(tool) && (
          <SubjectField
            side="bottom"
            sideOffset={4}
            align="start"
            value={tool.subject ?? ''}
            fallback={name}
            prefix="Subject: "
            buttonClassName="-ml-1"
            onUpdate={(subject) => canvasToolUpdate(tool, { subject })}
          />
        )}
      </div>
      {actions}
      {isCustomTool(tool) && <FavoriteToolActions tool={tool} />}
      {showPin && (
        <PinButton
          pinLabel={translate('actions.pin')}
          unpinLabel={translate('actions.unpin')}
          onToggle={togglePin}
          side="top"
        />
      )}
    </header>
  )
}
