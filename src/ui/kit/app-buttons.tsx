import type { ComponentProps, ComponentType, SVGProps } from 'react'
import { cx } from '../style/class-names'

const PLATFORM_BADGE_SIZE = 24

interface PlatformIconBadgeProps extends ComponentProps<'span'> {
  readonly component: ComponentType<SVGProps<SVGSVGElement>>
  readonly size?: number
}

export function PlatformIconBadge({
  component: Logo,
  size = PLATFORM_BADGE_SIZE,
  className,
  style,
  ...rest
}: PlatformIconBadgeProps) {
  return (
    <span
      className={cx(
        'inline-flex items-center justify-center rounded-full border border-fore-500 bg-back-300',
        className,
      )}
      style={{ width: size, height: size, ...style }}
      {...rest}
    >
      <Logo width={size / 3} />
    </span>
  )
}
