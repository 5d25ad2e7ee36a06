import { type ComponentProps, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { useLatestRef } from '@/core/hooks/values'
import { cx } from '../../style/class-names'
import { type DragCallbacks, Draggable, type DraggableProps } from '../drag/draggable'
import { useColorPicker } from './color-picker-state'
import { useFrameThrottledCallback } from './frame-throttle'

/** The round handle of the square and the sliders. */
export function Selector({ className, ...rest }: ComponentProps<'span'>) {
  return <span className={cx('pointer-events-none block cursor-crosshair rounded-full', className)} {...rest} />
}

interface FieldPoint {
  saturation: number
  value: number
}

const clampPercent = (percent: number) => Math.min(100, Math.max(0, percent))

function pointIn(element: HTMLElement | null, event: { clientX: number; clientY: number }): FieldPoint | null {
  const rect = element?.getBoundingClientRect()
  if (!rect?.width || !rect.height) return null
  return {
    saturation: clampPercent(((event.clientX - rect.left) / rect.width) * 100),
    value: 100 - clampPercent(((event.clientY - rect.top) / rect.height) * 100),
  }
}

const KEY_STEPS: Record<string, FieldPoint> = {
  ArrowLeft: { saturation: -1, value: 0 },
  ArrowRight: { saturation: 1, value: 0 },
  ArrowUp: { saturation: 0, value: 1 },
  ArrowDown: { saturation: 0, value: -1 },
}

/** The square of all shades of a hue: saturation to the right, brightness upwards. */
export function ColorField({
  disabled = false,
  className,
  style,
  ref,
  ...rest
}: Omit<DraggableProps, keyof DragCallbacks> & { disabled?: boolean }) {
  const { hue, saturation, value, setColor } = useColorPicker()
  const element = useRef<HTMLDivElement>(null)
  const drag = useRef<FieldPoint>(null)
  // While the hand drags, the handle follows it without waiting for the owner.
  const [point, setPoint] = useState<FieldPoint | null>(null)
  const setLive = useFrameThrottledCallback((next: FieldPoint) => setColor(next, false))

  function moveTo(event: { clientX: number; clientY: number }) {
    const next = pointIn(element.current, event)
    if (!next) return
    drag.current = next
    setPoint(next)
    setLive(next)
  }
  function endDrag() {
    if (!drag.current) return
    const last = drag.current
    drag.current = null
    setLive.cancel()
    setPoint(null)
    setColor(last)
  }
  const latestEnd = useLatestRef(endDrag)
  useEffect(() => () => latestEnd.current(), [latestEnd])

  function handleKey(event: KeyboardEvent) {
    const step = KEY_STEPS[event.key]
    if (!step || disabled) return
    event.preventDefault()
    const size = event.shiftKey ? 10 : 1
    setColor({
      saturation: clampPercent(saturation + step.saturation * size),
      value: clampPercent(value + step.value * size),
    })
  }

  const shown = point ?? { saturation, value }
  return (
    <Draggable
      role="slider"
      aria-label="Saturation and brightness"
      aria-valuenow={Math.round(shown.saturation)}
      aria-valuetext={`Saturation ${Math.round(shown.saturation)} %, brightness ${Math.round(shown.value)} %`}
      aria-disabled={disabled || undefined}
      tabIndex={disabled ? -1 : 0}
      ref={useMergedRefs(element, ref)}
      threshold={0}
      mouseThreshold={0}
      dragDisabled={disabled}
      className={cx(
        'relative size-full select-none forced-color-adjust-none',
        !disabled && 'cursor-crosshair active:cursor-crosshair',
        className,
      )}
      style={{
        background: `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, transparent), hsl(${hue} 100% 50%)`,
        ...style,
      }}
      onPointerDown={(event) => {
        if (!disabled && event.button === 0) moveTo(event)
      }}
      onDragStart={(_moved, _start, event) => moveTo(event)}
      onDragMove={(_moved, _start, event) => moveTo(event)}
      onDragEnd={endDrag}
      onClick={endDrag}
      onPointerCancel={endDrag}
      onKeyDown={handleKey}
      {...rest}
    >
      {!disabled && (
        <Selector
          className="absolute size-[18px] -translate-1/2 border-2 border-white shadow-[0_0_0_1px_rgb(0_0_0/0.3)]"
          style={{ left: `${shown.saturation}%`, top: `${100 - shown.value}%` }}
        />
      )}
    </Draggable>
  )
}
ColorField.displayName = 'ColorField'
