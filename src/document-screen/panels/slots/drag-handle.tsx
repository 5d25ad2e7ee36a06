/*
 * Turns pointer drags and key presses on a separator into displacements along one axis.
 * `Draggable` delivers the pointer's part and `onKeyDown` the keyboard's; the owner gets them by
 * separate callbacks and decides what they change. The handle holds no position of its own.
 */
import type { ComponentProps, KeyboardEvent } from 'react'
import { type Displacement, Draggable } from '@/ui/kit/drag/draggable'
import { cx } from '@/ui/style/class-names'

/**
 * The div's own drag handlers are left out because the callbacks of the same name here take no
 * event.
 */
interface DragHandleProps extends Omit<ComponentProps<'div'>, 'onDragStart' | 'onDragEnd'> {
  readonly label: string
  /** The axis along which it is dragged */
  readonly axis: 'x' | 'y'
  /**
   * `min`, `max` and `value` just describe the separator to assistive technology. Nothing here
   * clamps a move to them, so the owner has to keep its size in range.
   */
  readonly min: number
  readonly max: number
  readonly value: number
  /** Always visible, like what it divides */
  readonly hasLine?: boolean
  readonly onDragStart?: () => void
  readonly onDragMove: (moved: number) => void
  readonly onDragEnd: () => void
  /** The arrow keys move it by so many pixels. */
  readonly onStep: (moved: number) => void
}

const STEP = 10
/**
 * Each key has both coordinates, so that the handle's axis picks the one that counts.
 */
const STEPS: Readonly<Record<string, Displacement | undefined>> = {
  ArrowLeft: { x: -STEP, y: 0 },
  ArrowRight: { x: STEP, y: 0 },
  ArrowUp: { x: 0, y: -STEP },
  ArrowDown: { x: 0, y: STEP },
}

/** An edge that can be moved: with the pointer, a finger or the arrow keys */
export function DragHandle({
  label,
  axis,
  min,
  max,
  value,
  hasLine = false,
  onDragStart,
  onDragMove,
  onDragEnd,
  onStep,
  onClick,
  className,
  ...rest
}: DragHandleProps) {
  // An edge that moves sideways is itself an upright line, hence `vertical` for the axis `x`.
  const isUpright = axis === 'x'
  function onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
    // Other keys give undefined, and arrows across the axis give 0. Both are falsy and move
    // nothing.
    const moved = STEPS[event.key]?.[axis]
    // One press of an arrow moves by 10 pixels, with Shift by 50.
    if (moved) onStep(event.shiftKey ? moved * 5 : moved)
    else if (event.key === 'Enter') event.currentTarget.click()
    else return
    // Reached after a step or Enter alone. Other keys have returned by now and keep their usual
    // effect, so Tab still leaves the handle.
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <Draggable
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={isUpright ? 'vertical' : 'horizontal'}
      aria-valuemin={Math.round(min)}
      aria-valuemax={Math.round(max)}
      aria-valuenow={Math.round(value)}
      onDragStart={() => onDragStart?.()}
      onDragMove={(moved) => onDragMove(moved[axis])}
      onDragEnd={onDragEnd}
      onClick={onClick}
      onKeyDown={onKeyDown}
      className={cx(
        'group pointer-events-auto flex touch-none items-center justify-center',
        isUpright ? 'cursor-ew-resize active:cursor-ew-resize' : 'cursor-ns-resize active:cursor-ns-resize',
        // A finger needs more than what is seen.
        isUpright
          ? 'pointer-coarse:before:absolute pointer-coarse:before:-inset-x-3 pointer-coarse:before:inset-y-0'
          : 'pointer-coarse:before:absolute pointer-coarse:before:inset-x-0 pointer-coarse:before:-inset-y-3',
        className,
      )}
      {...rest}
    >
      {hasLine && <span className={cx('absolute bg-shade-200', isUpright ? 'inset-y-0 w-px' : 'inset-x-0 h-px')} />}
      <span
        className={cx(
          'relative rounded-full bg-fore-300 opacity-0 transition-opacity',
          'group-hover:opacity-50 group-active:opacity-100 pointer-coarse:opacity-50',
          isUpright ? 'h-10 w-1' : 'h-1 w-10',
        )}
      />
    </Draggable>
  )
}
