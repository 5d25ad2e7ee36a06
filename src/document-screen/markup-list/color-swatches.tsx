import type { ShownColor } from '@/annotations/appearance'
import type { MarkupRow } from './markup-rows'

const SWATCH = 12
const GAP = 4
const MARGIN = 4

const CHECKERS = 'repeating-conic-gradient(#9ca3af 0 25%, #fff 0 50%) 0 0 / 6px 6px'

/** The right half of a faint colour shows how much is seen through it. */
export function ColorSwatch({ color, opacity, size = SWATCH }: Omit<ShownColor, 'of'> & { readonly size?: number }) {
  const background =
    opacity >= 1
      ? color
      : `linear-gradient(90deg, ${color} 50%, transparent 0), linear-gradient(color-mix(in srgb, ${color} ${opacity * 100}%, transparent) 0 0), ${CHECKERS}`
  return (
    <span
      className="inline-block shrink-0 rounded-xs shadow-[inset_0_0_0_1px_rgb(128_128_128/0.4)] forced-color-adjust-none"
      style={{ width: size, height: size, background }}
    />
  )
}

/** As many as fit, and how many more there are */
export function Swatches({ colors, width }: { readonly colors: readonly ShownColor[]; readonly width: number }) {
  const room = Math.max(0, Math.floor((width - 2 * MARGIN + GAP) / (SWATCH + GAP)))
  const count = colors.length <= room ? colors.length : Math.max(0, room - 1)
  return (
    <span className="flex items-center px-1" style={{ gap: GAP }}>
      {colors.slice(0, count).map((each) => (
        <ColorSwatch key={each.color} {...each} />
      ))}
      {count < colors.length && <span className="text-2xs text-fore-200">+{colors.length - count}</span>}
    </span>
  )
}

export function colorsOfRows(rows: readonly MarkupRow[]): readonly ShownColor[] {
  const found = new Map<string, ShownColor>()
  for (const { colors } of rows) {
    for (const each of colors) if (!found.has(each.color.toLowerCase())) found.set(each.color.toLowerCase(), each)
  }
  return [...found.values()]
}
