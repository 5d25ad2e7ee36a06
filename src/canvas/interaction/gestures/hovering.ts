import type { ToolId } from '@/annotations/tool-catalogue'
import { canvasAnnotationsHighlightsSet, HIGHLIGHT_HOVER, highlightsForIds } from '@/documents/annotations/selection'
import { pageIndexAt } from '../../viewport/pointer-surface/gesture-events'
import { computeSnapping } from '../snapping/compute-snapping'
import type { PageInteraction } from './page-interaction'

const toolIds = (...ids: ToolId[]): ReadonlySet<string> => new Set(ids)

/** They don't set points where the pointer is. */
const TOOLS_WITHOUT_HOVER_SNAP = toolIds(
  'select',
  'pan',
  'ink',
  'textSelect',
  'highlighter',
  'eraser',
  'eraserSelect',
  'textStrike',
  'textSquiggly',
  'textHighlight',
  'textUnderline',
  'note',
  'image',
  'stamp',
  'text',
)

/** What they measure must begin at the very point, so they always show which one it would be. */
const MEASUREMENT_TOOLS = toolIds('area', 'volume', 'length', 'polyLength', 'calibration')

/** A click with them selects, or erases. */
const TOOLS_WITH_HOVER_HIGHLIGHT = toolIds(
  'select',
  'eraser',
  'eraserSelect',
  'pan',
  'ellipse',
  'rectangle',
  'cloud',
  'callout',
  'polyLine',
  'line',
  'arrow',
  'hyperlink',
)

/** Shows what a click would find, and where a new point would snap to. */
export class Hovering {
  readonly #interaction: PageInteraction
  readonly #onHover: (id: string | null) => void
  #event: PointerEvent | undefined
  #frame = 0
  #highlighted = ''

  constructor(interaction: PageInteraction, onHover: (id: string | null) => void) {
    this.#interaction = interaction
    this.#onHover = onHover
  }

  /** Fingers and pens hide what is under them. */
  readonly onMove = (event: PointerEvent): void => {
    if (event.pointerType !== 'mouse') return
    const { surface, state } = this.#interaction
    const isOverPage = pageIndexAt(event.target) === state.pageIndex
    const isOnHandle = event.target instanceof Element && event.target.closest('[data-gripper]') !== null
    if (!isOverPage || isOnHandle || event.buttons > 0 || surface.dragAndDropInProgress !== false)
      return void this.stop()
    this.#snap(event)
    if (!this.#showsHits()) return void this.#highlight([])
    if (!this.#event) this.#frame = requestAnimationFrame(this.#showHits)
    this.#event = event
  }

  readonly stop = (): void => {
    cancelAnimationFrame(this.#frame)
    this.#event = undefined
    this.#highlight([])
  }

  #snap(event: PointerEvent): void {
    const { surface, state, transform } = this.#interaction
    const { tool, hasCreationPoints, snapPoints, snapping } = state
    if (hasCreationPoints || TOOLS_WITHOUT_HOVER_SNAP.has(tool.name)) return
    const isWanted = event.shiftKey || snapPoints?.length || MEASUREMENT_TOOLS.has(tool.name)
    transform.setSnapping(
      isWanted ? computeSnapping({ ...snapping, point: surface.mapMouse(event), snapPoints }) : null,
    )
  }

  #showsHits(): boolean {
    const { isSelectMode, tool } = this.#interaction.state
    return isSelectMode || (TOOLS_WITH_HOVER_HIGHLIGHT.has(tool.name) && !tool.isPartialEraser)
  }

  readonly #showHits = () => {
    const event = this.#event
    this.#event = undefined
    const { surface, state } = this.#interaction
    if (!event || surface.dragAndDropInProgress !== false) return void this.stop()
    const { annotations } = state.markups
    const ids = this.#interaction.find([surface.mapMouse(event)], { isLasso: false })
    this.#highlight(ids.filter((id) => !annotations[id]?.isLocked))
  }

  /** Others highlight markups, too: theirs stay while nothing is under the pointer here. */
  #highlight(ids: readonly string[]): void {
    const key = ids.join()
    if (this.#highlighted === key) return
    this.#highlighted = key
    canvasAnnotationsHighlightsSet(highlightsForIds(ids, HIGHLIGHT_HOVER))
    this.#onHover(ids[0] ?? null)
  }
}
