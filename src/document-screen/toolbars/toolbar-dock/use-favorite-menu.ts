import { useEffect, useState } from 'react'
import {
  type FavoriteMenu,
  isStandardToolMenuOpen,
  selectFavoriteMenu,
  setFavoriteMenu,
  TOOL_MENU_ACTIONS,
  useToolMenuUpdates,
} from '@/canvas/toolbox/tool-menu'
import { useStoreSelector } from '@/core/store/access'
import { useIsSelectionPanelPinned } from '../../selection/menu-state'

/** What is open beside the toolbar. While properties are pinned beside the pages, they stand only there. */
export function useFavoriteMenu() {
  const isPinned = useIsSelectionPanelPinned()
  const wanted = useStoreSelector(selectFavoriteMenu) ?? null
  const menu = isPinned && wanted?.view === 'toolEditor' ? null : wanted
  const [isHidden, setIsHidden] = useState(false)
  useEffect(() => {
    if (wanted !== menu) setFavoriteMenu(menu)
  }, [wanted, menu])

  function setMenu(next: FavoriteMenu | null) {
    setIsHidden(false)
    if (next !== wanted) setFavoriteMenu(next)
  }
  useToolMenuUpdates((update) => {
    if (isStandardToolMenuOpen(update)) return
    const { action, view, viewType, toolId } = update
    if (action === TOOL_MENU_ACTIONS.CLOSE) setMenu(null)
    else if (action !== TOOL_MENU_ACTIONS.OPEN) setIsHidden(action === TOOL_MENU_ACTIONS.HIDE)
    else if (view === 'toolPicker') setMenu({ view, ...(viewType === 'replace' && toolId && { replacedId: toolId }) })
    else if (toolId) setMenu({ view: 'toolEditor', toolId })
  })
  return { menu, setMenu, isHidden }
}
