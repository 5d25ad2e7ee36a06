import { beforeEach, describe, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getTool, TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { selectCurrentTool, selectToolRecord, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { dispatch, getState } from '@/core/store/access'
import { addDocument } from '@/documents/store/documents-slice'
import { mount } from '@/ui/kit/mount'
import { pinSelectionPanel, unpinAndCloseSelectionPanel } from '../../selection/menu-state'
import { MarkupToolbar } from './markup-toolbar'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const tool = (id: string) => selectToolRecord(getState(), id)
const inHand = () => selectCurrentTool(getState())
const draw = (width: number) => (
  <div style={{ width, height: 76 }}>
    <MarkupToolbar documentKey={{ documentId: 'mine' }} />
  </div>
)

beforeEach(async () => {
  await page.viewport(1400, 600)
  addDocument({ id: 'mine', title: 'Plan', role: 'owner' })
  dispatch('canvasSetTools', TOOL_CATALOGUE)
  dispatch('canvasCurrentToolSet', 'pan')
  dispatch('uiSet', 'groupSettings', {})
  dispatch('uiSet', 'activeToolGroup', null)
  dispatch('uiSet', 'isStandardToolbarMinimal', false)
})

describe('without a mouse', () => {
  it('is one stop for Tab; arrows walk through it, and Space presses a button as often as wanted', async () => {
    mount(
      <>
        {draw(1400)}
        <button type="button">After</button>
      </>,
    )
    await userEvent.keyboard('{Tab}{ArrowRight}')
    await expect.element(button('Enable Select Tool')).toHaveFocus()
    await userEvent.keyboard('{ArrowRight}')
    await expect.element(button('Free-form')).toHaveFocus()
    await userEvent.keyboard(' ')
    await expect.element(button('Enable Pen Tool')).toBeVisible()
    await userEvent.keyboard(' ')
    await expect.element(button('Enable Pen Tool')).not.toBeInTheDocument()
    await expect.element(button('Free-form')).toHaveFocus()
    await userEvent.keyboard('{Tab}')
    await expect.element(button('After')).toHaveFocus()
  })

  it('walks through the field for the width, too', async () => {
    dispatch(setCurrentTool('line'))
    mount(draw(1400))
    await button('Thickness Picker Preset 3').click()
    ;(button('Thickness Picker Preset 3').element() as HTMLElement).focus()
    await userEvent.keyboard('{ArrowRight}')
    await expect.element(page.getByRole('combobox', { name: 'Thickness' })).toHaveFocus()
    await userEvent.keyboard('3{Enter}{ArrowRight}')
    await expect.element(button('More properties')).toHaveFocus()
    expect(tool('line')?.strokeWidth).toBe(3)
    expect(page.getByRole('toolbar').element().querySelectorAll('[tabindex="0"]')).toHaveLength(1)
  })
})

it('leaves the keys to the pages after a click, also after one in a menu', async () => {
  mount(draw(1400))
  await button('Enable Select Tool').click()
  expect(document.activeElement).toBe(document.body)
  await button('Enable Select Tool').click()
  await page.getByRole('menuitemcheckbox', { name: /Lasso/ }).click()
  await expect.element(button('Enable Lasso Select Tool')).toBeVisible()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  expect(inHand()).toBe('lassoSelect')
  expect(document.activeElement).toBe(document.body)
})

it('puts tools into menus when it gets narrower, and back when it gets wider', async () => {
  dispatch('uiSet', 'isStandardToolbarMinimal', true)
  dispatch(setCurrentTool('rectangle'))
  const redraw = mount(draw(1300))
  await expect.element(button('Enable Cloud Tool')).toBeVisible()
  redraw(draw(390))
  await expect.element(button('Enable Cloud Tool')).not.toBeInTheDocument()
  await button('Enable Rectangle Tool').click()
  await page.getByRole('menuitemcheckbox', { name: /Cloud/ }).click()
  expect(inHand()).toBe('cloud')
  await button('Shape').click()
  await page.getByRole('menuitemcheckbox', { name: /Measure/ }).click()
  await expect.element(button('Choose a tool')).toBeVisible()
  const bar = page.getByRole('toolbar').element()
  expect(bar.querySelector('.w-max')?.getBoundingClientRect().width).toBeLessThanOrEqual(390)
  redraw(draw(1300))
  await expect.element(button('Enable Area Tool')).toBeVisible()
})

it.each([
  [1400, 'rectangle', 'line'],
  [1400, 'ink', 'eraser'],
  [1400, 'text', 'textUnderline'],
  [900, 'area', 'length'],
])('stands still, %i px wide, when %s is followed by %s, which has fewer properties', async (width, first, second) => {
  mount(draw(width))
  const places = []
  for (const id of [first, second]) {
    dispatch(setCurrentTool(id))
    const chosen = button(`Enable ${getTool(first)?.visibleName} Tool`)
    await expect.element(button('Deselect tool')).toBeVisible()
    places.push(chosen.element().getBoundingClientRect().left)
  }
  expect(places[1]).toBe(places[0])
})

it('keeps a tool among the favorites also while its properties are pinned beside the pages', async () => {
  dispatch(setCurrentTool('rectangle'))
  mount(draw(1400))
  await expect.element(button('More properties')).toBeVisible()
  pinSelectionPanel(true)
  await expect.element(button('More properties')).not.toBeInTheDocument()
  await expect.element(button('Add tool to favorite toolbar')).toBeVisible()
  unpinAndCloseSelectionPanel()
})

describe('the colours and widths at hand', () => {
  it('are used by a press, and replaced by the next one', async () => {
    dispatch(setCurrentTool('rectangle'))
    mount(draw(1400))
    const second = button('Color Picker Preset 2')
    await second.click()
    expect(tool('rectangle')?.stroke).toBe('#0066D4')
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
    await second.click()
    await page.getByRole('radio', { name: '#01FC01' }).click()
    await vi.waitFor(() => expect(tool('rectangle')?.stroke).toBe('#01FC01'))
    // This tool came without colours of its own.
    expect(tool('rectangle')?.strokes).toEqual(['#E11D2E', '#01FC01', '#1A1A1A'])
  })

  it.each([
    ['100', 64],
    ['0.123', 0.25],
    ['abc', 5],
  ])('take %s as a width of %s', async (typed, width) => {
    dispatch(setCurrentTool('line'))
    mount(draw(1400))
    const third = button('Thickness Picker Preset 3')
    await third.click()
    expect(tool('line')?.strokeWidth).toBe(5)
    await third.click()
    await userEvent.keyboard(`${typed}{Enter}`)
    await vi.waitFor(() => expect(tool('line')?.strokeWidth).toBe(width))
    expect(tool('line')?.strokeSet ?? [1, 2, 5]).toEqual([1, 2, width])
  })
})
