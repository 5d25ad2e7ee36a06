import { RadioGroup } from 'radix-ui'
import { appendFileNameSuffix } from '@/core/files/file-types'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { cx } from '@/ui/style/class-names'
import { useToolForm } from './form-fields/tool-form'
import { Receipt } from './receipt'
import { useFileRun } from './run-files'
import { RunButtons, StartPage, ToolIntro } from './start-page/start-page'
import { compressedToolFile } from './tool-files'
import { useTool } from './tool-page/tool-context'

const LEVELS = [
  { value: 1, title: 'Light', description: 'Large file size, high quality' },
  { value: 2, title: 'Medium', description: 'Medium file size, great quality' },
  { value: 3, title: 'High', description: 'Small file size, good quality' },
]

interface LevelsProps {
  readonly value: number
  readonly onChange: (level: number) => void
  readonly disabled: boolean
}

const Levels = ({ value, onChange, disabled }: LevelsProps) => (
  <RadioGroup.Root
    aria-label="Quality"
    value={String(value)}
    onValueChange={(next) => onChange(Number(next))}
    disabled={disabled}
    className="flex flex-col gap-2"
  >
    {LEVELS.map((level) => (
      <RadioGroup.Item
        key={level.value}
        value={String(level.value)}
        className={cx(
          'group flex min-h-12 items-center gap-3 rounded-md border border-fore-400 px-3 py-2 text-left',
          'hover:bg-back-200 disabled:pointer-events-none disabled:opacity-50',
          'data-[state=checked]:border-primary-500 data-[state=checked]:bg-primary-500/8',
        )}
      >
        <span className="flex-1">
          <span className="block text-sm font-semibold">{level.title}</span>
          <span className="block text-xs text-fore-200">{level.description}</span>
        </span>
        <span className="flex size-4 items-center justify-center rounded-full border border-fore-300 group-data-[state=checked]:border-5 group-data-[state=checked]:border-primary-500" />
      </RadioGroup.Item>
    ))}
  </RadioGroup.Root>
)

/** Makes files smaller, as far as their pictures may lose quality. */
export function CompressTool() {
  const { inputFiles, outputFiles } = useTool()
  const form = useToolForm({
    defaults: { level: 2 },
    settingsKey: 'pdfTool.compress',
    remembered: [],
    validate: () => ({}),
  })
  const { level } = form.values
  const files = useFileRun({
    failedFile: 'Unable to compress',
    cancelled: 'Compression cancelled',
    report: 'Compression failed',
  })
  if (outputFiles.length > 0) {
    const next = outputFiles.length > 1 ? 'merge-pdfs' : 'split-pdf'
    return (
      <Receipt
        title="Compress complete"
        badge="Compressed"
        documentTitle="Quillory-Compressed-01"
        continueWith={[next, 'flatten-pdf', 'extract-pdfs', 'pdf-viewer-online']}
      />
    )
  }
  const compress = () =>
    files.run(async ({ file }, { sdk }) => [
      compressedToolFile(
        file,
        await sdk.createDocumentCompressed({ file, title: appendFileNameSuffix(file.name, 'compressed'), level }),
      ),
    ])
  return (
    <StartPage actionName="compress" files={files}>
      <ToolIntro icon={ICON_DEFINITIONS.compress} title="Compress document" description="Choose quality below" />
      <Levels
        value={level}
        onChange={(next) => form.set({ level: next })}
        disabled={inputFiles.length === 0 || files.isProcessing}
      />
      <RunButtons files={files} label="Compress" onRun={compress} />
    </StartPage>
  )
}
