// In the application a colour is "#rrggbb" or "none" with its opacity beside it. In the server's records both are one
// text of eight digits, alpha first; "00000000" stands for "none".

/** Whether anything is drawn in it */
export const isVisibleColor = (color: string | null | undefined): color is string => Boolean(color) && color !== 'none'

/** Colours come in either case. */
export const isSameColor = (a?: string | null, b?: string | null): boolean => a?.toLowerCase() === b?.toLowerCase()

/** Whether a text is what the application keeps as a colour. Browsers would fetch "url(…)" from wherever it says. */
export const isColor = (value: unknown): value is string =>
  typeof value === 'string' && /^(none|#[\da-f]{6})$/i.test(value)

const NO_COLOR_ARGB = '00000000'

/** The two digits of an opacity from 0 to 1. */
export const alphaHex = (opacity: number): string =>
  Math.round(opacity * 255)
    .toString(16)
    .padStart(2, '0')

export const toArgbHex = (color: string, opacity: number): string =>
  color === 'none' ? NO_COLOR_ARGB : alphaHex(opacity) + color.replace('#', '')

export const isArgbHex = (text: string): boolean => /^[\da-f]{8}$/i.test(text)

export const argbToRgbHex = (text: string): string | null => (isArgbHex(text) ? `#${text.slice(2)}` : null)

/** A text that is no colour counts as invisible. */
export const argbAlpha = (text: string): number => (Number.parseInt(text.slice(0, 2), 16) || 0) / 255

export function colorToArgb(color: string | null | undefined, opacity: number | null | undefined): string | null {
  if (!color || opacity === null || opacity === undefined) return null
  return toArgbHex(color, opacity)
}

export const argbToColor = (text: string | null | undefined): string | null => (text ? argbToRgbHex(text) : null)

export const argbToOpacity = (text: string | null | undefined): number => (text ? argbAlpha(text) : 0)

/** Red, green and blue from 0 to 1. */
export function parseHexColor(hex: string): number[] {
  const digits = hex.replace('#', '')
  const pairs = digits.length === 3 ? Array.from(digits, (digit) => digit + digit) : (digits.match(/../g) ?? [])
  return pairs.map((pair) => Number.parseInt(pair, 16) / 255)
}

/** How bright the eye finds a colour, from 0 to 1. */
export const perceivedBrightness = ([r = 1, g = 1, b = 1]: readonly number[]): number =>
  Math.sqrt(0.299 * r * r + 0.587 * g * g + 0.114 * b * b)

/** How much light a colour gives, from 0 to 1, as accessibility rules measure it */
export function luminance(channels: readonly number[]): number {
  const [r = 0, g = 0, b = 0] = channels.map((value) =>
    value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4,
  )
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

/** Black or white, whichever stands out more: for small letters. */
export const smallTextColor = (background: string): string =>
  luminance(parseHexColor(background)) > 0.179 ? 'black' : 'white'

/** A darker variant of a bright colour, a lighter one of a dark colour. */
export function shadeColor(hex: string, amount = 1): string {
  const components = parseHexColor(hex)
  const brightness = perceivedBrightness(components)
  const shift = brightness > 0.5 ? -brightness * 0.5 * amount : (1 - brightness) * 0.4 * amount
  const shaded = components.map((component) => Math.round(Math.min(1, Math.max(0, component + shift)) * 255))
  return `rgba(${shaded.join(',')}, 1)`
}

/** A text colour that can be read on `color`. */
export function contrastTextColor({
  color = '',
  lightColor = 'white',
  darkColor = 'black',
  radienceThreshold = 0.7,
  defaultColor = lightColor,
}: {
  color?: string
  lightColor?: string
  darkColor?: string
  radienceThreshold?: number
  defaultColor?: string
} = {}): string {
  if (!/^#?[\da-f]{6}$/i.test(color)) return defaultColor
  return perceivedBrightness(parseHexColor(color)) > radienceThreshold ? darkColor : lightColor
}
