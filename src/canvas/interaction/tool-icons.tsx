import { type ReactElement, useId } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { getTool, type ToolDefinition } from '@/annotations/tool-catalogue'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { isVisibleColor, shadeColor } from '@/core/values/colors'
import { isToolDrawingName, ToolDrawing, type ToolDrawingProps } from '@/ui/icons/tool-drawing'
import { isSwallowed } from '@/ui/kit/seen-color'
import { useThemeClass } from '@/ui/kit/theme-class'
import { selectToolRecord } from '../toolbox/current-tool'
import { strokeAsFill } from './new-annotations'

export const TOOL_ICON_SIZE = 18
export const TOOL_TILE_SIZE = 52

type Tool = Pick<ToolDefinition, 'name'> & Partial<ToolDefinition>

// ---- colours ----

const DARK_LETTER = '#3E4554'

const visible = (color: string | null | undefined, opacity = 1) =>
  isVisibleColor(color) && opacity > 0 ? color : undefined

/** What the tool would draw with now. Pens draw filled outlines, so line and fill have one colour. */
function drawnColors(tool: Tool) {
  const isPen = tool.type === 'ink' || tool.type === 'tape'
  const ink = isPen ? visible(strokeAsFill(tool).fill) : undefined
  return {
    isPen,
    fill: ink ?? visible(tool.fill, tool.fillOpacity),
    stroke: ink ?? visible(tool.stroke, tool.strokeOpacity),
  }
}

interface ColorRequest {
  /** Shows the fill alone, between neutral lines. */
  readonly fill?: boolean
  /** Shows the line alone. */
  readonly stroke?: boolean
  /** For lines and fill, instead of the tool's own. */
  readonly color?: string
}

/** The colours of a tool in hand. What is left out is drawn in the neutral tones of the place where the icon stands. */
export function toolIconColors(tool: Tool, request: ColorRequest = {}) {
  const drawn = drawnColors(tool)
  const fill = request.color ?? (request.stroke && !drawn.isPen ? undefined : drawn.fill)
  const stroke = request.color ?? (request.fill ? undefined : drawn.stroke)
  const ground = stroke ?? fill
  return {
    fill: fill ?? 'none',
    stroke,
    contrast: ground?.startsWith('#') ? shadeColor(ground) : undefined,
    text: tool.name === 'textHighlight' ? DARK_LETTER : tool.type === 'text' ? stroke : undefined,
  }
}

// ---- icons ----

type DrawingProps = Omit<ToolDrawingProps, 'name'>

/** The drawing of a tool alone; nothing for an unknown one. */
export const ToolGlyph = ({ name, ...props }: DrawingProps & { readonly name: string }) =>
  isToolDrawingName(name) ? <ToolDrawing name={name} {...props} /> : null

/** Small squares, as they stand for "see-through" everywhere. */
function EmptyFillPattern({ id, size }: { id: string; size: number }) {
  const cell = size / 2.5
  return (
    <svg aria-hidden width={0} height={0} className="pointer-events-none absolute">
      <pattern id={id} width={cell} height={cell} patternUnits="userSpaceOnUse">
        <path d={`M0 0H${cell / 2}V${cell}H${cell}V${cell / 2}H0Z`} fill="currentColor" />
      </pattern>
    </svg>
  )
}

interface ToolIconViewProps extends Omit<DrawingProps, 'fill' | 'stroke' | 'color'>, ColorRequest {
  readonly tool: Tool
  /** At rest, a tool shows no colours of its own. */
  readonly disabled?: boolean
  readonly size?: number
}

function ToolIconView({ tool, fill, stroke, color, disabled, size = TOOL_ICON_SIZE, ...props }: ToolIconViewProps) {
  const patternId = useId()
  const theme = useThemeClass()
  const colors: Partial<ReturnType<typeof toolIconColors>> = disabled
    ? {}
    : toolIconColors(tool, { fill, stroke, color })
  const isEmpty = fill && colors.fill === 'none'
  const emptyFill = isEmpty && { fill: `url(#${patternId})`, fillOpacity: 0.5 }
  return (
    <>
      {isEmpty && <EmptyFillPattern id={patternId} size={size} />}
      <ToolGlyph
        name={tool.name}
        width={size}
        {...colors}
        {...emptyFill}
        edged={isSwallowed(colors.stroke, theme)}
        {...props}
      />
    </>
  )
}

type AnyToolIconProps = Omit<ToolIconViewProps, 'tool'>

/** The icon of a tool with the settings that the user gave it. */
function StoreToolIcon({ toolId, ...props }: AnyToolIconProps & { readonly toolId: string }) {
  const tool = useStoreSelector((state) => selectToolRecord(state, toolId) ?? getTool(toolId))
  if (tool) return <ToolIconView tool={tool} {...props} />
  console.warn(`No tool found for toolId ${toolId}`)
  return null
}

export function ToolIcon({
  toolId,
  tool,
  ...props
}: AnyToolIconProps & { readonly toolId?: string | null; readonly tool?: Tool | null }) {
  if (tool) return <ToolIconView tool={tool} {...props} />
  return toolId ? <StoreToolIcon toolId={toolId} {...props} /> : null
}

// ---- as a cursor ----

/** Later, for a component may ask for this while React is drawing. */
const renderToHtml = (element: ReactElement): Promise<string> =>
  new Promise((resolve) => {
    setTimeout(() => {
      const container = document.createElement('div')
      const root = createRoot(container)
      flushSync(() => root.render(element))
      resolve(container.innerHTML)
      root.unmount()
    })
  })

type IconFunction<Props> = (state: RootState, props: Props) => ReactElement

/** What the pointer carries over the page. Paper is bright in both themes, so the icon is, too. */
export function renderToolCursorIcon<Props>(
  toolOrIcon: Tool | IconFunction<Props>,
  state: RootState,
  props: Props,
): { readonly icon: Promise<string> } {
  if (typeof toolOrIcon === 'function') return { icon: renderToHtml(toolOrIcon(state, props)) }
  return { icon: renderToHtml(<ToolIconView tool={toolOrIcon} style={{ color: DARK_LETTER }} />) }
}
