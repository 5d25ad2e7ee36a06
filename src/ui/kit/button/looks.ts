import { type ClassList, cx } from '../../style/class-names'
import { defineVariants, type VariantProps, type Variants } from '../../style/variants'

const configuration = {
  flags: ['ghost', 'cta', 'disabled', 'tight', 'text', 'inert', 'loading'],
  config: {
    size: ['2xs', 'xs', 'sm', 'md', 'lg'],
    variant: ['plain', 'outline', 'link'],
    shape: ['pill', 'square', 'rounded'],
    color: [
      'primary',
      'primaryProjectsLegacy',
      'secondary',
      'tertiary',
      'muted',
      'danger',
      'success',
      'cloud',
      'primaryOld',
      'brand',
    ],
  },
  defaults: { size: 'md' },
} as const

export type ButtonVariantProps = VariantProps<typeof configuration>
export type ButtonVariants = Variants<typeof configuration>
type ButtonSize = NonNullable<ButtonVariants['size']>
export type ButtonColor = NonNullable<ButtonVariants['color']>

/** Takes size, variant, shape, colour and flags out of the props of whatever is drawn like a button. */
export const BUTTON_VARIANTS = defineVariants(configuration)

const SIZES: Record<ButtonSize, { rest: string; pill: string; cta: string; text: string }> = {
  '2xs': { rest: 'h-6 px-1.5 py-0.5', pill: 'px-1.5 py-0.5', cta: 'min-h-6 px-1.5 py-0.5', text: 'text-sm' },
  xs: { rest: 'h-7 px-1.5 py-1', pill: 'px-2.5 py-1', cta: 'min-h-7 px-2.5 py-0.5', text: 'text-sm' },
  sm: { rest: 'min-h-7 px-2.5 py-1', pill: 'min-h-7 px-3 py-1', cta: 'px-4 py-1.5', text: 'text-md' },
  md: { rest: 'min-h-9 px-3 py-1', pill: 'min-h-9 px-4 py-2', cta: 'px-5 py-2', text: 'text-lg' },
  lg: { rest: 'px-4 py-3', pill: 'px-5 py-3', cta: 'px-5 py-3', text: 'text-xl' },
}

export function buttonSizeClasses({ size, cta, pill }: ButtonVariants): string {
  const classes = size && SIZES[size]
  if (!classes) return ''
  return `${cta ? classes.cta : pill ? classes.pill : classes.rest} ${classes.text}`
}

interface ColorClasses {
  plain: string
  outline: string
  text: string
}

const navy: ColorClasses = {
  plain: 'border-ink-500 bg-ink-500 text-white',
  outline: 'text-fore-100 border-ink-500',
  text: 'text-ink-500',
}

const COLORS: Record<ButtonColor, ColorClasses> = {
  primary: {
    plain: 'border-ink-400 bg-ink-400 text-white',
    outline: 'text-fore-100 border-ink-400',
    text: 'text-ink-400',
  },
  primaryProjectsLegacy: navy,
  primaryOld: navy,
  brand: {
    plain: 'border-ink-500 bg-ink-500 text-white dark:bg-white dark:text-ink-500',
    outline: 'text-ink-500 border-ink-500 dark:text-white dark:border-white',
    text: 'text-ink-500 dark:text-white',
  },
  success: {
    plain: 'border-lime-600 bg-lime-600 text-white',
    outline: 'border-lime-600 text-lime-600',
    text: 'text-lime-600',
  },
  danger: {
    plain: 'border-negative bg-negative text-white',
    outline: 'text-negative border-negative',
    text: 'text-negative',
  },
  cloud: {
    plain: 'border-cloud-100 bg-cloud-100 text-white',
    outline: 'border-cloud-100 text-cloud-100',
    text: 'text-cloud-100',
  },
  secondary: {
    plain: 'border-shade-500 bg-shade-500 text-white',
    outline: 'text-fore-100 border-fore-100',
    text: 'text-fore-100',
  },
  tertiary: {
    plain: 'bg-tertiary-800 text-tertiary-500',
    outline: 'border-tertiary-500 text-tertiary-500',
    text: 'text-tertiary-500',
  },
  muted: { plain: 'text-fore-200', outline: 'text-fore-300 border-fore-400', text: 'text-fore-200' },
}

function colorClasses({ color, plain, outline, ghost }: ButtonVariants): string | undefined {
  const classes = color && COLORS[color]
  if (!classes) return undefined
  if (plain) return classes.plain
  if (!outline) return classes.text
  return ghost && color === 'secondary' ? 'text-fore-100 border-fore-300' : classes.outline
}

function cornerClasses({ pill, square, md, lg }: ButtonVariants): string {
  if (pill) return 'rounded-full'
  if (square) return 'focus-visible:rounded-md'
  return md || lg ? 'rounded-md' : 'rounded-sm'
}

export function buttonClassName(variants: ButtonVariants): string {
  const { plain, outline, link, color, cta, text, tight, danger, success, ghost, disabled, loading, inert } = variants
  const isActive = !disabled && !loading && !inert
  const list: ClassList[] = [
    'relative flex shrink-0 items-center button button-transition',
    loading && ['button-loading', !plain && 'bg-back'],
    isActive && [
      plain ? 'light:hover:opacity-60 dark:hover:opacity-70' : 'hover:bg-back-next',
      cta && 'active:scale-[.96]',
      'cursor-pointer',
    ],
    disabled && 'opacity-40 dark:opacity-50',
    cta && 'font-semibold tracking-[0.01em]',
    'focus-visible:ring-[.1375rem] focus:outline-none',
    !danger && !success && 'light:ring-shade-100 dark:ring-shade-400',
    danger && 'light:ring-negative dark:ring-negative',
    success && 'light:ring-primary-500 dark:ring-primary-500',
    plain && !tight && 'ring-offset-background focus-visible:ring-offset-[.1375rem]',
    link && 'text-primary-400 underline underline-offset-2',
    text && (cta ? 'underline underline-offset-4' : 'pb-2 underline underline-offset-2'),
    cornerClasses(variants),
    !link && 'border',
    !plain && !cta && 'ring-inset',
    buttonSizeClasses(variants),
    colorClasses(variants),
    ghost && [
      outline && !color && 'text-fore-100 border-fore-400',
      plain && 'text-fore-100 bg-back-next',
      outline && danger && 'focus-visible:border-fore-400',
    ],
  ]
  return cx(list)
}

/** A field keeps its ground under the pointer, only its edge answers; and what was typed stays in the text's colour. */
export function fieldClasses({ outline, danger, disabled }: ButtonVariants): ClassList {
  const edge = !danger && !disabled && 'not-focus:hover:border-fore-300'
  return ['hover:bg-back', outline && ['text-fore-100', edge]]
}
