import { calloutLineStyle, lineWidthOf, thinLineWidthOf } from '@/annotations/appearance'
import { getMeasurementCaptionProps } from '@/annotations/geometry/caption-props'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { LengthDrawable } from '@/annotations/geometry/length'
import type { SegmentLine } from '@/annotations/geometry/measured-captions'
import type { AreaType } from '@/annotations/kinds'
import type { CaptionHelpers } from '@/annotations/measurement/caption-placement'
import { getCaptionColor } from '@/annotations/measurement/captions'
import { getAnnotationScale } from '@/annotations/measurement/page-lookup'
import type { AnnotationRecord } from '@/annotations/records'
import { useStoreSelector } from '@/core/store/access'
import type { DrawingProps } from './annotation-outline'
import { Caption } from './caption'
import { InvalidPolygonMarker } from './invalid-polygon-marker'
import type { RendererProps } from './renderer-props'
import { GroupedStrokeOpacity, Path, Shape, Stroke } from './shapes'
import { TextRenderer } from './text/text-renderer'

/** Draws a measurement again when its page gets another scale: the numbers change, and the record doesn't. */
const useCurrentScale = (annotation: AnnotationRecord) => useStoreSelector(() => getAnnotationScale(annotation))

type LengthParts = Pick<LengthDrawable, 'maskedLine' | 'ends' | 'leaderLinesPath'>

/** Line, ends and leader lines, which are half as thick, under one opacity. */
function LengthPath({ maskedLine, ends, leaderLinesPath, ...drawing }: DrawingProps & LengthParts) {
  const extra = drawing.extraStrokeWidth ?? 0
  const width = lineWidthOf(drawing.annotation)
  return (
    <GroupedStrokeOpacity strokeOpacity={drawing.strokeOpacity ?? drawing.annotation.strokeOpacity}>
      {[
        <Path key="line" {...drawing} path={maskedLine} strokeWidth={width + extra} />,
        ends.length > 0 && <Path key="ends" {...drawing} path={ends} strokeStyle={false} strokeWidth={width + extra} />,
        <Path
          key="leaders"
          {...drawing}
          path={leaderLinesPath}
          strokeStyle={false}
          strokeWidth={thinLineWidthOf(drawing.annotation) + extra}
        />,
      ]}
    </GroupedStrokeOpacity>
  )
}

export function Length({ isSelected, ...props }: RendererProps<'length'>) {
  const { annotation, outlineOnly } = props
  useCurrentScale(annotation)
  const geometry = getAnnotationGeometry(annotation)
  const drawable = geometry.drawable()
  const { captionLines, mainCaptionHelpers } = geometry.captions()
  const showsCaption = annotation.captionDisplay !== 'Hide' && !outlineOnly && captionLines.join('') !== ''
  return (
    <>
      <Stroke
        {...props}
        outlinePath={drawable.full}
        draw={(drawing) => <LengthPath {...drawing} {...lengthParts(drawable)} />}
      />
      {showsCaption && (
        <>
          <CaptionArm annotation={annotation} helpers={mainCaptionHelpers} />
          <Caption {...getMeasurementCaptionProps(annotation)} isSelected={isSelected} />
        </>
      )}
    </>
  )
}

const lengthParts = ({ maskedLine, ends, leaderLinesPath }: LengthDrawable): LengthParts => ({
  maskedLine,
  ends,
  leaderLinesPath,
})

/** Leads from the line to a caption that was moved away from it. */
function CaptionArm({ annotation, helpers }: { annotation: AnnotationRecord; helpers: CaptionHelpers }) {
  if (!helpers.armPath) return null
  return <Stroke annotation={annotation} path={helpers.armPath} strokeWidth={thinLineWidthOf(annotation)} />
}

export function PolyLength({ isSelected, ...props }: RendererProps<'polyLength' | AreaType>) {
  const { annotation, outlineOnly } = props
  useCurrentScale(annotation)
  const geometry = getAnnotationGeometry(annotation)
  const { strokePath, lines } = geometry.drawable()
  const { segmentCaptionHelpers, mainCaptionHelpers } = geometry.captions()
  return (
    <>
      <Stroke {...props} path={strokePath} fill="none" />
      {!outlineOnly &&
        lines.map((line, index) => (
          <SegmentCaption
            // biome-ignore lint/suspicious/noArrayIndexKey: pieces are known by their place
            key={index}
            line={line}
            helpers={segmentCaptionHelpers[index]}
            {...{ annotation, isSelected }}
          />
        ))}
      {!outlineOnly && mainCaptionHelpers && (
        <Caption {...getMeasurementCaptionProps(annotation)} isSelected={isSelected} />
      )}
    </>
  )
}

interface SegmentCaptionProps {
  readonly annotation: AnnotationRecord
  readonly line: SegmentLine
  readonly helpers: CaptionHelpers | undefined
  readonly isSelected?: boolean
}

function SegmentCaption({ annotation, line, helpers, isSelected }: SegmentCaptionProps) {
  if (!helpers) return null
  return (
    <Caption
      {...helpers.captionProps}
      annotation={annotation}
      value={line.label}
      fill={getCaptionColor(annotation)}
      fontSize={line.fontSize}
      opacity={annotation.captionOpacity ?? annotation.strokeOpacity}
      isSelected={isSelected}
    />
  )
}

export function Area({ invalidPoint, turns, isSelected, ...props }: RendererProps<AreaType>) {
  const { annotation, outlineOnly } = props
  useCurrentScale(annotation)
  const { path, lines } = getAnnotationGeometry(annotation).drawable()
  if (invalidPoint) return <InvalidPolygonMarker {...{ annotation, path, invalidPoint, turns }} />
  if (lines.length > 0) return <PolyLength {...props} isSelected={isSelected} />
  return (
    <>
      <Shape {...props} path={path} />
      {!outlineOnly && <Caption {...getMeasurementCaptionProps(annotation)} isSelected={isSelected} />}
    </>
  )
}

export function Callout({ invalidPoint, turns, ...props }: RendererProps<'callout'>) {
  const { annotation } = props
  const { stroke, text } = getAnnotationGeometry(annotation).drawable()
  const lines = calloutLineStyle(annotation)
  return (
    <>
      {invalidPoint ? (
        <InvalidPolygonMarker annotation={lines} path={stroke} {...{ invalidPoint, turns }} />
      ) : (
        <Stroke {...props} annotation={lines} path={stroke} />
      )}
      <TextRenderer {...props} drawable={text} withOutline={false} withOuterBorder={false} />
    </>
  )
}
