import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { getUserSetting } from '@/account/settings'
import { useDocumentEvent, useEventListener, useWindowEvent } from '@/core/hooks/effects'
import { useLatestRef } from '@/core/hooks/values'
import { hasEventMark, markEvent } from '@/core/messaging/event-marks'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue } from '@/core/store/ui-state'
import { canvasPageSelectionSetFromAnnotations } from '@/documents/annotations/selection'
import { canvasPageAnnotationsPaste, canvasPageAnnotationsReplace } from '@/sync/annotation-intents/page-intents'
import type { CursorGlyph } from '../../graphics/cursors'
import type { PlaygroundGestureEvent } from '../../viewport/pointer-surface/gesture-events'
import { followClick } from '../../viewport/pointer-surface/gestures'
import { useStream } from '../../viewport/pointer-surface/playground'
import type { PointerSurface } from '../../viewport/pointer-surface/pointer-surface'
import { useViewport } from '../../viewport/viewport-context'
import { useMarkupKeys } from '../context-menu/markup-keys'
import { isArrowKey, KeyboardNudging } from '../keyboard-nudging'
import { usePageMarkups } from '../page-markups'
import { useSelectionTransform } from '../selection-transform'
import { isForCanvas } from './canvas-keys'
import { Hovering } from './hovering'
import { type InteractionHost, type InteractionState, PageInteraction } from './page-interaction'
import { prepareShapes } from './prepare-shapes'

export interface UsedInteraction {
  readonly interaction: PageInteraction
  /** For the cursor: whether a click would select, or a point would snap */
  readonly glyph: CursorGlyph
}

/** Lets the user work with the markups of a page, whichever tool is in use on it. */
export function usePageInteraction(surface: PointerSurface, host: InteractionHost): UsedInteraction {
  const viewport = useViewport()
  const { pageId, pageIndex, dimensions, document, canSnapToContent = true } = host
  const markups = usePageMarkups(pageId, dimensions, host)
  const editedTextId = useStoreSelector(selectUiValue('canvasEditTextAnnotation')) ?? null
  const isSnappingToAnnotations = useStoreSelector(getUserSetting('snapToAnnotations'))
  const isSnappingToContent = useStoreSelector(getUserSetting('snapToContent'))
  const snapping = {
    document,
    viewport,
    pageIndex,
    dimensions,
    canSnapToContent,
    isSnappingToContent,
    isSnappingToAnnotations,
    toAnnotations: markups.visibleAnnotations,
  }
  const transform = useSelectionTransform({
    ...snapping,
    ...markups,
    replaceAnnotations: (changes) => canvasPageAnnotationsReplace(pageId, changes),
    addCopies: async (copies) => {
      const result = await canvasPageAnnotationsPaste(pageId, copies, markups.userId)
      canvasPageSelectionSetFromAnnotations(pageId, result?.changes.add ?? [])
    },
  })
  const state: InteractionState = { ...host, markups, viewport, snapping, editedTextId }
  const latest = useLatestRef(state)
  const [interaction] = useState(() => new PageInteraction(surface, transform, latest))

  const [hoveredId, setHoveredId] = useState<string | null>(null)
  const [hovering] = useState(() => new Hovering(interaction, setHoveredId))
  useStream(surface.move$, hovering.onMove)
  useEffect(() => hovering.stop, [hovering])

  const { visibleAnnotations } = markups
  useEffect(() => prepareShapes(visibleAnnotations()), [visibleAnnotations])

  useMarkupKeys(interaction)
  const [nudging] = useState(() => new KeyboardNudging(interaction))
  // Between a list or toolbar that has the focus, which walks by the arrows, and the view: with a selection, the key isn't
  // for scrolling, zooming or turning pages.
  useEventListener<KeyboardEvent>(window.document.body, 'keydown', (event) => {
    const isFree = isArrowKey(event) && !event.defaultPrevented && isForCanvas()
    if (isFree && nudging.press(event)) markEvent(event, 'preventViewportScroll')
  })
  useDocumentEvent('keyup', (event) => (event.key === 'Meta' ? nudging.finish() : nudging.release(event)))
  useWindowEvent('blur', nudging.finish)
  useEffect(() => nudging.finish, [nudging])

  const { snapsToPoint } = transform.preview.snapping ?? {}
  return { interaction, glyph: snapsToPoint ? 'snap' : hoveredId ? 'select' : 'crosshair' }
}

interface ClickSelectOptions {
  /** Begins to write when a text is clicked. */
  readonly withTextEdit?: boolean
  /** Lets the viewport pan when the pointer moves on. */
  readonly noSilence?: boolean
}

/**
 * Whatever else hears of the same click has done its part then. A key that is pressed in the same moment comes afterwards:
 * it is meant for what was clicked.
 */
function afterThisClick(select: () => void): void {
  const finish = () => {
    clearTimeout(timer)
    window.removeEventListener('keydown', finish, true)
    // The keys go by what the page shows as selected.
    flushSync(select)
  }
  const timer = setTimeout(finish)
  window.addEventListener('keydown', finish, true)
}

export function useClickSelect(
  interaction: PageInteraction,
  { withTextEdit = false, noSilence = false }: ClickSelectOptions = {},
): void {
  const { surface } = interaction
  useStream(surface.start$, (press) => {
    // The click that closes a popover selects nothing.
    if (hasEventMark(press, 'popoverClosed')) return
    // By the time of the release, the text that was being written is finished.
    const options = { withTextEdit: withTextEdit || interaction.state.editedTextId !== null }
    const select = (at: PlaygroundGestureEvent) => afterThisClick(() => interaction.clickSelect(at, options))
    followClick(surface, press, select, { button: 'left', noSilence })
  })
}
