import { useMemo } from 'react'
import { useAsyncValue } from '@/core/hooks/values'
import { SELECTION_COLOR } from './colors'

export type CursorGlyph = 'none' | 'crosshair' | 'select' | 'snap'

const SIZE = 42
/** Where the lines of the plus sign cross */
const HOTSPOT = { x: 9, y: 26 }
const PLUS = `M${HOTSPOT.x} ${HOTSPOT.y - 7}v14M${HOTSPOT.x - 7} ${HOTSPOT.y}h14`

const GLYPHS = {
  none: undefined,
  crosshair: { outline: 3, color: 'black', width: 1 },
  select: { outline: 5, color: SELECTION_COLOR, width: 2 },
  snap: { outline: 4, color: '#FD64D2', width: 1.5 },
}

function glyphMarkup(kind: CursorGlyph): string {
  const glyph = GLYPHS[kind]
  if (!glyph) return ''
  const line = (color: string, width: number) =>
    `<path d="${PLUS}" stroke="${color}" stroke-width="${width}" stroke-linecap="round"/>`
  return line('white', glyph.outline) + line(glyph.color, glyph.width)
}

const ESCAPED = /[\r\n%#()<>?[\\\]^`{|}]/g

/** A picture as the CSS value of a cursor; browsers want a plain cursor behind it. */
export function svgCursorCss(svg: string, x: number, y: number, fallback: string): string {
  const data = svg
    .replaceAll('"', "'")
    .replace(/>\s+</g, '><')
    .replace(/\s{2,}/g, ' ')
    .replace(ESCAPED, (character) => `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`)
  return `url("data:image/svg+xml,${data}") ${x} ${y}, ${fallback}`
}

/** A plus sign at the very point that counts, with the tool's picture beside it */
function toolCursor(iconMarkup = '', glyph: CursorGlyph = 'crosshair'): string {
  const size = `width="${SIZE}" height="${SIZE}"`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size} fill="none">${glyphMarkup(glyph)}<g transform="translate(20 2)">${iconMarkup}</g></svg>`
  return svgCursorCss(svg, HOTSPOT.x, HOTSPOT.y, 'crosshair')
}

export interface ToolCursorOptions {
  /** The tool's picture, as SVG */
  readonly icon?: Promise<string> | undefined
  readonly glyph?: CursorGlyph | undefined
  /** True leaves the cursor to the surroundings; a text is a cursor of CSS. */
  readonly noCustomCursor?: boolean | string | undefined
}

export function useToolCursor({ icon, glyph, noCustomCursor = false }: ToolCursorOptions): string | undefined {
  const { value: markup } = useAsyncValue(() => icon, [icon])
  const isDrawn = noCustomCursor === false || noCustomCursor === ''
  const cursor = useMemo(() => (isDrawn ? toolCursor(markup, glyph) : undefined), [isDrawn, markup, glyph])
  return typeof noCustomCursor === 'string' && noCustomCursor ? noCustomCursor : cursor
}
