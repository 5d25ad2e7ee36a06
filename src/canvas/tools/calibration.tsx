import { useEffect } from 'react'
import { getMeasurementUnit } from '@/account/settings'
import { pspToUnit } from '@/annotations/measurement/units'
import type { AnnotationRecord } from '@/annotations/records'
import { PAN_TOOL } from '@/annotations/tool-catalogue'
import { pointsToPath } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { pathToPoints } from '@/core/geometry/polygons'
import { polylineLength } from '@/core/geometry/polylines'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { roundToDigits } from '@/core/values/numbers'
import { middleOfMarkup } from '@/documents/store/page-drawings'
import { openScaleBanner, type ScaleBanner } from '@/sync/annotation-intents/scale-banner'
import { forgetMessage, messageInfo } from '@/ui/toasts/toasts-slice'
import { snapValueOf } from '../interaction/snapping/snap-result'
import { selectCurrentTool, selectCurrentToolRecord, selectPreviousTool, setCurrentTool } from '../toolbox/current-tool'
import type { PlaygroundGestureEvent } from '../viewport/pointer-surface/gesture-events'
import type { DragGesture } from '../viewport/pointer-surface/gestures'
import { useDragAndDrop } from '../viewport/pointer-surface/playground'
import { Creation, type Drawn, MIN_DRAG, mapDrawn, useCreation } from './creation'
import { snapDragPath } from './lines'
import { type PageToolProps, usePageTool } from './tool-base'

/** A length on the paper, in points, and where it was traced */
interface TracedLength {
  readonly length: number
  readonly pageId: string
  /** Its middle */
  readonly place: Point
}

interface CalibrationRequest {
  readonly onMeasured: (traced: TracedLength) => void
  readonly onCancel: () => void
}

export const CALIBRATION_MESSAGE_ID = 'calibration-tool-message'

let request: CalibrationRequest | null = null

const showInstruction = () =>
  messageInfo('Trace a known measurement to calibrate the drawing scale', {
    messageId: CALIBRATION_MESSAGE_ID,
    timeout: 'none',
    isPlaced: true,
  })

function takeRequest(): CalibrationRequest | null {
  const pending = request
  request = null
  return pending
}

const isInHand = (state: RootState): boolean => selectCurrentToolRecord(state)?.name === 'calibration'

/** Takes the tool in hand. Whoever asks gets the next length that is traced, in place of those who have asked before. */
export function requestCalibrationMeasure(next: CalibrationRequest): void {
  request = next
  if (isInHand(getState())) showInstruction()
  else dispatch(setCurrentTool('calibration'))
}

/** Tells what to do while the tool is in hand. Once for all pages, which come and go as the user scrolls. */
export function useCalibrationGuide(): void {
  const isUsed = useStoreSelector(isInHand)
  useEffect(() => {
    if (!isUsed) return
    showInstruction()
    return () => {
      forgetMessage(CALIBRATION_MESSAGE_ID)
      takeRequest()?.onCancel()
    }
  }, [isUsed])
}

/** The one to go on with after a calibration */
export function toolBefore(): string {
  const state = getState()
  const tool = isInHand(state) ? selectPreviousTool(state) : selectCurrentTool(state)
  return tool && tool !== 'calibration' ? tool : PAN_TOOL
}

/** As a number that can be typed, in the user's unit; nothing for what is too short to have one */
export function toTypedLength({ length, place }: TracedLength): ScaleBanner['prefill'] {
  const unit = getMeasurementUnit(getState())
  const value = roundToDigits(pspToUnit(length, unit))
  return value > 0 ? { value, unit, place } : undefined
}

function answer(traced: TracedLength): void {
  const asked = takeRequest()
  if (asked) return void asked.onMeasured(traced)
  const prefill = toTypedLength(traced)
  openScaleBanner({
    pageId: traced.pageId,
    ...(prefill && { prefill }),
    changeToolAfterSubmit: toolBefore(),
  })
}

const traceLine = snapDragPath((start, end) => pointsToPath([start, end]), { angle: true })

/** Measures a line of the drawing whose real length the user knows. Nothing of it stays on the page. */
export function CalibrationTool(page: PageToolProps) {
  const used = usePageTool(page)
  const creation = useCreation(used)

  const begin = (start: PlaygroundGestureEvent): DragGesture => {
    const pathTo = traceLine(start, used)
    let drawn: Drawn<AnnotationRecord | null> = null
    return {
      move(at) {
        // Who traces has read it, and it may lie where the line is to end. After a stray click it is still needed.
        if (used.surface.dragAndDropBeyondThreshold) forgetMessage(CALIBRATION_MESSAGE_ID)
        drawn = mapDrawn(pathTo(at), (path) => path && creation.createAnnotation(path))
        creation.setCreation(drawn)
      },
      commit() {
        creation.setCreation(null)
        const line = snapValueOf(drawn)
        if (!line) return
        page.onUsed?.(used.tool, { pageKey: page.pageId })
        const { pointsPerUnit = 1 } = page.dimensions
        const length = polylineLength(pathToPoints(line.geometry ?? [])) * pointsPerUnit
        answer({ length, pageId: page.pageId.pageId, place: middleOfMarkup(line) })
      },
      // A stray click or two fingers that zoom end no calibration: only another tool does.
      cancel: () => creation.setCreation(null),
    }
  }
  useDragAndDrop(used.surface, begin, { minDelta: MIN_DRAG })
  return <Creation tool={used} />
}
