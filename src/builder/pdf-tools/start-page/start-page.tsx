import { type ReactNode, useState } from 'react'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { formatBytes } from '@/core/values/sizes'
import { pluralize } from '@/core/values/text'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { removeOne } from '@/ui/kit/button/press'
import { PromptOnLeave } from '@/ui/kit/input/prompt-on-leave'
import { ProgressBar, ProgressBarSkeleton } from '@/ui/kit/progress'
import { Select } from '@/ui/kit/select/select'
import { cx } from '@/ui/style/class-names'
import { FileDrop } from '../../file-drop/file-drop'
import { MainButton } from '../../main-button'
import { findPdfTool } from '../catalogue'
import { QuietButton, StartNavigation } from '../follow-ups/tool-buttons'
import { FileList } from '../result-panel/file-list'
import { FilePreview } from '../result-panel/file-preview'
import { LayoutLeft, ToolLayout, ToolPanel } from '../result-panel/layout'
import { type FileRun, LEAVING_WORK } from '../run-files'
import type { ToolFile } from '../tool-files'
import { useTool } from '../tool-page/tool-context'
import { FilePicker, PickButton } from './file-picker'

interface ToolIntroProps {
  readonly icon: IconDefinition
  readonly title: string
  readonly description: string
}

export const ToolIntro = ({ icon, title, description }: ToolIntroProps) => (
  <div className="flex items-center gap-3">
    <span className="flex size-10 shrink-0 items-center justify-center rounded-md bg-back-300 text-fore-200">
      <QlIcon icon={icon} width={20} />
    </span>
    <div>
      <h1 className="font-semibold">{title}</h1>
      <p className="text-sm text-fore-200">{description}</p>
    </div>
  </div>
)

interface RunButtonsProps {
  readonly files: Pick<FileRun, 'isProcessing' | 'progress' | 'cancel'>
  readonly label: string
  readonly disabled?: boolean
  readonly onRun: () => unknown
}

/** Starts the work; while it goes on, shows how far it is and stops it. */
export function RunButtons({ files, label, disabled = false, onRun }: RunButtonsProps) {
  const { inputFiles } = useTool()
  // All is sent, or drawn: nobody knows how long the server, or writing the file, takes from here on.
  const isOpenEnded = files.progress === 100
  return (
    // In sight however many settings stand above. What sticks would stop above the padding of the panel that scrolls.
    <div className="sticky bottom-0 z-10 -mx-6 -my-3 bg-back-100 px-6 py-3 lg:-bottom-6">
      <PromptOnLeave when={files.isProcessing} message={LEAVING_WORK} />
      {files.isProcessing ? (
        // As high as the button: nothing below moves.
        <div className="flex min-h-10 items-center gap-3 pointer-coarse:min-h-11">
          {isOpenEnded ? (
            <ProgressBarSkeleton className="flex-1 bg-back-300" />
          ) : (
            <ProgressBar progress={Math.max(1, files.progress)} className="min-w-0 flex-1 bg-back-300" />
          )}
          <p role="status" className="min-w-9 text-right text-fore-200 text-sm tabular-nums">
            {isOpenEnded ? 'Working…' : `${files.progress}%`}
          </p>
          <QuietButton onClick={files.cancel}>Cancel</QuietButton>
        </div>
      ) : (
        <MainButton
          className="w-full justify-center px-4"
          disabled={disabled || inputFiles.length === 0}
          onClick={() => void onRun()}
        >
          {label}
        </MainButton>
      )}
    </div>
  )
}

interface InputHeaderProps {
  readonly shown: ToolFile | undefined
  readonly onShow: ((id: string) => void) | undefined
  readonly isProcessing: boolean
  readonly onAdd: (files: readonly File[]) => void
}

