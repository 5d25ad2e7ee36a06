import type { ReactNode } from 'react'
import { isAcceptedFile } from '@/core/files/accepted-files'
import { withKnownType } from '@/core/files/file-types'
import { cx } from '@/ui/style/class-names'
import { messageError } from '@/ui/toasts/toasts-slice'
import { type PdfTool, toAcceptAttribute } from '../pdf-tools/catalogue'
import { formatFileTypes } from '../quick-tools'
import { DropHint } from './drop-hint'
import { useDropTarget } from './drop-targets'

/** Those that the tool can use; the user hears of the others. */
export function takeAccepted(
  files: readonly File[],
  { accept, multiple }: Pick<PdfTool, 'accept' | 'multiple'>,
): File[] {
  const attribute = toAcceptAttribute(accept)
  const accepted = files.map(withKnownType).filter((file) => isAcceptedFile(attribute, file))
  const refused = files.length - accepted.length
  const supported = `Supported formats: ${formatFileTypes(accept)}`
  if (accepted.length === 0) messageError(`Unsupported file type. ${supported}`)
  else if (refused > 0) messageError(`${refused} ${refused > 1 ? 'files' : 'file'} not supported. ${supported}`)
  if (!multiple && accepted.length > 1) messageError('Only one file can be added')
  return multiple ? accepted : accepted.slice(0, 1)
}

interface FileDropProps {
  readonly tool: Pick<PdfTool, 'accept' | 'multiple'>
  readonly onFiles: (files: readonly File[]) => void
  readonly className?: string
  readonly children: ReactNode
}

/** Takes the files that are dropped in the window while it is shown. */
export function FileDrop({ tool, onFiles, className, children }: FileDropProps) {
  const isOver = useDropTarget((dropped) => {
    const files = takeAccepted(dropped, tool)
    if (files.length > 0) onFiles(files)
  })
  return (
    <div className={cx('relative flex min-h-0 flex-1 flex-col', className)}>
      {children}
      {isOver && <DropHint message="Drop files here" types={formatFileTypes(tool.accept)} className="absolute z-20" />}
    </div>
  )
}
