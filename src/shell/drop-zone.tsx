import { type ReactNode, useState } from 'react'
import { PDF_AND_IMAGE_MIME_LIST } from '@/core/file-types'
import { useWindowEvent } from '@/core/hooks/effects'
import { openFile } from '@/document-screen/plain-page/open-file'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { messageError } from '@/ui/toasts/toasts-slice'

const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') ?? false

/** Files can be dropped anywhere in the window. */
export function DropZone({ children }: { readonly children?: ReactNode }) {
  const [isDragging, setIsDragging] = useState(false)
  useWindowEvent('dragover', (event) => {
    if (!carriesFiles(event)) return
    event.preventDefault()
    setIsDragging(true)
  })
  useWindowEvent('dragleave', ({ relatedTarget }) => {
    if (!relatedTarget) setIsDragging(false)
  })
  useWindowEvent('drop', (event) => {
    if (!carriesFiles(event)) return
    event.preventDefault()
    setIsDragging(false)
    const file = [...(event.dataTransfer?.files ?? [])].find(({ type }) => PDF_AND_IMAGE_MIME_LIST.includes(type))
    if (file) openFile(file)
    else messageError('Only PDF files and pictures can be opened.')
  })
  return (
    <>
      {children}
      {isDragging && (
        <div className="pointer-events-none fixed inset-0 z-[9000] flex flex-col items-center justify-center gap-3 bg-black/80 text-white">
          <QlIcon icon={ICON_DEFINITIONS.upload} width={40} />
          <span className="text-2xl font-semibold">Drop the file to open it</span>
        </div>
      )}
    </>
  )
}
