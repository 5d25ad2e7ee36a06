import { useStore } from '@tanstack/react-form'
import { type ReactNode, useState } from 'react'
import { usePageCountOfKey } from '@/canvas/viewer/document-pages'
import { getState } from '@/core/store/access'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { addRecentScale, defaultIdentityScale, getPageScale, setDefaultScale } from '@/documents/store/page-scales'
import { getDocumentPages } from '@/documents/store/pages-slice'
import type { ScaleBanner } from '@/sync/annotation-intents/scale-banner'
import { Button } from '@/ui/kit/button/button'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot, LabelError, LabelTitle } from '@/ui/kit/form/fields'
import { Input } from '@/ui/kit/input/input'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { Select } from '@/ui/kit/select/select'
import { messageError } from '@/ui/toasts/toasts-slice'
import { precisionOptions } from '../scale-form-fields'
import { customChoice } from '../scale-picker/scale-options'
import { applyPageScale, changePrecision } from './apply-page-scale'
import { ScaleFields } from './scale-fields'
import {
  isSameLength,
  measuredBy,
  type PageScaleFormValues,
  pageScaleFormDefaults,
  scaleFormErrors,
  selectPagesToScale,
  shownPrecision,
  shownUnit,
  toScaleChoice,
} from './scale-form-values'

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

/** Gives the pages their scale, and remembers it once they have it. `shown` is what the form began with. */
async function applyValues(
  values: PageScaleFormValues,
  shown: PageScaleFormValues,
  { pageKey, prefill }: Pick<PageScaleFormProps, 'pageKey' | 'prefill'>,
): Promise<boolean> {
  const state = getState()
  const precision = shownPrecision(values)
  // Somebody may have given the page another scale while the user looked at this one.
  const isForPage = values.applyTo === 'this' && !values.saveAsDefault
  if (isForPage && !prefill && isSameLength(values, shown) && getPageScale(state, pageKey.pageId)?.isChosen) {
    return changePrecision(pageKey, precision)
  }
  const identity = defaultIdentityScale(state)
  const isImplicit = !values.isCustomScale && values.presetScaleId === identity.id
  const { unit } = identity
  const scale = isImplicit
    ? customChoice({ fromValue: 1, fromUnit: unit, toValue: 1, toUnit: unit, precision })
    : toScaleChoice(values)
  if (!scale) {
    messageError('Please choose a preset scale.')
    return false
  }
  const pages = selectPagesToScale(getDocumentPages(pageKey.documentId)(state), pageKey.pageId, values)
  if (pages.length === 0) {
    messageError('No pages in range.')
    return false
  }
  const keys = pages.map((page) => pageKeyOf(pageKey, page))
  const traced = prefill?.place && { pageId: pageKey.pageId, place: prefill.place }
  if (!(await applyPageScale(scale, keys, { isImplicit, traced }))) return false
  addRecentScale(scale)
  if (values.saveAsDefault) setDefaultScale(scale)
  return true
}

const PAGES = 'max-sm:px-0.5 max-sm:text-xs'

interface PageScaleFormProps {
  readonly pageKey: PageKey
  readonly prefill: ScaleBanner['prefill']
  readonly onSubmit: () => void
  readonly onCancel: () => void
}

export function PageScaleForm({ pageKey, prefill, onSubmit, onCancel }: PageScaleFormProps) {
  const pageCount = usePageCountOfKey(pageKey)
  const [defaultValues] = useState(() => pageScaleFormDefaults(getState(), pageKey, prefill))
  const form = useAppForm({
    defaultValues,
    async onSubmit({ value }) {
      if (await applyValues(value, defaultValues, { pageKey, prefill })) onSubmit()
    },
  })
  const values = useStore(form.store, (state) => state.values)
  const isSubmitting = useStore(form.store, (state) => state.isSubmitting)
  const errors = scaleFormErrors(values, pageCount)
  const change = (changes: Partial<PageScaleFormValues>) => {
    for (const [key, value] of Object.entries(changes)) form.setFieldValue(key as keyof PageScaleFormValues, value)
  }
  const { applyTo } = values

  return (
    <form.AppForm>
      <FormRoot className="grid grid-cols-1" onSubmit={() => form.handleSubmit()}>
        <div className="grid grid-cols-1 gap-4 px-5 pt-2 pb-1">
          <Section title="Scale" error={errors.fromValue ?? errors.toValue}>
            <ScaleFields values={values} errors={errors} change={change} isTraced={prefill !== undefined} />
          </Section>
          <div className="flex flex-wrap gap-4 *:first:flex-[1_0_132px] *:nth-2:flex-[999_1_auto]">
            <Section title="Precision">
              <Select.Root
                value={String(shownPrecision(values))}
                onValueChange={(value) =>
                  change({ precision: Number(value), precisionFor: measuredBy(values), typedDecimals: 0 })
                }
              >
                <Select.TriggerButton aria-label="Precision" outline ghost size="md" />
                <Select.Content>
                  {precisionOptions(shownUnit(values)).map(({ value, label }) => (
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
                  className="w-full flex-wrap"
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
            <Section title="Pages" error={errors.pageRange}>
              <Input
                aria-label="Pages"
                outline
                ghost
                autoFocus
                placeholder="e.g. 1-5, 1, 10"
                value={values.pageRange}
                error={errors.pageRange}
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
