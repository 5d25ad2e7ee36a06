import { Toolbar } from 'radix-ui'
import { type ComponentProps, useState } from 'react'
import { type KeyCommand, runCommand } from '@/ui/commands/command'
import { CommandItems } from '@/ui/commands/command-menu'
import { useCommand } from '@/ui/commands/use-command'
import { keepFocusForKeys } from '@/ui/kit/key-focus'
import { DropdownMenu } from '@/ui/kit/menu'
import { type BarButton, ToolButton } from './tool-button'

interface ToolMenuButtonProps extends ComponentProps<typeof BarButton> {
  /** What the menu has to choose from */
  readonly choices: readonly KeyCommand<Pick<ComponentProps<typeof BarButton>, 'documentKey'>>[]
  /** The first press takes the tool that is shown; the menu opens once it is in hand. */
  readonly takesFirst?: boolean
  readonly button?: typeof BarButton
}

/** Several tools behind one button, which shows one of them */
export function ToolMenuButton({
  choices,
  takesFirst = false,
  button: Button = ToolButton,
  command,
  documentKey,
  ...rest
}: ToolMenuButtonProps) {
  const [isOpen, setIsOpen] = useState(false)
  const isInHand = useCommand(command, { documentKey }).isOn
  return (
    <DropdownMenu.Root
      modal={false}
      open={isOpen}
      onOpenChange={(open) => {
        if (open && takesFirst && !isInHand) void runCommand(command, { documentKey })
        else setIsOpen(open)
      }}
    >
      <Toolbar.Button asChild>
        <DropdownMenu.Trigger asChild>
          <Button command={command} documentKey={documentKey} hasMenu onClick={() => undefined} {...rest} />
        </DropdownMenu.Trigger>
      </Toolbar.Button>
      <DropdownMenu.Content side={rest.side} align="start" sideOffset={8} onCloseAutoFocus={keepFocusForKeys}>
        <CommandItems groups={[choices]} context={{ documentKey }} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
