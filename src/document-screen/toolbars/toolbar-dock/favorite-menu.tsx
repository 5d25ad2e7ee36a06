/*
 * Shows what is open beside a favorite toolbar: the editor of a tool, information on it, or the
 * picker. The menu value decides which of them is drawn and which button the container is anchored
 * to. A pick either replaces the tool named by replacedId or goes to onAdd, and after a pick by
 * keyboard the focus moves to the tool in hand.
 */
import type { RefObject } from 'react'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { getFavoriteToolbar } from '@/canvas/toolbox/favorite-toolbars'
import { replaceFavoriteToolbarTool } from '@/canvas/toolbox/tool-changes'
import type { FavoriteMenu } from '@/canvas/toolbox/tool-menu'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { getState, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { ToolEditor } from '../../tool-properties/tool-editor'
import { ToolInformation } from '../tool-information'
import { ToolPicker } from '../tool-picker/tool-picker'
import type { TileDragHandlers } from '../tool-picker/tool-tile'
import { type MenuSide, ToolMenuContainer } from './tool-menu'

interface FavoriteMenuViewProps {
  readonly documentKey: DocumentKey
  readonly toolbarId: string
  /**
   * The buttons are searched for inside this element only, by their data attributes, and it is the
   * anchor itself when none is found.
   */
  readonly bar: RefObject<HTMLElement | null>
  readonly side: MenuSide
  readonly menu: FavoriteMenu | null
  readonly setMenu: (menu: FavoriteMenu | null) => void
  readonly isHidden: boolean
  readonly onAdd: (tool: ToolDefinition) => void
  readonly dragOf: (tool: ToolDefinition) => TileDragHandlers
}

/** The properties of a tool beside it, or the picker beside its button */
export function FavoriteMenuView({ documentKey, toolbarId, bar, side, menu, setMenu, ...rest }: FavoriteMenuViewProps) {
  const isLarge = useBreakpoint('lg')
  const canMarkup = useStoreSelector((state) => can('document/markup', getDocumentRole(documentKey)(state)))
  // The editor and the information name a tool and stand beside its button; the picker has no
  // toolId and stands beside the add button, even when it replaces a tool. The id is escaped
  // because it may hold characters that would break the quoted selector.
  const selector = menu && 'toolId' in menu ? `[data-favorite-tool="${CSS.escape(menu.toolId)}"]` : '[data-add-tool]'
  // Looked up when it is asked for: a tool that was just added is drawn first.
  const anchor = {
    get current() {
      return bar.current?.querySelector<HTMLElement>(selector) ?? bar.current
    },
  }
  // Relies on FavoriteTool marking the button of the current tool as active.
  const findToolInHand = () => bar.current?.querySelector<HTMLElement>('[data-favorite-tool][data-toolbar-item=active]')
  function replace(tool: ToolDefinition, toolId: string) {
    // Swaps the picker for the editor at once, without waiting for the replacement to finish.
    setMenu({ view: 'toolEditor', toolId })
    // Read from the store at the moment of the pick, so it counts changes made since the picker
    // was opened. It is undefined if the toolbar is gone.
    const index = getFavoriteToolbar(getState(), toolbarId)?.toolIds.indexOf(toolId)
    // A failure has been told.
    replaceFavoriteToolbarTool({ toolbarId, tool, index }).catch(() => undefined)
  }
  return (
    <ToolMenuContainer
      isOpen={menu !== null}
      isHidden={rest.isHidden}
      takesFocus={menu?.view === 'toolPicker'}
      onClose={() => setMenu(null)}
      side={side}
      anchor={anchor}
      className={cx(
        'flex flex-col overflow-hidden',
        menu?.view === 'toolPicker' ? 'h-[min(620px,70dvh)] lg:w-[352px]' : 'lg:w-[260px]',
      )}
    >
      {menu?.view === 'toolEditor' && <ToolEditor toolId={menu.toolId} documentKey={documentKey} showPin={isLarge} />}
      {menu?.view === 'toolInfo' && <ToolInformation toolId={menu.toolId} toolbarId={toolbarId} />}
      {menu?.view === 'toolPicker' && (
        <ToolPicker
          isReplacement={menu.replacedId !== undefined}
          whyNot={canMarkup ? undefined : translate('canvas.readOnly')}
          dragOf={isLarge ? rest.dragOf : undefined}
          onPick={(tool) => {
            // Has to be read before the tool is replaced or added, while the picked tile still has
            // the focus. After a pick with the mouse, the focus is usually left alone.
            const isByKeys = document.activeElement?.matches(':focus-visible')
            if (menu.replacedId) replace(tool, menu.replacedId)
            else rest.onAdd(tool)
            // The picker is gone, and the focus with it.
            if (isByKeys) requestAnimationFrame(() => findToolInHand()?.focus())
          }}
        />
      )}
    </ToolMenuContainer>
  )
}
