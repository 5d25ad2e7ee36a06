import { createContext, Fragment, type ReactNode, use, useRef, useState } from 'react'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS, type IconDefinition } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { IconButton } from '../kit/button/icon-button'
import { MultiKbd } from '../kit/kbd'
import { DropdownMenu } from '../kit/menu'
import { type LiteralText, type MessageKey, messageText } from '../messages/lookup'
import type { Answer, Command, CommandPicture, KeyCommand } from './command'
import { useCommand } from './use-command'

/** Commands behind an entry of their own, such as the ways to align */
export interface CommandSubmenu<Context, Row = Command<Context>> {
  readonly label: MessageKey | LiteralText
  readonly icon?: IconDefinition
  /** Why none of them can be done now */
  readonly whyNot?: Answer<Context, MessageKey | LiteralText | undefined>
  readonly groups: CommandGroups<Context, Row>
}

/** What stands in a menu; a line divides the groups. */
export type CommandGroups<Context, Row = Command<Context>> = readonly (readonly (
  | Row
  | CommandSubmenu<Context, Row>
)[])[]
type ShownGroups<Context> = CommandGroups<Context, KeyCommand<Context>>

/** All of them, also those behind an entry of their own */
export const commandsIn = <Context,>(groups: ShownGroups<Context>): readonly KeyCommand<Context>[] =>
  groups.flat().flatMap((entry) => ('groups' in entry ? commandsIn(entry.groups) : entry))

function Picture({ icon: Icon, isOn = false }: { icon: IconDefinition | CommandPicture | undefined; isOn?: boolean }) {
  return (
    <span className="flex w-[0.9375rem] shrink-0 justify-center text-fore-200">
      {typeof Icon === 'function' ? <Icon isOn={isOn} /> : Icon && <QlIcon icon={Icon} width={15} />}
    </span>
  )
}

type RunCommand = () => boolean | Promise<boolean>

const RunInMenu = createContext<((run: RunCommand) => void) | null>(null)

interface UntilDoneProps {
  readonly onDone: () => void
  readonly children: ReactNode
}

/**
 * Around the content of a menu that stays open until what was chosen has worked: nobody chooses it twice meanwhile, and
 * what has failed can be tried again.
 */
export function UntilDone({ onDone, children }: UntilDoneProps) {
  const isBusy = useRef(false)
  const [isShownBusy, setIsShownBusy] = useState(false)
  const runInMenu = async (run: RunCommand) => {
    if (isBusy.current) return
    isBusy.current = true
    const result = run()
    if (typeof result !== 'boolean') setIsShownBusy(true)
    if (await result) onDone()
    isBusy.current = false
    setIsShownBusy(false)
  }
  return (
    <RunInMenu value={runInMenu}>
      <div aria-busy={isShownBusy} className="transition-opacity delay-200 aria-busy:opacity-50">
        {children}
      </div>
    </RunInMenu>
  )
}

function useSelect(whyNot: string | undefined, run: RunCommand, keepsOpen = false): (event: Event) => void {
  const runInMenu = use(RunInMenu)
  return (event) => {
    if (whyNot || runInMenu || keepsOpen) event.preventDefault()
    if (whyNot) return
    if (runInMenu) runInMenu(run)
    else void run()
  }
}

interface WhyNotRowProps {
  readonly label: string
  readonly whyNot: string | undefined
}

const Label = ({ label, whyNot }: WhyNotRowProps) => (
  <span className="flex-1">
    {label}
    {whyNot && <span className="block text-2xs">{whyNot}</span>}
  </span>
)

interface CommandItemProps<Context> {
  readonly command: KeyCommand<Context>
  readonly context: Context
  /** Its neighbours have icons: the names stand below each other. */
  readonly hasPictures: boolean
}

/** A command in a menu. One that can't be done says why, in place of its key, and leaves the menu open. */
function CommandItem<Context>({ command, context, hasPictures }: CommandItemProps<Context>) {
  const { label, whyNot, isOn, run } = useCommand(command, context)
  const select = useSelect(whyNot, run, command.keepsMenuOpen)
  const keys = command.shortcuts?.[0]?.getFormattedKeys()
  return (
    <DropdownMenu.MenuItem
      {...(isOn !== undefined && { type: 'checkbox', checked: isOn })}
      aria-disabled={whyNot ? true : undefined}
      textValue={label}
      contentClassName={whyNot ? 'text-fore-300' : command.isDanger ? 'text-negative' : undefined}
      onSelect={select}
    >
      {hasPictures && <Picture icon={command.icon} isOn={isOn} />}
      <Label label={label} whyNot={whyNot} />
      {isOn && <QlIcon icon={ICON_DEFINITIONS.check} width={12} />}
      {keys && !whyNot && <MultiKbd keys={keys} className="pl-4 pointer-coarse:hidden" />}
    </DropdownMenu.MenuItem>
  )
}

