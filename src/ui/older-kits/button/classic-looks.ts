/*
 * Turns the variant props of a classic button into styles for its element and its text, at rest
 * and when hovered, pressed or focused. `parseClassicVariants` splits the props, and
 * `classicButtonLook` hands the resulting variants to the functions for the single states. `plain`
 * is the filled look, `outline` the bordered one, and a button with neither is bare text. The tone
 * tables are shared between fills and texts, so that a text colour is chosen for the very fill it
 * lies on.
 */
import type { StyleValue } from '../../style/style-values'
import { defineVariants, type VariantProps, type Variants } from '../../style/variants'
import { readableText, textOn } from '../readable-colors'

/**
 * The order of the sizes matters: if several are set as flags, the first in this list wins, so
 * `md` with `xs` gives `xs`.
 */
const configuration = {
  flags: [
    ...(['plain', 'outline', 'carmine', 'outlineFocus', 'square'] as const),
    ...(['noHoverStyle', 'softHoverStyle', 'noPressedStyle', 'noFocusStyle'] as const),
  ],
  config: {
    size: ['xxs', 'xs', 'sm', 'md', 'lg', 'xl', 'xxl'],
    color: ['danger', 'success', 'brand', 'primary', 'secondary'],
  },
} as const

export type ClassicVariantProps = VariantProps<typeof configuration>
type ClassicVariants = Variants<typeof configuration> & { disabled: boolean; ring: boolean }

/** Takes size, colour and the switches of the look out of the props of a classic control. */
export const parseClassicVariants = defineVariants(configuration)

/** Utility names by colour; carmine is a switch, so it comes last. */
type ByColor = Partial<Record<'brand' | 'success' | 'danger' | 'primary' | 'carmine' | 'secondary', string>>
/**
 * Keeps the order of `classes` and leaves a falsy entry for a colour that isn't set. Two entries
 * can remain, as with `brand` and `carmine` together.
 */
const pick = (variants: ClassicVariants, classes: ByColor): StyleValue[] =>
  Object.entries(classes).map(([color, names]) => variants[color as keyof ByColor] && names)

/**
 * `xxs` and `xxl` have no entry, so they set neither padding nor height.
 */
const SIZES: Partial<Record<NonNullable<ClassicVariantProps['size']>, StyleValue>> = {
  xs: 'px-3 h-xs',
  sm: 'px-5 h-sm',
  md: 'px-5 h-md',
  lg: ['h-lg', { paddingLeft: 22, paddingRight: 22 }],
  xl: 'px-6 h-xl',
}

const FILLS = { brand: 'bg-brand', success: 'bg-success', danger: 'bg-danger', primary: 'bg-primary' }
const darkBlue: StyleValue = (_, { constants }) => ({ backgroundColor: String(constants.darkBlue) })

/**
 * `isInert` changes nothing but the cursor, and `disabled` goes before it there. A disabled box
 * loses its shadow and the colours picked for it.
 */
function elementLook(v: ClassicVariants, isInert: boolean): StyleValue {
  const isBox = v.plain || v.outline
  return [
    { cursor: v.disabled ? 'not-allowed' : isInert ? 'default' : 'pointer' },
    // Without a colour of its own, the edge would be drawn in the text's.
    v.outline ? 'border-shade-3' : { borderColor: 'transparent' },
    isBox ? ['border border-2 border-solid flex-center', !v.disabled && 'shadow-input'] : 'flex items-center',
    'rounded-md',
    isBox && 'rounded-full',
    { fontFamily: 'inherit' },
    v.size && SIZES[v.size],
    v.plain && !v.disabled && [darkBlue, 'dark:bg-white', ...pick(v, { ...FILLS, carmine: 'bg-carmine' })],
    v.plain && v.disabled && 'bg-shade-2',
    v.outline && !v.disabled && pick(v, { primary: 'border-primary', secondary: 'border-secondary' }),
    isBox &&
      !v.disabled &&
      pick(v, {
        brand: 'border-brand',
        success: 'border-success',
        danger: 'border-danger',
        primary: 'border-primary',
        carmine: 'border-carmine',
        secondary: 'border-secondary',
      }),
    isBox && v.disabled && (v.outline ? ['bg-shade-2', { borderColor: '#3e4554' }] : 'border-shade-2'),
  ]
}

const TONES = { brand: 'brand', success: 'success', danger: 'danger', primary: 'primary' }
/**
 * Carmine is a tone for text on a fill only; without `plain` it leaves the text colour at rest
 * alone.
 */
const FILL_TONES = { ...TONES, carmine: 'carmine' }

/** Text in the chosen colour's tone, or on a fill of it */
const tint = (variants: ClassicVariants, tones: ByColor, write: (tone: string) => StyleValue): StyleValue[] =>
  Object.entries(tones).map(([color, tone]) => variants[color as keyof ByColor] && write(tone))

/**
 * A filled button needs text that is readable on its fill, so `textOn` gets the fill's tone;
 * otherwise the tone itself is made readable as text.
 */
function textLook(v: ClassicVariants): StyleValue {
  return [
    (v.sm || v.md) && 'text-md',
    (v.lg || v.xl) && 'text-lg',
    'font-semibold text-shade-7',
    v.plain && (v.disabled ? 'text-white' : ['text-white dark:text-shade-1', tint(v, FILL_TONES, textOn)]),
    !v.plain && (v.disabled ? 'text-shade-3' : tint(v, TONES, readableText)),
    (v.plain || v.outline) && 'flex-shrink-none',
    v.outline && !v.disabled && v.secondary && 'text-secondary',
  ]
}

