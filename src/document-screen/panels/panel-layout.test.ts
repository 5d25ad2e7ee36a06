import { beforeEach, expect, test } from 'vitest'
import { computeCanvasLayout } from './grid/canvas-layout'
import { canvasPanelLayoutStore as layout, resolveSlot } from './panel-layout'
import { loadPanelLayout } from './saved-layout'
import { SIDE_PANELS } from './side-panel-table'

beforeEach(() => {
  for (const slot of ['left', 'bottom', 'right'] as const) layout.closeSlot(slot)
})

const shown = () => {
  const { left, bottom, right } = layout.getState().slots
  return [left.activePanels, bottom.activePanels, right.activePanels]
}

test('a panel stands in one place, and opens again where it was last', () => {
  layout.openPanel({ slot: 'left', panelId: 'annotationsHistory' })
  layout.setPanelSlot({ panelId: 'annotationsHistory', slot: 'bottom' })
  layout.openPanel({ slot: 'left', panelId: 'layers' })
  expect(shown()).toEqual([['layers'], ['annotationsHistory'], []])
  layout.closePanel('annotationsHistory')
  expect(shown()).toEqual([['layers'], [], []])
  const slots = ['annotationsHistory', 'properties', 'search', 'unknown'].map((id) => resolveSlot(id, SIDE_PANELS))
  expect(slots).toEqual(['bottom', 'right', 'left', 'left'])
})

test('two panels share a slot until one of them leaves', () => {
  layout.splitSlot({ slot: 'left', panelIdB: 'search' })
  expect(shown()).toEqual([[], [], []])
  layout.openPanel({ slot: 'left', panelId: 'layers' })
  layout.splitSlot({ slot: 'left', panelIdB: 'search' })
  layout.setSplitRatio({ slot: 'left', ratio: 0.95 })
  layout.swapPanelInSlot({ slot: 'left', panelId: 'bookmark', replacingPanelId: 'layers' })
  const split = { panelIdA: 'bookmark', panelIdB: 'search', ratio: 0.8 }
  expect(layout.getState().slots.left).toMatchObject({ activePanels: ['bookmark', 'search'], split })
  // Closed and opened again, both are there.
  layout.openPanel({ slot: 'left', panelId: null })
  layout.openPanel({ slot: 'left', panelId: 'search' })
  expect(shown()[0]).toEqual(['bookmark', 'search'])
  layout.openPanel({ slot: 'bottom', panelId: 'bookmark' })
  expect(layout.getState().slots.left).toMatchObject({ activePanels: ['search'], split: null })
})

test('a saved arrangement comes back, also from earlier versions, without what belonged to a choice', () => {
  const open = { activePanels: ['properties'], pinned: false, collapsed: false, split: null }
  const { slots, panelSizes } = loadPanelLayout({
    panelSizes: { toolPanel: { width: 300 } },
    slots: { left: { ...open, activePanels: 3 }, right: open, bottom: { stack: ['toolPanel', 'selectionProperties'] } },
  })
  expect([slots.left.activePanels, slots.right.activePanels, slots.bottom.activePanels]).toEqual([
    [],
    [],
    ['properties'],
  ])
  expect(panelSizes).toEqual({ properties: { width: 300 } })
  expect(loadPanelLayout({ slots: { right: { ...open, pinned: true } } }).slots.right.activePanels).toHaveLength(1)
})

const FURNITURE = {
  headerHeight: 40,
  sidebarWidth: 42,
  toolbarHeight: 38,
  utilityBarHeight: 36,
  bannerHeight: 0,
  rightDockInset: 0,
  mobileFooterHeight: 0,
}

function arrange(isMobile = false, headerWidths: Record<string, number> = {}) {
  const windowSize = { width: 1600, height: 900 }
  const panelLayout = layout.getState()
  const input = { registry: SIDE_PANELS, panelLayout, headerWidths, isMobile, furniture: FURNITURE, windowSize }
  const { slots, canvasWidth, viewportPadding } = computeCanvasLayout(input)
  return [slots.left.pixelSize, slots.left.gridSize, canvasWidth, viewportPadding.left]
}

test('a pinned panel takes room from the pages, up to half of it; others lie over them', () => {
  layout.setPanelSize({ panelId: 'search', size: { width: 2000 } })
  layout.openPanel({ slot: 'left', panelId: 'search', pinned: true })
  expect(arrange()).toEqual([779, 779, 779, 821])
  expect(arrange(true)).toEqual([779, 0, 1558, 42])
  layout.collapseSlot({ slot: 'left', collapsed: true })
  expect(arrange()).toEqual([779, 4, 1554, 46])
  layout.openPanel({ slot: 'left', panelId: 'search' })
  layout.pinSlot({ slot: 'left', pinned: false })
  expect(arrange()).toEqual([779, 0, 1558, 42])
  layout.setPanelSize({ panelId: 'search', size: { width: 100 } })
  expect(arrange(false, { search: 400 })[0]).toBe(400)
})
