import type { CaptionHelpers } from '@/annotations/measurement/caption-placement'
import {
  CAPTION_CORNER_RADIUS,
  captionFirstLine,
  DEFAULT_CAPTION_COLOR,
  getCaptionColor,
  getCaptionFontSize,
} from '@/annotations/measurement/captions'
import { type AnnotationColor, type AnnotationRecord, DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { TEXT_LAYOUT_OPTIONS } from '@/annotations/text-layout'
import { type Matrix2D, toCssMatrix } from '@/core/geometry/matrices'
import { WRITTEN_DIRECTION } from '@/core/text/bidi'
import { isVisibleColor } from '@/core/values/colors'
import { useViewportScale } from '../viewport/viewport-scale'
import { bareOutlineStyle } from './annotation-outline'
import { TEXT_STYLE } from './text/text-style'

interface TextBoxBackgroundProps {
  /** The middle of the box. */
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly fontSize: number
  readonly transform?: Matrix2D
  readonly fill?: AnnotationColor
  readonly fillOpacity?: number
  readonly stroke?: AnnotationColor
  readonly withOutline?: boolean
}

/** The rounded box behind a caption. */
function TextBoxBackground({ x, y, width, height, fontSize, ...look }: TextBoxBackgroundProps) {
  const scale = useViewportScale()
  if (!Number.isFinite(width) || !Number.isFinite(height)) return null
  const box = {
    x: x - width / 2,
    y: y - height / 2,
    width,
    height,
    rx: CAPTION_CORNER_RADIUS * fontSize,
    transform: look.transform && toCssMatrix(look.transform),
  }
  return (
    <>
      {look.withOutline && (
        <rect {...box} {...bareOutlineStyle(1, scale)} fill="none" data-hide-on-viewport-transform />
      )}
      {isVisibleColor(look.fill) && (
        <rect {...box} fill={look.fill} fillOpacity={look.fillOpacity} stroke={look.stroke ?? undefined} />
      )}
    </>
  )
}

interface PathTextProps {
  readonly x: number
  readonly y: number
  /** Of the box in which the lines are centred. */
  readonly height: number
  readonly fontSize: number
  readonly lines: readonly string[]
  readonly textAnchor?: 'start' | 'middle' | 'end'
  readonly transform?: Matrix2D
  readonly fill?: AnnotationColor
  readonly opacity?: number
}

function PathText({ x, y, height, fontSize, lines, transform, fill, ...attributes }: PathTextProps) {
  const lineHeight = TEXT_LAYOUT_OPTIONS.getLineHeight(fontSize)
  const firstLine = captionFirstLine(lines.length, height, fontSize)
  return (
    <text
      {...attributes}
      {...{ x, y, fontSize }}
      fill={fill ?? undefined}
      fontFamily={DEFAULT_FONT_FAMILY}
      dominantBaseline="alphabetic"
      style={TEXT_STYLE}
      transform={transform && toCssMatrix(transform)}
    >
      {lines.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines have no identity but their place
        <tspan key={index} x={x} dy={index === 0 ? firstLine : lineHeight} style={WRITTEN_DIRECTION}>
          {line}
        </tspan>
      ))}
    </text>
  )
}

type CaptionStyleFields = Partial<
  Pick<
    AnnotationRecord,
    | 'captionColor'
    | 'captionFontSize'
    | 'captionOpacity'
    | 'captionBackground'
    | 'captionBackgroundOpacity'
    | 'stroke'
    | 'strokeWidth'
  >
>

export interface CaptionProps extends Partial<CaptionHelpers['captionProps']> {
  /** Gives the look wherever the caption has none of its own. */
  readonly annotation?: CaptionStyleFields
  readonly value?: string
  /** Instead of the value. */
  readonly captionLines?: readonly string[]
  readonly fill?: AnnotationColor
  readonly fontSize?: number
  readonly opacity?: number
  readonly background?: AnnotationColor
  readonly backgroundOpacity?: number
  readonly isSelected?: boolean
  readonly withOutline?: boolean
}

/** The text of a measurement or label, centred on its point, with its background. */
export function Caption({ annotation = {}, value = '', isSelected, withOutline, ...caption }: CaptionProps) {
  const { x = 0, y = 0, width = 0, height = 0, transform } = caption
  const fontSize = caption.fontSize || getCaptionFontSize(annotation)
  return (
    <>
      <TextBoxBackground
        {...{ x, y, width, height, fontSize, transform }}
        fill={caption.background ?? annotation.captionBackground}
        fillOpacity={caption.backgroundOpacity ?? annotation.captionBackgroundOpacity ?? 1}
        withOutline={isSelected || withOutline}
      />
      <PathText
        {...{ x, y, height, fontSize, transform }}
        textAnchor={caption.textAnchor ?? 'middle'}
        lines={caption.captionLines?.length ? caption.captionLines : [value]}
        fill={caption.fill ?? getCaptionColor(annotation) ?? DEFAULT_CAPTION_COLOR}
        opacity={caption.opacity ?? annotation.captionOpacity ?? 1}
      />
    </>
  )
}
