interface StrokeGlyphProps {
  /** In pixels */
  readonly width: number
  readonly length?: number
  readonly color?: string
}

/** A piece of a line, as wide as what it stands for */
export const StrokeGlyph = ({ width, length = 22, color = 'currentColor' }: StrokeGlyphProps) => (
  <span
    aria-hidden
    className="block rounded-full forced-color-adjust-none"
    style={{ width: length, height: width, background: color }}
  />
)
