import { getCalloutLineWidth } from '@/annotations/appearance'
import { inkStrokeOutline } from '@/annotations/geometry/ink-outline'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import type { AnnotationRecord } from '@/annotations/records'
import { TEXT_LAYOUT_OPTIONS } from '@/annotations/text-layout'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { type AnnotationType, isAnnotationType } from '@/annotations/vocabulary'
import { strokeAsFill } from '@/canvas/interaction/new-annotations'
import { inkStrokeShape } from '@/canvas/tools/ink/pen-shape'
import { composeMatrices, type Matrix2D, scaleMatrix, translationMatrix } from '@/core/geometry/matrices'
import { type PathCommand, parseSvgPath } from '@/core/geometry/path-commands'
import { polygonsToPath } from '@/core/geometry/polygons'
import type { EdgeRect } from '@/core/geometry/rectangles'
import { clamp, logMapRange, mapRange } from '@/core/values/numbers'
import { type PenSample, SAMPLE_INK_STROKE } from './sample-stroke'

// Samples lie in a square of 100 × 100 points, with y growing upwards as on pages.

type Shape = Partial<AnnotationRecord>
/** `width` is the tool's line in 32 points. */
type SampleShape = (width: number, tool: ToolDefinition) => Shape

const drawn = (path: string): Shape => ({ geometry: parseSvgPath(path) })

/** At this width the sample is as wide as it gets. */
const WIDEST = 25 / 13

const CENTRE = { x: 50, y: 50 }
const SHORT_LINE = [
  { x: 30, y: 50, pressure: 1 },
  { x: 70, y: 50, pressure: 1 },
]
const LONG_LINE = [
  { x: 0, y: 51, pressure: 1 },
  { x: 100, y: 49, pressure: 1 },
]

/** A pen whose width follows the hand swells under pressure. */
const swelling = (pressure: number) => 0.3 + clamp(0.5 + mapRange(pressure, 0, 1, -1.2, 1), 0.2, 1)

export function buildPreviewInkStroke(
  width: number,
  tool: ToolDefinition,
  samples: readonly PenSample[],
  matrix: Matrix2D,
): PathCommand[] {
  const strokeWidth = logMapRange(width, 0, WIDEST, 3, 16)
  const shape = inkStrokeShape({ ...tool, strokeWidth }, 1, tool.type === 'tape' ? 'tape' : undefined)
  const isEven = shape.minRadius === 1
  const points = samples.map(({ x, y, pressure }) => ({ x, y, radius: isEven ? 1 : swelling(pressure) }))
  return polygonsToPath(inkStrokeOutline(points, shape), matrix)
}

function ink(width: number, tool: ToolDefinition): Shape {
  const style = strokeAsFill({ ...tool, strokeWidth: tool.strokeWidth ?? 1 } as Shape)
  const geometry = tool.blendMode
    ? buildPreviewInkStroke(width, tool, LONG_LINE, scaleMatrix(1.5, -1.5, CENTRE))
    : buildPreviewInkStroke(
        width,
        tool,
        SAMPLE_INK_STROKE,
        composeMatrices(scaleMatrix(0.55, -0.5), translationMatrix(-100, 265)),
      )
  return { ...style, geometry }
}

const MARKED_WORDS: Shape = { ...drawn('M-20,62 L120,62 L120,38 L-20,38 Z'), strokeWidth: 2 }
const markedWords: SampleShape = () => MARKED_WORDS
const ZIGZAG = drawn('M-5,65 L30,35 L70,65 L105,35')
const zigzag = (width: number): Shape => ({ ...ZIGZAG, strokeWidth: 2 + 2.2 * width })
const CLOUD = drawn('M20,70 L80,70 L80,30 L20,30 Z')
const RECTANGLE = drawn('M15,75 L85,75 L85,25 L15,25 Z')

const DIAGONAL = drawn('M20,80 L80,20')
const diagonal: SampleShape = () => DIAGONAL

/** Around a line of text in the middle, so that its border is seen on all sides */
function boxOfLine(fontSize: number): EdgeRect {
  const height = TEXT_LAYOUT_OPTIONS.getLineHeight(fontSize)
  return { left: -50, right: 150, top: CENTRE.y - height / 2, bottom: CENTRE.y + height / 2 }
}

const SHAPES: Readonly<Record<AnnotationType, SampleShape>> = {
  rectangle: (_width, { borderStyle }) => (borderStyle ? CLOUD : RECTANGLE),
  line: () => drawn('M0,50 L100,50'),
  polygon: () => drawn('M50,75 L85,65 L85,35 L50,25 L15,35 L15,65 Z'),
  length: (width, { hasDefaultLeaderLength }) => ({
    ...drawn('M-10,45 L110,45'),
    matrix: translationMatrix(0, hasDefaultLeaderLength === false ? 0 : -10),
    strokeWidth: 1 + 3 * width,
    scale: METRIC_IDENTITY,
    lengthOffset: hasDefaultLeaderLength === false ? 0 : 16,
  }),
  area: () => ({ ...drawn('M23,80 L95,80 L95,40 L77,20 L5,20 L5,60 Z'), scale: METRIC_IDENTITY }),
  rectangleArea: (width) => ({
    ...drawn('M15,36 L85,36 L85,80 L15,80 Z'),
    strokeWidth: 2.5 + 5 * width,
    scale: METRIC_IDENTITY,
  }),
  ellipse: () => drawn('M50,25 C110,25,110,75,50,75 C-10,75,-10,25,50,25 Z'),
  cloud: () => CLOUD,
  ink,
  text: (width, { tertiaryColor, tertiaryOpacity, tertiarySize }) => ({
    bounds: boxOfLine(6 + 18 * width),
    horizontalAlignment: 'Center',
    strokeWidth: 6 + 18 * width,
    content: 'Sample Text',
    geometry: [],
    version: 3,
    ...(tertiaryColor !== undefined && { tertiaryColor }),
    ...(tertiaryOpacity !== undefined && { tertiaryOpacity }),
    ...(tertiarySize !== undefined && { tertiarySize }),
  }),
  callout: (width, { strokeWidth = 0, stroke, strokeOpacity, tertiaryColor, tertiaryOpacity, tertiarySize }) => ({
    ...drawn('M85,20 L50,34 L8,75 L92,45'),
    strokeWidth: 11 + 10 * width,
    content: ' Callout',
    version: 2,
    tertiaryColor: tertiaryColor ?? stroke ?? null,
    tertiaryOpacity: tertiaryOpacity ?? strokeOpacity ?? 1,
    tertiarySize: getCalloutLineWidth(strokeWidth, tertiarySize),
  }),
  textStrike: markedWords,
  textSquiggly: markedWords,
  textHighlight: markedWords,
  textUnderline: markedWords,
  hyperlink: () => drawn('M-40,30 L138,30 L138,70 L-40,70 Z'),
  polyLine: zigzag,
  polyLength: (width) => ({ ...zigzag(width), scale: METRIC_IDENTITY }),
  tape: (width, tool) => ({
    geometry: buildPreviewInkStroke(2 * width, tool, SHORT_LINE, scaleMatrix(1.333, -1.333, CENTRE)),
  }),
  note: diagonal,
  image: diagonal,
  snapshot: diagonal,
  stamp: diagonal,
  documentReference: diagonal,
  documentDereference: diagonal,
}

/** What a sample of the tool looks like, beside the tool's own style */
export const previewShape: SampleShape = (width, tool) =>
  (isAnnotationType(tool.type) ? SHAPES[tool.type] : diagonal)(width, tool)
