import { useRef } from 'react'
import { readNumber } from '@/core/values/numbers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Input } from '@/ui/kit/input/input'
import { useTypedText } from '@/ui/kit/input/typed-text'
import { DropdownMenu } from '@/ui/kit/menu'
import { INPUT } from './fields'

interface NumberComboProps {
  readonly label: string
  readonly value: number
  readonly presets: readonly number[]
  readonly min: number
  readonly max: number
  readonly unit?: string
  readonly disabled?: boolean
  readonly onChange: (value: number) => void
}

/** A number to type, or to choose from the usual ones */
export function NumberCombo({ label, value, presets, min, max, unit = '', disabled, onChange }: NumberComboProps) {
  const box = useRef<HTMLDivElement>(null)
  const { typed, type, leaving } = useTypedText((text) => {
    const number = Math.trunc(readNumber(text))
    if (number >= min && number <= max) onChange(number)
  })
  return (
    <div ref={box} className="relative min-w-0">
      <Input
        {...INPUT}
        aria-label={label}
        inputMode="numeric"
        disabled={disabled}
        className="h-9 w-full pr-7 text-sm pointer-coarse:h-11"
        value={typed ?? `${Math.round(value)}${unit}`}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onValueChange={type}
        {...leaving}
      />
      <DropdownMenu.Root>
        <DropdownMenu.Trigger asChild disabled={disabled}>
          <Button
            size={null}
            aria-label={`${label}: usual values`}
            disabled={disabled}
            className="absolute inset-y-0 right-0 w-7 justify-center rounded-md"
          >
            <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={8} className="text-fore-300" />
          </Button>
        </DropdownMenu.Trigger>
        <DropdownMenu.Content className="max-h-72 min-w-20 overflow-y-auto">
          {presets.map((preset) => (
            <DropdownMenu.Item
              key={preset}
              className="min-h-7 pointer-coarse:min-h-11"
              onSelect={() => onChange(preset)}
            >
              {preset}
              {unit}
            </DropdownMenu.Item>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </div>
  )
}
