import { parseHexColor, perceivedBrightness } from '@/core/values/colors'
import type { Inks } from './records'

const hex = (value: number) => Math.round(value).toString(16).padStart(2, '0')

export const colorOf = (red: number, green: number, blue: number): string => `#${hex(red)}${hex(green)}${hex(blue)}`

/** As they are plotted: 7 is white on the dark screens of these programs, and black on paper. */
const FIRST = [
  '#000000',
  '#ff0000',
  '#ffff00',
  '#00ff00',
  '#00ffff',
  '#0000ff',
  '#ff00ff',
  '#000000',
  '#808080',
  '#dcdcdc',
]
const GREYS = ['#545454', '#767676', '#989898', '#bababa', '#dbdbdb', '#fafafa']
/** By the last digit of a colour's number, from 0 on in steps of two */
const LIGHT = [255, 221, 184, 149, 114]

/** The colours that drawings number: 24 hues, each in five steps of lightness, pure and half as strong */
function indexColor(index: number): string {
  if (index < 10) return FIRST[index] ?? '#000000'
  if (index >= 250) return GREYS[index - 250] ?? '#000000'
  const hue = (Math.floor(index / 10) - 1) * 15
  const light = LIGHT[Math.floor((index % 10) / 2)] ?? 255
  const pale = index % 2 ? 0.5 : 0
  const channel = (at: number) => {
    const distance = Math.abs(((hue - at + 540) % 360) - 180)
    const strength = Math.min(1, Math.max(0, (120 - distance) / 60))
    return light * (pale + (1 - pale) * strength)
  }
  return colorOf(channel(0), channel(120), channel(240))
}

/** By their numbers in drawings */
export const INDEX_COLORS: readonly string[] = Array.from({ length: 256 }, (_, index) => indexColor(index))

/** As bright as the eye finds the colour */
export function greyOf(color: string): string {
  const level = perceivedBrightness(parseHexColor(color)) * 255
  return colorOf(level, level, level)
}

/** Those that come with CAD programs and change no colour */
const COLORED_TABLES = /^(acad|acadlt|default|dwf virtual pens|fill patterns|screening .*)\./i

/**
 * By the name of a layout's pen table, which is a file of its own that nobody sends along. Offices make theirs so that each
 * colour on the screen becomes a width on paper.
 */
export function inksOf(table: string): Inks {
  if (/monochrome/i.test(table)) return 'black'
  return /\.ctb$/i.test(table) && !COLORED_TABLES.test(table) ? 'grey' : 'own'
}
