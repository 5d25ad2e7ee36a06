import { flushSync } from 'react-dom'
import { selectCurrentTool, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { isEraserEnd } from '@/canvas/viewport/tool-events'
import { useDocumentEvent } from '@/core/hooks/effects'
import { useConstant } from '@/core/hooks/values'
import { dispatch, getState } from '@/core/store/access'

const ERASER = 'eraser'
/** Whoever erases lifts the pen between two strokes. */
const RELEASE_DELAY_MS = 50

function choose(toolId: string): void {
  dispatch(setCurrentTool(toolId, null, { reason: 'temporary' }))
  closeToolMenu()
}

function createPenEraser() {
  let savedTool: string | undefined
  let penId: number | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    press(event: PointerEvent) {
      if (!isEraserEnd(event)) return
      clearTimeout(timer)
      penId = event.pointerId
      const before = selectCurrentTool(getState())
      if (before === ERASER) return
      savedTool = before
      // The press that brings the eraser also begins to erase: it goes to what then lies under the pen.
      event.stopImmediatePropagation()
      flushSync(() => choose(ERASER))
      const { clientX, clientY } = event
      document.elementFromPoint(clientX, clientY)?.dispatchEvent(new PointerEvent(event.type, event))
    },
    /** A palm that is lifted meanwhile changes nothing. */
    release({ pointerId }: PointerEvent) {
      if (pointerId !== penId) return
      penId = undefined
      timer = setTimeout(() => {
        if (savedTool) choose(savedTool)
        savedTool = undefined
      }, RELEASE_DELAY_MS)
    },
  }
}

/** A pen that is turned round erases. */
export function usePenEraser(): void {
  const { press, release } = useConstant(createPenEraser).current
  useDocumentEvent('pointerdown', press, { capture: true })
  useDocumentEvent('pointerup', release, { capture: true })
  useDocumentEvent('pointercancel', release, { capture: true })
}
