import { Fragment } from 'react'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { ICON_DEFINITIONS, type IconDefinition } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { MultiKbd } from '../kit/kbd'
import { DropdownMenu } from '../kit/menu'
import { type LiteralText, type MessageKey, messageText } from '../messages/lookup'
import type { Command, CommandPicture } from './command'
import { useCommand } from './use-command'

/** Commands behind an entry of their own, such as the ways to align */
export interface CommandSubmenu<Context> {
  readonly label: MessageKey | LiteralText
  readonly icon?: IconDefinition
  readonly groups: CommandGroups<Context>
}

/** What stands in a menu; a line divides the groups. */
export type CommandGroups<Context> = readonly (readonly (Command<Context> | CommandSubmenu<Context>)[])[]

function Picture({ icon: Icon, isOn = false }: { icon: IconDefinition | CommandPicture | undefined; isOn?: boolean }) {
  return (
    <span className="flex w-4 shrink-0 justify-center text-fore-200">
      {typeof Icon === 'function' ? <Icon isOn={isOn} /> : Icon && <QlIcon icon={Icon} width={14} />}
    </span>
  )
}

const ROW = 'min-h-control gap-2.5 py-1'

interface CommandItemProps<Context> {
  readonly command: Command<Context>
  readonly context: Context
  /** Its neighbours have icons: the names stand below each other. */
  readonly hasPictures: boolean
}

/** A command in a menu. One that can't be done says why, in place of its key, and leaves the menu open. */
function CommandItem<Context>({ command, context, hasPictures }: CommandItemProps<Context>) {
  const { label, whyNot, isOn, run } = useCommand(command, context)
  const keys = command.shortcuts?.[0]?.getFormattedKeys()
  return (
    <DropdownMenu.MenuItem
      {...(isOn !== undefined && { type: 'checkbox', checked: isOn })}
      aria-disabled={whyNot ? true : undefined}
      textValue={label}
      className={ROW}
      contentClassName={whyNot ? 'text-fore-300' : undefined}
      onSelect={(event) => {
        if (whyNot) event.preventDefault()
        else void run()
      }}
    >
      {hasPictures && <Picture icon={command.icon} isOn={isOn} />}
      <span className="flex-1">
        {label}
        {whyNot && <span className="block text-2xs">{whyNot}</span>}
      </span>
      {isOn && <QlIcon icon={ICON_DEFINITIONS.check} width={12} />}
      {keys && !whyNot && <MultiKbd keys={keys} className="pl-4 pointer-coarse:hidden" />}
    </DropdownMenu.MenuItem>
  )
}

type SubmenuProps<Context> = CommandSubmenu<Context> & Omit<CommandItemProps<Context>, 'command'>

function Submenu<Context>({ label, icon, groups, context, hasPictures }: SubmenuProps<Context>) {
  const hasRoomBeside = useBreakpoint('sm')
  const content = <CommandItems groups={groups} context={context} />
  if (!hasRoomBeside) {
    return (
      <DropdownMenu.Group>
        <DropdownMenu.Label className="px-2 pt-2 pb-1 text-2xs text-fore-200">{messageText(label)}</DropdownMenu.Label>
        {content}
      </DropdownMenu.Group>
    )
  }
  return (
    <DropdownMenu.Sub>
      <DropdownMenu.MenuItem component={DropdownMenu.SubTrigger} className={ROW}>
        {hasPictures && <Picture icon={icon} />}
        <span className="flex-1">{messageText(label)}</span>
        <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={8} className="text-fore-200" />
      </DropdownMenu.MenuItem>
      <DropdownMenu.SubContent>{content}</DropdownMenu.SubContent>
    </DropdownMenu.Sub>
  )
}

/** The content of a menu, for `DropdownMenu.Content` */
export function CommandItems<Context>({
  groups,
  context,
}: Omit<CommandSubmenu<Context>, 'label'> & { context: Context }) {
  const hasPictures = groups.some((group) => group.some(({ icon }) => icon))
  return groups.map((group, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the groups of a menu stay where they are.
    <Fragment key={index}>
      {index > 0 && <DropdownMenu.Separator />}
      {group.map((entry) =>
        'groups' in entry ? (
          <Submenu key={entry.label} {...entry} context={context} hasPictures={hasPictures} />
        ) : (
          <CommandItem key={entry.id} command={entry} context={context} hasPictures={hasPictures} />
        ),
      )}
    </Fragment>
  ))
}
