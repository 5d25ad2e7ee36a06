import { argbToColor, argbToOpacity, colorToArgb } from '@/core/values/colors'
import { omitByValue } from '@/core/values/records'
import { capitalizeFirst } from '@/core/values/text'
import { isAreaType, isLengthType, isMeasurementType } from '../kinds'
import {
  type AnnotationColor,
  type AnnotationRecord,
  CAPTION_KEYS,
  type CaptionDisplay,
  type CaptionFields,
  type CaptionOffset,
  type CaptionPlacement,
  type SegmentCaptionPlacement,
} from '../records'
import type { AnnotationType } from '../vocabulary'
import {
  AREA_CAPTION_SECTIONS,
  type CaptionComponentDisplay,
  fromCaptionSectionVisibility,
  LENGTH_CAPTION_SECTIONS,
  toCaptionSectionVisibility,
} from './caption-defaults'
import { getCaptionBackgroundOpacity, getCaptionColor, getCaptionFontSize, getCaptionOpacity } from './captions'

type Nullable<T> = T | null | undefined
type SegmentOffsets = Readonly<Record<number, CaptionOffset>>

/** The caption of a markup as records of PDF documents and toolbars carry it. */
export interface CaptionStyle {
  /** Colours hold their opacity, alpha first. */
  readonly textColor?: string | null
  readonly fillColor?: string | null
  readonly fontSize?: number
  readonly mainCaption?: {
    readonly display?: CaptionDisplay
    readonly placement?: CaptionPlacement
    readonly offset?: CaptionOffset | null
    readonly angle?: number | null
    readonly label?: string | null
    readonly componentDisplay?: CaptionComponentDisplay | null
  }
  /** Only measurements along a polyline have one. */
  readonly segmentCaption?: SegmentCaptionStyle
}

interface SegmentCaptionStyle {
  /** Projects say here how the captions stand, too, but for "Above". */
  readonly display?: CaptionDisplay | SegmentCaptionPlacement
  readonly placement?: SegmentCaptionPlacement
  readonly segmentOffsets?: SegmentOffsets | null
}

type WithCapitalKeys<T> = T extends object
  ? { readonly [Key in keyof T as Key extends string ? Capitalize<Key> : Key]: WithCapitalKeys<T[Key]> }
  : T

/** The same in the server's projects. */
export type CaptionStyleRecord = WithCapitalKeys<CaptionStyle>

type StyledAnnotation = Partial<AnnotationRecord>

function getCaptionComponentDisplay({
  type,
  captionSectionVisibility,
}: StyledAnnotation): CaptionComponentDisplay | null {
  if (captionSectionVisibility) return fromCaptionSectionVisibility(captionSectionVisibility)
  if (isLengthType(type)) return LENGTH_CAPTION_SECTIONS
  return isAreaType(type) ? AREA_CAPTION_SECTIONS : null
}

/** Old records keep the placement of segment captions in the field that says whether they are shown. */
const splitSegmentCaptionDisplay = (
  value: CaptionDisplay | SegmentCaptionPlacement,
): { readonly display: CaptionDisplay; readonly placement: SegmentCaptionPlacement } =>
  value === 'Inline' || value === 'Upright' || value === 'Above'
    ? { display: 'Visible', placement: value }
    : { display: value, placement: 'Inline' }

/** Nothing for a markup that has no caption. */
export function toCaptionStyle(annotation: StyledAnnotation): CaptionStyle | undefined {
  const hasCaption = CAPTION_KEYS.some((key) => annotation[key] !== undefined)
  if (!isMeasurementType(annotation.type) && !hasCaption) return undefined
  return {
    textColor: colorToArgb(getCaptionColor(annotation), getCaptionOpacity(annotation)),
    fillColor: colorToArgb(annotation.captionBackground, getCaptionBackgroundOpacity(annotation)),
    fontSize: getCaptionFontSize(annotation),
    mainCaption: {
      display: annotation.captionDisplay ?? 'Visible',
      placement: annotation.captionPlacement ?? 'Inline',
      offset: annotation.captionOffset ?? null,
      angle: annotation.captionAngle ?? null,
      label: annotation.captionLabel ?? null,
      componentDisplay: getCaptionComponentDisplay(annotation),
    },
    ...(annotation.type === 'polyLength' && {
      segmentCaption: {
        ...getSegmentCaptionStyle(annotation),
        segmentOffsets: annotation.segmentCaptionOffsets ?? null,
      },
    }),
  }
}

