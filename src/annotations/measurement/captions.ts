import { type Point, pointDistance } from '@/core/geometry/points'
import { absPolygonArea } from '@/core/geometry/polygons'
import { polylineSegments } from '@/core/geometry/polylines'
import { clamp } from '@/core/values/numbers'
import { type AnnotationRecord, type CaptionSectionVisibility, DEFAULT_FONT_FAMILY } from '../records'
import { TEXT_LAYOUT_OPTIONS } from '../text-layout'
import { textMeasurer } from '../text-measurement'
import type { AnnotationType } from '../vocabulary'
import { DEFAULT_CAPTION_FONT_SIZE, DEFAULT_CAPTION_OPACITY, DEFAULT_MEASURE_STROKE_WIDTH } from './caption-defaults'
import { applyToNumber, type MeasurementScale } from './scales'
import { convertLength, decimalEquivalentUnit, formatScale, type UnitId, type ValueFormat } from './units'

// Shares of the font's size.
const CAPTION_WIDTH_PADDING = 0.75
const CAPTION_HEIGHT_PADDING = 0.125
export const CAPTION_CORNER_RADIUS = 0.15
const SEGMENT_CAPTION_FONT = 0.8
export const DEFAULT_CAPTION_COLOR = '#626975'

type CaptionStyleFields = Partial<
  Pick<
    AnnotationRecord,
    'captionColor' | 'captionOpacity' | 'captionBackgroundOpacity' | 'captionFontSize' | 'stroke' | 'strokeWidth'
  >
>

export const getCaptionColor = ({ captionColor, stroke }: CaptionStyleFields) => captionColor || stroke

export const getCaptionOpacity = ({ captionOpacity }: CaptionStyleFields): number =>
  captionOpacity ?? DEFAULT_CAPTION_OPACITY

export const getCaptionBackgroundOpacity = ({ captionBackgroundOpacity }: CaptionStyleFields): number =>
  captionBackgroundOpacity ?? DEFAULT_CAPTION_OPACITY

/** Captions grow with the line unless they were given a size. */
export const getCaptionFontSize = ({ captionFontSize, strokeWidth }: CaptionStyleFields): number =>
  captionFontSize ||
  DEFAULT_CAPTION_FONT_SIZE +
    Math.round(1.2 * ((strokeWidth ?? DEFAULT_MEASURE_STROKE_WIDTH) - DEFAULT_MEASURE_STROKE_WIDTH))

export const segmentCaptionFontSize = (fontSize: number): number => SEGMENT_CAPTION_FONT * fontSize

/** Room for the caption, or for an arrow's head, between the measured points and the drawn line. */
export function getDefaultLeaderLength(annotation: CaptionStyleFields, lineCount: number): number {
  const fontSize = getCaptionFontSize(annotation)
  const text = lineCount > 0 ? fontSize * (lineCount * 1.5 + CAPTION_HEIGHT_PADDING) : 0
  const arrowHead = 4 * (annotation.strokeWidth ?? 2)
  return 8 + Math.max(text, arrowHead) / 2
}

export const getLeaderLength = (
  annotation: CaptionStyleFields & Pick<AnnotationRecord, 'lengthOffset'>,
  lineCount: number,
): number => annotation.lengthOffset ?? getDefaultLeaderLength(annotation, lineCount)

type LengthScale = Pick<MeasurementScale, 'unit' | 'precision'>

// Nobody reads an area in sixteenths of a square inch.
const decimalUnitScale = ({ unit, precision }: LengthScale): LengthScale => ({
  unit: decimalEquivalentUnit(unit),
  precision,
})

const squareUnits = ({ unit, precision }: LengthScale): ValueFormat => ({ unit: `${unit}²`, precision })

const cubicUnits = ({ unit, precision }: LengthScale): ValueFormat => ({ unit: `${unit}³`, precision })

export const scaledPerimeter = (points: readonly Point[], scale: MeasurementScale, closed: boolean): number =>
  polylineSegments(points, closed).reduce((sum, [a, b]) => sum + applyToNumber(scale, pointDistance(a, b)), 0)

export function scaledArea(
  scale: MeasurementScale,
  points: readonly Point[],
  type: AnnotationType,
  strokeWidth = 0,
  version = 1,
): number {
  // The length's conversion, applied twice, brings in the square of both ratio and unit.
  return applyToNumber(scale, applyToNumber(scale, pageArea(points, type, strokeWidth, version)))
}

function pageArea(points: readonly Point[], type: AnnotationType, strokeWidth: number, version: number): number {
  const [a, b, c] = points
  // Before their third version, rectangles were measured to the outside of their stroke.
  if (type === 'rectangleArea' && version <= 2 && a && b && c) {
    return (pointDistance(a, b) + strokeWidth) * (pointDistance(b, c) + strokeWidth)
  }
  return absPolygonArea(points)
}

type MaybeUnit = UnitId | null | undefined

export const depthInScaleUnit = (depth: number, depthUnit: MaybeUnit, scale: LengthScale | undefined): number =>
  depthUnit && scale ? convertLength(depth, { fromUnit: depthUnit, toUnit: scale.unit }) : 0

export const formatDepth = (depth: number, depthUnit: MaybeUnit, scale: LengthScale | undefined): string =>
  formatScale({ unit: depthUnit ?? scale?.unit ?? 'mm', precision: scale?.precision ?? 2 }, depth)

