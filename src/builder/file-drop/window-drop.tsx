import { type ReactNode, Suspense, useEffect, useRef, useState } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { useWindowEvent } from '@/core/hooks/effects'
import { hasEventMark } from '@/core/messaging/event-marks'
import { openFile } from '@/document-actions/open-file'
import { setAppDialogs } from '@/ui/app-dialogs'
import { messageInfo } from '@/ui/toasts/toasts-slice'

const DropHint = lazyPart(async () => (await import('./drop-hint')).DropHint, Infinity)

const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') ?? false

/** How many inputs wait for files themselves, and a function for `AppDialogs` that counts them. */
function useWaitingInputs() {
  const waiting = useRef(0)
  useEffect(() => {
    const setFileDropperDisabled = (isDisabled: boolean) => {
      waiting.current += isDisabled ? 1 : -1
    }
    setAppDialogs({ setFileDropperDisabled })
    return () => setAppDialogs({ setFileDropperDisabled: undefined })
  }, [])
  return waiting
}

const isFileInput = ({ target }: DragEvent) => target instanceof HTMLInputElement && target.type === 'file'

/** Files can be dropped anywhere in the window. */
export function WindowDrop({ children }: { readonly children?: ReactNode }) {
  const [isDragging, setIsDragging] = useState(false)
  const waiting = useWaitingInputs()
  useWindowEvent('dragover', (event) => {
    if (!carriesFiles(event) || (waiting.current && isFileInput(event))) return
    event.preventDefault()
    // The page under the pointer shows what becomes of it.
    if (hasEventMark(event, 'dropHandled')) return setIsDragging(false)
    // Beside an input that waits for it, a file is refused; the browser would leave the page for it.
    if (waiting.current && event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    else setIsDragging(true)
  })
  useWindowEvent('dragleave', ({ relatedTarget }) => {
    if (!relatedTarget) setIsDragging(false)
  })
  useWindowEvent('drop', (event) => {
    if (!carriesFiles(event) || (waiting.current && isFileInput(event))) return
    event.preventDefault()
    setIsDragging(false)
    if (waiting.current || hasEventMark(event, 'dropHandled')) return
    const [file, ...others] = event.dataTransfer?.files ?? []
    if (file) openFile(file)
    if (file && others.length > 0) messageInfo(`Only "${file.name}" was opened: drop one file at a time.`)
  })
  useWindowEvent('openFileInCanvas', ({ detail }) => openFile(detail))
  return (
    <>
      {children}
      <Suspense>{isDragging && <DropHint message="Open document" className="fixed z-[9000]" />}</Suspense>
    </>
  )
}