/** Whether the pieces of a measured line have captions, and how these stand. */
export function getSegmentCaptionStyle({ segmentCaptionDisplay, segmentCaptionPlacement }: StyledAnnotation) {
  const { display, placement } = splitSegmentCaptionDisplay(segmentCaptionDisplay ?? 'Visible')
  return { display, placement: segmentCaptionPlacement ?? placement }
}

/** At every depth. The numbers of segments have no case, and stay. */
function renameKeys(value: unknown, rename: (key: string) => string): unknown {
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [rename(key), renameKeys(item, rename)]))
}

export function captionStyleToRecord(style: Nullable<CaptionStyle>): CaptionStyleRecord | null {
  if (!style) return null
  const { segmentCaption: segment } = style
  const segmentCaption = segment && { ...segment, display: segmentDisplayToRecord(segment) }
  return renameKeys({ ...style, segmentCaption }, capitalizeFirst) as CaptionStyleRecord
}

function segmentDisplayToRecord({ display, placement }: SegmentCaptionStyle) {
  if (display === 'Hide') return 'Hide'
  return placement === 'Upright' ? 'Upright' : 'Inline'
}

export function captionStyleFromRecord(record: Nullable<CaptionStyleRecord>): CaptionStyle | null {
  if (!record) return null
  const style = renameKeys(record, (key) => key.charAt(0).toLowerCase() + key.slice(1)) as CaptionStyle
  const { segmentCaption: segment } = style
  if (!segment) return style
  const { display, placement } = splitSegmentCaptionDisplay(segment.display ?? 'Visible')
  return { ...style, segmentCaption: { ...segment, display, placement: segment.placement ?? placement } }
}

/** The sections that a record shows: those of its type, but for what it says itself. */
const getCaptionSectionVisibility = (
  { captionStyle }: { readonly captionStyle?: CaptionStyle | null },
  { type }: { readonly type?: AnnotationType },
) =>
  toCaptionSectionVisibility({
    ...(isAreaType(type) ? AREA_CAPTION_SECTIONS : LENGTH_CAPTION_SECTIONS),
    ...captionStyle?.mainCaption?.componentDisplay,
  })

interface CaptionSource {
  readonly captionStyle?: CaptionStyle | null
  readonly strokeThickness?: number
}

/** The caption fields for the record that is being read; nothing for a markup without a caption. */
export function captionFieldsFromApi(
  { captionStyle: style, strokeThickness: strokeWidth }: CaptionSource,
  { stroke, type }: { readonly stroke?: AnnotationColor; readonly type?: AnnotationType },
): CaptionFields | undefined {
  if (!style && !isMeasurementType(type)) return undefined
  const { mainCaption: main, segmentCaption: segment } = style ?? {}
  return omitByValue(
    {
      captionColor: argbToColor(style?.textColor) ?? stroke,
      captionOpacity: style?.textColor ? argbToOpacity(style.textColor) : 1,
      captionFontSize: getCaptionFontSize({ captionFontSize: style?.fontSize, strokeWidth }),
      captionBackground: argbToColor(style?.fillColor),
      captionBackgroundOpacity: style?.fillColor ? argbToOpacity(style.fillColor) : 1,
      captionDisplay: main?.display,
      captionPlacement: main?.placement,
      segmentCaptionDisplay: segment?.display,
      segmentCaptionPlacement: segment?.placement,
      segmentCaptionOffsets: segment?.segmentOffsets ?? null,
      captionLabel: main?.label ?? null,
      captionOffset: main?.offset ?? undefined,
      captionAngle: main?.angle,
      captionSectionVisibility: getCaptionSectionVisibility({ captionStyle: style }, { type }),
    },
    undefined,
  )
}
