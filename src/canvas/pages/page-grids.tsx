import { type CSSProperties, type ElementType, type ReactNode, useId, useMemo } from 'react'
import { type BackgroundStroke, drawPageBackground, type PageBounds } from '@/annotations/page-backgrounds'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { normalizeQuarterTurns, type QuarterTurns } from '@/core/geometry/angles'
import {
  composeMatrices,
  type Matrix2D,
  quarterTurnMatrix,
  toCssMatrix,
  translationMatrix,
} from '@/core/geometry/matrices'
import { pathToString, rectToPath } from '@/core/geometry/path-commands'
import { useStoreSelector } from '@/core/store/access'
import type { PageBackground } from '@/documents/store/page-records'
import { getGrid } from '@/documents/store/viewer-state'
import { Graphics } from '../graphics/graphics'

type TemplateName = string | null | undefined

/** The page that previews stand for, in points. */
const A4_PAGE_SIZE = { width: 595, height: 842 } as const

const boundsWithin = (width: number, height: number, margin: number): PageBounds => ({
  xMin: margin,
  yMin: margin,
  xMax: width - margin,
  yMax: height - margin,
})

function collectStrokes(grid: TemplateName, bounds: PageBounds, scale?: number): readonly BackgroundStroke[] {
  const strokes: BackgroundStroke[] = []
  drawPageBackground({ stroke: (stroke) => strokes.push(stroke) }, grid, bounds, scale)
  return strokes
}

interface GridSheetProps {
  readonly grid: TemplateName
  /** The sheet's own size; the drawing is stretched to `width` and `height`. */
  readonly sheetWidth: number
  readonly sheetHeight: number
  readonly width?: number
  readonly height?: number
  readonly margin?: number
  readonly scale?: number
  /** Keeps lines readable where the sheet is shown small; dense patterns get thinner ones. */
  readonly lineWidthRatio?: number
  readonly style?: CSSProperties
}

/** A pattern of lines on a sheet. It is one or two paths, however fine it is, and grows with the page around it. */
function GridSheet({
  grid,
  sheetWidth,
  sheetHeight,
  width = sheetWidth,
  height = sheetHeight,
  margin = 0,
  scale,
  lineWidthRatio,
  style,
}: GridSheetProps) {
  const clipId = useId()
  const { xMin, yMin, xMax, yMax } = boundsWithin(sheetWidth, sheetHeight, margin)
  const paths = useMemo(
    () =>
      collectStrokes(grid, { xMin, yMin, xMax, yMax }, scale).map((stroke) => ({
        ...stroke,
        text: pathToString(stroke.path),
      })),
    [grid, xMin, yMin, xMax, yMax, scale],
  )
  return (
    <svg
      aria-hidden="true"
      fill="none"
      width={width}
      height={height}
      viewBox={`0 0 ${sheetWidth} ${sheetHeight}`}
      style={style}
    >
      <clipPath id={clipId}>
        <path d={pathToString(rectToPath({ left: xMin, top: yMin, right: xMax, bottom: yMax }))} />
      </clipPath>
      {paths.map(({ text, color, width: lineWidth = 1, density = 1, lineCap, bounds }) => (
        <path
          key={text}
          d={text}
          stroke={color}
          strokeWidth={lineWidth * (lineWidthRatio === undefined ? 1 : lineWidthRatio / density)}
          strokeLinecap={lineCap}
          clipPath={bounds && `url(#${clipId})`}
        />
      ))}
    </svg>
  )
}

interface GridProps {
  readonly grid: TemplateName
  readonly dimensions: Pick<PageDimensions, 'width' | 'height'>
  readonly turns?: QuarterTurns
  readonly margin?: number
  /** Where the pattern lies on the page. */
  readonly innerTransform?: Matrix2D
  /** A group in the space of the displayed page. */
  readonly as?: ElementType
  readonly children?: ReactNode
}

/** A pattern at the page's own size, for the page's graphics. */
function Grid({
  grid,
  dimensions: { width, height },
  turns = 0,
  margin,
  innerTransform,
  as: Group = Graphics.Absolute,
  children,
}: GridProps) {
  if (!grid) return null
  const isTurned = turns % 2 !== 0
  return (
    <Group>
      {children}
      <g transform={innerTransform && toCssMatrix(innerTransform)}>
        <GridSheet
          grid={grid}
          sheetWidth={isTurned ? height : width}
          sheetHeight={isTurned ? width : height}
          margin={margin}
        />
      </g>
    </Group>
  )
}

