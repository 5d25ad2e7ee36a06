import { PAN_TOOL } from '@/annotations/tool-catalogue'
import { selectCurrentTool, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { requestCalibrationMeasure, toolBefore, toTypedLength } from '@/canvas/tools/calibration'
import { dispatch, getState } from '@/core/store/access'
import { closeScaleBanner, getScaleBanner, openScaleBanner } from '@/sync/annotation-intents/scale-banner'

/** Has the user trace a known length, and asks how long it is in the world. */
export function startCalibration(): void {
  const tool = toolBefore()
  // What waits for the scale goes on waiting.
  const { open: wasOpen, prefill: _traced, ...waiting } = getScaleBanner()
  closeScaleBanner()
  requestCalibrationMeasure({
    onMeasured(traced) {
      dispatch(setCurrentTool(tool))
      const prefill = toTypedLength(traced)
      openScaleBanner({ pageId: traced.pageId, ...waiting, ...(prefill && { prefill }) })
    },
    onCancel() {
      // Whoever has taken another tool wants that one.
      if ([PAN_TOOL, 'calibration'].includes(selectCurrentTool(getState()))) dispatch(setCurrentTool(tool))
      if (wasOpen) openScaleBanner(waiting)
    },
  })
}
