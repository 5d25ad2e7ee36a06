import { type ComponentProps, type KeyboardEvent, useState } from 'react'
import { readLength, unitAsTyped } from '@/annotations/measurement/typed-length'
import {
  depthUnits,
  formatFractional,
  fractionalMeasureError,
  fractionalMeasureToLength,
  getUnitDisplayName,
  getUnitShortDisplay,
  isFractionalUnit,
  NUMERIC_INPUT_STEP,
  pdfUnits,
  type UnitId,
} from '@/annotations/measurement/units'
import { useStoreSelector } from '@/core/store/access'
import { clamp, roundTo, writeNumber } from '@/core/values/numbers'
import { getUsualDepthUnit } from '@/documents/store/page-scales'
import { Input, type InputProps } from '@/ui/kit/input/input'
import { leaveByKey } from '@/ui/kit/input/typed-text'
import { Select } from '@/ui/kit/select/select'
import { isMixed, type Mixed, useProperty, usePropertySource } from './property-source'

interface MeasureValueInputProps extends Omit<InputProps, 'value' | 'onValueChange' | 'type'> {
  readonly unit: UnitId
  readonly value: string | number | null | undefined
  /** Feet and inches that are typed choose their unit, unless the field is to keep its own. */
  readonly keepsUnit?: boolean
  /** The text is what was typed: in another unit, it may be another number. */
  readonly onValueChange: (value: string | number, unit: UnitId, text: string) => void
}

/** A length: a number, or a text in the fractional units, where people write 8 1/2″ */
export function MeasureValueInput({
  unit,
  value,
  keepsUnit = false,
  onValueChange,
  onBlur,
  onKeyDown,
  ...rest
}: MeasureValueInputProps) {
  // A number field would take 4'6" for 46. Who leaves this one sees what it has understood. Feet are
  // a try: 1' chooses them, and 1'000 in Switzerland is metres again.
  const [typed, setTyped] = useState<{ readonly text: string; readonly unit: UnitId } | null>(null)
  const fractional = isFractionalUnit(unit)

  function type(text: string) {
    const before = typed?.unit ?? unit
    const next = keepsUnit ? before : unitAsTyped(text, before)
    setTyped({ text, unit: isFractionalUnit(next) ? before : next })
    onValueChange(text === '' || isFractionalUnit(next) ? text : readLength(text, next) || 0, next, text)
  }
  function step(event: KeyboardEvent<HTMLInputElement>) {
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key]
    if (!direction || fractional) return
    event.preventDefault()
    setTyped(null)
    const next = roundTo(Math.max(0, Number(value ?? 0) + direction * NUMERIC_INPUT_STEP))
    onValueChange(next, unit, writeNumber(next))
  }
  return (
    <Input
      {...rest}
      inputMode={fractional ? 'text' : 'decimal'}
      value={typed?.text ?? (typeof value === 'number' ? writeNumber(value) : (value ?? ''))}
      onValueChange={(text) => type(String(text))}
      onBlur={(event) => {
        setTyped(null)
        onBlur?.(event)
      }}
      onKeyDown={(event) => {
        step(event)
        onKeyDown?.(event)
      }}
    />
  )
}

interface UnitSelectProps extends Omit<ComponentProps<typeof Select.TriggerButton>, 'value'> {
  readonly value: UnitId | Mixed | null | undefined
  readonly onValueChange: (unit: UnitId) => void
  readonly units?: readonly UnitId[]
}

export function UnitSelect({ value, onValueChange, units = pdfUnits, ...trigger }: UnitSelectProps) {
  const unit = isMixed(value) ? undefined : (value ?? undefined)
  return (
    <Select.Root value={unit ?? ''} onValueChange={(id) => onValueChange(id as UnitId)}>
      <Select.TriggerButton aria-label="Unit" size="xs" variant="outline" ghost {...trigger}>
        {unit ? getUnitShortDisplay(unit) : ''}
      </Select.TriggerButton>
      <Select.Content>
        {units.map((id) => (
          <Select.Item key={id} value={id} size="xs">
            {`${getUnitDisplayName(id)} (${getUnitShortDisplay(id)})`}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  )
}

const MAX_DEPTH = 9_999_999_999
/** Quarters of an inch */
const DEPTH_PRECISION = 2

interface DepthInputsProps {
  readonly title: string
  /** Where it is measured */
  readonly pageId: string | undefined
}

/** How deep an area is, which gives it walls and a volume */
export function DepthInputs({ title, pageId }: DepthInputsProps) {
  const source = usePropertySource()
  const usualUnit = useStoreSelector((state) => getUsualDepthUnit(state, pageId))
  // No depth has no unit: the stored one may be older than the page's scale. What is chosen or typed here holds.
  const [chosenUnit, setChosenUnit] = useState<UnitId | null>(null)
  // Only inches as people write them need their own text: half of it is no length yet.
  const [typed, setTyped] = useState<{ readonly text: string; readonly unit: UnitId } | null>(null)

  const depth = useProperty('measure', 'depth')?.value ?? 0
  const storedUnit = useProperty('measure', 'depthUnit')?.value
  const depthUnit = depth === 0 ? (chosenUnit ?? usualUnit) : (storedUnit ?? usualUnit)
  const unit = isMixed(depthUnit) ? usualUnit : depthUnit
  const fractional = !isMixed(depthUnit) && isFractionalUnit(depthUnit)
  const pending = typed?.unit === unit ? typed.text : null
  const error = pending ? fractionalMeasureError(pending, unit) : undefined

  function preview(depth: number, depthUnit: UnitId) {
    setChosenUnit(depthUnit)
    source.change('measure', { depth, depthUnit }, false)
  }
  function type(value: string | number, unit: UnitId) {
    if (!isFractionalUnit(unit)) return preview(clamp(Number(value) || 0, 0, MAX_DEPTH), unit)
    const text = String(value)
    setTyped({ text, unit })
    if (text === '') preview(0, unit)
    else if (!fractionalMeasureError(text, unit)) preview(fractionalMeasureToLength(text, unit), unit)
  }
  function finish() {
    if (!error) setTyped(null)
    source.change('measure', {}, true)
  }
  function takeBack() {
    source.cancel()
    setTyped(null)
  }

  const formatted =
    fractional && !isMixed(depth) ? formatFractional({ unit, precision: DEPTH_PRECISION }, depth) : depth
  return (
    <div>
      <div className="flex items-center gap-2">
        <span className="w-14 shrink-0 text-xs text-fore-200">{title}</span>
        <MeasureValueInput
          aria-label={title}
          size="xs"
          variant="outline"
          ghost
          className="min-w-0 flex-1 pointer-coarse:h-control"
          unit={unit}
          value={isMixed(formatted) ? '' : (pending ?? formatted)}
          placeholder={isMixed(depth) ? 'Mixed...' : undefined}
          error={error}
          onValueChange={type}
          onBlur={finish}
          onKeyDown={leaveByKey(takeBack)}
        />
        <UnitSelect
          className="w-17 shrink-0 pointer-coarse:h-control"
          units={depthUnits}
          value={depthUnit}
          onValueChange={(next) => {
            setChosenUnit(next)
            source.change('measure', { depthUnit: next }, true)
          }}
        />
      </div>
      {error && (
        <p role="alert" className="mt-1 text-right text-xs text-danger-500">
          {error}
        </p>
      )}
    </div>
  )
}
