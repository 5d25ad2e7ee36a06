import { Toolbar } from 'radix-ui'
import { useState } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { selectCurrentFavoriteToolbar } from '@/canvas/toolbox/favorite-toolbars'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Popover } from '@/ui/kit/popover'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import type { MenuSide } from '../toolbar-dock/tool-menu'
import { ToolbarEditList } from './toolbar-edit-list'
import { ToolbarIcon } from './toolbar-icon'
import { ToolbarList } from './toolbar-list'

interface ToolbarSwitcherProps {
  readonly isHorizontal: boolean
  readonly side: MenuSide
}

type Editing = { readonly focusId: string | undefined } | null

/** Leads to the other toolbars. A guest has only one. */
export function ToolbarSwitcher({ isHorizontal, side }: ToolbarSwitcherProps) {
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  const toolbar = useStoreSelector(selectCurrentFavoriteToolbar)
  const [isOpen, setIsOpen] = useState(false)
  const [editing, setEditing] = useState<Editing>(null)
  if (isGuest) return null
  const change = (next: boolean) => {
    setIsOpen(next)
    setEditing(null)
  }
  return (
    <Popover.Root open={isOpen} onOpenChange={change}>
      <Toolbar.Button asChild>
        <Popover.Trigger asChild>
          <IconButton
            data-toolbar-item
            label={toolbar?.name ?? 'Add a custom toolbar'}
            aria-label="Toolbar switcher"
            side={side}
            className={isHorizontal ? 'h-full w-9 shrink-0 gap-0.5' : 'h-[30px] w-full shrink-0 gap-0.5'}
            onClickCapture={leaveFocusToPage}
          >
            <ToolbarIcon icon={toolbar?.icon ?? 'star'} />
            <QlIcon icon={ICON_DEFINITIONS.navDown} width={8} />
          </IconButton>
        </Popover.Trigger>
      </Toolbar.Button>
      <Popover.Content side={side} align="start" sideOffset={10} className="w-[250px]">
        {editing && toolbar ? (
          <ToolbarEditList focusId={editing.focusId} onClose={() => setEditing(null)} />
        ) : (
          <ToolbarList onEdit={(focusId) => setEditing({ focusId })} onChosen={() => change(false)} />
        )}
      </Popover.Content>
    </Popover.Root>
  )
}
