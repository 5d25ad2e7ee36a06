/*
 * Works out the classes and inline styles of a bordered input box. One configuration yields both
 * the prop types and the parser, and the parsed variants go into boxLook, which returns a style
 * for each state. The ring comes from focusOutlineStyle, which can also be used on its own.
 */
import type { StyleValue } from '../../style/style-values'
import { defineVariants, type VariantProps, type Variants } from '../../style/variants'

/**
 * The literal names are what the types below are derived from, so "as const" must stay.
 */
const configuration = {
  flags: ['plain', 'square', 'inlineFocus', 'noFocusStyle'],
  config: {
    size: ['xxs', 'xs', 'sm', 'md', 'lg', 'xl', 'xxl'],
    color: ['danger', 'success', 'primary'],
  },
  defaults: { size: 'md' },
} as const

export type BoxVariantProps = VariantProps<typeof configuration>
type BoxVariants = Variants<typeof configuration>

export const parseBoxVariants = defineVariants(configuration)

/**
 * Sizes that are missing here, such as xs, get no height class, and their text falls back to px-5
 * alone.
 */
const HEIGHTS: Readonly<Record<string, StyleValue>> = { sm: 'h-sm', md: 'h-md', lg: 'h-lg', xl: 'h-xl' }
const TEXTS: Readonly<Record<string, StyleValue>> = {
  sm: 'px-5 text-xs',
  md: 'px-5 text-sm',
  lg: ['text-md', { paddingLeft: 18, paddingRight: 18 }],
  xl: ['text-lg', { paddingLeft: 20, paddingRight: 20 }],
}

/**
 * The light ground is rgb(243, 246, 252), which the browser test waits for, so the two change
 * together.
 */
const FOCUS_GROUND: StyleValue = { light: { backgroundColor: '#F3F6FC' }, dark: { backgroundColor: '#15191F' } }
const DANGER_GROUND: StyleValue = {
  light: { backgroundColor: '{danger-focus}' },
  dark: { backgroundColor: 'transparent' },
}

interface RingVariants {
  disabled?: boolean | undefined
  danger?: boolean | undefined
  success?: boolean | undefined
  primary?: boolean | undefined
  brand?: boolean | undefined
  /** Inside the edge, for controls that have no room around them */
  inlineFocus?: boolean | undefined
}

/** The ring around a control that the keyboard has brought the focus to. */
export function focusOutlineStyle({ disabled, inlineFocus, ...colors }: RingVariants): StyleValue {
  if (disabled) return null
  const ring = inlineFocus ? 'shadow-inline' : 'shadow-outline'
  // The first name in this list wins: with danger and primary both set the result is
  // "shadow-outline-danger". With none set the ring has no color suffix.
  const color = (['danger', 'success', 'primary', 'brand'] as const).find((name) => colors[name])
  return color ? `${ring}-${color}` : ring
}

/** The styles of the bordered box around an input, for each state those that are laid over the ones before. */
export function boxLook(v: BoxVariants, disabled: boolean) {
  const { size, color, plain } = v
  const colored = color && !disabled
  // Order matters within each list. A plain, disabled box with the color primary gets bg-drop-1
  // and then bg-shade-2, and no bg-primary, because colored is false while disabled.
  return {
    style: [
      'border border-shade-1 w-full flex items-center text-shade-5 shadow-input box',
      !v.square && 'rounded-md',
      size && HEIGHTS[size],
      plain && ['bg-drop-1', colored && `bg-${color}`],
      disabled && ['bg-drop-1 text-shade-3', { borderColor: 'transparent' }, plain && 'bg-shade-2'],
      v.danger && 'text-shade-7',
      colored && `border-${color}`,
      { '--classic-placeholder': '#878e97' } as StyleValue,
    ],
    inputStyle: ['w-full', { flex: 1, color: 'inherit' }, (size && TEXTS[size]) ?? 'px-5'],
    hoverStyle: v.success && !disabled && 'border-success',
    focusStyle: !v.noFocusStyle && [
      'border-secondary',
      v.danger ? DANGER_GROUND : FOCUS_GROUND,
      color && `border-${color}`,
    ],
    keyFocusStyle: !v.noFocusStyle && focusOutlineStyle({ ...v, disabled }),
  } satisfies Record<string, StyleValue>
}