/** How many files there are, or which of them is shown, and a way to add more */
function InputHeader({ shown, onShow, isProcessing, onAdd }: InputHeaderProps) {
  const { name, inputFiles, removeFiles } = useTool()
  const tool = findPdfTool(name)
  return (
    <div className="flex min-h-12 shrink-0 items-center gap-2 px-4 py-2">
      {onShow && shown ? (
        <>
          <Select.Root value={shown.id} onValueChange={onShow}>
            <Select.TriggerButton
              size="sm"
              variant="outline"
              ghost
              aria-label="Shown file"
              className="w-56 bg-back-100 text-sm"
            />
            <Select.Content>
              {inputFiles.map(({ id, file }) => (
                <Select.Item key={id} value={id}>
                  {file.name}
                </Select.Item>
              ))}
            </Select.Content>
          </Select.Root>
          <IconButton
            label={`Remove ${shown.file.name}`}
            icon={ICON_DEFINITIONS.trash}
            whyNot={isProcessing ? 'It is being worked on.' : undefined}
            onClick={removeOne(() => removeFiles([shown]))}
          />
        </>
      ) : (
        <h2 className="text-sm font-semibold">
          {inputFiles.length} {pluralize('file', inputFiles.length)}
        </h2>
      )}
      {tool?.multiple && (
        <PickButton
          tool={tool}
          onFiles={onAdd}
          size={null}
          disabled={isProcessing}
          className="ml-auto min-h-8 gap-2 rounded-md px-2.5 text-sm font-medium pointer-coarse:min-h-11"
        >
          <QlIcon icon={ICON_DEFINITIONS.add} width={13} />
          Add files
        </PickButton>
      )}
    </div>
  )
}

interface InputsProps {
  readonly isProcessing: boolean
  readonly renderPreview: ((file: ToolFile) => ReactNode) | undefined
  readonly onAdd: (files: readonly File[]) => void
}

function Inputs({ isProcessing, renderPreview, onAdd }: InputsProps) {
  const { inputFiles, removeFiles } = useTool()
  const isLarge = useBreakpoint('lg')
  const [wanted, setWanted] = useState<string>()
  const shown = inputFiles.find(({ id }) => id === wanted) ?? inputFiles[0]
  const isPreviewed = isLarge && shown !== undefined && (renderPreview !== undefined || inputFiles.length === 1)
  return (
    <>
      <InputHeader
        shown={shown}
        onShow={isPreviewed ? setWanted : undefined}
        isProcessing={isProcessing}
        onAdd={onAdd}
      />
      {isPreviewed ? (
        <div className={cx('min-h-0 flex-1', !renderPreview && 'flex flex-col items-center overflow-auto p-6')}>
          {renderPreview?.(shown) ?? (
            <div className="m-auto flex flex-col items-center gap-3">
              <FilePreview file={shown} size="lg" />
              <p className="text-center text-sm">
                {shown.file.name} <span className="text-fore-200">{formatBytes(shown.originalSize)}</span>
              </p>
            </div>
          )}
        </div>
      ) : (
        <FileList
          label="Files"
          files={inputFiles}
          describe={({ originalSize }) => formatBytes(originalSize)}
          action={(file) => (
            <IconButton
              label={`Remove ${file.file.name}`}
              icon={ICON_DEFINITIONS.trash}
              whyNot={isProcessing ? 'It is being worked on.' : undefined}
              onClick={removeOne(() => removeFiles([file]))}
            />
          )}
        />
      )}
    </>
  )
}

interface StartPageProps {
  /** What the tool does with files: "compress" */
  readonly actionName: string
  readonly files: Pick<FileRun, 'isProcessing'>
  /** Sees new files first; those that it returns are added. */
  readonly checkFiles?: (files: readonly File[]) => readonly File[]
  /** The tool's own view of a file, for screens with room for it */
  readonly renderPreview?: ((file: ToolFile) => ReactNode) | undefined
  /** The settings of the tool */
  readonly children: ReactNode
  /** The settings begin anew, too. */
  readonly onStartOver?: (() => void) | undefined
}

const keepAll = (files: readonly File[]) => files

/** The files of a tool beside its settings. Files can be dropped anywhere. */
export function StartPage(props: StartPageProps) {
  const { actionName, files, checkFiles = keepAll, renderPreview, children, onStartOver } = props
  const { name, inputFiles, addFiles } = useTool()
  const tool = findPdfTool(name)
  if (!tool) return null
  const add = (picked: readonly File[]) => {
    const checked = checkFiles(picked)
    if (checked.length > 0) addFiles(checked)
  }
  return (
    <FileDrop tool={tool} onFiles={add}>
      <ToolLayout>
        <LayoutLeft>
          {inputFiles.length === 0 ? (
            <div className="flex min-h-0 flex-1 p-6">
              <FilePicker tool={tool} onFiles={add} actionName={actionName} />
            </div>
          ) : (
            <Inputs isProcessing={files.isProcessing} renderPreview={renderPreview} onAdd={add} />
          )}
        </LayoutLeft>
        <ToolPanel>
          {children}
          <StartNavigation isProcessing={files.isProcessing} onStartOver={onStartOver} />
        </ToolPanel>
      </ToolLayout>
    </FileDrop>
  )
}
