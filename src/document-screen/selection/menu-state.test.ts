import { beforeEach, expect, test, vi } from 'vitest'
import { canvasPanelLayoutStore } from '../panels/panel-layout'
import {
  collapseSelectionMenu,
  expandSelectionMenu,
  isSelectionPanelOpen,
  isSelectionPanelPinned,
  pinSelectionPanel,
  unpinAndCloseSelectionPanel,
} from './menu-state'

beforeEach(() => {
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => callback())
  unpinAndCloseSelectionPanel()
})

test('the panel of the selection closes with its menu, unless it is pinned', () => {
  expandSelectionMenu()
  expect(isSelectionPanelOpen()).toBe(true)
  collapseSelectionMenu()
  expect(isSelectionPanelOpen()).toBe(false)
  pinSelectionPanel(true)
  collapseSelectionMenu()
  expect(isSelectionPanelPinned()).toBe(true)
  unpinAndCloseSelectionPanel()
  pinSelectionPanel(false)
  expect(isSelectionPanelOpen()).toBe(false)
})

test('a panel that moves to another side leaves the first one', () => {
  canvasPanelLayoutStore.openPanel({ slot: 'left', panelId: 'pages' })
  canvasPanelLayoutStore.openPanel({ slot: 'right', panelId: 'pages' })
  const { slots } = canvasPanelLayoutStore.getState()
  expect([slots.left.activePanels, slots.right.activePanels]).toEqual([[], ['pages']])
})
