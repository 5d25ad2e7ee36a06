import type { CSSProperties, SVGProps } from 'react'
import type { CatalogueToolId } from '@/annotations/tool-catalogue'
import toolDrawings from './tool-drawings.json'

/** Every tool has one: without it, its button would be empty. */
const drawings = toolDrawings satisfies Readonly<Record<CatalogueToolId, unknown>>

export type ToolDrawingName = keyof typeof drawings

export interface ToolDrawingProps extends Omit<SVGProps<SVGSVGElement>, 'name' | 'fill' | 'stroke' | 'fillOpacity'> {
  name: ToolDrawingName
  /** What the tool will draw with; a colour left out is taken from the surroundings. */
  fill?: string
  stroke?: string
  fillOpacity?: number
  /** Neutral lines, and a letter that stands on a filled block */
  text?: string
  contrast?: string
  /** Draws a thin edge in the text's colour around what is coloured: black ink can't be seen on a dark toolbar. */
  edged?: boolean
}

const INK = 'var(--tool-stroke, currentColor)'
/** A tool at rest is filled in the tone of the surfaces around it. */
const TINT = 'var(--tool-fill, rgb(var(--back-400)))'
const TINT_OPACITY = 'var(--tool-fill-opacity, 1)'

/** The colour slots that the parts of a drawing take. */
const SLOTS: Record<string, SVGProps<SVGPathElement>> = {
  stroke: { stroke: INK },
  fill: { fill: TINT, fillOpacity: TINT_OPACITY },
  fillStroke: { fill: TINT, fillOpacity: TINT_OPACITY, stroke: INK },
  fillLine: { stroke: 'var(--tool-fill, currentColor)' },
  dot: { fill: INK },
  text: { stroke: 'var(--tool-text, currentColor)' },
  contrast: { stroke: 'var(--tool-contrast, currentColor)' },
}

/** Widths of the edge behind the coloured slots: it looks out by a unit on each side. */
const EDGES: Record<string, number> = { stroke: 4, fillStroke: 4, fillLine: 4, fill: 2, dot: 2 }

export function isToolDrawingName(name: string): name is ToolDrawingName {
  return Object.hasOwn(drawings, name)
}

/** A tool in small, in the colours that it will draw with. */
export function ToolDrawing({
  name,
  width = 18,
  fill,
  stroke,
  fillOpacity,
  text,
  contrast,
  edged = false,
  style,
  ...rest
}: ToolDrawingProps) {
  const slots = {
    '--tool-fill': fill,
    '--tool-stroke': stroke,
    '--tool-fill-opacity': fillOpacity,
    '--tool-text': text,
    '--tool-contrast': contrast,
  }
  return (
    <svg
      viewBox="0 0 24 24"
      width={width}
      height={width}
      fill="none"
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
      style={{ ...(slots as CSSProperties), ...style }}
      {...rest}
    >
      {edged &&
        drawings[name].map(
          ([slot = '', path]) =>
            EDGES[slot] && <path key={`edge${path}`} d={path} stroke="currentColor" strokeWidth={EDGES[slot]} />,
        )}
      {drawings[name].map(([slot = '', path]) => (
        <path key={path} d={path} {...SLOTS[slot]} />
      ))}
    </svg>
  )
}