/** The depth is given in the scale's unit. */
const formatWallArea = (length: number, depth: number, scale: LengthScale): string =>
  formatScale(squareUnits(decimalUnitScale(scale)), length * depth)

/** Sections for which a depth has to be known. */
export const DEPTH_SECTIONS = ['depth', 'wallArea', 'volume'] as const satisfies (keyof CaptionSectionVisibility)[]

const CAPTION_VALUE_PREFIXES = {
  Length: 'L',
  Perimeter: 'P',
  Area: 'A',
  Depth: 'D',
  'Wall Area': 'WA',
  Volume: 'V',
} as const

interface CaptionValueRow {
  readonly type: keyof typeof CAPTION_VALUE_PREFIXES
  readonly value: string | undefined
}

export interface CaptionContent {
  readonly measurementScale?: MeasurementScale
  readonly captionSectionVisibilities?: CaptionSectionVisibility
  readonly captionLabel?: string | null
  readonly lengthValue?: number
  /** Asked only when the caption shows a value that depends on them. */
  readonly getPerimeterValue?: () => number | undefined
  readonly getAreaValue?: () => number | undefined
  readonly depthValue?: number
  readonly depthUnit?: UnitId
}

/**
 * The lines of a measurement's caption. A section that was never chosen shows its value as soon as it can be measured;
 * depths and perimeters must be asked for.
 */
export function getCaptionLines(content: CaptionContent): string[] {
  const { measurementScale: scale, captionSectionVisibilities: sections = {}, lengthValue, depthUnit } = content
  const depth = DEPTH_SECTIONS.some((section) => sections[section] === true) ? (content.depthValue ?? 0) : undefined
  const shows = (section: keyof CaptionSectionVisibility) => sections[section] !== false
  const showsPerimeter = sections.length === true || sections.perimeter === true
  const showsWallArea = shows('wallArea') && depth !== undefined
  const showsVolume = shows('volume') && depth !== undefined

  const area = shows('area') || showsVolume ? content.getAreaValue?.() : undefined
  const perimeter = showsPerimeter || showsWallArea ? content.getPerimeterValue?.() : undefined
  const baseLength = lengthValue ?? perimeter

  const rows: CaptionValueRow[] = []
  const add = (type: CaptionValueRow['type'], value: string) => rows.push({ type, value })
  if (scale && shows('length') && lengthValue !== undefined) add('Length', formatScale(scale, lengthValue))
  if (scale && showsPerimeter && perimeter !== undefined) add('Perimeter', formatScale(scale, perimeter))
  if (scale && shows('area') && area !== undefined) {
    add('Area', formatScale(squareUnits(decimalUnitScale(scale)), area))
  }
  if (depth !== undefined) {
    const scaledDepth = depthInScaleUnit(depth, depthUnit, scale)
    if (shows('depth')) add('Depth', formatDepth(depth, depthUnit, scale))
    if (scale && showsWallArea && baseLength !== undefined) {
      add('Wall Area', formatWallArea(baseLength, scaledDepth, scale))
    }
    if (scale && showsVolume && area !== undefined) {
      add('Volume', formatScale(cubicUnits(decimalUnitScale(scale)), area * scaledDepth))
    }
  }
  const label = shows('label') && content.captionLabel?.trim() ? content.captionLabel : undefined
  return buildCaptionLines(label, rows)
}

/** A single value needs no letter before it. */
function buildCaptionLines(label: string | undefined, rows: readonly CaptionValueRow[]): string[] {
  const present = rows.filter(({ value }) => value !== undefined)
  const values = present.map(({ type, value }) =>
    present.length > 1 ? `${CAPTION_VALUE_PREFIXES[type]} = ${value}` : `${value}`,
  )
  return label === undefined ? values : [label, ...values]
}

export interface CaptionBox {
  readonly width: number
  readonly height: number
}

const NO_BOX: CaptionBox = Object.freeze({ width: 0, height: 0 })

export function measureCaptionBox(lines: readonly string[], fontSize: number): CaptionBox {
  const measure = textMeasurer(fontSize, DEFAULT_FONT_FAMILY)
  const textWidth = Math.max(0, ...lines.map((line) => measure(line).width))
  if (textWidth === 0) return NO_BOX
  return {
    width: textWidth + CAPTION_WIDTH_PADDING * fontSize,
    height: TEXT_LAYOUT_OPTIONS.getLineHeight(fontSize) * lines.length + CAPTION_HEIGHT_PADDING * fontSize,
  }
}

/** The baseline of a caption's first line, from the middle of its box downwards. */
export function captionFirstLine(lineCount: number, boxHeight: number, fontSize: number): number {
  const textHeight = TEXT_LAYOUT_OPTIONS.getLineHeight(fontSize) * Math.max(1, lineCount)
  return TEXT_LAYOUT_OPTIONS.getBaseLine(fontSize) - textHeight / 2 + Math.max(boxHeight - textHeight, 0) / 4
}

/** The gap between a line and the caption above it. */
export const captionMargin = (fontSize: number): number => (fontSize * CAPTION_HEIGHT_PADDING) / 2

/** The stem by which a caption is turned: 32 pixels long on the screen, within limits on the page. */
export const captionStemLength = (zoom: number): number => clamp(32 / zoom, 2, 16)
