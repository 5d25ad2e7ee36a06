import type { ComponentProps } from 'react'
import type { IconDefinition } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { cx } from '../style/class-names'
import { Button } from './button/button'

/** The lowest bar of a narrow screen */
export const FOOTER_BAR = 'dark flex h-[52px] shrink-0 bg-back-200 text-fore-100'

interface FooterButtonProps extends Omit<ComponentProps<typeof Button>, 'size'> {
  readonly label: string
  readonly icon?: IconDefinition
}

export const FooterButton = ({ label, icon, className, children, ...rest }: FooterButtonProps) => (
  <Button
    size={null}
    aria-label={label}
    className={cx(
      'relative h-full min-w-0 flex-1 justify-center rounded-none text-fore-200 aria-expanded:text-fore-100',
      className,
    )}
    {...rest}
  >
    {icon && <QlIcon icon={icon} width={22} />}
    {children}
  </Button>
)