/** The grid that the reader laid over all pages. */
export function PageGridOverlay(props: Omit<GridProps, 'grid'>) {
  return <Grid {...props} grid={useStoreSelector(getGrid)} />
}

interface PageExtensionProps {
  readonly dimensions: PageDimensions
  readonly background: PageBackground
  readonly as?: ElementType
}

/** The sheet around a PDF page that was put on a larger one. */
export function PageExtension({ dimensions, background, as }: PageExtensionProps) {
  if (!dimensions.innerDimensions) return null
  const { width, height } = dimensions
  const turns = normalizeQuarterTurns(dimensions.turns + (background.turns ?? 0))
  const [sheetWidth, sheetHeight] = turns % 2 === 0 ? [width, height] : [height, width]
  const innerTransform = composeMatrices(
    translationMatrix((width - sheetWidth) / 2, (height - sheetHeight) / 2),
    quarterTurnMatrix(turns, { x: width / 2, y: height / 2 }),
  )
  return (
    <Grid
      grid={background.standardTemplate}
      dimensions={dimensions}
      turns={turns}
      innerTransform={innerTransform}
      as={as}
    >
      <rect width="100%" height="100%" fill={background.color ?? 'white'} fillOpacity={background.opacity ?? 1} />
    </Grid>
  )
}

interface PreviewOptions {
  /** How much larger than life the pattern is shown. */
  readonly scale?: number
  readonly lineWidthScale?: number
}

interface GridPreviewProps extends PreviewOptions {
  readonly grid: TemplateName
  readonly width: number
  readonly height: number
  readonly margin?: number
  readonly style?: CSSProperties
}

/** The corner of an A4 page with the pattern, shrunk into a box. */
export function GridPreview({ grid, width, height, margin, scale = 2, lineWidthScale = 3, style }: GridPreviewProps) {
  const sheetWidth = (width > height ? A4_PAGE_SIZE.height : A4_PAGE_SIZE.width) / scale
  const sheetHeight = (width < height ? A4_PAGE_SIZE.height : A4_PAGE_SIZE.width) / scale
  return (
    <GridSheet
      grid={grid}
      width={width}
      height={height}
      sheetWidth={sheetWidth}
      sheetHeight={sheetHeight}
      margin={margin}
      scale={1 / scale}
      lineWidthRatio={sheetWidth / width / lineWidthScale}
      style={style}
    />
  )
}

const GRID_VIEW_OPTIONS: PreviewOptions = { scale: 1.2, lineWidthScale: 2 }

interface GridViewProps {
  readonly grid: TemplateName
  readonly width?: number
  readonly orientation?: 'portrait' | 'landscape'
  readonly margin?: number
  readonly renderOptions?: PreviewOptions
  readonly className?: string
  readonly style?: CSSProperties
  readonly children?: ReactNode
}

/** A small blank page with a pattern. It turns in place when its orientation changes. */
export function GridView({
  grid,
  width = 100,
  orientation = 'portrait',
  margin,
  renderOptions = GRID_VIEW_OPTIONS,
  className,
  style,
  children,
}: GridViewProps) {
  const height = (width * A4_PAGE_SIZE.height) / A4_PAGE_SIZE.width
  const isLandscape = orientation === 'landscape'
  const [sheetWidth, sheetHeight] = isLandscape ? [height, width] : [width, height]
  const transition = 'rotate 250ms ease-in-out'
  return (
    <div
      className={className}
      style={{ position: 'relative', width, height, rotate: isLandscape ? '-90deg' : '0deg', transition, ...style }}
    >
      <div
        style={{
          position: 'absolute',
          left: (width - sheetWidth) / 2,
          top: (height - sheetHeight) / 2,
          width: sheetWidth,
          height: sheetHeight,
          rotate: isLandscape ? '90deg' : '0deg',
          transition,
        }}
      >
        <GridPreview
          grid={grid}
          width={sheetWidth}
          height={sheetHeight}
          margin={margin}
          {...renderOptions}
          style={{ position: 'absolute', inset: 0 }}
        />
        {children}
      </div>
    </div>
  )
}
