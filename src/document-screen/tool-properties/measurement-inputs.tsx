import { type ComponentProps, useState } from 'react'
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
import { clamp } from '@/core/values/numbers'
import { getUsualDepthUnit } from '@/documents/store/page-scales'
import { Input, type InputProps } from '@/ui/kit/input/input'
import { leaveByKey } from '@/ui/kit/input/typed-text'
import { Select } from '@/ui/kit/select/select'
import { isMixed, type Mixed, useProperty, usePropertySource } from './property-source'

interface MeasureValueInputProps extends Omit<InputProps, 'value' | 'onValueChange' | 'type'> {
  /** Typed as people write inches: 8 1/2″ */
  readonly fractional?: boolean
  readonly value: string | number | null | undefined
  readonly onValueChange: (value: string | number) => void
}

/** A length: a number, or a text in the fractional units */
export function MeasureValueInput({ fractional = false, value, onValueChange, ...rest }: MeasureValueInputProps) {
  const read = (text: string) => (text === '' || fractional ? text : Number(text) || 0)
  return (
    <Input
      min={0}
      max={100_000}
      step={NUMERIC_INPUT_STEP}
      {...rest}
      type={fractional ? 'text' : 'number'}
      inputMode={fractional ? 'text' : 'decimal'}
      value={value ?? ''}
      onValueChange={(text) => onValueChange(read(String(text)))}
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

  function preview(value: number) {
    setChosenUnit(unit)
    source.change('measure', { depth: value, depthUnit: unit }, false)
  }
  function type(value: string | number) {
    if (!fractional) return preview(clamp(Number(value) || 0, 0, MAX_DEPTH))
    const text = String(value)
    setTyped({ text, unit })
    if (text === '') preview(0)
    else if (!fractionalMeasureError(text, unit)) preview(fractionalMeasureToLength(text, unit))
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
          fractional={fractional}
          max={MAX_DEPTH}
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
