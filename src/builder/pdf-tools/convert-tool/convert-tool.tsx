import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { convertFileToPdf, pdfToImages } from '@/documents/files/file-conversion'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Alert } from '@/ui/kit/alert'
import { Select } from '@/ui/kit/select/select'
import { messageError } from '@/ui/toasts/toasts-slice'
import { FromTo, Receipt } from '../receipt'
import { fileTypeLabel, KindIcon } from '../result-panel/kind-icon'
import { type FileJob, useFileRun } from '../run-files'
import { RunButtons, StartPage, ToolIntro } from '../start-page/start-page'
import { convertedToolFile } from '../tool-files'
import { useTool } from '../tool-page/tool-context'
import { tellConversionFailure } from './conversion-failures'
import {
  CATEGORY_LABELS,
  type ConversionCategory,
  FORMATS,
  findMissingProgram,
  isToPdfTool,
  mimeTypeOfFormat,
  type Target,
  targetOfTool,
  toolForFormat,
} from './formats'

interface TargetFieldsProps extends Target {
  readonly disabled: boolean
  readonly onChange: (format: string) => void
}

const TRIGGER = { size: 'sm', variant: 'outline', ghost: true, className: 'min-h-9 w-full text-sm' } as const

function TargetFields({ category, format, disabled, onChange }: TargetFieldsProps) {
  const changeCategory = (next: string) => onChange(FORMATS[next as ConversionCategory][0] ?? format)
  return (
    <div className="grid grid-cols-2 gap-3">
      <Select.Root value={category} disabled={disabled} onValueChange={changeCategory}>
        <Select.TriggerButton aria-label="Kind of file" {...TRIGGER} />
        <Select.Content>
          {Object.entries(CATEGORY_LABELS).map(([value, label]) => (
            <Select.Item key={value} value={value}>
              {label}
            </Select.Item>
          ))}
        </Select.Content>
      </Select.Root>
      <Select.Root value={format} disabled={disabled} onValueChange={onChange}>
        <Select.TriggerButton aria-label="Format" {...TRIGGER} />
        <Select.Content>
          {FORMATS[category].map((value) => (
            <Select.Item key={value} value={value} prefix={<KindIcon kind={value} size={20} />}>
              {fileTypeLabel(value)}
            </Select.Item>
          ))}
        </Select.Content>
      </Select.Root>
    </div>
  )
}

/** All files of a run are of one kind: one choice counts for all of them. */
function takeOneKind(files: readonly File[], type: string | undefined): readonly File[] {
  const [first] = files
  if (files.some((file) => file.type !== first?.type)) {
    messageError('Please select files of the same type')
    return []
  }
  if (type === undefined || first?.type === type) return files
  messageError('Please select files of the same type as existing files')
  return []
}

/** Makes PDFs of other files, and other files of PDFs. */
export function ConvertTool() {
  const { name, inputFiles, outputFiles, changeTool } = useTool()
  const files = useFileRun({
    failedFile: 'Unable to convert',
    cancelled: 'Conversion was cancelled.',
    report: 'Conversion failed',
    onFailure: (input, error) => tellConversionFailure(input, error, name),
  })
  const inputType = inputFiles[0]?.file.type
  const isToPdf = inputType === undefined ? isToPdfTool(name) : inputType !== PDF_MIME_TYPE
  const target = targetOfTool(name)
  const missing = findMissingProgram(name, inputType, isToPdf)

  const [first] = outputFiles
  if (first) {
    const isSeveral = outputFiles.length > 1
    const next = [isSeveral ? 'merge-pdfs' : 'split-pdf', 'extract-pdfs', 'compress-pdf', 'flatten-pdf']
    return (
      <Receipt
        title="Conversion complete"
        badge={<FromTo from={first.fromExtension} to={first.toExtension} />}
        documentTitle="Quillory-Conversion"
        continueWith={first.toExtension === 'pdf' ? next : []}
      />
    )
  }

  const toExtension = isToPdf ? 'pdf' : target.format
  const toMimeType = mimeTypeOfFormat(toExtension)
  const convert: FileJob = async ({ file }, work) => {
    const options = { ...work, toExtension, toMimeType }
    const made =
      !isToPdf && target.category === 'image'
        ? (await pdfToImages(file, options)).files
        : [await convertFileToPdf(file, options)]
    return made.map((result) => convertedToolFile(file, result, toExtension))
  }
  return (
    <StartPage actionName="conversion" files={files} checkFiles={(added) => takeOneKind(added, inputType)}>
      <ToolIntro
        icon={ICON_DEFINITIONS.convert}
        title="Convert document"
        description={isToPdf ? 'Convert file to PDF' : 'Choose conversion format'}
      />
      {!isToPdf && (
        <TargetFields
          {...target}
          disabled={files.isProcessing}
          onChange={(format) => changeTool(toolForFormat(format))}
        />
      )}
      {missing && <Alert level="warning">The server can't convert this: it lacks {missing}.</Alert>}
      <RunButtons files={files} label="Convert" disabled={missing !== undefined} onRun={() => files.run(convert)} />
    </StartPage>
  )
}
