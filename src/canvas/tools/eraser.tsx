import { useEffect, useRef, useState } from 'react'
import { incrementAnalyticsCounter } from '@/account/usage-events'
import type { AnnotationRecord } from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { composeMatrices, uniformScaleMatrix } from '@/core/geometry/matrices'
import { type Path, pointsToPath } from '@/core/geometry/path-commands'
import { type Polygons, pointsToFixedPolygons } from '@/core/geometry/polygons'
import { useDocumentEvent } from '@/core/hooks/effects'
import { hasExactModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { canvasAnnotationsHighlightsSet, HIGHLIGHT_DELETE, highlightsForIds } from '@/documents/annotations/selection'
import { canvasPageAnnotationsReplaceNoSelect } from '@/sync/annotation-intents/page-intents'
import type { PlaygroundGestureEvent } from '../viewport/pointer-surface/gesture-events'
import type { DragGesture } from '../viewport/pointer-surface/gestures'
import { useDragAndDrop } from '../viewport/pointer-surface/playground'
import { isEraserEnd } from '../viewport/tool-events'
import { DashedGesturePath } from './dashed-gesture-path'
import { cutInk, findErased } from './erasing'
import { INK_DRAG, useInkHost } from './ink/ink-tool'
import { beginLiveStroke, type InkBorder } from './ink/live-ink'
import type { LiveStroke } from './ink/live-stroke'
import { inkOutlineService } from './ink/outline-worker-client'
import { Base, type PageTool, type PageToolProps, usePageTool } from './tool-base'

const LEFT_BUTTON = 0
/** Pixels on the screen, at every zoom */
const WIDTH = 20
const THICK_WIDTH = 40
const RIM: InkBorder = { side: 'inside', color: '#333', width: 2 }
/** The rubber is seen, and what it erases through it. */
const RUBBER = { fill: 'white', fillOpacity: 0.5, stroke: null, strokeOpacity: 0 }

/** One gesture of the eraser: shows what will go, and takes it at the end. */
class Erasure {
  readonly #used: PageTool
  readonly #isPartial: boolean
  readonly #erasable: readonly AnnotationRecord[]
  #area: Polygons = []
  #frame = 0
  #isAsking = false
  #isOver = false

  constructor(used: PageTool) {
    this.#used = used
    this.#isPartial = used.tool.isPartialEraser ?? false
    const { markups } = used.interaction.state
    this.#erasable = markups.selectableAnnotations().filter(markups.isEditable)
  }

  readonly show = (area: Polygons): void => {
    this.#area = area
    // Parts that will be cut off can't light up.
    if (!this.#isPartial) this.#frame ||= requestAnimationFrame(this.#highlight)
  }

  readonly #highlight = (): void => {
    this.#frame = 0
    const ids = findErased(this.#area, this.#erasable, false).map(({ id }) => id)
    canvasAnnotationsHighlightsSet(highlightsForIds(ids, HIGHLIGHT_DELETE))
  }

  /** The outline so far; the next one is asked for when this one is there. */
  async follow(stroke: LiveStroke): Promise<void> {
    if (this.#isAsking || this.#isPartial) return
    this.#isAsking = true
    const { page, viewport } = this.#used
    const scale = page.getScale?.() ?? viewport?.getScale() ?? 1
    const toPage = composeMatrices<string, 'page'>(uniformScaleMatrix(1 / scale), page.dimensions.inverseMatrix)
    // The stroke may be over by now, and its outline with it.
    const area = await inkOutlineService.getPolygon(stroke.outline, toPage).catch(() => null)
    this.#isAsking = false
    if (area && !this.#isOver) this.show(area)
  }

  readonly stop = (): void => {
    cancelAnimationFrame(this.#frame)
    this.#isOver = true
    canvasAnnotationsHighlightsSet({})
  }

  async finish(area: Polygons): Promise<void> {
    this.stop()
    const { page, tool } = this.#used
    const erased = findErased(area, this.#erasable, this.#isPartial)
    if (erased.length === 0) return
    page.onUsed?.(tool, { annotations: erased, pageKey: page.pageId })
    incrementAnalyticsCounter('QuilloryPDF.webEraserCount')
    // What Undo brings back isn't selected: the next rub there would move it.
    await canvasPageAnnotationsReplaceNoSelect(
      page.pageId,
      erased.map((before) => (this.#isPartial ? cutInk(before, area) : { before })),
    )
  }
}

/** Rubs out whole markups or parts of ink; with Ctrl, whatever is inside a line that is drawn around it. */
export function EraserTool(page: PageToolProps) {
  const used = usePageTool(page, { noLongPress: true })
  const [region, setRegion] = useState<Path | null>(null)
  const [isThick, setIsThick] = useState(false)
  const erasure = useRef<Erasure>(undefined)
  useEffect(() => () => erasure.current?.stop(), [])
  useDocumentEvent('keydown', ({ key }) => key === 'Shift' && setIsThick(true))
  useDocumentEvent('keyup', ({ key }) => key === 'Shift' && setIsThick(false))

  const host = useInkHost(used, {
    tool: { ...used.tool, ...RUBBER, strokeWidth: isThick ? THICK_WIDTH : WIDTH },
    inkStroke: RIM,
    inkScaleOff: true,
    onInkUpdate: (stroke) => void erasure.current?.follow(stroke),
    onInkEnd: (area) => erasure.current?.finish(area),
  })

  const drawRegion = (start: PlaygroundGestureEvent, erasing: Erasure): DragGesture => {
    const points = [start]
    return {
      move(at) {
        points.push(at)
        setRegion(pointsToPath(points, true))
        erasing.show(pointsToFixedPolygons(points))
      },
      commit() {
        setRegion(null)
        erasing.finish(pointsToFixedPolygons(points)).catch(reportError)
      },
      cancel() {
        setRegion(null)
        erasing.stop()
      },
    }
  }

  useDragAndDrop(
    used.surface,
    (start) => {
      const { event } = start
      if (!(event instanceof PointerEvent) || !page.canMarkup) return undefined
      if (event.button !== LEFT_BUTTON && !isEraserEnd(event)) return undefined
      if (used.interaction.state.markups.selection.length > 0) used.interaction.clearSelection()
      const erasing = new Erasure(used)
      if (hasExactModifiers(event, keyboardShortcuts.eraserLassoModifiers)) return drawRegion(start, erasing)
      erasure.current = erasing
      const stroke = beginLiveStroke(used.surface, event, host.current)
      const cancel = () => {
        erasing.stop()
        stroke.cancel?.()
      }
      return { ...stroke, cancel, interrupt: cancel }
    },
    INK_DRAG,
  )
  return (
    <Base tool={used} withStickyIcon>
      {region && <DashedGesturePath path={region} />}
    </Base>
  )
}
