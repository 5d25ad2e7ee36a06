import { useEffect, useState } from 'react'
import { uploadCustomTemplate } from '@/account/custom-templates'
import { chooseFile } from '@/core/files/choose-file'
import { PDF_MIME_TYPE, stripKnownExtension, withKnownType } from '@/core/files/file-types'
import { markEvent } from '@/core/messaging/event-marks'
import { newUuid } from '@/core/values/ids'
import { clamp } from '@/core/values/numbers'
import { disposeAfter } from '@/documents/files/document-export'
import { toOpenFailure } from '@/documents/worker/open-failure'
import {
  saveDocumentFile,
  sdkGetDocumentFromFile,
  sdkGetPageCount,
  sdkGetPageDimensions,
  sdkPrepareDocumentForTemplate,
  sdkRasterizePage,
} from '@/documents/worker/pdf-worker-client'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { putImageBlob } from '@/ui/kit/cached-image/image-cache'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Input } from '@/ui/kit/input/input'
import { getAppTranslation } from '@/ui/messages/lookup'
import { messageCritical, messageError, messageSuccess } from '@/ui/toasts/toasts-slice'
import { Field, WIDE_INPUT } from '../pdf-tools/form-fields/fields'
import { PdfFilePreview } from '../pdf-tools/result-panel/file-preview'
import { validateTemplateName } from './custom-template-list'
import { templateImageKey } from './page-preview'
import { SplitView } from './split-view'
import { PickerHeading } from './template-pickers/picker-layout'

async function withFile<R>(file: File, use: (document: EngineDocumentRef) => Promise<R>): Promise<R> {
  const document = await sdkGetDocumentFromFile(file, newUuid())
  if (!document) throw new Error('The file can not be opened')
  return disposeAfter(use)(document)
}

interface NewTemplate {
  readonly name: string
  readonly pageIndex: number
  readonly flattenAnnotations: boolean
}

const PICTURE_SIZE = { maxWidth: 298, maxHeight: 422 }

/** Cuts the page out, keeps it here, and gives it to the account. */
async function createTemplate(source: File, { name, pageIndex, flattenAnnotations }: NewTemplate): Promise<void> {
  const id = newUuid()
  const { page, size } = await withFile(source, async (document) => {
    const { width, height } = await sdkGetPageDimensions(document, pageIndex)
    return {
      size: `${Math.round(width)}x${Math.round(height)}`,
      page: await sdkPrepareDocumentForTemplate(document, pageIndex, { flattenAnnotations }),
    }
  })
  const file = new File([page], `${name}.pdf`, { type: PDF_MIME_TYPE })
  const picture = await withFile(file, (document) => sdkRasterizePage(document, 0, null, PICTURE_SIZE))
  await uploadCustomTemplate({ id, name, pageSize: size }, file)
  // Without room for them, both come from the server when they are needed.
  await Promise.allSettled([putImageBlob(templateImageKey(id), picture), saveDocumentFile(id, file)])
}

const REASONS: Readonly<Record<string, string>> = {
  invalidPDF: '- invalid document',
  notPDF: '- invalid document',
  passwordRequired: '- password protected document',
}

interface TemplateFormProps {
  readonly source: File
  readonly pageCount: number
  readonly pageIndex: number
  readonly onPage: (index: number) => void
  readonly onCreated: () => void
}

function TemplateForm({ source, pageCount, pageIndex, onPage, onCreated }: TemplateFormProps) {
  const [name, setName] = useState(stripKnownExtension(source.name) || 'New Document')
  const [flattenAnnotations, setFlattenAnnotations] = useState(false)
  const error = validateTemplateName(name)
  async function create(): Promise<void> {
    try {
      await createTemplate(source, { name: name.trim(), pageIndex, flattenAnnotations })
      messageSuccess('Your template has been added')
      onCreated()
    } catch (failure) {
      messageCritical('creating template', failure)
    }
  }
  return (
    <div className="flex flex-col gap-5">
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
          <Input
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
      <Button
        {...{ cta: true, color: 'primary', variant: 'plain', shape: 'pill', size: null }}
        className="min-h-10 self-end px-5 text-sm pointer-coarse:min-h-11"
        disabled={Boolean(error)}
        onClick={create}
      >
        Create template
      </Button>
    </div>
  )
}

interface CustomTemplateCreationProps {
  /** A file to begin with; the user may take another one. */
  readonly source: File | undefined
  readonly onBack: () => void
  readonly onCreated: () => void
}

/** Makes a template of one page of a PDF. */
export function CustomTemplateCreation({ source: firstSource, onBack, onCreated }: CustomTemplateCreationProps) {
  const [source, setSource] = useState(firstSource)
  const [pageCount, setPageCount] = useState(0)
  const [pageIndex, setPageIndex] = useState(0)
  useEffect(() => {
    setPageCount(0)
    setPageIndex(0)
    if (!source) return
    let isOutdated = false
    withFile(source, sdkGetPageCount).then(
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
  const take = (file: File | undefined) => file && setSource(withKnownType(file))
  const empty = <span className="h-[210px] w-[149px] rounded-[3px] bg-white shadow-[0_0_0_1px_rgb(128_128_128/0.4)]" />
  return (
    <SplitView
      onBack={onBack}
      left={
        <div className="m-auto flex flex-col items-center gap-4 p-4">
          {source && pageCount > 0 ? (
            <PdfFilePreview file={source} pageIndex={pageIndex} width={190} height={211} placeholder={empty} />
          ) : (
            empty
          )}
          <span className="text-xs text-fore-200">Preview {pageCount > 0 && `(${pageIndex + 1} / ${pageCount})`}</span>
        </div>
      }
    >
      <PickerHeading
        title={getAppTranslation('templates.color.custom.new.title')}
        description={getAppTranslation('templates.color.custom.new.description')}
      />
      {source ? (
        <div className="mb-5 flex items-center gap-3 rounded-md border border-fore-500 p-3">
          <QlIcon icon={ICON_DEFINITIONS.document} width={18} className="shrink-0 text-fore-300" />
          <span className="min-w-0 flex-1 truncate text-sm font-semibold">{source.name}</span>
          <IconButton label="Take another file" icon={ICON_DEFINITIONS.close} onClick={() => setSource(undefined)} />
        </div>
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: whoever can't drop a file finds the button that picks it.
        <div
          className="flex h-50 flex-col items-center justify-center gap-3 rounded-md border border-dashed border-fore-300 text-sm"
          onDragOver={(event) => {
            event.preventDefault()
            markEvent(event.nativeEvent, 'dropHandled')
          }}
          onDrop={(event) => {
            event.preventDefault()
            markEvent(event.nativeEvent, 'dropHandled')
            take(event.dataTransfer.files[0])
          }}
        >
          Drop your file here or
          <Button
            {...{ cta: true, color: 'primary', variant: 'plain', shape: 'pill', size: null }}
            className="min-h-9 px-4 text-sm pointer-coarse:min-h-11"
            onClick={async () => take(await chooseFile(PDF_MIME_TYPE))}
          >
            Browse files
          </Button>
        </div>
      )}
      {source && pageCount > 0 && (
        <TemplateForm
          source={source}
          pageCount={pageCount}
          pageIndex={pageIndex}
          onPage={setPageIndex}
          onCreated={onCreated}
        />
      )}
    </SplitView>
  )
}
