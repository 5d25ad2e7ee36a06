import {
  type CSSProperties,
  createElement,
  type ElementType,
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useMergedRefs } from '@/core/hooks/refs'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { restingRect } from '../../kit/transition/runner'

export interface ScreenShift {
  left: number
  top: number
}

interface Span {
  start: number
  end: number
}

/** How far a box must move along one axis to stay inside; one that is too large keeps its start in sight. */
export function shiftInto(box: Span, bounds: Span, margin: number): number {
  const size = box.end - box.start
  const room = bounds.end - bounds.start
  if (size > room) return bounds.start - box.start
  if (size > room - margin || box.start < bounds.start + margin) return bounds.start - box.start + margin
  if (box.end > bounds.end - margin) return bounds.end - box.end - margin
  return 0
}

const windowRect = () => ({ left: 0, top: 0, right: window.innerWidth, bottom: window.innerHeight })

export interface ScreenBoundariesProps {
  margin?: number
  /** Turns the shift that is needed into the one that is made. */
  onScreenUpdate?: (shift: ScreenShift) => ScreenShift
  /** A change of these checks the place again. */
  updateOnChange?: unknown
  updateOnChanges?: readonly unknown[]
  nodeRef?: RefObject<HTMLElement | null>
  outerRef?: RefObject<HTMLElement | null>
  /** Keeps the element itself inside its parent, in place of its parent inside the window. */
  parent?: boolean
  /** An element that isn't absolute would change its width with its margin. */
  shiftBy?: 'margin' | 'offset'
  component?: ElementType
  ref?: Ref<HTMLElement> | undefined
  style?: CSSProperties
  children?: ReactNode
  [prop: string]: unknown
}

const NO_SHIFT: ScreenShift = { left: 0, top: 0 }

/** Moves a box back into the window when it would lie partly outside. */
export function ScreenBoundaries({
  margin = 0,
  onScreenUpdate = (shift) => shift,
  updateOnChange,
  updateOnChanges = [],
  nodeRef,
  outerRef,
  parent = false,
  shiftBy = 'margin',
  component = 'div',
  ref,
  ...rest
}: ScreenBoundariesProps) {
  const own = useRef<HTMLElement>(null)
  const applied = useRef(NO_SHIFT)

  function check(): ScreenShift {
    const node = nodeRef?.current ?? (parent ? own.current : own.current?.parentElement)
    if (!node) return NO_SHIFT
    const bounds = (outerRef?.current ?? (parent ? node.parentElement : null))?.getBoundingClientRect() ?? windowRect()
    const rect = restingRect(node)
    const { left, top } = applied.current
    const horizontal = { start: rect.left - left, end: rect.right - left }
    const vertical = { start: rect.top - top, end: rect.bottom - top }
    const shift = {
      left: shiftInto(horizontal, { start: bounds.left, end: bounds.right }, margin),
      top: shiftInto(vertical, { start: bounds.top, end: bounds.bottom }, margin),
    }
    applied.current = onScreenUpdate(shift)
    node.style[shiftBy === 'margin' ? 'marginLeft' : 'left'] = `${applied.current.left}px`
    node.style[shiftBy === 'margin' ? 'marginTop' : 'top'] = `${applied.current.top}px`
    return shift
  }
  const checkNow = useStableCallback(check)

  useLayoutEffect(() => {
    const shift = checkNow()
    const node = own.current?.parentElement
    if (!node || (shift.left === 0 && shift.top === 0)) return
    // The flip comes with the next drawing: until then the box would be seen in the wrong place.
    const { visibility } = node.style
    node.style.visibility = 'hidden'
    const timer = setTimeout(() => {
      node.style.visibility = visibility
    })
    return () => clearTimeout(timer)
  }, [checkNow])

  const checkLater = useDebouncedCallback(checkNow, 300)
  useEffect(() => {
    window.addEventListener('resize', checkLater)
    return () => window.removeEventListener('resize', checkLater)
  }, [checkLater])

  const isFirst = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names what the size of the box depends on.
  useEffect(() => {
    if (isFirst.current) {
      isFirst.current = false
      return
    }
    const frame = requestAnimationFrame(() => checkNow())
    return () => cancelAnimationFrame(frame)
  }, [updateOnChange, ...updateOnChanges])

  return createElement(component, { ...rest, ref: useMergedRefs(own, ref) })
}
