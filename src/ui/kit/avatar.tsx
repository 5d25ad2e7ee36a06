import type { ComponentProps, ReactNode } from 'react'
import { smallTextColor } from '@/core/values/colors'
import { cx } from '../style/class-names'
import { InteractiveLink } from './button/interactive'
import { Ellipsis } from './ellipsis'
import { usePersonColor } from './person-color'

export const AVATAR_SIZE_PX = { '3xs': 16, '2xs': 20, xs: 24, sm: 32, md: 38, lg: 52, xl: 64, xxl: 96 } as const

export type AvatarSize = keyof typeof AVATAR_SIZE_PX | number

export const avatarSizePx = (size: AvatarSize = 'md'): number =>
  typeof size === 'number' ? size : AVATAR_SIZE_PX[size]

/** Below 7 pixels nobody reads them. */
const initialsFontSize = (sizePx: number): number => Math.max(0.4 * sizePx, 7)

interface Names {
  firstName?: string | null | undefined
  lastName?: string | null | undefined
  fullName?: string | undefined
}

/** Some letters, and all emoji, are two units long. */
const firstLetter = (text: string | undefined) => [...(text ?? '')][0] ?? ''

export function userInitials({ firstName, lastName, fullName = '' }: Names): string {
  const words = fullName.split(' ')
  const last = lastName || (words.length > 1 ? words.at(-1) : '')
  return (firstLetter(firstName || words[0]) + firstLetter(last)).toUpperCase()
}

interface InitialsCircleProps extends Names, Omit<ComponentProps<'div'>, 'color' | 'id'> {
  /** The person's; it decides the colour. */
  userId: string
  size?: AvatarSize
}

export function InitialsCircle({
  userId,
  size = 'md',
  firstName,
  lastName,
  fullName,
  className,
  style,
  ...rest
}: InitialsCircleProps) {
  const pixels = avatarSizePx(size)
  const color = usePersonColor(userId)
  return (
    <div
      data-size={size}
      className={cx(
        'relative box-content flex items-center justify-center rounded-full font-semibold forced-color-adjust-none',
        className,
      )}
      style={{
        width: pixels,
        height: pixels,
        backgroundColor: color,
        color: smallTextColor(color),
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
