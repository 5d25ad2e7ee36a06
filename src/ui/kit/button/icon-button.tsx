import { type ReactNode, useState } from 'react'
import type { KeyboardShortcut } from '@/core/keyboard/keys'
import type { IconDefinition } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import { MultiKbd } from '../kbd'
import { Tooltip, type TooltipProps } from '../tooltip'
import { Button, type ButtonProps } from './button'

interface IconButtonProps extends Omit<ButtonProps, 'children' | 'disabled' | 'size'> {
  readonly label: string
  readonly icon?: IconDefinition | undefined
  readonly shortcut?: KeyboardShortcut | undefined
  /** Why it can't be pressed now. It can still be reached and asked. */
  readonly whyNot?: string | undefined
  /** For what is switched on and off, or chosen among others */
  readonly isOn?: boolean | undefined
  /** There is room for the name in the button itself. */
  readonly isNamed?: boolean | undefined
  readonly side?: TooltipProps['side']
  /** Stands for the icon, or beside it. */
  readonly children?: ReactNode
}

/** A picture to press. Its tooltip has what the picture can't say: name, key and, if need be, the reason why not. */
export function IconButton({
  label,
  icon,
  shortcut,
  whyNot,
  isOn,
  isNamed = false,
  side = 'bottom',
  children,
  className,
  onClick,
  ...rest
}: IconButtonProps) {
  const [isExplained, setIsExplained] = useState(false)
  const explanation = (!isNamed || shortcut || whyNot) && (
    <>
      <span className="flex items-center gap-2">
        {label}
        {shortcut && <MultiKbd keys={shortcut.getFormattedKeys()} className="pointer-coarse:hidden" />}
      </span>
      {whyNot && <span className="block font-normal text-fore-200">{whyNot}</span>}
    </>
  )
  return (
    <Tooltip
      content={explanation}
      size="xs"
      side={side}
      open={isExplained}
      onOpenChange={setIsExplained}
      // It may lie over the neighbour that the pointer goes to next.
      disableHoverableContent
      popupClassName="pointer-events-none"
    >
      <Button
        size={null}
        aria-label={label}
        aria-pressed={isOn}
        aria-disabled={whyNot ? true : undefined}
        className={cx(
          'justify-center rounded-md',
          isNamed ? 'h-control gap-1.5 pr-2.5 pl-2 text-xs font-medium whitespace-nowrap' : 'size-control',
          isOn ? 'bg-back-300 text-fore-100' : 'text-fore-200 hover:bg-back-200',
          // The ring of the focus stays as clear as ever.
          whyNot && 'cursor-default hover:bg-transparent *:opacity-40 dark:*:opacity-50',
          className,
        )}
        onClick={(event) => {
          if (!whyNot) return onClick?.(event)
          // Fingers don't rest on a button: whoever taps it in vain learns why. A press closes tooltips otherwise.
          event.preventDefault()
          setIsExplained(true)
        }}
        {...rest}
      >
        {icon && <QlIcon icon={icon} width={16} />}
        {children}
        {isNamed && <span>{label}</span>}
      </Button>
    </Tooltip>
  )
}
