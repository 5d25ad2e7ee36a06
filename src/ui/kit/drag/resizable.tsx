import { autoUpdate, computePosition, hide, offset as offsetBy, size } from '@floating-ui/react'
import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type RefObject,
  useContext,
  useEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { useMergedRefs } from '@/core/hooks/refs'
import { useLatestRef } from '@/core/hooks/values'
import { cx } from '../../style/class-names'
import { useAppRoot } from '../app-root'
import { type Displacement, type DragCallback, type DragCallbacks, Draggable } from './draggable'

/** CSS lengths in pixels; a side that nobody has changed is absent. */
export interface BoxSize {
  width?: string
  height?: string
}

interface ResizableBox {
  element: RefObject<HTMLDivElement | null>
  size: BoxSize
  setSize: (size: { x?: number; y?: number }) => void
}

const ResizableContext = createContext<ResizableBox | null>(null)

interface ResizableContainerProps extends ComponentProps<'div'> {
  initialDimensions?: BoxSize
  /** Called with the new size after every change; keep it from there. */
  onDimensionsChange?: (size: BoxSize) => void
}

function createBox(element: ResizableBox['element'], initial: BoxSize, tell: (size: BoxSize) => void): ResizableBox {
  const boxSize = { ...initial }
  return {
    element,
    size: boxSize,
    // Written straight to the element: what is in the box need not be drawn again for every pixel.
    setSize({ x, y }) {
      if (x !== undefined) boxSize.width = `${x}px`
      if (y !== undefined) boxSize.height = `${y}px`
      if (element.current) Object.assign(element.current.style, boxSize)
      tell({ ...boxSize })
    },
  }
}

function Container({ initialDimensions = {}, onDimensionsChange, style, ref, ...rest }: ResizableContainerProps) {
  const element = useRef<HTMLDivElement>(null)
  const latestListener = useLatestRef(onDimensionsChange)
  const [box] = useState(() => createBox(element, initialDimensions, (next) => latestListener.current?.(next)))
  return (
    <ResizableContext value={box}>
      <div data-resizable ref={useMergedRefs(element, ref)} style={{ ...style, ...box.size }} {...rest} />
    </ResizableContext>
  )
}
Container.displayName = 'Resizable.Container'

type Side = 'left' | 'right' | 'top' | 'bottom'

interface ResizableHandleProps extends Omit<ComponentProps<'div'>, keyof DragCallbacks>, DragCallbacks {
  side: Side
  /** Pixels between the box and its handle */
  offset?: number
}

/** Keeps the handle beside its box, as long as the box's edge. */
function useHandlePosition(box: ResizableBox, handle: HTMLElement | null, side: Side, offset = 0) {
  const isHorizontal = side === 'left' || side === 'right'
  useEffect(() => {
    const container = box.element.current
    if (!container || !handle) return
    const middleware = [
      offsetBy(offset),
      size({
        apply({ rects: { reference } }) {
          handle.style[isHorizontal ? 'height' : 'width'] = `${reference[isHorizontal ? 'height' : 'width']}px`
          handle.ariaValueNow = String(Math.round(reference[isHorizontal ? 'width' : 'height']))
        },
      }),
      hide(),
    ]
    const options = { placement: side, strategy: 'fixed', middleware } as const
    return autoUpdate(container, handle, async () => {
      const { x, y, middlewareData } = await computePosition(container, handle, options)
      // The handle of a box that is scrolled away would lie over what is there instead.
      const visibility = middlewareData.hide?.referenceHidden ? 'hidden' : ''
      Object.assign(handle.style, { left: `${x}px`, top: `${y}px`, visibility })
    })
  }, [box, handle, side, offset, isHorizontal])
}

const LOOKS = {
  horizontal: {
    strip: 'w-2 cursor-ew-resize justify-center active:cursor-ew-resize',
    line: 'h-full w-0 group-hover:w-1 group-focus-visible:w-1 group-active:w-1',
  },
  vertical: {
    strip: 'h-2 cursor-ns-resize flex-col justify-center active:cursor-ns-resize',
    line: 'h-0 w-full group-hover:h-1 group-focus-visible:h-1 group-active:h-1',
  },
}
/** Half the strip's thickness, so that it lies over the edge. */
const STRADDLE = {
  left: 'translate-x-1/2',
  right: '-translate-x-1/2',
  top: 'translate-y-1/2',
  bottom: '-translate-y-1/2',
}

/** Pixels that an arrow key moves the edge by */
const KEY_STEP = 16
const ARROWS: Record<string, Displacement> = {
  ArrowLeft: { x: -KEY_STEP, y: 0 },
  ArrowRight: { x: KEY_STEP, y: 0 },
  ArrowUp: { x: 0, y: -KEY_STEP },
  ArrowDown: { x: 0, y: KEY_STEP },
}

function Handle({ side, offset, onDragStart, onDragMove, onDragEnd, className, ...rest }: ResizableHandleProps) {
  const box = useContext(ResizableContext)
  if (!box) throw new Error('Resizable.Handle must be used within <Resizable.Container />')
  const [handle, setHandle] = useState<HTMLElement | null>(null)
  useHandlePosition(box, handle, side, offset)
  const root = useAppRoot()
  const startSize = useRef<{ width: number; height: number }>(null)
  const isHorizontal = side === 'left' || side === 'right'
  const look = LOOKS[isHorizontal ? 'horizontal' : 'vertical']

  const callFirst =
    (callback: DragCallback | undefined, then: (...args: Parameters<DragCallback>) => void): DragCallback =>
    (...args) => {
      callback?.(...args)
      if (!args[2].defaultPrevented) then(...args)
    }

  const sizeOfBox = () => box.element.current?.getBoundingClientRect() ?? null
  const moveEdge = (start: { width: number; height: number }, moved: Displacement) => {
    // Pulling outwards makes the box larger on every side.
    const outwards = side === 'left' || side === 'top' ? -1 : 1
    if (isHorizontal) box.setSize({ x: start.width + outwards * moved.x })
    else box.setSize({ y: start.height + outwards * moved.y })
  }
  function moveByKey(event: KeyboardEvent) {
    const moved = ARROWS[event.key]
    const start = sizeOfBox()
    if (!moved?.[isHorizontal ? 'x' : 'y'] || !start) return
    event.preventDefault()
    moveEdge(start, moved)
  }

  if (!root) return null
  return createPortal(
    <Draggable
      data-resizable-handle
      role="separator"
      aria-label="Resize"
      aria-orientation={isHorizontal ? 'vertical' : 'horizontal'}
      tabIndex={0}
      onKeyDown={moveByKey}
      ref={setHandle}
      className={cx('light group fixed z-10 flex select-none', look.strip, STRADDLE[side], className)}
      onDragStart={callFirst(onDragStart, () => {
        startSize.current = sizeOfBox()
      })}
      onDragMove={callFirst(onDragMove, (moved) => {
        if (startSize.current) moveEdge(startSize.current, moved)
      })}
      onDragEnd={callFirst(onDragEnd, () => {
        startSize.current = null
      })}
      {...rest}
    >
      <div className={cx('bg-ink-400 transition-[width,height] duration-150', look.line)} />
    </Draggable>,
    root,
  )
}
Handle.displayName = 'Resizable.Handle'

/** A box whose edges can be dragged. */
export const Resizable = { Container, Handle }
