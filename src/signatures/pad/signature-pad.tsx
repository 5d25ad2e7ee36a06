import { type ReactNode, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { type PageDimensions, pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { Graphics } from '@/canvas/graphics/graphics'
import { INK_DRAG, useInkHost } from '@/canvas/tools/ink/ink-tool'
import { beginLiveStroke } from '@/canvas/tools/ink/live-ink'
import { Playground, useDragAndDrop, usePointerSurface, useStream } from '@/canvas/viewport/pointer-surface/playground'
import { ViewportContext } from '@/canvas/viewport/viewport-context'
import { type Path, pathToString, transformPath } from '@/core/geometry/path-commands'
import { polygonsToPath } from '@/core/geometry/polygons'
import { cx } from '@/ui/style/class-names'

interface PadSize {
  readonly width: number
  readonly height: number
}

export interface Drawing {
  /** Their outlines; y grows upwards. */
  readonly strokes: readonly Path[]
  /** The pad that they lie on */
  readonly pad?: PadSize
}

export const NO_DRAWING: Drawing = { strokes: [] }

/** The strokes on a pad that has another size by now, smaller if need be: whatever is sent can be seen. */
function strokesOn({ strokes, pad }: Drawing, { width, height }: PadSize): readonly Path[] {
  if (!pad || (pad.width === width && pad.height === height)) return strokes
  const scale = Math.min(1, width / pad.width, height / pad.height)
  const [left, bottom] = [(width - scale * pad.width) / 2, (height - scale * pad.height) / 2]
  return strokes.map((outline) => transformPath(outline, [scale, 0, 0, scale, left, bottom]))
}

interface PenProps {
  readonly color: string
  /** Of the next stroke */
  readonly strokeWidth: number
}

interface SignaturePadProps extends PenProps, PadSize {
  readonly drawing: Drawing
  /** The next stroke may begin before the last one has its outline, so each is added to whatever is there by then. */
  readonly onDraw: (add: (before: Drawing) => Drawing) => void
  /** Drawn over the pad; what would be in the way goes while a stroke is drawn. */
  readonly renderDrawing?: (isDrawing: boolean) => ReactNode
  readonly className?: string
}

interface PadPenProps extends PenProps {
  readonly dimensions: PageDimensions
  readonly onStroke: (outline: Path) => void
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
export function SignaturePad(props: SignaturePadProps) {
  const { drawing, onDraw, width, height, renderDrawing, className, ...pen } = props
  const [isDrawing, setIsDrawing] = useState(false)
  const strokes = useMemo(() => strokesOn(drawing, { width, height }), [drawing, width, height])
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
          <PadPen
            dimensions={dimensions}
            onStroke={(outline) =>
              onDraw((before) => ({
                strokes: [...strokesOn(before, { width, height }), outline],
                pad: { width, height },
              }))
            }
            onDrawing={setIsDrawing}
            {...pen}
          />
        </Graphics>
      </ViewportContext>
      {renderDrawing?.(isDrawing)}
    </div>
  )
}
