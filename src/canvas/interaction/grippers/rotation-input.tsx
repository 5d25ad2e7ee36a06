import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { type Degrees, degreesToRadians, type Radians, radiansToDegrees } from '@/core/geometry/angles'
import { multiplyMatrices, rotationMatrix, transformPoint, uniformScaleMatrix } from '@/core/geometry/matrices'
import { roundTo } from '@/core/values/numbers'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { typeNumber } from '@/ui/kit/input/typed-number'
import { Graphics } from '../../graphics/graphics'
import { clockwiseDegrees } from '../selection-geometry'
import type { SelectionTransform } from '../selection-transform'
import type { DisplayPoint } from './frame-layout'
import { useKeepInView } from './keep-in-view'

/** While the pill grows, a focus would make the browser scroll to it. */
const FOCUS_DELAY = 300

const stop = (event: SyntheticEvent) => event.stopPropagation()

interface AngleInputProps {
  readonly name: string
  readonly label: string
  /** Clockwise */
  readonly angle: Degrees
  readonly dimensions: PageDimensions
  /** Where its middle stands on the displayed page */
  readonly point: DisplayPoint
  readonly scale: number
  readonly onChange?: (text: string) => void
  /** With Enter, with Escape, and when something else is clicked */
  readonly onKeep: (text: string) => void
  readonly button: { readonly label: string; readonly icon: IconDefinition; readonly onClick: () => void }
}

/** A small field beside a handle that turns something, for typing the angle. Only its button doesn't keep it. */
export function AngleInput({ name, label, angle, dimensions, point, scale, ...input }: AngleInputProps) {
  const { onChange, onKeep, button } = input
  const [value, setValue] = useState(() => `${roundTo(angle)}`)
  const field = useRef<HTMLInputElement>(null)
  const keepInView = useKeepInView()
  // Whoever is done leaves the field, too, and that must not count again.
  const isDone = useRef(false)
  const finish = (end: () => void) => {
    if (isDone.current) return
    isDone.current = true
    end()
  }

  useEffect(() => {
    const timer = setTimeout(() => {
      field.current?.focus({ preventScroll: true })
      field.current?.select()
    }, FOCUS_DELAY)
    return () => clearTimeout(timer)
  }, [])

  const keep = () => finish(() => onKeep(value))
  const onKeyUp = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key === 'Escape') keep()
  }

  const { x, y } = transformPoint(point, dimensions.inverseMatrix)
  const [a, b, c, d] = dimensions.inverseMatrix
  return (
    <Graphics.ForeignObject
      box={{ left: x, top: y, right: x, bottom: y }}
      transform={multiplyMatrices(uniformScaleMatrix(1 / scale), [a, b, c, d, 0, 0])}
      onPointerDown={stop}
      onPointerUp={stop}
    >
      <form
        ref={keepInView}
        className="absolute -top-[11px] -left-[47px] flex h-[22px] w-[94px] items-center gap-1 rounded-full bg-white pr-1 pl-1 text-grey-700 shadow-md"
        onSubmit={(event) => {
          event.preventDefault()
          keep()
        }}
      >
        <QlIcon icon={ICON_DEFINITIONS.rotate} className="w-[15px] flex-none" />
        <input
          ref={field}
          name={name}
          type="number"
          step="any"
          aria-label={label}
          className="without-input-arrows w-0 flex-auto bg-transparent text-right text-sm tabular-nums outline-none"
          value={value}
          onBeforeInput={typeNumber}
          onChange={(event) => {
            setValue(event.target.value)
            onChange?.(event.target.value)
          }}
          onBlur={keep}
          onKeyUp={onKeyUp}
        />
        <span aria-hidden>°</span>
        <button
          type="button"
          aria-label={button.label}
          className="grid size-4 flex-none place-items-center rounded-full bg-grey-500 text-white hover:bg-grey-600"
          // The field keeps the focus, for leaving it keeps the angle.
          onPointerDown={(event) => event.preventDefault()}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => finish(button.onClick)}
        >
          <QlIcon icon={button.icon} className="w-2.5" />
        </button>
      </form>
    </Graphics.ForeignObject>
  )
}

interface RotationInputProps extends Pick<AngleInputProps, 'dimensions' | 'point' | 'scale'> {
  readonly transform: SelectionTransform
  /** The rotation with which the selection stands upright */
  readonly upright: Radians
  readonly onClose: () => void
}

/** Turns the selection to a typed angle. */
export function RotationInput({ transform, upright, onClose, ...place }: RotationInputProps) {
  const [{ rotation, center }] = useState(() => transform.bounds)
  const stored = (rotation ?? 0) - upright
  const preview = (text: string) => {
    const degrees = Number.parseFloat(text)
    if (!Number.isFinite(degrees)) return void transform.cancel()
    const matrix = rotationMatrix(degreesToRadians(clockwiseDegrees(degrees)) - stored, center)
    transform.setTransformation({ name: 'rotate', modifiers: {}, matrix })
  }
  return (
    <AngleInput
      {...place}
      name="rotation"
      label="Rotation"
      angle={clockwiseDegrees(radiansToDegrees(stored))}
      onChange={preview}
      onKeep={() => {
        transform.save()
        onClose()
      }}
      button={{
        label: 'Cancel rotation',
        icon: ICON_DEFINITIONS.close,
        onClick: () => {
          transform.cancel()
          onClose()
        },
      }}
    />
  )
}
