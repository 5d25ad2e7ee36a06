import type { ReactNode } from 'react'
import { appendFileNameSuffix } from '@/core/files/file-types'
import type { TitledFile } from '@/pdf-worker/contract'
import type { IconDefinition } from '@/ui/icons/icon-definitions'
import type { ToolForm } from '../form-fields/tool-form'
import { PdfViewer, type RenderPageOverlay } from '../light-viewer/pdf-viewer'
import { Receipt, type ReceiptProps } from '../receipt'
import { type FileWork, type RunWords, useFileRun } from '../run-files'
import { RunButtons, StartPage, ToolIntro } from '../start-page/start-page'
import { toolInputFile } from '../tool-files'
import { useTool } from '../tool-page/tool-context'

export interface StampTexts {
  readonly icon: IconDefinition
  readonly title: string
  readonly description: string
  readonly actionName: string
  readonly button: string
  /** Behind the names of the files */
  readonly suffix: string
  readonly run: RunWords
  readonly receipt: Omit<ReceiptProps, 'continueWith' | 'onStartOver'>
}

type Stamp = (input: TitledFile, sdk: FileWork['sdk']) => Promise<File>

interface StampToolProps<Values> {
  readonly texts: StampTexts
  readonly form: ToolForm<Values>
  /** There is something to stamp. */
  readonly isReady?: boolean
  /** Makes of the settings what stamps one file. */
  readonly prepare: (values: Values) => Promise<Stamp>
  /** What the stamped page will show */
  readonly renderOverlay: RenderPageOverlay
  /** The fields of the form */
  readonly children: ReactNode
}

const CONTINUE = ['compress-pdf', 'flatten-pdf', 'merge-pdfs', 'pdf-viewer-online']

/** Settings beside a live view of the first pages, and the run that stamps all files */
export function StampTool<Values>({
  texts,
  form,
  isReady = true,
  prepare,
  renderOverlay,
  children,
}: StampToolProps<Values>) {
  const { inputFiles, outputFiles, onFileError } = useTool()
  const files = useFileRun(texts.run)
  if (outputFiles.length > 0) {
    return <Receipt {...texts.receipt} continueWith={CONTINUE} onStartOver={form.reset} />
  }

  const stampAll = async (values: Values) => {
    const stamp = await prepare(values)
    await files.run(async ({ file }, { sdk }) => [
      toolInputFile(await stamp({ file, title: appendFileNameSuffix(file.name, texts.suffix) }, sdk)),
    ])
  }
  return (
    <StartPage
      actionName={texts.actionName}
      files={files}
      onStartOver={form.reset}
      renderPreview={(input) => (
        <div className="flex size-full">
          <PdfViewer
            key={input.id}
            file={input.file}
            onError={(failure) => onFileError(input, failure)}
            renderPageOverlay={form.isValid ? renderOverlay : undefined}
          />
        </div>
      )}
    >
      <ToolIntro {...texts} />
      {inputFiles.length > 0 && (
        <div className="flex flex-col gap-5" inert={files.isProcessing}>
          {children}
        </div>
      )}
      <RunButtons files={files} label={texts.button} disabled={!isReady} onRun={() => form.submit(stampAll)} />
    </StartPage>
  )
}
