import { type DragEvent, type ReactNode, useState } from 'react'
import { isAcceptedFile } from '@/core/files/accepted-files'
import { withKnownType } from '@/core/files/file-types'
import { markEvent } from '@/core/messaging/event-marks'
import { cx } from '@/ui/style/class-names'
import { messageError } from '@/ui/toasts/toasts-slice'
import { type PdfTool, toAcceptAttribute } from '../pdf-tools/catalogue'
import { formatFileTypes } from '../quick-tools'
import { DropHint } from './drop-hint'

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

const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')

interface FileDropProps {
  readonly tool: Pick<PdfTool, 'accept' | 'multiple'>
  readonly onFiles: (files: readonly File[]) => void
  readonly className?: string
  readonly children: ReactNode
}

/** Takes files that are dropped anywhere on it. */
export function FileDrop({ tool, onFiles, className, children }: FileDropProps) {
  const [isOver, setIsOver] = useState(false)
  const follow = (event: DragEvent) => {
    if (!carriesFiles(event)) return
    event.preventDefault()
    markEvent(event.nativeEvent, 'dropHandled')
    setIsOver(true)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whoever can't drop files finds the button that picks them.
    <div
      className={cx('relative flex min-h-0 flex-1 flex-col', className)}
      onDragOver={follow}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setIsOver(false)
      }}
      onDrop={(event) => {
        if (!carriesFiles(event)) return
        follow(event)
        setIsOver(false)
        const files = takeAccepted([...event.dataTransfer.files], tool)
        if (files.length > 0) onFiles(files)
      }}
    >
      {children}
      {isOver && <DropHint message="Drop files here" types={formatFileTypes(tool.accept)} className="absolute z-20" />}
    </div>
  )
}
