import { BadInputError } from '@/core/errors'
import { isHexColor } from '@/core/values/text'

/** Hue in degrees, saturation and brightness in percent */
export interface Hsv {
  readonly hue: number
  readonly saturation: number
  readonly value: number
}

const PURE_RED: Hsv = { hue: 0, saturation: 100, value: 100 }

function hueOf(red: number, green: number, blue: number, max: number, range: number): number {
  if (range === 0) return 0
  const sixth =
    max === red ? (green - blue) / range : max === green ? (blue - red) / range + 2 : (red - green) / range + 4
  return ((sixth + 6) % 6) * 60
}

/** A missing or malformed colour counts as pure red, so that a picker always has something to show. */
export function hexToHsv(color?: string | null): Hsv {
  if (!isHexColor(color)) return PURE_RED
  const digits = color.length === 4 ? [...color.slice(1)].map((digit) => digit + digit).join('') : color.slice(1)
  const [red, green, blue] = [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16) / 255) as [
    number,
    number,
    number,
  ]
  const max = Math.max(red, green, blue)
  const range = max - Math.min(red, green, blue)
  return {
    hue: hueOf(red, green, blue, max, range),
    saturation: max === 0 ? 0 : (range / max) * 100,
    value: max * 100,
  }
}

export function hsvToHex({ hue, saturation, value }: Hsv): string {
  const brightness = value / 100
  const channel = (shift: number) => {
    const sector = (shift + hue / 60) % 6
    const dimmed = Math.max(0, Math.min(sector, 4 - sector, 1)) * (saturation / 100)
    return Math.round((brightness - brightness * dimmed) * 255)
      .toString(16)
      .padStart(2, '0')
  }
  const color = `#${channel(5)}${channel(3)}${channel(1)}`
  if (!isHexColor(color)) throw new BadInputError('BAD_INPUT_HEX_COLOR', `Invalid hex color "${color}".`)
  return color
}
