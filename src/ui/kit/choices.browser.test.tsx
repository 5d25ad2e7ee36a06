import { useState } from 'react'
import { flushSync } from 'react-dom'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Checkbox, Switch } from './checkbox-switch'
import { emulateMedia } from './emulate-media'
import { find, mount } from './mount'
import { RadioGroup } from './radio-group/radio-group'
import { SharedActive } from './radio-group/shared-active'
import { screenColors } from './screen-colors'
import { filterComboboxOptions } from './select/combobox-options'
import { SimpleCombobox } from './select/simple-combobox'

test('switches and checkboxes keep their own state, or follow the one they are given', async () => {
  const onValueChange = vi.fn()
  mount(
    <>
      <Switch aria-label="own" />
      <Switch aria-label="held" value={true} onValueChange={onValueChange} />
      <Checkbox.Root aria-label="box" />
      <Checkbox.Root aria-label="partly" indeterminate onValueChange={onValueChange} />
    </>,
  )
  const controls = ['own', 'held', 'box', 'partly'].map((name) => find(`[aria-label=${name}]`))
  for (const control of controls) await userEvent.click(control)
  expect(controls.map((control) => control.getAttribute('aria-checked'))).toEqual(['true', 'true', 'true', 'mixed'])
  expect(controls.map((control) => control.dataset.state)).toEqual(['checked', 'checked', 'checked', 'indeterminate'])
  expect(onValueChange.mock.calls).toEqual([[false], [false]])
})

const OPTIONS = [
  { id: '1', value: 'abc', label: 'Project ABC' },
  { id: '2', value: 'def', label: 'Project DEF', searchText: 'harbour' },
]
const labels = (searchValue: string, value?: string) =>
  filterComboboxOptions({ options: OPTIONS, searchValue, value }).map((option) => option.value)

test('options are found by any of their texts, spaces aside, and the chosen one always stays', () => {
  expect(labels('')).toEqual(['abc', 'def'])
  expect(labels('a B')).toEqual(['abc'])
  expect(labels('HARBOUR')).toEqual(['def'])
  expect(labels('def', 'abc')).toEqual(['def', 'abc'])
})

test('a combobox is searched, chosen from and cleared', async () => {
  const onValueChange = vi.fn()
  mount(<SimpleCombobox options={OPTIONS} onValueChange={onValueChange} externalClearButton />)
  const trigger = page.getByRole('combobox')
  const listed = () => [...document.querySelectorAll('[role=option]')].map((option) => option.textContent)
  await userEvent.click(trigger)
  await userEvent.keyboard('x')
  await vi.waitFor(() => expect(find('[role=status]').textContent).toBe('Nothing found'))
  await userEvent.keyboard('{Backspace}harb')
  await vi.waitFor(() => expect(listed()).toEqual(['Project DEF']))
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(onValueChange).toHaveBeenLastCalledWith('def'))
  expect(trigger.element().textContent).toBe('Project DEF')
  await userEvent.click(trigger)
  await vi.waitFor(() => expect(listed()).toEqual(['Project ABC', 'Project DEF']))
  await userEvent.keyboard('{Escape}')
  await userEvent.click(page.getByRole('button', { name: 'Clear' }))
  expect(onValueChange).toHaveBeenLastCalledWith('')
  expect(trigger.element().textContent).toBe('Select an option')
})

function Views() {
  const [view, setView] = useState('list')
  return (
    <RadioGroup.Root value={view} onValueChange={setView}>
      <RadioGroup.Item value="list">List</RadioGroup.Item>
      <RadioGroup.Item value="tiles">Large tiles</RadioGroup.Item>
    </RadioGroup.Root>
  )
}

test('the highlight starts where the last choice was', async () => {
  mount(<Views />)
  const highlights = () => [...document.querySelectorAll<HTMLElement>('[role=radio] > [aria-hidden]')]
  const [list, tiles] = highlights()
  expect([list?.style.display, tiles?.style.display]).toEqual(['block', 'none'])
  const from = list?.getBoundingClientRect()
  find('[role=radio][value=tiles]').click()
  await vi.waitFor(() => expect(tiles?.style.display).toBe('block'))
  expect(list?.style.display).toBe('none')
  const moving = tiles?.getAnimations()[0]
  expect(moving).toBeDefined()
  moving?.pause()
  if (moving) moving.currentTime = 0
  expect(tiles?.getBoundingClientRect().left).toBeCloseTo(from?.left ?? 0, 0)
  expect(tiles?.getBoundingClientRect().width).toBeCloseTo(from?.width ?? 0, 0)
})

test('of several items the first active one shows; without one the last one fades', async () => {
  const draw = (value?: string) => (
    <SharedActive value={value}>
      <SharedActive.Item value="a" id="first" />
      <SharedActive.Item value="a" id="second" />
      <SharedActive.Item value="a" id="never" isActive={false} />
    </SharedActive>
  )
  const redraw = mount(draw('a'))
  const shown = () => ['#first', '#second', '#never'].map((id) => find(id).style.display)
  expect(shown()).toEqual(['block', 'none', 'none'])
  flushSync(() => redraw(draw()))
  await vi.waitFor(() => expect(shown()).toEqual(['none', 'none', 'none']))
})

test('in the high-contrast colours of the system, a switch still shows whether it is on', async () => {
  await emulateMedia('forced-colors', 'active')
  mount(
    <div style={{ display: 'flex', width: 100, height: 40 }}>
      <Switch aria-label="off" />
      <Switch aria-label="on" defaultChecked />
    </div>,
  )
  const colorAt = await screenColors(document.body)
  const middles = ['off', 'on'].map((name) => {
    const { left, top, height } = find(`[aria-label=${name}]`).getBoundingClientRect()
    return colorAt(left + 6, top + height / 2)
  })
  await emulateMedia('forced-colors', '')
  expect(middles[0]).not.toBe(middles[1])
})
