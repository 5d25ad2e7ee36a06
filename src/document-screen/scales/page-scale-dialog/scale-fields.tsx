import { type FocusEvent, type ReactNode, useId, useState } from 'react'
import { getPresetScale } from '@/annotations/measurement/scales'
import { convertToValueOnUnitChange, FROM_UNITS, isFractionalUnit } from '@/annotations/measurement/units'
import { roundTo } from '@/core/values/numbers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { MeasureValueInput, UnitSelect } from '../../tool-properties/measurement-inputs'
import { presetChoice } from '../scale-picker/scale-options'
import { SearchableScaleInput } from '../scale-picker/searchable-scale-input'
import {
  countDecimals,
  lengthInUnit,
  type PageScaleFormValues,
  type scaleFormErrors,
  typedInUnit,
} from './scale-form-values'
import { startCalibration } from './start-calibration'

interface KindProps {
  readonly name: string
  readonly label: string
  readonly isChosen: boolean
  readonly onChoose: () => void
  readonly children: ReactNode
}

/** One of the two ways to say a scale, in a frame of its own */
const Kind = ({ name, label, isChosen, onChoose, children }: KindProps) => (
  <div
    className={`grid gap-2.5 rounded-lg border px-3.5 py-3 ${isChosen ? 'border-primary-500 inset-ring inset-ring-primary-500' : 'border-fore-500'}`}
  >
    <label className="flex items-center gap-2.5 font-medium">
      <input type="radio" name={name} checked={isChosen} onChange={onChoose} />
      {label}
    </label>
    <div className="flex flex-wrap items-center gap-1.5 tabular-nums sm:pl-6.5">{children}</div>
  </div>
)

const SHOWN_DECIMALS = 5

/** Whoever types over a length means the new one. */
const selectAll = ({ currentTarget }: FocusEvent<HTMLInputElement>) => currentTarget.select()

interface ScaleFieldsProps {
  readonly values: PageScaleFormValues
  readonly errors: ReturnType<typeof scaleFormErrors>
  readonly change: (changes: Partial<PageScaleFormValues>) => void
  /** The length on paper was traced: only the real one is still to be typed. */
  readonly isTraced: boolean
}

/** A scale is one of a list, or so much on paper for so much in reality. */
export function ScaleFields({ values, errors, change, isTraced }: ScaleFieldsProps) {
  const { isCustomScale, presetScaleId, fromValue, fromUnit, toValue, toUnit } = values
  const [typed, setTyped] = useState<string>()
  const [isMeasured, setIsMeasured] = useState(isTraced)
  const name = useId()
  const preset = getPresetScale(presetScaleId)
  return (
    <>
      <Kind name={name} label="Preset" isChosen={!isCustomScale} onChoose={() => change({ isCustomScale: false })}>
        <SearchableScaleInput
          aria-label="Preset"
          className="w-full"
          initialScale={preset && presetChoice(preset)}
          onSelectScale={(scale) => change({ isCustomScale: false, presetScaleId: scale.presetScaleId ?? '' })}
        />
      </Kind>
      <Kind name={name} label="Custom" isChosen={isCustomScale} onChoose={() => change({ isCustomScale: true })}>
        <MeasureValueInput
          aria-label="On paper"
          outline
          ghost
          className="w-18 px-2"
          onFocus={selectAll}
          unit={fromUnit}
          keepsUnit
          value={fromValue}
          error={errors.fromValue}
          onValueChange={(value) => {
            setIsMeasured(false)
            change({ isCustomScale: true, fromValue: value })
          }}
        />
        <UnitSelect
          aria-label="Unit on paper"
          outline
          ghost
          size="md"
          units={FROM_UNITS}
          value={fromUnit}
          onValueChange={(unit) =>
            change({
              isCustomScale: true,
              // The line stays as long as it was traced.
              ...(isMeasured && { fromValue: lengthInUnit(Number(fromValue), fromUnit, unit) }),
              fromUnit: unit,
            })
          }
        />
        <span className="text-fore-300">=</span>
        <MeasureValueInput
          aria-label="In reality"
          outline
          ghost
          className={`px-2 ${isFractionalUnit(toUnit) ? 'w-23' : 'w-18'}`}
          onFocus={selectAll}
          autoFocus={isTraced && 'select'}
          unit={toUnit}
          value={typed !== undefined || typeof toValue === 'string' ? toValue : roundTo(toValue, 10 ** SHOWN_DECIMALS)}
          error={errors.toValue}
          onValueChange={(value, unit, text) => {
            setTyped(text)
            change({
              isCustomScale: true,
              toValue: value,
              toUnit: unit,
              ...(isTraced && { typedDecimals: countDecimals(value, text) }),
            })
          }}
        />
        <UnitSelect
          aria-label="Unit in reality"
          outline
          ghost
          size="md"
          className="min-w-18 flex-1"
          value={toUnit}
          onValueChange={(unit) =>
            change({
              isCustomScale: true,
              toValue: (typed && typedInUnit(typed, unit)) || convertToValueOnUnitChange(toUnit, unit, toValue),
              toUnit: unit,
            })
          }
        />
        <Button type="button" outline ghost className="px-2.5 text-md" onClick={startCalibration}>
          <QlIcon icon={ICON_DEFINITIONS.calibration} />
          Calibrate
        </Button>
      </Kind>
    </>
  )
}
