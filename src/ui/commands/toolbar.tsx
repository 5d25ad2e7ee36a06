import type { ReactNode } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '../icons/icon-definitions'
import { IconButton } from '../kit/button/icon-button'
import { ResponsiveList } from '../kit/list/responsive-list'
import { DropdownMenu } from '../kit/menu'
import { getEditorTranslation } from '../messages/lookup'
import { cx } from '../style/class-names'
import type { Command } from './command'
import { CommandButton } from './command-button'
import { CommandItems } from './command-menu'

export const ToolbarDivider = () => (
  <span aria-hidden data-toolbar-divider className="mx-1.5 h-5 w-px shrink-0 bg-shade-200" />
)

interface ToolbarRowProps {
  readonly start?: ReactNode
  readonly end?: ReactNode
  /** Stands in the middle for as long as there is room. */
  readonly children?: ReactNode
}

/** Both ends are equally wide, so that nothing in the middle moves when a title or a number changes. */
export function ToolbarRow({ start, end, children }: ToolbarRowProps) {
  return (
    <div className="flex size-full items-center gap-2">
      <div className="flex min-w-fit flex-1 basis-0 items-center gap-0.5">{start}</div>
      {children}
      <div className="flex min-w-fit flex-1 basis-0 items-center justify-end gap-0.5">{end}</div>
    </div>
  )
}

/** The room for the button of the menu, as wide as a finger needs it */
const MORE_WIDTH = 36

interface CommandToolbarProps<Context> {
  readonly label: string
  readonly groups: readonly (readonly Command<Context>[])[]
  readonly context: Context
  readonly className?: string
}

/** Shows as many commands as there is room for; the others are in a menu at its end. */
export function CommandToolbar<Context>({ label, groups, context, className }: CommandToolbarProps<Context>) {
  const commands = groups.flat()
  const isGroupStart = (command: Command<Context>) => groups.some(([first], index) => index > 0 && first === command)
  return (
    <div className={cx('flex min-w-0', className)}>
      {/* Balances the room for the menu's button, and is the first to give way. */}
      <span className="w-9 shrink-1000" />
      <ResponsiveList
        data-toolbar
        role="group"
        aria-label={label}
        className="min-w-0 pr-9"
        intersectPadding={MORE_WIDTH}
        items={commands}
        renderItem={(command) => (
          <div className="flex items-center pr-0.5">
            {isGroupStart(command) && <ToolbarDivider />}
            <CommandButton command={command} context={context} />
          </div>
        )}
        renderRemainder={(hidden) => <More hidden={hidden} groups={groups} context={context} />}
      />
    </div>
  )
}

interface MoreProps<Context> extends Pick<CommandToolbarProps<Context>, 'groups' | 'context'> {
  readonly hidden: readonly Command<Context>[]
}

function More<Context>({ hidden, groups, context }: MoreProps<Context>) {
  const hasOn = useStoreSelector((state) => hidden.some(({ isOn }) => isOn?.(state, context)))
  const left = groups.map((group) => group.filter((command) => hidden.includes(command)))
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <IconButton
          label={getEditorTranslation('actions.more')}
          icon={ICON_DEFINITIONS.moreHoriz}
          className={hasOn ? 'bg-back-300 text-fore-100' : ''}
        />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <CommandItems groups={left.filter(({ length }) => length > 0)} context={context} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
