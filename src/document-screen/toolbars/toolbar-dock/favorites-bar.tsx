import { useEffect, useState } from 'react'
import { selectFavoriteMenu } from '@/canvas/toolbox/tool-menu'
import { useFavoriteToolbars } from '@/canvas/toolbox/toolbar-sync'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import { MinimalToolbar } from './minimal-toolbar'
import { ToolbarDock } from './toolbar-dock'
import { useSavedEdits } from './use-saved-edits'

/** The user's own tools at the right edge of the room that it is given; folded to a small square where that is narrow */
export function FavoritesBar({ documentKey }: { readonly documentKey: DocumentKey }) {
  useFavoriteToolbars()
  useSavedEdits()
  const isLarge = useBreakpoint('lg')
  const [isCollapsed, setIsCollapsed] = useState(!isLarge)
  const hasMenu = useStoreSelector(selectFavoriteMenu) != null
  useEffect(() => {
    if (hasMenu) setIsCollapsed(false)
  }, [hasMenu])
  if (isCollapsed) return <MinimalToolbar onExtend={() => setIsCollapsed(false)} />
  return (
    <div className="absolute inset-y-2.5 right-2.5 flex items-center *:pointer-events-auto">
      <ToolbarDock
        documentKey={documentKey}
        placement="right"
        end={
          <IconButton
            label="Fold toolbar"
            icon={ICON_DEFINITIONS.brandMark}
            side="left"
            className="h-8 w-9 shrink-0 text-fore-300"
            onClick={(event) => {
              leaveFocusToPage(event)
              setIsCollapsed(true)
            }}
          />
        }
      />
    </div>
  )
}
