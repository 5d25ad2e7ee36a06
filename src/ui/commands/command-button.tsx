import type { ComponentProps } from 'react'
import { IconButton } from '../kit/button/icon-button'
import type { KeyCommand } from './command'
import { useCommand } from './use-command'

interface CommandButtonProps<Context>
  extends Omit<ComponentProps<typeof IconButton>, 'label' | 'icon' | 'shortcut' | 'whyNot' | 'isOn'> {
  readonly command: KeyCommand<Context>
  readonly context: Context
}

/** A command as an icon in a toolbar */
export function CommandButton<Context>({ command, context, children, ...rest }: CommandButtonProps<Context>) {
  const { run, ...state } = useCommand(command, context)
  const { icon: Icon, shortcuts } = command
  const isPicture = typeof Icon === 'function'
  return (
    <IconButton {...state} icon={isPicture ? undefined : Icon} shortcut={shortcuts?.[0]} onClick={run} {...rest}>
      {isPicture && <Icon isOn={state.isOn ?? false} />}
      {children}
    </IconButton>
  )
}
