import { useEffect, useRef, useState } from 'react'
import { type CustomTemplate, getCustomTemplates, MAX_CUSTOM_TEMPLATES } from '@/account/custom-templates'
import { getMeasurementUnit } from '@/account/settings'
import { stripKnownExtension, withKnownType } from '@/core/files/file-types'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useAsyncValue } from '@/core/hooks/values'
import { useStoreSelector } from '@/core/store/access'
import { newUuid } from '@/core/values/ids'
import { clamp } from '@/core/values/numbers'
import { formatPageDimensionsLabel } from '@/documents/store/page-sizes'
import { toOpenFailure } from '@/documents/worker/open-failure'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { FormRoot } from '@/ui/kit/form/fields'
import { Input, UncontrolledWhenFocusedInput } from '@/ui/kit/input/input'
import { translate } from '@/ui/messages/lookup'
import { messageError, messageRefusal } from '@/ui/toasts/toasts-slice'
import { MainButton } from '../main-button'
import { Field, WIDE_INPUT } from '../pdf-tools/form-fields/fields'
import { PdfFilePreview } from '../pdf-tools/result-panel/file-preview'
import { validateTemplateName } from './custom-template-list'
import { SplitView } from './split-view'
import { TemplateDrop } from './template-drop'
import { PickerHeading } from './template-pickers/picker-layout'
import { createTemplate, measurePage, type TemplateSource, templateFromFile } from './template-source'

const REASONS: Readonly<Record<string, string>> = {
  invalidPDF: '- invalid document',
  notPDF: '- invalid document',
  passwordRequired: '- password protected document',
}

interface TemplateFormProps {
  readonly source: TemplateSource
  readonly pageCount: number
  readonly pageIndex: number
  readonly onPage: (index: number) => void
  readonly onCreate: (values: { readonly name: string; readonly flattenAnnotations: boolean }) => Promise<void>
}

function TemplateForm({ source, pageCount, pageIndex, onPage, onCreate }: TemplateFormProps) {
  const [name, setName] = useState(stripKnownExtension(source.title) || 'New Document')
  const [flattenAnnotations, setFlattenAnnotations] = useState(false)
  const [isBusy, setIsBusy] = useState(false)
  const error = validateTemplateName(name)
  async function create(): Promise<void> {
    setIsBusy(true)
    await onCreate({ name: name.trim(), flattenAnnotations })
    setIsBusy(false)
  }
  return (
    <FormRoot className="flex flex-col gap-5" onSubmit={create}>
      <div className="grid grid-cols-[1fr_140px] gap-3">
        <Field label="Template title" error={error}>
          <Input
            {...WIDE_INPUT}
            autoFocus
            aria-label="Template title"
            error={error}
            value={name}
            onValueChange={(text) => setName(String(text))}
          />
        </Field>
        <Field label="Create from page">
          <UncontrolledWhenFocusedInput
            {...WIDE_INPUT}
            type="number"
            aria-label="Create from page"
            min={1}
            max={pageCount}
            value={pageIndex + 1}
            onValueChange={(text) => onPage(clamp(Math.floor(Number(text)) || 1, 1, pageCount) - 1)}
          />
        </Field>
      </div>
      <label className="flex cursor-pointer items-center gap-3 text-sm">
        <Switch size="sm" checked={flattenAnnotations} onValueChange={setFlattenAnnotations} />
        Flatten annotations
      </label>
      <MainButton type="submit" className="self-end" disabled={Boolean(error) || isBusy}>
        Create template
      </MainButton>
    </FormRoot>
  )
}

interface CustomTemplateCreationProps {
  /** What to begin with; the user may take a file instead. */
  readonly source: TemplateSource | undefined
  readonly onBack: () => void
  readonly onCreated: (template: CustomTemplate) => void
  /** No other template can be made. */
  readonly onFull: () => void
}

/** Makes a template of one page of a PDF. */
export function CustomTemplateCreation({ source: firstSource, onBack, ...on }: CustomTemplateCreationProps) {
  const [source, setSource] = useState(firstSource)
  const [pageCount, setPageCount] = useState(0)
  const [pageIndex, setPageIndex] = useState(0)
  const isCreating = useRef(false)
  const [id] = useState(newUuid)
  const isFull = useStoreSelector((state) => Object.keys(getCustomTemplates(state)).length >= MAX_CUSTOM_TEMPLATES)
  const onFull = useStableCallback(on.onFull)
  useEffect(() => {
    // The one that was just made may be the last.
    if (isFull && !isCreating.current) onFull()
  }, [isFull, onFull])
  useEffect(() => {
    setPageCount(0)
    if (!source) return
    setPageIndex(source.pageIndex)
    let isOutdated = false
    source.countPages().then(
      (count) => !isOutdated && setPageCount(count),
      (failure) => {
        if (isOutdated) return
        messageError(`Unable to upload file ${REASONS[toOpenFailure(failure).type] ?? ''}`.trim())
        setSource(undefined)
      },
    )
    return () => {
      isOutdated = true
    }
  }, [source])
  const { value: page } = useAsyncValue(
    async () => {
      if (!source || pageCount === 0) return undefined
      const found = await source.findPage(pageIndex)
      return { ...found, size: await measurePage(found) }
    },
    [source, pageCount, pageIndex],
    // The page before stays until the next one is there.
    { resetOnChange: pageCount === 0 },
  )
  const unit = useStoreSelector(getMeasurementUnit)

  async function create(values: Omit<Parameters<typeof createTemplate>[1], 'id'>): Promise<void> {
    if (!source) return
    isCreating.current = true
    try {
      on.onCreated(await createTemplate(await source.findPage(pageIndex), { ...values, id }))
    } catch (failure) {
      messageRefusal('creating template', failure)
    }
    isCreating.current = false
  }
  const empty = <span className="h-[210px] w-[149px] rounded-[3px] bg-white shadow-[0_0_0_1px_rgb(128_128_128/0.4)]" />
  return (
    <SplitView
      onBack={onBack}
      left={
        <div className="m-auto flex flex-col items-center gap-4 p-4">
          {page ? (
            <PdfFilePreview file={page.file} pageIndex={page.pageIndex} width={190} height={211} placeholder={empty} />
          ) : (
            empty
          )}
          <span className="text-xs text-fore-200">Preview {pageCount > 0 && `(${pageIndex + 1} / ${pageCount})`}</span>
        </div>
      }
    >
      <PickerHeading
        title={translate('templates.color.custom.new.title')}
        description={translate('templates.color.custom.new.description')}
      />
      {source ? (
        <div className="mb-5 flex items-center gap-3 rounded-md border border-fore-500 p-3">
          <QlIcon icon={ICON_DEFINITIONS.document} width={18} className="shrink-0 text-fore-300" />
          <span className="min-w-0 flex-1">
            <span className="block truncate text-sm font-semibold">{source.title}</span>
            <span className="block min-h-4 text-xs text-fore-200">
              {page && formatPageDimensionsLabel(Math.round(page.size.width), Math.round(page.size.height), unit)}
            </span>
          </span>
          <IconButton label="Take another file" icon={ICON_DEFINITIONS.close} onClick={() => setSource(undefined)} />
        </div>
      ) : (
        <TemplateDrop onFile={(file) => setSource(templateFromFile(withKnownType(file)))} />
      )}
      {source && pageCount > 0 && (
        <TemplateForm
          source={source}
          pageCount={pageCount}
          pageIndex={pageIndex}
          onPage={setPageIndex}
          onCreate={create}
        />
      )}
    </SplitView>
  )
}
