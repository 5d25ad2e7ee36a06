import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { canvasAnnotationsHighlightsSet, HIGHLIGHT_HOVER, highlightsForIds } from '@/documents/annotations/selection'
import { pageIndexAt } from '../../viewport/pointer-surface/gesture-events'
import { computeSnapping } from '../snapping/compute-snapping'
import type { PageInteraction } from './page-interaction'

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
    const { surface, state, transform } = this.#interaction
    const isOverPage = pageIndexAt(event.target) === state.pageIndex
    const isOnHandle = event.target instanceof Element && event.target.closest('[data-gripper]') !== null
    const isBusy = event.buttons > 0 || surface.dragAndDropInProgress !== false
    if (!isOverPage || isOnHandle || isBusy) {
      if (!isBusy) transform.setSnapping(null)
      return void this.stop()
    }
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
    const { snaps } = TOOL_TRAITS[tool.name]
    if (hasCreationPoints || snaps === 'never') return
    const isWanted = event.shiftKey || snapPoints?.length || snaps === 'always'
    transform.setSnapping(
      isWanted ? computeSnapping({ ...snapping, point: surface.mapMouse(event), snapPoints }) : null,
    )
  }

  #showsHits(): boolean {
    const { isSelectMode, tool } = this.#interaction.state
    return isSelectMode || (TOOL_TRAITS[tool.name].finds && !tool.isPartialEraser)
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
