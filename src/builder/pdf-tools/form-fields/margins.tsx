import { useState } from 'react'
import { readLength } from '@/annotations/measurement/typed-length'
import { clamp, roundTo, writeNumber } from '@/core/values/numbers'
import type { StampMargins } from '@/pdf-worker/contract'
import { Input } from '@/ui/kit/input/input'
import { useTypedText } from '@/ui/kit/input/typed-text'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { Field, SelectField, WIDE_INPUT } from './fields'

/** In points */
const MAX_MARGIN = 144
const margins = (marginTop: number, marginLeft: number): StampMargins => ({
  ...{ marginTop, marginLeft },
  marginBottom: marginTop,
  marginRight: marginLeft,
})
const PRESETS: Readonly<Record<string, StampMargins>> = {
  Narrow: margins(18, 28.8),
  Medium: margins(36, 72),
  Wide: margins(72, 90),
}
export const DEFAULT_MARGINS = margins(36, 72)

const POINTS = { in: 72, cm: 72 / 2.54 }
type MarginUnit = keyof typeof POINTS

const SIDES = {
  marginTop: 'Top',
  marginBottom: 'Bottom',
  marginLeft: 'Left',
  marginRight: 'Right',
} satisfies Record<keyof StampMargins, string>
const SIDE_NAMES = Object.keys(SIDES) as (keyof StampMargins)[]

interface MarginBoxProps {
  readonly label: string
  readonly unit: MarginUnit
  /** In points */
  readonly value: number
  readonly onChange: (points: number) => void
}

function MarginBox({ label, unit, value, onChange }: MarginBoxProps) {
  const { typed, type, leaving } = useTypedText((text) => {
    const length = readLength(text, unit)
    onChange(clamp((Number.isFinite(length) ? length : 0) * POINTS[unit], 0, MAX_MARGIN))
  })
  return (
    <Field label={label}>
      <Input
        {...WIDE_INPUT}
        aria-label={`${label} (${unit})`}
        inputMode="decimal"
        value={typed ?? writeNumber(roundTo(value / POINTS[unit]))}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onValueChange={type}
        {...leaving}
      />
    </Field>
  )
}

interface MarginFieldProps {
  readonly value: StampMargins
  readonly onChange: (margins: Partial<StampMargins>) => void
}

const findPreset = (value: StampMargins) =>
  Object.keys(PRESETS).find((name) => SIDE_NAMES.every((side) => PRESETS[name]?.[side] === value[side]))

/** How far stamps keep off the edges of the page */
export function MarginField({ value, onChange }: MarginFieldProps) {
  const [unit, setUnit] = useState<MarginUnit>(navigator.language === 'en-US' ? 'in' : 'cm')
  const [isCustom, setIsCustom] = useState(findPreset(value) === undefined)
  const preset = isCustom ? undefined : findPreset(value)
  return (
    <Field
      label={
        <>
          Margin
          <RadioGroup.Root
            size="xs"
            aria-label="Unit"
            value={unit}
            onValueChange={(next) => setUnit(next as MarginUnit)}
          >
            <RadioGroup.Item value="in">in</RadioGroup.Item>
            <RadioGroup.Item value="cm">cm</RadioGroup.Item>
          </RadioGroup.Root>
        </>
      }
    >
      <SelectField
        name="Margin Preset"
        value={preset ?? 'Custom'}
        options={[...Object.keys(PRESETS), 'Custom'].map((name) => ({ value: name, label: name }))}
        onChange={(name) => {
          setIsCustom(name === 'Custom')
          const chosen = PRESETS[name]
          if (chosen) onChange(chosen)
        }}
      />
      <div className="grid grid-cols-2 gap-x-3 gap-y-2">
        {SIDE_NAMES.map((side) => (
          <MarginBox
            key={side}
            label={SIDES[side]}
            unit={unit}
            value={value[side]}
            onChange={(points) => {
              setIsCustom(true)
              onChange({ [side]: points })
            }}
          />
        ))}
      </div>
    </Field>
  )
}
