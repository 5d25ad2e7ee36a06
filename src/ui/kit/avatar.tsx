import type { ComponentProps, ReactNode } from 'react'
import { contrastTextColor } from '@/core/values/colors'
import { cx } from '../style/class-names'
import { InteractiveLink } from './button/interactive'
import { Ellipsis } from './ellipsis'

export const AVATAR_SIZE_PX = { '3xs': 16, '2xs': 20, xs: 24, sm: 32, md: 38, lg: 52, xl: 64, xxl: 96 } as const

export type AvatarSize = keyof typeof AVATAR_SIZE_PX | number

export const avatarSizePx = (size: AvatarSize = 'md'): number =>
  typeof size === 'number' ? size : AVATAR_SIZE_PX[size]

/** Below 7 pixels nobody reads them. */
export const initialsFontSize = (sizePx: number): number => Math.max(0.4 * sizePx, 7)

const BACKGROUNDS = [
  'bg-ink-400',
  'bg-lime-600',
  'bg-purple-500',
  'bg-orange-400',
  'bg-red-500',
  'bg-blue-500',
] as const

/** White letters can't be read on it. */
const PALE_BACKGROUND = 'bg-orange-400'

/** A person's background, always the same one for an address or id. */
export function avatarColorClass(id = '0'): (typeof BACKGROUNDS)[number] {
  const sum = [0, 1].reduce((total, index) => total + (id.charCodeAt(index) || 0), 0)
  return BACKGROUNDS[sum % BACKGROUNDS.length] ?? BACKGROUNDS[0]
}

interface Names {
  firstName?: string | undefined
  lastName?: string | undefined
  fullName?: string | undefined
}

/** Some letters, and all emoji, are two units long. */
const firstLetter = (text = '') => [...text][0] ?? ''

export function userInitials({ firstName, lastName, fullName = '' }: Names): string {
  const words = fullName.split(' ')
  const last = lastName || (words.length > 1 ? words.at(-1) : '')
  return (firstLetter(firstName || words[0]) + firstLetter(last)).toUpperCase()
}

interface InitialsCircleProps extends Names, Omit<ComponentProps<'div'>, 'color'> {
  size?: AvatarSize
  color?: string
  /** A background class, seen while there is no colour. */
  fallbackColor?: string
}

export function InitialsCircle({
  size = 'md',
  color,
  firstName,
  lastName,
  fullName,
  fallbackColor,
  className,
  style,
  ...rest
}: InitialsCircleProps) {
  const pixels = avatarSizePx(size)
  return (
    <div
      data-size={size}
      className={cx(
        'relative box-content flex items-center justify-center rounded-full font-bold',
        fallbackColor,
        className,
      )}
      style={{
        width: pixels,
        height: pixels,
        backgroundColor: color,
        color: contrastTextColor({ color, defaultColor: fallbackColor === PALE_BACKGROUND ? 'black' : 'white' }),
        fontSize: initialsFontSize(pixels),
        ...style,
      }}
      {...rest}
    >
      {userInitials({ firstName, lastName, fullName })}
    </div>
  )
}

interface IconTitleSubtitleProps extends Omit<ComponentProps<'div'>, 'title'> {
  icon: ReactNode
  title: ReactNode
  subtitle: ReactNode
}

export function IconTitleSubtitle({ icon, title, subtitle, className, ...rest }: IconTitleSubtitleProps) {
  return (
    <div className={cx('flex items-center gap-2', className)} {...rest}>
      {icon}
      <div className="overflow-hidden">
        <Ellipsis className="block text-sm font-semibold">{title}</Ellipsis>
        <Ellipsis className="text-fore-200 block text-sm">{subtitle}</Ellipsis>
      </div>
    </div>
  )
}

export function EmailLink({ email }: { email: string }) {
  return (
    // Inline, or a long address would be cut without an ellipsis.
    <InteractiveLink size={null} variant="link" className="inline" href={`mailto:${email}`}>
      {email}
    </InteractiveLink>
  )
}
