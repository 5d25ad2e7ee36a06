import { useLayoutEffect, useState } from 'react'
import { FLOATING_GRID_GAP } from '../chrome-metrics'
import { canvasPanelLayoutStore } from './panel-layout'

// A card over the pages keeps clear of what else floats there, and the favourites keep clear of the card. Both ask the
// page itself where things are: toolbars can be dragged and hidden.

/** What floats over the pages stands in this grid; its lowest row may reach below the card. */
const FLOATING_GRID_SELECTOR = '[data-floating-grid]'
const LOWEST_ROW = ['bottom', 'bottom-left', 'bottom-right'].map((name) => `[data-floating-slot="${name}"]`).join()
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
  const bar = document.querySelector(UTILITY_BAR)?.getBoundingClientRect()
  const slots = [...grid.querySelectorAll(LOWEST_ROW)]
  const boxes = slots.flatMap((slot) => [...slot.children].flatMap(visibleBoxes))
  const inTheWay = [...boxes, ...(bar ? [bar] : [])].filter((box) => box.right > cardLeft)
  const canvas = grid.closest('[data-canvas-grid-area="canvas"]')?.getBoundingClientRect()
  return {
    top: Math.max(0, canvas ? top - canvas.top : 0),
    right: Math.max(0, padding - FLOATING_GRID_GAP),
    bottom: Math.max(0, ...inTheWay.map((box) => bottom - box.top)),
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
      for (const element of [grid, ...grid.querySelectorAll(LOWEST_ROW)]) sizes.observe(element)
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
