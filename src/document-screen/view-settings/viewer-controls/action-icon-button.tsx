import type { ComponentProps, ReactNode } from 'react'
import type { IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'

interface ActionIconButtonProps extends Omit<ComponentProps<typeof IconButton>, 'icon'> {
  readonly icon: IconDefinition | ReactNode
  /** In a list, the name stands beside the picture. */
  readonly isInList?: boolean
  /** Can't be pressed now, and looks as ever: something else is open. */
  readonly isInert?: boolean
}

const isDefinition = (icon: unknown): icon is IconDefinition =>
  typeof icon === 'object' && icon !== null && 'path' in icon

/** A button of the viewer's controls: a picture in the bar, a row in the menu of a narrow one */
export function ActionIconButton({ icon, isInList = false, isInert = false, label, ...rest }: ActionIconButtonProps) {
  const picture = isDefinition(icon) ? <QlIcon icon={icon} width={16} /> : icon
  if (!isInList) {
    return (
      <IconButton label={label} inert={isInert} {...rest}>
        {picture}
      </IconButton>
    )
  }
  const { whyNot, shortcut: _shortcut, side: _side, isOn, ...row } = rest
  return (
    <Button
      size={null}
      inert={isInert}
      disabled={whyNot !== undefined}
      aria-pressed={isOn}
      {...row}
      className="min-h-control w-full gap-2.5 rounded-sm px-2 text-xs hover:bg-back-next"
    >
      <span className="flex w-5 justify-center text-fore-200">{picture}</span>
      {label}
    </Button>
  )
}
