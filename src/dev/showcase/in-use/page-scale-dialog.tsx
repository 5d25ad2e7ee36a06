/*
 * Shows a dialog for setting a page's scale, either from a preset or from a pair of lengths with
 * units. Which of the two applies is the one thing kept in state here; the inputs and lists start
 * from default values and hold their own from then on. Two small helpers build the repeated parts:
 * a dropdown made from a list of strings, and a bordered radio option with its fields beneath.
 */
import { type ReactNode, useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { LabelTitle } from '@/ui/kit/form/fields'
import { Input } from '@/ui/kit/input/input'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { Select } from '@/ui/kit/select/select'
import type { ShowcaseMode } from '../section'

interface ChoiceProps {
  label: string
  /**
   * Each string is key, value and visible text at once, so the strings must be unique within a
   * list. The first one is chosen at the start.
   */
  options: readonly string[]
  className?: string
  mode: ShowcaseMode
}

/**
 * The list keeps its own choice, and nothing is reported to the parent. Given ['mm', 'in'] it
 * starts at 'mm'; an empty array would give no default and no items.
 */
function Choice({ label, options, className, mode }: ChoiceProps) {
  // Only the default is set, so a later change to the options doesn't move a choice already made.
  return (
    <Select.Root defaultValue={options[0]}>
      <Select.TriggerButton aria-label={label} outline ghost size="md" className={className} />
      <Select.Content mode={mode}>
        {options.map((option) => (
          <Select.Item key={option} value={option}>
            {option}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  )
}

interface ScaleOptionProps {
  label: string
  checked: boolean
  /**
   * Called when the radio gets chosen; the parent must then pass checked back as true, since the
   * radio is controlled.
   */
  onSelect: () => void
  children: ReactNode
}

/**
 * The children stand outside the label, so clicking into a field doesn't choose its option. They
 * are rendered whether or not the option is checked, and so keep what was typed when the other one
 * is chosen.
 */
function ScaleOption({ label, checked, onSelect, children }: ScaleOptionProps) {
  // The ring of the checked state is drawn as an inner shadow, which takes no space, so the
  // content doesn't shift when the choice changes. The radios share the name "scale", which makes
  // them one group for the browser and its arrow keys.
  return (
    <div
      className={`grid grid-cols-1 gap-2.5 rounded-lg border px-3.5 py-3 ${checked ? 'border-primary-500 inset-ring inset-ring-primary-500' : 'border-fore-500'}`}
    >
      <label className="flex items-center gap-2.5 font-medium">
        <input type="radio" name="scale" checked={checked} onChange={onSelect} />
        {label}
      </label>
      <div className="flex flex-wrap items-center gap-2 pl-6.5 tabular-nums">{children}</div>
    </div>
  )
}

export function PageScaleDialog({ mode }: { mode: ShowcaseMode }) {
  // One boolean drives both options, checked={!isCustom} and checked={isCustom}, so exactly one is
  // chosen at any time. It starts with Custom. As it lives above Dialog.Root, the choice is still
  // there when the dialog is opened again.
  const [isCustom, setCustom] = useState(true)
  // The mode goes to the dialog and again to every Choice, as each list is a popup with content of
  // its own.
  return (
    <Dialog.Root>
      <Dialog.Button plain pill primary size="sm">
        Set page scale
      </Dialog.Button>
      <Dialog.Content mode={mode} aria-describedby={undefined} className="w-[560px]">
        <header className="flex h-11 shrink-0 items-center justify-between pr-2 pl-5">
          <Dialog.Title>Set page scale</Dialog.Title>
          <Dialog.Close size="lg" />
        </header>
        <div className="grid grid-cols-1 gap-4 px-5 pt-2 pb-1">
          <fieldset className="grid grid-cols-1 gap-2">
            <LabelTitle>Scale</LabelTitle>
            <ScaleOption label="Preset" checked={!isCustom} onSelect={() => setCustom(false)}>
              <Choice mode={mode} label="Preset" options={['1:100', '1:50', '1:20']} className="w-full" />
            </ScaleOption>
            <ScaleOption label="Custom" checked={isCustom} onSelect={() => setCustom(true)}>
              <Input aria-label="On paper" outline ghost defaultValue="89.61" className="w-18" />
              <Choice mode={mode} label="Unit on paper" options={['mm', 'in']} />
              <span className="text-fore-300">=</span>
              <Input aria-label="In reality" outline ghost defaultValue="8" className="w-18" />
              <Choice mode={mode} label="Unit in reality" options={['m', 'ft']} className="min-w-20 flex-1" />
              <Button outline ghost className="text-md">
                <QlIcon icon={ICON_DEFINITIONS.calibration} />
                Calibrate
              </Button>
            </ScaleOption>
          </fieldset>
          <div className="grid grid-cols-1 gap-4 sm:grid-cols-[132px_1fr]">
            <div className="grid gap-1.5">
              <LabelTitle>Precision</LabelTitle>
              <Choice mode={mode} label="Precision" options={['0.01', '0.1', '1']} />
            </div>
            <div className="grid gap-1.5">
              <LabelTitle>Apply to</LabelTitle>
              <RadioGroup.Root aria-label="Apply to" defaultValue="page" className="w-full">
                <RadioGroup.Item value="page">This page (3)</RadioGroup.Item>
                <RadioGroup.Item value="all">All pages (24)</RadioGroup.Item>
                <RadioGroup.Item value="some">Choose…</RadioGroup.Item>
              </RadioGroup.Root>
            </div>
          </div>
          <label className="flex items-center gap-2.5">
            <Checkbox.Root size="sm" />
            Set as default
          </label>
        </div>
        <footer className="flex items-center justify-end gap-2 px-5 pt-3 pb-4">
          <Dialog.CloseButton pill muted size="sm">
            Cancel
          </Dialog.CloseButton>
          <Dialog.CloseButton plain pill primary size="sm">
            Apply scale
          </Dialog.CloseButton>
        </footer>
      </Dialog.Content>
    </Dialog.Root>
  )
}
