import { useEffect, useState } from 'react'
import { radiansToDegrees } from '@/core/geometry/angles'
import { placeArtifact, tilePositions, watermarkAngle } from '@/core/geometry/stamp-placement'
import { WRITTEN_DIRECTION } from '@/core/text/bidi'
import { FONT_VARIANTS, useLoadedFace } from '../font-fields/font-faces'
import type { PageBox } from '../light-viewer/page-list-scene'
import { fontStack, measureText } from '../stamping/text-preview'
import { variantOf, type WatermarkValues } from './watermark-values'

/** Points to the edges of the page, and between the copies of a picture */
const MARGIN = 24

interface ShownImage extends PageBox {
  readonly url: string
}

/** The picture for as long as it is chosen */
export function useShownImage(file: File | null): ShownImage | undefined {
  const [shown, setShown] = useState<ShownImage>()
  useEffect(() => {
    if (!file) return setShown(undefined)
    const url = URL.createObjectURL(file)
    const image = new Image()
    image.onload = () => setShown({ url, width: image.naturalWidth, height: image.naturalHeight })
    image.src = url
    return () => {
      image.onload = null
      URL.revokeObjectURL(url)
    }
  }, [file])
  return file ? shown : undefined
}

interface WatermarkPreviewProps {
  readonly page: PageBox
  readonly values: WatermarkValues
  readonly image: ShownImage | undefined
}

/** As the PDF worker sizes it */
function sizeOf({ page, values, image }: WatermarkPreviewProps) {
  const { mode, text, fontSize, scaleToPage, scalePercent, fontFamily } = values
  const wanted = scaleToPage ? (page.width * scalePercent) / 100 : undefined
  if (mode === 'image') {
    if (!image) return undefined
    const width = wanted ?? Math.min(image.width, page.width / 2)
    return { width, height: (width * image.height) / image.width, gap: MARGIN }
  }
  if (!text.trim()) return undefined
  const face = { fontFamily, fontVariant: variantOf(values) }
  const { width } = measureText(text, fontSize, face)
  const size = wanted && width > 0 ? (fontSize * wanted) / width : fontSize
  return { width: measureText(text, size, face).width, height: size, gap: 2 * size }
}

/** The watermark on one page, where the stamped one will be */
export function WatermarkPreview(props: WatermarkPreviewProps) {
  const { page, values, image } = props
  const { mode, text, fontFamily, color, opacity, underline, rotation, customRotation, mosaic, position } = values
  const variant = variantOf(values)
  const face = useLoadedFace(fontFamily, variant)
  const mark = sizeOf(props)
  if (!mark) return null
  const { width, height, gap } = mark
  const angle = -radiansToDegrees(watermarkAngle(rotation, customRotation, page.width, page.height))
  const margins = { marginTopPt: MARGIN, marginBottomPt: MARGIN, marginLeftPt: MARGIN, marginRightPt: MARGIN }
  const sheet = { pageLeft: 0, pageBottom: 0, pageWidth: page.width, pageHeight: page.height }
  const places = mosaic
    ? tilePositions(0, 0, page.width, page.height, width, height, gap)
    : [placeArtifact({ position, ...margins, ...sheet, textWidth: width, textHeight: height })]
  const { weight, style } = FONT_VARIANTS[variant]
  return (
    <svg
      key={face}
      aria-hidden="true"
      className="pointer-events-none absolute inset-0 select-none"
      width={page.width}
      height={page.height}
      opacity={opacity}
      fill={color}
      stroke="none"
      style={{
        fontFamily: fontStack(fontFamily),
        fontSize: height,
        fontWeight: weight,
        fontStyle: style,
        fontKerning: 'none',
      }}
    >
      {places.map(({ x, y }) => (
        // From here, the mark stands on the line y = 0.
        <g
          key={`${x} ${y}`}
          transform={`translate(${x} ${page.height - y}) rotate(${angle} ${width / 2} ${-height / 2})`}
        >
          {mode === 'image' ? (
            <image href={image?.url} y={-height} width={width} height={height} preserveAspectRatio="none" />
          ) : (
            <>
              <text xmlSpace="preserve" style={WRITTEN_DIRECTION}>
                {text}
              </text>
              {underline && (
                <line
                  x2={width}
                  y1={0.25 * height}
                  y2={0.25 * height}
                  stroke={color}
                  strokeWidth={Math.max(1, 0.04 * height)}
                />
              )}
            </>
          )}
        </g>
      ))}
    </svg>
  )
}
