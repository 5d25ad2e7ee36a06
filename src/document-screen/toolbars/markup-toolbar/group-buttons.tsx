import { Toolbar } from 'radix-ui'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { SharedActive } from '@/ui/kit/radio-group/shared-active'
import { BarButton } from '../tool-buttons/tool-button'
import { ToolMenuButton } from '../tool-buttons/tool-menu-button'
import { GROUP_COMMANDS } from '../tool-selection'

interface GroupButtonsProps {
  readonly documentKey: DocumentKey
  /** Without room, the open group stands for all. */
  readonly isMenu: boolean
  readonly isNamed?: boolean
}

export function GroupButtons({ documentKey, isMenu, isNamed }: GroupButtonsProps) {
  const open = useStoreSelector((state) => GROUP_COMMANDS.find(({ isOn }) => isOn?.(state, { documentKey })))
  return (
    <SharedActive className="flex gap-0.5">
      {isMenu && open ? (
        <ToolMenuButton command={open} choices={GROUP_COMMANDS} documentKey={documentKey} button={BarButton} />
      ) : (
        GROUP_COMMANDS.map((command) => (
          <Toolbar.Button key={command.id} asChild>
            <BarButton command={command} documentKey={documentKey} isNamed={isNamed} />
          </Toolbar.Button>
        ))
      )}
    </SharedActive>
  )
}
