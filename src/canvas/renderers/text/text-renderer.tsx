import { useId } from 'react'
import { fontSizeOf, textBorderOf } from '@/annotations/appearance'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { TextType } from '@/annotations/kinds'
import { type AnnotationRecord, DEFAULT_FONT_FAMILY } from '@/annotations/records'
import type { TextLayout, TextLayoutLine } from '@/annotations/text-layout'
import { toCssMatrix } from '@/core/geometry/matrices'
import { rectWidth } from '@/core/geometry/rectangles'
import { useLineLook } from '../../viewport/thin-lines'
import { useViewportScale } from '../../viewport/viewport-scale'
import { bareOutlineStyle } from '../annotation-outline'
import type { RendererProps } from '../renderer-props'
import { annotationSvgAttributes, pathData } from '../svg-attributes'
import { fieldLines } from './field-lines'
import { TEXT_STYLE } from './text-style'

export interface TextRendererProps extends RendererProps<TextType> {
  /** By default that of the text box; a callout gives the one inside its frame. */
  readonly drawable?: TextLayout
  readonly withOuterBorder?: boolean
  readonly withClip?: boolean
}

/** A text box: background, border and lines. */
export function TextRenderer({
  annotation,
  drawable,
  withOutline,
  outlineOnly,
  outlineColor,
  withTextOutline,
  withOuterBorder = true,
  withClip = true,
  isWritten,
}: TextRendererProps) {
  const scale = useViewportScale()
  const clipId = useId()
  const layout = drawable ?? textLayoutOf(annotation)
  const clips = layout.clip && withClip
  const lines =
    isWritten && annotation.content
      ? layout.placeLines(fieldLines(annotation, rectWidth(layout.bounds) * layout.scaleX))
      : layout.lines
  const outline = withOutline && {
    ...bareOutlineStyle(withOutline, scale),
    ...(outlineColor && { stroke: 'white' }),
  }
  return (
    <g opacity={annotation.opacity}>
      {outline && <path {...outline} d={pathData(layout.outlinePath)} fill="none" data-hide-on-viewport-transform />}
      {!outlineOnly && (
        <>
          {annotation.fillOpacity > 0 && (
            <path d={pathData(layout.outer)} fill={annotation.fill ?? 'none'} fillOpacity={annotation.fillOpacity} />
          )}
          {withOuterBorder && <TextBoxBorder annotation={annotation} layout={layout} />}
          {clips && (
            <clipPath id={clipId}>
              <path d={pathData(layout.outer)} />
            </clipPath>
          )}
          <g
            clipPath={clips ? `url(#${clipId})` : undefined}
            fill={annotation.stroke ?? undefined}
            fillOpacity={annotation.strokeOpacity}
            fontSize={fontSizeOf(annotation)}
            fontFamily={annotation.fontFamily ?? DEFAULT_FONT_FAMILY}
            {...(withTextOutline && { ...TEXT_HALO, stroke: outlineColor })}
          >
            {lines.map((line, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: lines have no identity but their place
              <TextLine key={index} line={line} />
            ))}
          </g>
        </>
      )}
    </g>
  )
}

const TEXT_HALO = { strokeWidth: 2, paintOrder: 'stroke', strokeLinecap: 'butt', strokeLinejoin: 'miter' } as const

/** Of a text box, or of the text in a callout */
export function textLayoutOf(annotation: AnnotationRecord & { readonly type: TextType }): TextLayout {
  const drawable = getAnnotationGeometry(annotation).drawable()
  return 'text' in drawable ? drawable.text : drawable
}

/** Such a line ends at its left, where all lines are placed. */
const RIGHT_TO_LEFT = { direction: 'rtl', textAnchor: 'end' } as const

const TextLine = ({ line }: { line: TextLayoutLine }) => (
  <text
    x={line.point.x}
    y={line.point.y}
    transform={toCssMatrix(line.matrix)}
    style={TEXT_STYLE}
    {...(line.direction === 'rtl' && RIGHT_TO_LEFT)}
  >
    {line.contentString}
  </text>
)

function TextBoxBorder({ annotation, layout }: { annotation: TextRendererProps['annotation']; layout: TextLayout }) {
  const border = textBorderOf(annotation)
  const { strokeDasharray } = annotationSvgAttributes(annotation, { strokeWidth: border?.width ?? 0 })
  const line = useLineLook({ width: border?.width, dashes: strokeDasharray })
  if (!border) return null
  return (
    <path
      d={pathData(layout.borderPath)}
      fill="none"
      stroke={border.color}
      strokeOpacity={border.opacity}
      strokeWidth={border.width}
      strokeDasharray={strokeDasharray}
      {...line}
    />
  )
}
