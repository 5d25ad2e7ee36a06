import { type ReactNode, Suspense, useState } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { useWindowEvent } from '@/core/hooks/effects'
import { openFile } from '@/document-screen/plain-page/open-file'
import { messageInfo } from '@/ui/toasts/toasts-slice'

const DropHint = lazyPart(async () => (await import('./drop-hint')).DropHint, Infinity)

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
    const [file, ...others] = event.dataTransfer?.files ?? []
    if (file) openFile(file)
    if (file && others.length > 0) messageInfo(`Only "${file.name}" was opened: drop one file at a time.`)
  })
  return (
    <>
      {children}
      <Suspense>{isDragging && <DropHint />}</Suspense>
    </>
  )
}