/** The same tone as border and as fill */
const tones = (prefix: 'border' | 'bg', names: ByColor): ByColor =>
  Object.fromEntries(Object.entries(names).map(([color, tone]) => [color, `${prefix}-${tone}`]))

/**
 * Bare tone names, as they serve two ends: `tones` makes utilities of them, `brand-light` becoming
 * `border-brand-light` or `bg-brand-light`, and `textOn` picks the text for the same fill.
 */
const HOVER_TONES = {
  brand: 'brand-light',
  success: 'success-dark',
  danger: 'danger-dark',
  primary: 'primary-light',
  carmine: 'carmine-light',
}

function hoverLook(v: ClassicVariants): StyleValue {
  if (v.noHoverStyle) return null
  if (!v.plain && !v.outline) return { opacity: v.softHoverStyle ? 0.83 : 0.75 }
  if (v.disabled) return null
  return [
    pick(v, tones('border', HOVER_TONES)),
    v.plain && pick(v, tones('bg', HOVER_TONES)),
    v.outline && v.primary && { backgroundColor: '#f3f6fc' },
  ]
}

const PRESSED_BORDERS = {
  brand: 'brand-dark',
  success: 'success',
  danger: 'danger',
  primary: 'primary-dark',
  carmine: 'carmine-dark',
}
const PRESSED_FILLS = { ...PRESSED_BORDERS, success: 'success-light', danger: 'danger-light' }
/**
 * An outlined button fills up when pressed, with the normal brand and carmine tones in place of
 * the dark ones that its border takes.
 */
const PRESSED_OUTLINE_FILLS = { ...PRESSED_BORDERS, brand: 'brand', carmine: 'carmine' }

function pressedLook(v: ClassicVariants): StyleValue {
  if (v.noPressedStyle) return null
  if (!v.plain && !v.outline) return { opacity: 0.5 }
  if (v.disabled) return null
  return [
    pick(v, tones('border', PRESSED_BORDERS)),
    pick(v, tones('bg', v.plain ? PRESSED_FILLS : PRESSED_OUTLINE_FILLS)),
  ]
}

function focusLook(v: ClassicVariants): StyleValue {
  if (v.noFocusStyle || v.disabled || (!v.plain && !v.outline)) return null
  // Carmine gets no focus fill. `textInStates` leaves it out as well, and the two must agree, or
  // the text would be chosen for a fill that isn't there.
  const { carmine: _carmine, ...fills } = HOVER_TONES
  return [
    v.plain && pick(v, tones('bg', fills)),
    pick(v, { danger: 'border-danger-light', success: 'border-success-dark', primary: 'border-primary-light' }),
  ]
}

function keyFocusLook(v: ClassicVariants): StyleValue {
  if (v.disabled) return 'outline-none'
  const ring = v.ring ? 'shadow-outline' : 'shadow-inline'
  const colors = { success: 'success', brand: 'brand', danger: 'danger', primary: 'primary' }
  // `pick` also returns falsy entries, which must not end up in a class name. With `ring` and
  // `brand` the result holds `shadow-outline` and `shadow-outline-brand`.
  return ['outline-none', ring, ...pick(v, colors).map((color) => typeof color === 'string' && `${ring}-${color}`)]
}

const OUTLINE_HOVER_TEXTS = { brand: 'brand-light', success: 'success-dark', danger: 'danger-dark' }

/** Text that can be read on what each state lays under it */
function textInStates(v: ClassicVariants) {
  const { carmine: _carmine, ...focusFills } = HOVER_TONES
  if (v.disabled) return { hover: null, pressed: null, focus: null }
  if (v.plain) {
    return {
      hover: !v.noHoverStyle && tint(v, HOVER_TONES, textOn),
      pressed: !v.noPressedStyle && tint(v, PRESSED_FILLS, textOn),
      focus: !v.noFocusStyle && tint(v, focusFills, textOn),
    }
  }
  if (v.outline) {
    // Hover doesn't fill an outlined button with its tone, so the tone itself has to be readable;
    // pressing does, so that text comes from `textOn`.
    const hoverText = [tint(v, OUTLINE_HOVER_TEXTS, readableText), v.primary && 'text-primary-light']
    return {
      hover: !v.noHoverStyle && hoverText,
      pressed: !v.noPressedStyle && tint(v, PRESSED_OUTLINE_FILLS, textOn),
      focus: null,
    }
  }
  const pressed = !v.noPressedStyle && tint(v, { success: 'success', danger: 'danger' }, readableText)
  return { hover: null, pressed, focus: 'underline' }
}

/** The styles of a classic button, for each state those that are laid over the ones before. */
export function classicButtonLook(variants: ClassicVariants, isInert: boolean) {
  const texts = textInStates(variants)
  return {
    style: elementLook(variants, isInert),
    textStyle: textLook(variants),
    hoverStyle: hoverLook(variants),
    hoverTextStyle: texts.hover,
    pressedStyle: pressedLook(variants),
    pressedTextStyle: texts.pressed,
    focusStyle: focusLook(variants),
    focusTextStyle: texts.focus,
    keyFocusStyle: keyFocusLook(variants),
  } satisfies Record<string, StyleValue>
}
