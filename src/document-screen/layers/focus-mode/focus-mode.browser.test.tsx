import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getUserSetting } from '@/account/settings'
import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { addDocument } from '@/documents/store/documents-slice'
import { setDocumentLayers } from '@/documents/store/layers'
import {
  getContentOpacity,
  getHiddenLayerIds,
  hideUsers,
  setActiveLayerId,
  setContentOpacity,
  setHiddenLayerIds,
  setHideAnnotations,
  setLayerFocusMode,
} from '@/documents/store/viewer-state'
import { mount } from '@/ui/kit/mount'
import { ActiveBanner, useActiveLayerBanner } from './active-layer-banner'
import { ContentOpacityPicker, FocusLevelPicker } from './opacity-pickers'

const told: number[] = []
const listen = ({ detail }: CustomEvent<number>) => void told.push(detail)
const EVENTS = ['documentViewerFocusOpacityChange', 'documentViewerContentOpacityChange'] as const

beforeEach(() => {
  told.length = 0
  for (const type of EVENTS) window.addEventListener(type, listen)
})
afterEach(() => {
  for (const type of EVENTS) window.removeEventListener(type, listen)
})

test('the level of the focus reaches the pages at once, and is kept', async () => {
  mount(<FocusLevelPicker />)
  await userEvent.keyboard('{Tab}{End}')
  await vi.waitFor(() => expect(getUserSetting('canvasFocusLayerOpacity')(getState())).toBe(70))
  expect(told.at(-1)).toBe(70)
  await userEvent.keyboard('{Home}')
  await vi.waitFor(() => expect(getUserSetting('canvasFocusLayerOpacity')(getState())).toBe(5))
})

test('pages dim as the slider moves; the store hears of it at the latest when their document is left', async () => {
  setContentOpacity(null)
  const draw = mount(<ContentOpacityPicker />)
  await page.getByRole('button', { name: /PDF content/ }).click()
  await page.getByRole('slider').click()
  await userEvent.keyboard('{Home}')
  await vi.waitFor(() => expect(told.at(-1)).toBe(0))
  expect(getContentOpacity(getState())).toBeNull()
  draw(null)
  expect(getContentOpacity(getState())).toBe(0)
})

const documentKey = { documentId: 'doc' }
const Banner = ({ onClick }: { readonly onClick: () => void }) => (
  <ActiveBanner banner={useActiveLayerBanner(documentKey)} onClick={onClick} />
)

test('a banner names the layer that is drawn on, unless it is simply the general one; a hidden one is shown again', async () => {
  addDocument({ id: 'doc', title: '', role: 'owner' })
  setDocumentLayers('doc', { walls: { id: 'walls', label: 'Walls', isStatic: false, isPrivate: false } })
  const onClick = vi.fn()
  mount(<Banner onClick={onClick} />)
  const banner = page.getByRole('button')
  expect(banner.elements()).toEqual([])
  setActiveLayerId('walls')
  await expect.element(banner).toHaveTextContent(/Public layer.*Walls/)
  await banner.click()
  expect(onClick).toHaveBeenCalledOnce()
  setHiddenLayerIds('doc', ['walls'])
  await expect.element(banner).toHaveTextContent('This layer is hidden. Turn it on to annotate.')
  await banner.click()
  expect(getHiddenLayerIds('doc')(getState())).toEqual([])
  expect(onClick).toHaveBeenCalledOnce()
  setActiveLayerId(null)
  await vi.waitFor(() => expect(banner.elements()).toEqual([]))
  setHideAnnotations(true)
  hideUsers([getCurrentUserId(getState())])
  await expect.element(banner).toHaveTextContent('Your annotations are hidden. Turn them on to annotate.')
  await banner.click()
  await vi.waitFor(() => expect(banner.elements()).toEqual([]))
  setLayerFocusMode(true)
  await expect.element(banner).toHaveTextContent(/General/)
})
