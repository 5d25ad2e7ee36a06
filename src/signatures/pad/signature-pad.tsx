import { type ReactNode, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { type PageDimensions, pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { Graphics } from '@/canvas/graphics/graphics'
import { INK_DRAG, useInkHost } from '@/canvas/tools/ink/ink-tool'
import { beginLiveStroke } from '@/canvas/tools/ink/live-ink'
import { Playground, useDragAndDrop, usePointerSurface, useStream } from '@/canvas/viewport/pointer-surface/playground'
import { ViewportContext } from '@/canvas/viewport/viewport-context'
import { type Path, pathToString } from '@/core/geometry/path-commands'
import { polygonsToPath } from '@/core/geometry/polygons'
import { cx } from '@/ui/style/class-names'

interface PenProps {
  readonly color: string
  /** Of the next stroke */
  readonly strokeWidth: number
  /** With the outline of what was drawn; y grows upwards. */
  readonly onStroke: (outline: Path) => void
}

interface SignaturePadProps extends PenProps {
  readonly strokes: readonly Path[]
  readonly width: number
  readonly height: number
  /** Drawn over the pad; what would be in the way goes while a stroke is drawn. */
  readonly renderDrawing?: (isDrawing: boolean) => ReactNode
  readonly className?: string
}

interface PadPenProps extends PenProps {
  readonly dimensions: PageDimensions
  readonly onDrawing: (isDrawing: boolean) => void
}

const LEFT_BUTTON = 0

/** The pen of the pages, on a page that is only this large and is kept nowhere */
function PadPen({ dimensions, color, strokeWidth, onStroke, onDrawing }: PadPenProps) {
  const surface = usePointerSurface({ dimensions, forceAllowTouch: true })
  const tool = useMemo(
    () => ({
      ...TOOL_CATALOGUE.ink,
      fill: color,
      fillOpacity: 1,
      strokeOpacity: 0,
      strokeWidth,
      penType: 'variable' as const,
    }),
    [color, strokeWidth],
  )
  const host = useInkHost(
    { page: { dimensions }, tool, viewport: null },
    // It is on the pad before the drawing is taken away: nothing flickers.
    { onInkEnd: (outline) => flushSync(() => onStroke(polygonsToPath(outline, undefined, true))) },
  )
  useStream(surface.isDragging$, onDrawing)
  useDragAndDrop(
    surface,
    ({ event }) =>
      event instanceof PointerEvent && event.button === LEFT_BUTTON
        ? beginLiveStroke(surface, event, host.current)
        : undefined,
    INK_DRAG,
  )
  return <Playground surface={surface} dimensions={dimensions} noCustomCursor="crosshair" />
}

/** White paper to sign on with a finger, a pen or the mouse */
export function SignaturePad({ strokes, width, height, renderDrawing, className, ...pen }: SignaturePadProps) {
  const [isDrawing, setIsDrawing] = useState(false)
  const dimensions = useMemo(() => pageDimensionsFromCrop([0, height, width, 0], 0), [width, height])
  return (
    <div
      role="application"
      aria-label="Sign here"
      className={cx('relative touch-none overflow-hidden bg-white select-none', className)}
      style={{ width, height }}
    >
      {strokes.length === 0 && !isDrawing && (
        <div
          aria-hidden
          className="absolute inset-x-[12.5%] top-[max(18%,4rem)] border-b-2 border-dashed border-[#DEDEE1] pb-1 text-center leading-tight font-semibold text-[#DEDEE1]"
          style={{ fontSize: Math.min(width / 7.5, 64) }}
        >
          Sign here
        </div>
      )}
      <ViewportContext value={null}>
        <Graphics dimensions={dimensions} className="absolute">
          {strokes.map((outline, index) => (
            // Strokes are only added, and taken away all at once.
            // biome-ignore lint/suspicious/noArrayIndexKey: a stroke is its place
            <path key={index} d={pathToString(outline)} fill={pen.color} />
          ))}
          <PadPen dimensions={dimensions} onDrawing={setIsDrawing} {...pen} />
        </Graphics>
      </ViewportContext>
      {renderDrawing?.(isDrawing)}
    </div>
  )
}
