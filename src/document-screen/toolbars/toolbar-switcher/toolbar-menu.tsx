import { type ReactNode, useState } from 'react'
import type { FavoriteToolbarRecord } from '@/canvas/toolbox/toolbar-records'
import type { Command } from '@/ui/commands/command'
import { CommandItems } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { useMenuFocusReturn } from '@/ui/kit/dialog/focus-return'
import { DropdownMenu } from '@/ui/kit/menu'
import { PopConfirm, Popover } from '@/ui/kit/popover'
import { deleteToolbar, duplicateToolbar } from './toolbar-actions'
import { exportToolbar } from './toolbar-files'

interface ToolbarPlace {
  readonly toolbar: FavoriteToolbarRecord
  /** Absent where it is being edited already */
  readonly onEdit?: (() => void) | undefined
  readonly onDelete: () => void
}

type ToolbarCommand = Command<ToolbarPlace>

const edit: ToolbarCommand = {
  id: 'edit toolbar',
  label: '!Edit',
  icon: ICON_DEFINITIONS.edit,
  run: ({ onEdit }) => onEdit?.(),
}
const duplicate: ToolbarCommand = {
  id: 'duplicate toolbar',
  label: '!Duplicate',
  icon: ICON_DEFINITIONS.duplicate,
  run: ({ toolbar }) => duplicateToolbar(toolbar),
}
const giveAway: ToolbarCommand = {
  id: 'export toolbar',
  label: '!Export',
  icon: ICON_DEFINITIONS.export,
  run: ({ toolbar }) => exportToolbar(toolbar),
}
const remove: ToolbarCommand = {
  id: 'delete toolbar',
  label: '!Delete',
  icon: ICON_DEFINITIONS.trash,
  run: ({ onDelete }) => onDelete(),
}

interface ToolbarMenuProps {
  readonly toolbar: FavoriteToolbarRecord
  readonly onEdit?: () => void
  readonly isOpen: boolean
  readonly onOpenChange: (isOpen: boolean) => void
  /** What the menu belongs to */
  readonly children: ReactNode
}

/** What can be done with a whole toolbar */
export function ToolbarMenu({ toolbar, onEdit, isOpen, onOpenChange, children }: ToolbarMenuProps) {
  const focus = useMenuFocusReturn(isOpen)
  const [isDeleting, setIsDeleting] = useState(false)
  const place: ToolbarPlace = { toolbar, onEdit, onDelete: () => setIsDeleting(true) }
  return (
    <PopConfirm.Root
      title="Are you sure?"
      description="This action cannot be undone"
      open={isDeleting}
      onOpenChange={setIsDeleting}
      onConfirm={() => void deleteToolbar(toolbar)}
    >
      <Popover.Anchor asChild>
        <div className="relative">
          {children}
          <DropdownMenu.Root open={isOpen} onOpenChange={onOpenChange}>
            <DropdownMenu.Trigger asChild>
              <span aria-hidden className="pointer-events-none absolute inset-0" />
            </DropdownMenu.Trigger>
            <DropdownMenu.Content align="end" {...focus}>
              <CommandItems groups={[[...(onEdit ? [edit] : []), duplicate, giveAway], [remove]]} context={place} />
            </DropdownMenu.Content>
          </DropdownMenu.Root>
        </div>
      </Popover.Anchor>
    </PopConfirm.Root>
  )
}
