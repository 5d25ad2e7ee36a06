import { PAN_TOOL } from '@/annotations/tool-catalogue'
import { selectCurrentTool, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { setTemporaryKeyTool } from '@/canvas/toolbox/toolbar-visibility'
import { useDocumentEvent, useWindowEvent } from '@/core/hooks/effects'
import { useConstant } from '@/core/hooks/values'
import { isTextEntryTarget } from '@/core/keyboard/streams'
import { dispatch, getState } from '@/core/store/access'
import { isDialogFocused } from '@/ui/kit/dialog/dialog-focus'

/** Held longer than this, the key lends the hand; shorter, it is a switch. */
const PAN_HOLD_MS = 333

/** What Space presses once the keyboard has reached it. A page has the focus because it was pressed. */
const PRESSED_BY_SPACE = 'button, a, summary, [role], [tabindex]:not([tabindex="-1"])'
const HAS_OWN_KEYS = '[role="menu"], [role="listbox"], [contenteditable="true"]'

function isForPages(event: KeyboardEvent): boolean {
  if (event.code !== 'Space' || event.ctrlKey || event.metaKey || event.altKey) return false
  const { target } = event
  if (isTextEntryTarget(event) || isDialogFocused() || !(target instanceof Element)) return false
  return !target.closest(HAS_OWN_KEYS) && !(target.matches(PRESSED_BY_SPACE) && target.matches(':focus-visible'))
}

const choose = (toolId: string) => void dispatch(setCurrentTool(toolId, null, { reason: 'temporary' }))

function choosePan(toolId: string = PAN_TOOL): void {
  choose(toolId)
  closeToolMenu()
}

function createPanKey() {
  /** To come back to */
  let savedTool: string | undefined
  let pressedAt: number | undefined
  return {
    press(event: KeyboardEvent) {
      if (!isForPages(event)) return
      event.preventDefault()
      if (event.repeat || pressedAt !== undefined) return
      const before = selectCurrentTool(getState())
      setTemporaryKeyTool(before === PAN_TOOL ? null : before)
      if (before !== PAN_TOOL) {
        savedTool = before
        choosePan()
      } else if (savedTool) choose(savedTool)
      pressedAt = event.timeStamp
    },
    /** Also when the window loses the keyboard: the release is never told there. */
    release(event: Event) {
      if (pressedAt === undefined || (event instanceof KeyboardEvent && event.code !== 'Space')) return
      event.preventDefault()
      if (event.timeStamp - pressedAt > PAN_HOLD_MS) {
        choosePan(savedTool)
        savedTool = undefined
      }
      pressedAt = undefined
      setTemporaryKeyTool(null)
    },
  }
}

/** Space: a tap changes between the hand and the tool before, and as long as it is held, the pages can be moved. */
export function usePanKey(): void {
  const { press, release } = useConstant(createPanKey).current
  useDocumentEvent('keydown', press)
  useDocumentEvent('keyup', release)
  useWindowEvent('blur', release)
}
