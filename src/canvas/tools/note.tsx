import { useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { pathCommands, roundPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { useLeaving } from '@/core/hooks/leaving'
import { useLatestRef } from '@/core/hooks/values'
import { useUnfinishedWork } from '../interaction/unfinished-work'
import type { PlaygroundGestureEvent } from '../viewport/pointer-surface/gesture-events'
import { useDragAndDrop, useQuickClick } from '../viewport/pointer-surface/playground'
import { Creation, MIN_DRAG, useCreation } from './creation'
import { NoteDialog } from './note-dialog'
import { type PageToolProps, usePageTool } from './tool-base'

/** A click or a drag places a note, whose text is written in a dialog. */
export function NoteTool(page: PageToolProps) {
  const used = usePageTool(page)
  const creation = useCreation(used)
  /** Where the note lies whose dialog is open */
  const [place, setPlace] = useState<PagePoint | null>(null)
  const [content, setContent] = useState('')
  const isOpen = useRef(false)

  const noteAt = ({ x, y }: PagePoint, text = '') =>
    creation.createAnnotation(roundPath([pathCommands.MVec2({ x, y })]), { content: text })

  useUnfinishedWork(() => {
    const { begun: before } = creation
    if (!place || !isOpen.current || !content.trim() || content === before?.content) return null
    return { changes: [{ ...(before && { before }), after: noteAt(place, content) }] }
  })

  // Within the tap itself: else a phone shows no keyboard.
  const open = (at: PagePoint) =>
    flushSync(() => {
      isOpen.current = true
      creation.setCreationNow(noteAt(at))
      setPlace(at)
    })
  const close = () => {
    isOpen.current = false
    setPlace(null)
    setContent('')
    creation.setCreationNow(null)
  }
  const cancel = () => {
    creation.takeFromPage()
    close()
  }
  const save = () => {
    if (!place || !isOpen.current) return
    // It is on the page before its preview goes: nothing flickers.
    creation.saveCreation(noteAt(place, content), { noSelect: true }).catch(reportError)
    close()
  }
  const leave = useLatestRef(() => {
    if (content.trim()) save()
  })
  useLayoutEffect(() => () => leave.current(), [leave])
  useLeaving((isClosing) => {
    if (isClosing) leave.current()
    else if (place && isOpen.current && content.trim()) creation.putOnPage(noteAt(place, content)).catch(reportError)
  })

  useDragAndDrop(
    used.surface,
    (start) => ({
      move: (at: PlaygroundGestureEvent) => creation.setCreation(noteAt(at)),
      commit: (at = start) => open(at),
      cancel: () => creation.setCreationNow(null),
    }),
    { minDelta: MIN_DRAG },
  )
  // After the drag, which hears first that it was none
  useQuickClick(used.surface, open, { button: 'left', minDelta: MIN_DRAG })
  return (
    <>
      <Creation tool={used} noCursorWhileDragging />
      {place && <NoteDialog content={content} onContentChange={setContent} onConfirm={save} onClose={cancel} />}
    </>
  )
}
