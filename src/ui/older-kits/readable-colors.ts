import { luminance, parseHexColor } from '@/core/values/colors'
import type { StyleValue } from '../style/style-values'

// The tones of these sets are older than the rule that a text must stand out from its ground by 4.5 to 1. Fills, borders
// and rings keep them; the text gives way.
const ENOUGH = 4.5
const STEP = 0.04
const [WHITE, BLACK] = [
  [1, 1, 1],
  [0, 0, 0],
]
const DARK_TEXT = '#15191F'

type Channels = readonly number[]

const channelsOf = (color: string): Channels =>
  color.startsWith('#')
    ? parseHexColor(color)
    : (color.match(/\d+/g) ?? []).slice(0, 3).map((value) => Number(value) / 255)

function contrast(a: Channels, b: Channels): number {
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].sort((first, second) => first - second)
  return (light + 0.05) / (dark + 0.05)
}

/** White or dark text, whichever can be read on the fill. */
const textOnFill = (fill: string): string => (contrast(channelsOf(fill), WHITE) >= ENOUGH ? '#FFFFFF' : DARK_TEXT)

/** The colour, or the nearest darker tone of it that can be read on a light surface, or lighter one on a dark surface. */
function readableTone(color: string, surface: string): string {
  const [tone, ground] = [channelsOf(color), channelsOf(surface)]
  if (contrast(tone, ground) >= ENOUGH) return color
  const end = luminance(ground) > 0.2 ? BLACK : WHITE
  let mixed = tone
  for (let share = STEP; share <= 1 && contrast(mixed, ground) < ENOUGH; share += STEP) {
    mixed = tone.map((value, i) => value + ((end[i] ?? 0) - value) * share)
  }
  return `rgb(${mixed.map((value) => Math.round(value * 255)).join(',')})`
}

const constant = (constants: Readonly<Record<string, unknown>>, name: string) => String(constants[name])

/** Text in one of the theme's colours, on whatever surface the page has. */
export const readableText =
  (name: string): StyleValue =>
  (_props: never, { constants }) => ({ color: readableTone(constant(constants, name), constant(constants, 'drop-1')) })

/** Text on a fill of one of the theme's colours. */
export const textOn =
  (name: string): StyleValue =>
  (_props: never, { constants }) => ({ color: textOnFill(constant(constants, name)) })
