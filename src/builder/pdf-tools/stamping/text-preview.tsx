import { once } from '@/core/async/calls'
import { placeArtifact } from '@/core/geometry/stamp-placement'
import { WRITTEN_DIRECTION } from '@/core/text/bidi'
import type { StampMargins } from '@/pdf-worker/contract'
import { FONT_VARIANTS, useLoadedFace } from '../font-fields/font-faces'
import type { FontStyle } from '../font-fields/font-style-fields'
import type { PageBox } from '../light-viewer/page-list-scene'

type Face = Pick<FontStyle, 'fontFamily' | 'fontVariant'>

export const fontStack = (family: string) => `"${family}", sans-serif`

const getContext = once(() => document.createElement('canvas').getContext('2d'))

/** At small sizes, browsers round to whole pixels. */
const MEASURED_SIZE = 1000

/** As the worker measures: letter by letter, and up to where the font's tallest letters end */
export function measureText(text: string, size: number, { fontFamily, fontVariant }: Face) {
  const context = getContext()
  if (!context) return { width: 0, height: size }
  const { weight, style } = FONT_VARIANTS[fontVariant]
  context.font = `${style} ${weight} ${MEASURED_SIZE}px ${fontStack(fontFamily)}`
  context.fontKerning = 'none'
  const { width, fontBoundingBoxAscent } = context.measureText(text)
  const scale = size / MEASURED_SIZE
  return { width: width * scale, height: fontBoundingBoxAscent * scale }
}

interface PreviewLine {
  readonly text: string
  readonly position: string
  /** The text whose width decides where the line begins */
  readonly measuredBy: string
}

interface TextPreviewProps {
  readonly page: PageBox
  readonly style: FontStyle
  readonly margins: StampMargins
  readonly lines: readonly PreviewLine[]
}

/** Lines of text on a page, where the stamped ones will stand */
export function TextPreview({ page, style, margins, lines }: TextPreviewProps) {
  const { fontFamily, fontVariant, fontSize, color } = style
  // What is measured before the font is there stands elsewhere.
  const face = useLoadedFace(fontFamily, fontVariant)
  const { weight, style: slant } = FONT_VARIANTS[fontVariant]
  return (
    <svg
      key={face}
      aria-hidden="true"
      className="pointer-events-none absolute inset-0 select-none"
      width={page.width}
      height={page.height}
      fill={color}
      style={{ fontFamily: fontStack(fontFamily), fontSize, fontWeight: weight, fontStyle: slant, fontKerning: 'none' }}
    >
      {lines.map(({ text, position, measuredBy }) => {
        const { width, height } = measureText(measuredBy, fontSize, style)
        const at = placeArtifact({
          position,
          ...{ marginTopPt: margins.marginTop, marginBottomPt: margins.marginBottom },
          ...{ marginLeftPt: margins.marginLeft, marginRightPt: margins.marginRight },
          ...{ pageLeft: 0, pageBottom: 0, pageWidth: page.width, pageHeight: page.height },
          ...{ textWidth: width, textHeight: height },
        })
        return (
          <text key={position} x={at.x} y={page.height - at.y} xmlSpace="preserve" style={WRITTEN_DIRECTION}>
            {text}
          </text>
        )
      })}
    </svg>
  )
}
