// In the application a colour is "#rrggbb" or "none" with its opacity beside it. In the server's records both are one
// text of eight digits, alpha first; "00000000" stands for "none".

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

export const argbAlpha = (text: string): number => Number.parseInt(text.slice(0, 2), 16) / 255

export function colorToArgb(color: string | null | undefined, opacity: number | null | undefined): string | null {
  if (!color || opacity === null || opacity === undefined) return null
  return toArgbHex(color, opacity)
}

export const argbToColor = (text: string | null | undefined): string | null => (text ? argbToRgbHex(text) : null)

export const argbToOpacity = (text: string | null | undefined): number => (text ? argbAlpha(text) : 0)
