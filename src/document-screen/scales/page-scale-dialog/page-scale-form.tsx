import { useStore } from '@tanstack/react-form'
import { type FocusEvent, type ReactNode, useId, useState } from 'react'
import { getPresetScale } from '@/annotations/measurement/scales'
import { convertToValueOnUnitChange, FROM_UNITS, isFractionalUnit } from '@/annotations/measurement/units'
import { usePageCountOfKey } from '@/canvas/viewer/document-pages'
import { getState } from '@/core/store/access'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { addRecentScale, defaultIdentityScale, setDefaultScale } from '@/documents/store/page-scales'
import { getDocumentPages } from '@/documents/store/pages-slice'
import type { ScaleBanner } from '@/sync/annotation-intents/scale-banner'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot, LabelError, LabelTitle } from '@/ui/kit/form/fields'
import { Input } from '@/ui/kit/input/input'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { Select } from '@/ui/kit/select/select'
import { messageError } from '@/ui/toasts/toasts-slice'
import { MeasureValueInput, UnitSelect } from '../../tool-properties/measurement-inputs'
import { precisionOptions } from '../scale-form-fields'
import { customChoice, presetChoice } from '../scale-picker/scale-options'
import { SearchableScaleInput } from '../scale-picker/searchable-scale-input'
import { applyPageScale } from './apply-page-scale'
import {
  type PageScaleFormValues,
  pageScaleFormDefaults,
  scaleFormErrors,
  selectPagesToScale,
  toScaleChoice,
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

interface SectionProps {
  readonly title: string
  readonly error?: string | undefined
  readonly children: ReactNode
}

const Section = ({ title, error, children }: SectionProps) => (
  <div className="grid min-w-0 grid-cols-1 content-start gap-1.5">
    <LabelTitle>
      {title}
      {error && <LabelError>{error}</LabelError>}
    </LabelTitle>
    {children}
  </div>
)

/** Gives the pages their scale, and remembers it once they have it. */
async function applyValues(values: PageScaleFormValues, pageKey: PageKey): Promise<boolean> {
  const state = getState()
  const identity = defaultIdentityScale(state)
  const isImplicit = !values.isCustomScale && values.presetScaleId === identity.id
  const { unit } = identity
  const scale = isImplicit
    ? customChoice({ fromValue: 1, fromUnit: unit, toValue: 1, toUnit: unit, precision: values.precision })
    : toScaleChoice(values)
  if (!scale) {
    messageError('Please choose a preset scale.')
    return false
  }
  const pages = selectPagesToScale(getDocumentPages(pageKey.documentId)(state), pageKey.page - 1, values)
  if (pages.length === 0) {
    messageError('No pages in range.')
    return false
  }
  const keys = pages.map((page) => pageKeyOf(pageKey, page))
  if (!(await applyPageScale(scale, keys, { isImplicit }))) return false
  addRecentScale(scale)
  if (values.saveAsDefault) setDefaultScale(scale)
  return true
}

const PAGES = 'max-sm:px-0.5 max-sm:text-xs'

/** Whoever types over a length means the new one. */
const selectAll = ({ currentTarget }: FocusEvent<HTMLInputElement>) => currentTarget.select()

interface PageScaleFormProps {
  readonly pageKey: PageKey
  readonly prefill: ScaleBanner['prefill']
  readonly onSubmit: () => void
  readonly onCancel: () => void
}

export function PageScaleForm({ pageKey, prefill, onSubmit, onCancel }: PageScaleFormProps) {
  const pageCount = usePageCountOfKey(pageKey)
  const name = useId()
  const [defaultValues] = useState(() => pageScaleFormDefaults(getState(), pageKey, prefill))
  const form = useAppForm({
    defaultValues,
    async onSubmit({ value }) {
      if (await applyValues(value, pageKey)) onSubmit()
    },
  })
  const values = useStore(form.store, (state) => state.values)
  const isSubmitting = useStore(form.store, (state) => state.isSubmitting)
  const errors = scaleFormErrors(values, pageCount)
  const change = (changes: Partial<PageScaleFormValues>) => {
    for (const [key, value] of Object.entries(changes)) form.setFieldValue(key as keyof PageScaleFormValues, value)
  }
  const { isCustomScale, presetScaleId, fromValue, fromUnit, toValue, toUnit, precision, applyTo } = values
  const preset = getPresetScale(presetScaleId)
  const shownUnit = isCustomScale ? toUnit : (preset?.unit ?? toUnit)

  return (
    <form.AppForm>
      <FormRoot className="grid grid-cols-1" onSubmit={() => form.handleSubmit()}>
        <div className="grid grid-cols-1 gap-4 px-5 pt-2 pb-1">
          <Section title="Scale" error={errors.fromValue ?? errors.toValue}>
            <Kind
              name={name}
              label="Preset"
              isChosen={!isCustomScale}
              onChoose={() => change({ isCustomScale: false })}
            >
              <SearchableScaleInput
                aria-label="Preset"
                className="w-full"
                initialScale={preset && presetChoice(preset)}
                onSelectScale={(scale) =>
                  change({
                    isCustomScale: false,
                    presetScaleId: scale.presetScaleId ?? '',
                    precision: scale.precision,
                  })
                }
              />
            </Kind>
            <Kind name={name} label="Custom" isChosen={isCustomScale} onChoose={() => change({ isCustomScale: true })}>
              <MeasureValueInput
                aria-label="On paper"
                outline
                ghost
                className="without-input-arrows w-18 px-2"
                onFocus={selectAll}
                value={fromValue}
                error={errors.fromValue}
                onValueChange={(value) => change({ isCustomScale: true, fromValue: value })}
              />
              <UnitSelect
                aria-label="Unit on paper"
                outline
                ghost
                size="md"
                units={FROM_UNITS}
                value={fromUnit}
                onValueChange={(unit) => change({ isCustomScale: true, fromUnit: unit })}
              />
              <span className="text-fore-300">=</span>
              <MeasureValueInput
                aria-label="In reality"
                outline
                ghost
                className={`without-input-arrows px-2 ${isFractionalUnit(toUnit) ? 'w-23' : 'w-18'}`}
                onFocus={selectAll}
                autoFocus={prefill !== undefined}
                fractional={isFractionalUnit(toUnit)}
                value={toValue}
                error={errors.toValue}
                onValueChange={(value) => change({ isCustomScale: true, toValue: value })}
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
                    toValue: convertToValueOnUnitChange(toUnit, unit, toValue),
                    toUnit: unit,
                  })
                }
              />
              <Button type="button" outline ghost className="px-2.5 text-md" onClick={startCalibration}>
                <QlIcon icon={ICON_DEFINITIONS.calibration} />
                Calibrate
              </Button>
            </Kind>
          </Section>
          <div className="grid grid-cols-1 gap-4 sm:grid-cols-[132px_1fr]">
            <Section title="Precision">
              <Select.Root value={String(precision)} onValueChange={(value) => change({ precision: Number(value) })}>
                <Select.TriggerButton aria-label="Precision" outline ghost size="md" />
                <Select.Content>
                  {precisionOptions(shownUnit).map(({ value, label }) => (
                    <Select.Item key={value} value={value}>
                      {label}
                    </Select.Item>
                  ))}
                </Select.Content>
              </Select.Root>
            </Section>
            {pageCount > 1 && (
              <Section title="Apply to">
                <RadioGroup.Root
                  aria-label="Apply to"
                  className="w-full"
                  value={applyTo}
                  onValueChange={(value) => change({ applyTo: value as PageScaleFormValues['applyTo'] })}
                >
                  <RadioGroup.Item value="this" className={PAGES}>
                    This page ({pageKey.page})
                  </RadioGroup.Item>
                  <RadioGroup.Item value="all" className={PAGES}>
                    All pages ({pageCount})
                  </RadioGroup.Item>
                  <RadioGroup.Item value="choose" className={PAGES}>
                    Choose pages…
                  </RadioGroup.Item>
                </RadioGroup.Root>
              </Section>
            )}
          </div>
          {applyTo === 'choose' && (
            <Section title="Pages" error={values.pageRange ? errors.pageRange : undefined}>
              <Input
                aria-label="Pages"
                outline
                ghost
                autoFocus
                placeholder="e.g. 1-5, 1, 10"
                value={values.pageRange}
                error={values.pageRange ? errors.pageRange : undefined}
                onValueChange={(value) => change({ pageRange: String(value) })}
              />
            </Section>
          )}
          <label className="flex w-fit items-center gap-2.5">
            <Checkbox.Root
              size="sm"
              checked={values.saveAsDefault}
              onValueChange={(value) => change({ saveAsDefault: value })}
            />
            Set as default
          </label>
        </div>
        <footer className="flex items-center justify-end gap-2 px-5 pt-3 pb-4">
          <Button type="button" cta pill muted size="sm" onClick={onCancel}>
            Cancel
          </Button>
          <Button
            type="submit"
            cta
            plain
            pill
            primary
            size="sm"
            loading={isSubmitting}
            disabled={isSubmitting || Object.keys(errors).length > 0}
          >
            Apply scale
          </Button>
        </footer>
      </FormRoot>
    </form.AppForm>
  )
}
