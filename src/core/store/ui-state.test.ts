import { expect, it } from 'vitest'
import { dispatch } from './access'
import { storeGetState } from './store'
import { navOpen, navSet, selectUiValue } from './ui-state'

it('sets and toggles flags, and dispatches nothing for a value that is set already', () => {
  const isOpen = () => selectUiValue('navOpen')(storeGetState())
  const before = storeGetState()
  navSet(false)
  expect(storeGetState()).toBe(before)
  navOpen()
  expect(isOpen()).toBe(true)
  dispatch('navToggle')
  expect(isOpen()).toBe(false)
  dispatch('uiToggle', 'navOpen')
  expect(isOpen()).toBe(true)
})

it('keeps the width class of the window in both places that are read', () => {
  dispatch('breakpointSet', 3)
  expect([storeGetState().ui.breakpoint, storeGetState().transientUi]).toEqual([3, { breakpoint: 3 }])
})
