import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getUserSetting } from '@/account/settings'
import { setUserSettingAction } from '@/account/settings-changes'
import { dispatch, getState } from '@/core/store/access'
import { setUserLocalSetting } from '@/core/user/current-user'
import type { DocumentKey } from '@/core/values/document-keys'
import { getViewSetting, updateActiveTab } from '@/documents/store/tabs'
import { getGrid, getHideAnnotations, setGrid, setHideAnnotations } from '@/documents/store/viewer-state'
import { CanvasWidthProvider } from '../panels/grid/canvas-breakpoint'
import { openBesidePages } from '../sample-screen'
import { UtilityBar } from './utility-bar/utility-bar'

interface BarProps {
  readonly documentKey: DocumentKey
  readonly canvasWidth: number
}

const Bar = ({ documentKey, canvasWidth }: BarProps) => (
  <CanvasWidthProvider width={canvasWidth}>
    <div className="absolute bottom-0 left-0 h-9 w-[900px]">
      <UtilityBar documentKey={documentKey} />
    </div>
  </CanvasWidthProvider>
)

const open = (canvasWidth = 1400, count = 12) =>
  openBesidePages(
    Array.from({ length: count }, () => ({})),
    (documentKey) => <Bar documentKey={documentKey} canvasWidth={canvasWidth} />,
  )

const button = (name: string) => page.getByRole('button', { name, exact: true })
const pageField = () => page.getByRole('textbox', { name: 'Page Number' })

beforeEach(() => {
  for (const key of ['showUndoRedo', 'showPageIndicator', 'showZoomControls'] as const) {
    dispatch(setUserSettingAction(key, false))
  }
  for (const key of ['usingPen', 'drawMode']) dispatch(setUserLocalSetting(key, undefined))
  dispatch(setUserSettingAction('showUtilityBar', true))
  dispatch(setUserSettingAction('pageLayout', 'single'))
  setHideAnnotations(false)
  setGrid(null)
})

test('the page number follows the view, but not while another one is typed', async () => {
  const { viewer } = await open()
  await expect.element(pageField()).toHaveValue('1')
  await expect.element(button('Previous Page')).toHaveAttribute('aria-disabled', 'true')
  viewer.go(4, { duration: 0 })
  await expect.element(pageField()).toHaveValue('5')
  await pageField().click()
  await userEvent.keyboard('x7')
  await expect.poll(() => viewer.getCurrentPage()).toBe(6)
  viewer.go(2, { duration: 0 })
  await expect.element(pageField()).toHaveValue('7')
  await pageField().fill('１１')
  await expect.poll(() => viewer.getCurrentPage()).toBe(10)
  await userEvent.keyboard('{Backspace}{Backspace}0{Enter}')
  await expect.element(pageField()).toHaveValue('1')
  await button('Next Page').click()
  await expect.element(pageField()).toHaveValue('2')
})

test('a narrow bar has a short number', async () => {
  await open(600)
  await expect.element(page.getByRole('group', { name: 'Page Number' })).toHaveTextContent('1 / 12')
  await expect.element(pageField()).not.toBeInTheDocument()
})

test.each([
  ['150', '150', 1.5, '151'],
  ['162.4', '162.4', 1.624, '163'],
  ['162.4', '162.4', 1.624, '163'],
  ['abc', '', undefined, '201'],
  ['0', '', undefined, '201'],
])('typing %s as the zoom shows %s', async (typed, shown, scale, next) => {
  const { viewer } = await open()
  const before = viewer.viewport?.getScale()
  await button('Current zoom').click()
  const field = page.getByRole('textbox', { name: /Current zoom/ })
  await userEvent.keyboard(typed)
  await expect.element(field).toHaveValue(shown)
  await expect.poll(() => viewer.viewport?.getScale()).toBeCloseTo(scale ?? before ?? 0)
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(field).toHaveValue(next)
})

test('Enter shows the zoom that the pages have reached, and so do the arrows', async () => {
  await open()
  await button('Current zoom').click()
  const field = page.getByRole('textbox', { name: /Current zoom/ })
  for (const [keys, shown] of [
    ['99999', '99999'],
    ['{Enter}', '9999'],
    ['{ArrowUp}', '9999'],
  ] as const) {
    await userEvent.keyboard(keys)
    await expect.element(field).toHaveValue(shown)
  }
})

test('another layout keeps the page in view, and can become the one for new tabs', async () => {
  const { viewer } = await open()
  viewer.go(6, { duration: 0 })
  await button('Toggle viewer settings').click()
  await button('View settings').click()
  await button('Double').click()
  await vi.waitFor(() => expect(viewer.viewport?.scene?.columns).toBe(2))
  await expect.poll(() => viewer.getCurrentPage()).toBe(6)
  const columns = page.getByRole('spinbutton', { name: /Grid columns/ })
  await expect.element(columns).toHaveValue(2)
  await columns.fill('50')
  expect(getViewSetting('pageLayoutGridColumns')(getState())).toBe(20)
  expect(getViewSetting('pageLayout')(getState())).toBe('grid')
  await expect.element(page.getByRole('switch', { name: 'Toggle continuous mode' })).toBeDisabled()
  updateActiveTab({ pageLayout: 'cover', pageLayoutGridColumns: 'auto' })
  await button('Set as default').click()
  expect(getUserSetting('pageLayout')(getState())).toBe('cover')
})

test('markups are hidden, and lines laid over the pages; one choice is open at a time', async () => {
  await open()
  await button('Toggle viewer settings').click()
  await button('Hide annotations').click()
  expect(getHideAnnotations(getState())).toBe(true)
  await button('Page overlay').click()
  await button('Graph Paper 1mm').click()
  expect(getGrid(getState())).toBe('GraphOneMm')
  await expect.element(button('Show annotations')).not.toBeInTheDocument()
  await expect.element(button('Toggle snapping')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await button('Show annotations').click()
  expect(getHideAnnotations(getState())).toBe(false)
})

test('fingers draw until the user wants only pens to, and the menu says so from the start', async () => {
  dispatch(setUserLocalSetting('usingPen', true))
  await open()
  const checked = () => page.getByRole('menuitemradio', { checked: true })
  await button('Annotate with Pencil or Touch').click()
  await expect.element(checked()).toHaveTextContent('Annotate with Pencil or Touch')
  await page.getByRole('menuitemradio', { name: 'Annotate with Pencil only' }).click()
  await button('Annotate with Pencil only').click()
  await expect.element(checked()).toHaveTextContent('Annotate with Pencil only')
})

test('who takes the bar away gets its parts over the pages', async () => {
  await open()
  await button('Undock the bar').click()
  const settings = ['showUtilityBar', 'showUndoRedo', 'showPageIndicator', 'showZoomControls'] as const
  expect(settings.map((key) => getUserSetting(key)(getState()))).toEqual([false, true, true, true])
})
