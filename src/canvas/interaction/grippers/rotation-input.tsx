import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { degreesToRadians, radiansToDegrees } from '@/core/geometry/angles'
import { multiplyMatrices, rotationMatrix, transformPoint, uniformScaleMatrix } from '@/core/geometry/matrices'
import { roundTo } from '@/core/values/numbers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Graphics } from '../../pages/graphics/graphics'
import { clockwiseDegrees } from '../selection-geometry'
import type { SelectionTransform } from '../selection-transform'
import type { DisplayPoint } from './frame-layout'
import { useKeepInView } from './keep-in-view'

/** While the pill grows, a focus would make the browser scroll to it. */
const FOCUS_DELAY = 300

const stop = (event: SyntheticEvent) => event.stopPropagation()

interface RotationInputProps {
  readonly transform: SelectionTransform
  readonly dimensions: PageDimensions
  /** Where its middle stands on the displayed page */
  readonly point: DisplayPoint
  readonly scale: number
  readonly onClose: () => void
}

/** Turns the selection to a typed angle, clockwise. Only the close button takes it back. */
export function RotationInput({ transform, dimensions, point, scale, onClose }: RotationInputProps) {
  const [{ rotation, center }] = useState(() => transform.bounds)
  const stored = rotation ?? 0
  const [value, setValue] = useState(() => `${roundTo(clockwiseDegrees(radiansToDegrees(stored)))}`)
  const input = useRef<HTMLInputElement>(null)
  const keepInView = useKeepInView()

  useEffect(() => {
    const timer = setTimeout(() => {
      input.current?.focus({ preventScroll: true })
      input.current?.select()
    }, FOCUS_DELAY)
    return () => clearTimeout(timer)
  }, [])

  const preview = (text: string) => {
    setValue(text)
    const degrees = Number.parseFloat(text)
    if (!Number.isFinite(degrees)) return void transform.cancel()
    const matrix = rotationMatrix(degreesToRadians(clockwiseDegrees(degrees)) - stored, center)
    transform.setTransformation({ name: 'rotate', modifiers: {}, matrix })
  }
  const keep = () => {
    transform.save()
    onClose()
  }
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
          ref={input}
          name="rotation"
          type="number"
          step="any"
          aria-label="Rotation"
          className="w-0 flex-auto appearance-none bg-transparent text-right text-sm tabular-nums outline-none [&::-webkit-inner-spin-button]:hidden"
          value={value}
          onChange={(event) => preview(event.target.value)}
          onBlur={keep}
          onKeyUp={onKeyUp}
        />
        <span aria-hidden>°</span>
        <button
          type="button"
          aria-label="Cancel rotation"
          className="grid size-4 flex-none place-items-center rounded-full bg-grey-500 text-white hover:bg-grey-600"
          // The field keeps the focus, for leaving it keeps the angle.
          onPointerDown={(event) => event.preventDefault()}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => {
            transform.cancel()
            onClose()
          }}
        >
          <QlIcon icon={ICON_DEFINITIONS.close} className="w-2.5" />
        </button>
      </form>
    </Graphics.ForeignObject>
  )
}