interface SubmenuProps {
  readonly label: string
  readonly icon?: IconDefinition | undefined
  /** In place of the icon, for what has a logo */
  readonly logo?: ReactNode
  /** Why there is nothing to choose in it now */
  readonly whyNot?: string | undefined
  /** Its neighbours have icons: the names stand below each other. */
  readonly hasPictures?: boolean
  readonly children: ReactNode
}

/**
 * An entry with entries of its own, for those that are no commands. A phone has no room beside the menu: there, they stand
 * in it.
 */
export function Submenu({ label, icon, logo, whyNot, hasPictures = true, children }: SubmenuProps) {
  const hasRoomBeside = useBreakpoint('sm')
  if (whyNot) {
    return (
      <DropdownMenu.MenuItem
        aria-disabled
        contentClassName="text-fore-300"
        onSelect={(event) => event.preventDefault()}
      >
        {hasPictures && <Picture icon={icon} />}
        <Label label={label} whyNot={whyNot} />
      </DropdownMenu.MenuItem>
    )
  }
  if (!hasRoomBeside) {
    return (
      <DropdownMenu.Group>
        <DropdownMenu.Label className="flex items-center gap-1.5 px-2 pt-2 pb-1 text-2xs text-fore-200">
          {logo}
          {label}
        </DropdownMenu.Label>
        {children}
      </DropdownMenu.Group>
    )
  }
  return (
    <DropdownMenu.Sub>
      <DropdownMenu.MenuItem component={DropdownMenu.SubTrigger}>
        {logo ?? (hasPictures && <Picture icon={icon} />)}
        <span className="flex-1">{label}</span>
        <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={8} className="text-fore-200" />
      </DropdownMenu.MenuItem>
      <DropdownMenu.SubContent data-context-menu>{children}</DropdownMenu.SubContent>
    </DropdownMenu.Sub>
  )
}

type CommandSubmenuProps<Context> = CommandSubmenu<Context, KeyCommand<Context>> &
  Omit<CommandItemProps<Context>, 'command'>

function SubmenuOfCommands<Context>({
  label,
  icon,
  whyNot,
  groups,
  context,
  hasPictures,
}: CommandSubmenuProps<Context>) {
  const reason = useStoreSelector((state) => whyNot?.(state, context))
  return (
    <Submenu label={messageText(label)} whyNot={reason && messageText(reason)} {...{ icon, hasPictures }}>
      <CommandItems groups={groups} context={context} />
    </Submenu>
  )
}

function RowItem<Context>({ command, context }: Omit<CommandItemProps<Context>, 'hasPictures'>) {
  const { label, whyNot, run } = useCommand(command, context)
  const icon = typeof command.icon === 'function' ? undefined : command.icon
  return (
    <DropdownMenu.PlainItem asChild textValue={label} onSelect={useSelect(whyNot, run)}>
      <IconButton
        label={label}
        icon={icon}
        shortcut={command.shortcuts?.[0]}
        whyNot={whyNot}
        // The item knows of no reasons, and would say that it can be chosen.
        aria-disabled={whyNot ? true : undefined}
        className="h-9 flex-1 data-highlighted:bg-back-next"
      />
    </DropdownMenu.PlainItem>
  )
}

interface CommandRowProps<Context> {
  readonly commands: readonly KeyCommand<Context>[]
  readonly context: Context
}

/** What is needed most, as a row of icons at the top of a menu */
export const CommandRow = <Context,>({ commands, context }: CommandRowProps<Context>) => (
  <div className="flex gap-0.5">
    {commands.map((command) => (
      <RowItem key={command.id} command={command} context={context} />
    ))}
  </div>
)

/** The content of a menu, for `DropdownMenu.Content` */
export function CommandItems<Context>({
  groups,
  context,
}: {
  readonly groups: ShownGroups<Context>
  readonly context: Context
}) {
  const hasPictures = groups.some((group) => group.some(({ icon }) => icon))
  return groups.map((group, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the groups of a menu stay where they are.
    <Fragment key={index}>
      {index > 0 && <DropdownMenu.Separator />}
      {group.map((entry) =>
        'groups' in entry ? (
          <SubmenuOfCommands key={entry.label} {...entry} context={context} hasPictures={hasPictures} />
        ) : (
          <CommandItem key={entry.id} command={entry} context={context} hasPictures={hasPictures} />
        ),
      )}
    </Fragment>
  ))
}
