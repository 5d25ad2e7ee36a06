import { type ReactNode, Suspense, useEffect, useRef, useState } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { useDragLeave } from '@/core/hooks/dragging'
import { useWindowEvent } from '@/core/hooks/effects'
import { hasEventMark, markEvent } from '@/core/messaging/event-marks'
import { openFile } from '@/document-actions/open-file'
import { setAppDialogs } from '@/ui/app-dialogs'
import { messageInfo } from '@/ui/toasts/toasts-slice'
import { getDropTarget } from './drop-targets'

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

/** Files can be dropped anywhere in the window: what waits for them gets them, else the first one is opened. */
export function WindowDrop({ children }: { readonly children?: ReactNode }) {
  const [isDragging, setIsDragging] = useState(false)
  const waiting = useWaitingInputs()
  const follow = (isOver: boolean) => {
    const target = getDropTarget()
    if (target) target.follow(isOver)
    else setIsDragging(isOver)
  }
  /** Pages below a dialog see what is dragged over it, too: they hear first that it isn't for them. */
  const keepFromPages = (event: DragEvent) => {
    if (waiting.current || getDropTarget()) markEvent(event, 'dropPrevented')
  }
  useWindowEvent('dragover', keepFromPages, { capture: true })
  useWindowEvent('drop', keepFromPages, { capture: true })
  useWindowEvent('dragover', (event) => {
    if (!carriesFiles(event) || (waiting.current && isFileInput(event))) return
    event.preventDefault()
    // The page under the pointer shows what becomes of it.
    if (hasEventMark(event, 'dropHandled')) return follow(false)
    // Beside an input that waits for it, a file is refused; the browser would leave the page for it.
    if (waiting.current && event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    else follow(true)
  })
  useDragLeave(() => follow(false))
  useWindowEvent('drop', (event) => {
    if (!carriesFiles(event) || (waiting.current && isFileInput(event))) return
    event.preventDefault()
    follow(false)
    if (waiting.current) return
    // The page under the pointer, or a field
    const isTaken = hasEventMark(event, 'dropHandled')
    const target = isTaken ? undefined : getDropTarget()
    if (target) return target.take([...(event.dataTransfer?.files ?? [])])
    const [file, ...others] = event.dataTransfer?.files ?? []
    if (!file) return
    if (!isTaken) openFile(file)
    if (others.length > 0) messageInfo(`Only "${file.name}" was taken: drop one file at a time.`)
  })
  useWindowEvent('openFileInCanvas', ({ detail }) => openFile(detail))
  return (
    <>
      {children}
      <Suspense>{isDragging && <DropHint message="Open document" className="fixed z-[9000]" />}</Suspense>
    </>
  )
}
