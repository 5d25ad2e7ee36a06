import { isVisibleColor } from '@/core/values/colors'

const RED = '#E11D2E'
const BLUE = '#0066D4'
const BLACK = '#1A1A1A'
const PURPLE = '#7C3AED'
const CYAN = '#06AEED'
const GREEN = '#118A4E'
const ORANGE = '#D97706'
const PINK = '#E5158C'
const YELLOW = '#FFF21C'
const WHITE = '#FFFFFF'

/** "none" stands for no colour and is only ever the first colour of a fill palette. */
export const PALETTES = {
  defaultStroke: [RED, BLUE, BLACK, PURPLE, CYAN, GREEN, ORANGE, PINK],
  defaultFill: ['none', WHITE, RED, BLUE, BLACK, PURPLE, GREEN, CYAN],
  ink: [RED, BLUE, BLACK, WHITE, GREEN, PURPLE, ORANGE, YELLOW],
  highlighter: ['#FFFF00', '#FF00FF', '#00FFFF', '#90CE4F', '#FF7578', '#FCBE01', PURPLE],
  review: [RED, BLUE, GREEN, PINK, PURPLE, ORANGE, YELLOW],
  measure: [RED, BLUE, BLACK, PURPLE, CYAN, GREEN, ORANGE, PINK],
  hyperlink: [BLUE, GREEN, BLACK, RED, PURPLE, ORANGE, PINK],
  signature: [BLACK, BLUE, RED, GREEN, PURPLE, ORANGE, CYAN],
  tape: ['#DDC3FF', '#9FEEB8', '#878E97', '#FFA8AA', '#FFC884', '#FFEC8C', '#AAF0FF'],
  captionText: [RED, BLUE, '#0A2C7A', BLACK, PURPLE, CYAN, GREEN, PINK],
  captionBackground: ['none', WHITE, '#FFF9C4', '#FCD980', '#BFE3ED', '#C7E8C7', '#F5C9A6', '#E8E2BF'],
} as const satisfies Record<string, readonly string[]>

export type Palette = readonly string[]

/** The full colour picker: reds, yellows, greens, blues and greys. */
export const COLOR_GRID: readonly Palette[] = [
  [RED, '#FF7578', '#FCC5CC', '#F3A0A2', '#FC01FC', PINK, '#620231', '#7F0101'],
  ['#FCFC01', '#FCBE01', '#FCD35E', '#F38E1E', '#E87B23', '#CF6127', '#AA4C25', '#944221'],
  ['#01FC01', '#90CE4F', '#C4ECCC', '#01AE4F', '#017F01', '#1D592D', '#1D421E', '#0A3317'],
  ['#0101FC', '#016FBE', '#C3F4FC', '#01AEED', '#01FCFC', '#6F309E', '#7F017F', '#01205F'],
  ['#010101', '#323232', '#636363', '#737373', '#949494', '#B7B7B7', '#d4d4d4', '#DEDEE1'],
]

// Keys are ids of tools. Maps, for an id may come from a stored toolbar and name anything.
const STROKE_PALETTE_BY_TOOL: ReadonlyMap<string, Palette> = new Map<string, Palette>([
  ['length', PALETTES.measure],
  ['area', PALETTES.measure],
  ['rectangleArea', PALETTES.measure],
  ['polyLength', PALETTES.measure],
  ['ink', PALETTES.ink],
  ['highlighter', PALETTES.highlighter],
  ['signature', PALETTES.signature],
  ['textStrike', PALETTES.review],
  ['textSquiggly', PALETTES.review],
  ['textUnderline', PALETTES.review],
  ['textHighlight', PALETTES.highlighter],
  ['tape', PALETTES.tape],
  ['hyperlink', PALETTES.hyperlink],
])

const FILL_PALETTE_BY_TOOL: ReadonlyMap<string, Palette> = new Map<string, Palette>([
  ['ink', PALETTES.ink],
  ['highlighter', PALETTES.highlighter],
  ['textHighlight', PALETTES.highlighter],
  ['tape', PALETTES.tape],
])

export type PaletteKind = 'stroke' | 'fill'

export const getStrokePalette = (toolId: string): Palette =>
  STROKE_PALETTE_BY_TOOL.get(toolId) ?? PALETTES.defaultStroke

export const getFillPalette = (toolId: string): Palette => FILL_PALETTE_BY_TOOL.get(toolId) ?? PALETTES.defaultFill

export const getDefaultToolColor = (toolId: string, kind: PaletteKind = 'stroke'): string | undefined =>
  (kind === 'fill' ? getFillPalette : getStrokePalette)(toolId).find(isVisibleColor)

/** The colours offered beside a tool without opening its palette. */
export const quickColors = (palette: Palette): Palette => palette.slice(0, 3)
