import { pluralize } from '@/core/values/text'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import type { ButtonProps } from '@/ui/kit/button/button'
import { FileButton } from '@/ui/kit/button/file-button'
import { takeAccepted } from '../../file-drop/file-drop'
import { formatFileTypes } from '../../quick-tools'
import { type PdfTool, toAcceptAttribute } from '../catalogue'

interface PickButtonProps extends Omit<ButtonProps, 'onClick'> {
  readonly tool: Pick<PdfTool, 'accept' | 'multiple'>
  readonly onFiles: (files: readonly File[]) => void
}

/** Hands on the files that the tool can use. */
export const PickButton = ({ tool, onFiles, ...rest }: PickButtonProps) => (
  <FileButton
    {...rest}
    multiple={tool.multiple}
    accept={toAcceptAttribute(tool.accept)}
    onFiles={(picked) => {
      const files = takeAccepted(picked, tool)
      if (files.length > 0) onFiles(files)
    }}
  />
)

interface FilePickerProps extends Pick<PickButtonProps, 'tool' | 'onFiles'> {
  /** What is done with them: "compress" */
  readonly actionName: string
}

/** The whole box opens the chooser. */
export function FilePicker({ tool, onFiles, actionName }: FilePickerProps) {
  const { accept, multiple } = tool
  return (
    <PickButton
      tool={tool}
      onFiles={onFiles}
      size={null}
      className="m-auto h-full max-h-[512px] min-h-[360px] w-full max-w-3xl flex-col justify-center gap-4 rounded-xl border-dashed border-fore-300 bg-back-100 p-6 text-center whitespace-normal hover:bg-back-100 hover:border-primary-500"
    >
      <QlIcon icon={ICON_DEFINITIONS.upload} width={40} className="text-fore-300" />
      <span className="text-lg font-semibold pointer-coarse:hidden">
        {multiple ? 'Drop all your files here' : 'Drop your file here'}
      </span>
      <span className="flex min-h-9 items-center gap-2 rounded-full bg-ink-400 px-4 text-sm font-semibold text-white forced-color-adjust-none">
        <QlIcon icon={ICON_DEFINITIONS.add} width={13} />
        Add {pluralize('file', multiple)} here
      </span>
      <span className="max-w-72 text-xs text-fore-200">Supports {formatFileTypes(accept)}</span>
      <span className="text-sm text-fore-200">
        Add your {pluralize('document', multiple)} to continue with {actionName}
      </span>
    </PickButton>
  )
}
