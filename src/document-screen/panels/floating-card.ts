import { useLayoutEffect, useState } from 'react'
import { FLOATING_GRID_GAP } from '../chrome-metrics'
import { canvasPanelLayoutStore } from './panel-layout'

// A card over the pages keeps clear of what else floats there, and the favourites keep clear of the card. Both ask the
// page itself where things are: toolbars can be dragged and hidden.

/** What floats over the pages stands in this grid; its first and last rows may reach into the card's column. */
const FLOATING_GRID_SELECTOR = '[data-floating-grid]'
const slots = (...names: readonly string[]) => names.map((name) => `[data-floating-slot="${name}"]`).join()
const FIRST_ROW = slots('top', 'top-right')
const LAST_ROW = slots('bottom', 'bottom-left', 'bottom-right')
const UTILITY_BAR = '[data-utility-bar]'

/** The first match, followed as elements come and go */
function useQueryElement(selector: string, isEnabled: boolean): Element | null {
  const [element, setElement] = useState<Element | null>(null)
  useLayoutEffect(() => {
    if (!isEnabled) return setElement(null)
    let current = document.querySelector(selector)
    setElement(current)
    const observer = new MutationObserver(() => {
      if (current?.isConnected) return
      current = document.querySelector(selector)
      setElement(current)
    })
    observer.observe(document.body, { childList: true, subtree: true })
    return () => observer.disconnect()
  }, [selector, isEnabled])
  return element
}

/** Wrappers without a size are looked through. */
function visibleBoxes(element: Element): DOMRect[] {
  const box = element.getBoundingClientRect()
  return box.width > 0 || box.height > 0 ? [box] : [...element.children].flatMap(visibleBoxes)
}

const rightPadding = (grid: Element) => Number.parseFloat(getComputedStyle(grid).paddingRight) || 0

interface CardInsets {
  readonly top: number
  readonly right: number
  readonly bottom: number
}

const NO_INSETS: CardInsets = { top: 0, right: 0, bottom: 0 }

function measureCardInsets(grid: Element, cardWidth: number): CardInsets {
  const { top, right, bottom } = grid.getBoundingClientRect()
  const padding = rightPadding(grid)
  const cardLeft = right - padding - cardWidth
  const inTheWay = (row: string) =>
    [...grid.querySelectorAll(row)]
      .flatMap((slot) => [...slot.children].flatMap(visibleBoxes))
      .filter((box) => box.right > cardLeft)
  const bar = document.querySelector(UTILITY_BAR)?.getBoundingClientRect()
  const canvas = (grid.closest('[data-canvas-grid-area="canvas"]') ?? grid).getBoundingClientRect()
  const begin = Math.max(top, ...inTheWay(FIRST_ROW).map((box) => box.bottom))
  const end = Math.min(bottom, bar?.top ?? bottom, ...inTheWay(LAST_ROW).map((box) => box.top))
  return {
    top: begin - canvas.top,
    right: Math.max(0, padding - FLOATING_GRID_GAP),
    bottom: canvas.bottom - end,
  }
}

/** What a card must leave free on each side, besides the gap */
export function useFloatingCardInsets(isEnabled: boolean, cardWidth: number): CardInsets {
  const grid = useQueryElement(FLOATING_GRID_SELECTOR, isEnabled)
  const [insets, setInsets] = useState(NO_INSETS)
  useLayoutEffect(() => {
    if (!grid) return setInsets(NO_INSETS)
    const update = () =>
      setInsets((last) => {
        const next = measureCardInsets(grid, cardWidth)
        const isSame = next.top === last.top && next.right === last.right && next.bottom === last.bottom
        return isSame ? last : next
      })
    const sizes = new ResizeObserver(update)
    const observe = () => {
      sizes.disconnect()
      for (const element of [grid, ...grid.querySelectorAll(`${FIRST_ROW},${LAST_ROW}`)]) sizes.observe(element)
    }
    const children = new MutationObserver(() => {
      observe()
      update()
    })
    children.observe(grid, { childList: true, subtree: true })
    observe()
    update()
    return () => {
      sizes.disconnect()
      children.disconnect()
    }
  }, [grid, cardWidth])
  return insets
}

const findCard = (slot: Element) =>
  // A card that has just closed is still there as a picture of itself.
  slot.querySelector<HTMLElement>('[data-floating-card="right"]:not([data-transition-clone])')

/** How far a toolbar at the right moves aside for the card there */
export function useRightSlotInset(isEnabled: boolean) {
  const slot = useQueryElement('[data-slot-grid-item="right"]', isEnabled)
  const [inset, setInset] = useState(0)
  const isResizing = canvasPanelLayoutStore.useSelector((state) => state.isResizing)
  useLayoutEffect(() => {
    if (!slot) return setInset(0)
    const update = () => {
      const width = findCard(slot)?.offsetWidth
      setInset(width ? width + FLOATING_GRID_GAP : 0)
    }
    const sizes = new ResizeObserver(update)
    const follow = () => {
      sizes.disconnect()
      const card = findCard(slot)
      if (card) sizes.observe(card)
      update()
    }
    const children = new MutationObserver(follow)
    children.observe(slot, { childList: true })
    follow()
    return () => {
      sizes.disconnect()
      children.disconnect()
    }
  }, [slot])
  return { inset, canAnimate: !isResizing }
}
