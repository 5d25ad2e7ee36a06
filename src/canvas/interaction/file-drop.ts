import { useState } from 'react'
import { isImageMimeType, PDF_MIME_TYPE } from '@/core/files/file-types'
import type { PagePoint } from '@/core/geometry/points'
import { useDragLeave } from '@/core/hooks/dragging'
import { useDocumentEvent } from '@/core/hooks/effects'
import { hasEventMark, markEvent } from '@/core/messaging/event-marks'
import { dispatch } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { setCurrentTool } from '../toolbox/current-tool'
import { handOverPicture } from '../toolbox/picture-to-place'
import { pageIndexAt } from '../viewport/pointer-surface/gesture-events'
import { canTakeMarkups } from './new-annotations'

declare global {
  interface WindowEventMap {
    /** A PDF was dropped onto a page: it opens as a document of its own. */
    openFileInCanvas: CustomEvent<File>
  }
}

interface DropTarget {
  readonly pageKey: PageKey
  readonly pageIndex: number
  readonly canMarkup: boolean
  readonly isCurrentPage: () => boolean
  readonly mapMouse: (event: DragEvent) => PagePoint
}

/** Some browsers don't say what is dragged before it is dropped. */
function isAcceptable({ dataTransfer }: DragEvent): boolean {
  const [item] = dataTransfer?.items ?? []
  if (!item) return dataTransfer?.types.includes('Files') ?? false
  return item.kind === 'file' && (isImageMimeType(item.type) || item.type === PDF_MIME_TYPE)
}

function takeFile(event: DragEvent, { pageKey, pageIndex }: DropTarget, point: PagePoint | null): void {
  const [file] = event.dataTransfer?.files ?? []
  if (!file) return
  if (file.type === PDF_MIME_TYPE) {
    window.dispatchEvent(new CustomEvent('openFileInCanvas', { detail: file }))
  } else if (isImageMimeType(file.type)) {
    if (canTakeMarkups(pageKey)) {
      dispatch(setCurrentTool('image'))
      handOverPicture({ file, at: { pageIndex, point } })
    }
  } else return
  markEvent(event, 'dropHandled')
  event.preventDefault()
}

/**
 * Lets the page take files: a picture becomes a markup where it is dropped, or in the middle when it lands beside the page
 * in view. Answers whether one hangs over the page.
 */
export function useFileDrop(target: DropTarget): boolean {
  const [isOver, setIsOver] = useState(false)
  const pointsAtPage = ({ target: element }: DragEvent) => pageIndexAt(element) === target.pageIndex
  const isForThisPage = (event: DragEvent) =>
    target.canMarkup &&
    !hasEventMark(event, 'dropPrevented') &&
    (pointsAtPage(event) || (pageIndexAt(event.target) === null && target.isCurrentPage())) &&
    isAcceptable(event)

  useDocumentEvent('dragover', (event) => {
    const isMine = isForThisPage(event)
    setIsOver(isMine)
    if (!isMine) return
    event.preventDefault()
    markEvent(event, 'dropHandled')
  })
  useDragLeave(() => setIsOver(false))
  useDocumentEvent('drop', (event) => {
    setIsOver(false)
    if (isForThisPage(event)) takeFile(event, target, pointsAtPage(event) ? target.mapMouse(event) : null)
  })
  return isOver
}
