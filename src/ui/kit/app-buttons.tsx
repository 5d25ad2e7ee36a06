import type { ComponentProps, ComponentType, ReactNode, SVGProps } from 'react'
import { appConfig } from '@/core/platform/environment'
import { isApplePlatform } from '@/core/platform/platform'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { PlatformIconSet } from '../icons/platform-icons'
import { translate } from '../messages/lookup'
import { cx } from '../style/class-names'

const PLATFORM_BADGE_SIZE = 24
/** How far the badges of a row lie on each other @public */
export const PLATFORM_BADGE_OVERLAP = 4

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

interface AppButtonProps extends Omit<ComponentProps<'a'>, 'href'> {
  /** White, for dark surroundings */
  readonly isInvert?: boolean
  /** Only an edge */
  readonly isOutline?: boolean
}

interface AppButtonBaseProps extends ComponentProps<'a'> {
  readonly icon: ReactNode
  readonly text: 'marketing.windows.button.getApp' | 'marketing.apple.button.getApp'
}

/** Leads to the page with the native applications; without one there is nothing to press. */
function AppButtonBase({ icon, text, className, ...rest }: AppButtonBaseProps) {
  const isWide = useBreakpoint('md')
  const address = appConfig.appDownloadUrl
  if (!address) return null
  return (
    <a
      href={address}
      target="_blank"
      rel="noopener noreferrer"
      className={cx(
        'inline-flex min-h-[35px] w-fit items-center gap-2 rounded-full border px-4 text-sm font-bold whitespace-nowrap',
        className,
      )}
      {...rest}
    >
      {icon}
      {translate(isWide ? text : `${text}.short`)}
    </a>
  )
}

function WindowsButton({ isInvert, isOutline, className, ...rest }: AppButtonProps) {
  const look = isOutline
    ? 'border-fore-300 bg-transparent text-fore-100'
    : isInvert
      ? 'border-white bg-white text-ink-700'
      : 'border-ink-700 bg-ink-700 text-white'
  return (
    <AppButtonBase
      icon={<PlatformIconSet.Windows />}
      text="marketing.windows.button.getApp"
      className={cx(look, className)}
      {...rest}
    />
  )
}

function AppleButton({ isInvert, isOutline, className, ...rest }: AppButtonProps) {
  const look = isOutline
    ? 'border-black bg-transparent text-black dark:border-white dark:text-white'
    : isInvert
      ? 'border-transparent bg-white text-black'
      : 'border-black bg-black text-white'
  return (
    <AppButtonBase
      icon={<PlatformIconSet.Apple />}
      text="marketing.apple.button.getApp"
      className={cx(look, className)}
      {...rest}
    />
  )
}

/** The application for the computer that this page runs on @public */
export const AppButton = (props: AppButtonProps) =>
  isApplePlatform() ? <AppleButton {...props} /> : <WindowsButton {...props} />
