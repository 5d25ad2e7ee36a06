import { type ComponentProps, type KeyboardEvent, useRef } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { cx } from '../../style/class-names'
import { type DragCallbacks, Draggable, type DraggableProps } from '../drag/draggable'
import { useLiveEdit } from '../live-edit'
import { useColorPicker } from './color-picker-state'

/** The round handle of the square and the sliders. */
function Selector({ className, ...rest }: ComponentProps<'span'>) {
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
  const { hue, saturation, value, setColor, cancel } = useColorPicker()
  const element = useRef<HTMLDivElement>(null)
  const { shown, begin, move } = useLiveEdit<FieldPoint>({
    value: { saturation, value },
    onChange: setColor,
    onCancel: cancel,
  })

  function moveTo(event: { clientX: number; clientY: number }) {
    const next = pointIn(element.current, event)
    if (next) move(next)
  }
  function handleKey(event: KeyboardEvent) {
    const step = KEY_STEPS[event.key]
    if (!step || disabled) return
    event.preventDefault()
    begin(event)
    const size = event.shiftKey ? 10 : 1
    move({
      saturation: clampPercent(shown.saturation + step.saturation * size),
      value: clampPercent(shown.value + step.value * size),
    })
  }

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
        if (disabled || event.button !== 0) return
        begin(event)
        moveTo(event)
      }}
      onDragStart={(_moved, _start, event) => moveTo(event)}
      onDragMove={(_moved, _start, event) => moveTo(event)}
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
