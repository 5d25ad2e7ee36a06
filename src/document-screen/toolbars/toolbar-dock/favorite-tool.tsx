/*
 * Draws one tool of a favorite toolbar as a button and handles what is done to it: a press, a
 * right click, a shortcut or a drag. DraggableTool wraps FavoriteTool in the drag parts and
 * enables the grip for the current tool. A press goes through pressFavorite, which changes the
 * current tool and the menu in the stores; the button then redraws from there. The context menu
 * and the keys share one list of commands, favoriteCommands, built from the place of the tool.
 */
import { Toolbar } from 'radix-ui'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { selectCurrentTool, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { closeToolMenu, type FavoriteMenu, selectFavoriteMenu, setFavoriteMenu } from '@/canvas/toolbox/tool-menu'
import type { ToolbarTool } from '@/canvas/toolbox/toolbar-records'
import { PAGE_TOOL_COMPONENTS } from '@/canvas/tools/page-tools'
import { matchesShortcut } from '@/core/keyboard/keys'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { clearSelection } from '@/documents/annotations/selection'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { runCommand } from '@/ui/commands/command'
import { CommandItems } from '@/ui/commands/command-menu'
import { IconButton } from '@/ui/kit/button/icon-button'
import { useMenuFocusReturn } from '@/ui/kit/dialog/focus-return'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { DropdownMenu } from '@/ui/kit/menu'
import { translate } from '@/ui/messages/lookup'
import { leaveFocusToPage, MoreMark } from '../tool-buttons/tool-button'
import { type FavoritePlace, favoriteCommands } from './favorite-commands'
import { FavoriteGlyph } from './favorite-glyph'

/** A finger that rests so long takes hold of the tool. */
const HOLD_MS = 400

/**
 * Only null in the table marks a tool as not ready. A tool that is just for display passes without
 * a look at the table.
 */
export const isReadyTool = ({ name, displayOnly }: ToolbarTool): boolean =>
  displayOnly || PAGE_TOOL_COMPONENTS[name] !== null

/**
 * False for the picker, too, since that menu has no toolId.
 */
const isAbout = (menu: FavoriteMenu | null | undefined, toolId: string) =>
  menu != null && 'toolId' in menu && menu.toolId === toolId

/** Takes a tool in hand. The one that is there opens and closes its properties, and what can't be used here tells why. */
export function pressFavorite({ id, displayOnly }: ToolbarTool, documentKey: DocumentKey): void {
  // Both answers are taken before anything changes: closeToolMenu and setCurrentTool below would
  // otherwise spoil them, and a second press could not close the menu.
  const wasOpen = isAbout(selectFavoriteMenu(getState()), id)
  const wasInHand = selectCurrentTool(getState()) === id
  closeToolMenu()
  clearSelection(documentKey)
  if (!wasInHand) dispatch(setCurrentTool(id))
  // For a pen that is not in hand, the first press takes it, the second opens its editor, and the
  // third closes it, as wasOpen is then true. A tool for display opens its information on the
  // first press.
  if ((displayOnly || wasInHand) && !wasOpen)
    setFavoriteMenu({ view: displayOnly ? 'toolInfo' : 'toolEditor', toolId: id })
}

/** Why the tool can't be taken in hand */
function useWhyNotTool({ canInReadOnly, displayOnly }: ToolbarTool, documentKey: DocumentKey) {
  const canMarkup = useStoreSelector((state) => can('document/markup', getDocumentRole(documentKey)(state)))
  // Its menu says why.
  return canMarkup || canInReadOnly || displayOnly ? undefined : translate('canvas.readOnly')
}

interface FavoriteToolProps extends FavoritePlace {
  readonly tool: ToolbarTool
  readonly documentKey: DocumentKey
  readonly isDragged: boolean
  /** What is open beside the toolbar */
  readonly menu: FavoriteMenu | null
}

/**
 * What is left in place is a FavoritePlace, handed as it is to the commands.
 */
function FavoriteTool({ tool, documentKey, isDragged, menu, ...place }: FavoriteToolProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [hasCommands, setHasCommands] = useState(false)
  const focus = useMenuFocusReturn(hasCommands)
  const isOn = useStoreSelector((state) => selectCurrentTool(state) === tool.id)
  const whyNot = useWhyNotTool(tool, documentKey)
  // Brings the tool into view when it becomes the current one, however that came about. With
  // "nearest", nothing scrolls if the button is already in full view.
  useEffect(() => {
    if (isOn) button.current?.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'smooth' })
  }, [isOn])

  function runByKey(event: KeyboardEvent) {
    // The list leaves out moves that lead nowhere, so Alt with the up arrow on the first tool
    // finds no command and the key goes on as usual.
    const command = favoriteCommands(place)
      .flat()
      .find(({ shortcuts }) => shortcuts?.some((shortcut) => matchesShortcut(event.nativeEvent, shortcut)))
    if (!command) return
    // Neither the pages nor the walk along the toolbar take the key, too.
    event.stopPropagation()
    // Keeps the browser from acting on the key as well; Alt with the left arrow goes back a page
    // in some browsers.
    event.preventDefault()
    const { order, toolId } = place
    // Found before the command runs, as a removed tool is no longer in the order. Among a, b and
    // c, the neighbour of b is c, and that of c, the last, is b. A lone tool has none.
    const neighbourId = order[order.indexOf(toolId) + (order.at(-1) === toolId ? -1 : 1)]
    void runCommand(command, place)
    // An element that changes its place loses the focus.
    requestAnimationFrame(() => {
      // A button that still stands takes the focus itself; after a removal its ref is empty and
      // the neighbour gets it.
      const neighbour = document.querySelector<HTMLElement>(`[data-favorite-tool="${CSS.escape(neighbourId ?? '')}"]`)
      ;(button.current ?? neighbour)?.focus()
    })
  }

  return (
    <div className="relative">
      <Toolbar.Button asChild onKeyDownCapture={runByKey}>
        <IconButton
          ref={button}
          data-toolbar-item={isOn ? 'active' : ''}
          data-favorite-tool={tool.id}
          label={isOn ? `Open ${tool.visibleName} properties` : tool.visibleName}
          aria-expanded={isAbout(menu, tool.id)}
          aria-label={`Favorite Tool ${tool.visibleName}`}
          side={place.side}
          isOn={isOn}
          whyNot={whyNot}
          className="relative size-9 scroll-m-9 text-fore-100"
          onClick={(event) => {
            pressFavorite(tool, documentKey)
            leaveFocusToPage(event)
          }}
          onContextMenu={(event) => {
            event.preventDefault()
            // A long press can raise this event on a touch screen, so a tool that is being dragged
            // opens no commands.
            if (!isDragged) setHasCommands(true)
          }}
        >
          <FavoriteGlyph tool={tool} />
          {isOn && <MoreMark />}
        </IconButton>
      </Toolbar.Button>
      <DropdownMenu.Root open={hasCommands} onOpenChange={setHasCommands}>
        <DropdownMenu.Trigger asChild>
          <span aria-hidden className="pointer-events-none absolute inset-0" />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content side={place.side} align="start" {...focus}>
          <CommandItems groups={favoriteCommands(place)} context={place} />
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </div>
  )
}

/** Only the tool in hand can be dragged; over the others, a finger scrolls. */
export function DraggableTool(props: FavoriteToolProps) {
  const isOn = useStoreSelector((state) => selectCurrentTool(state) === props.toolId)
  return (
    <DragReorder.Item value={props.toolId} component="div" className="shrink-0">
      <DragReorder.Grip disabled={!isOn} lazyStart={HOLD_MS}>
        <FavoriteTool {...props} />
      </DragReorder.Grip>
    </DragReorder.Item>
  )
}
