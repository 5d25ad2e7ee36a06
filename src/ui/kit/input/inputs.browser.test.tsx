import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getHistory } from '@/core/navigation/browser-history'
import { Dialog } from '../dialog/dialog'
import { find, mount, nextFrame } from '../mount'
import { Popover } from '../popover'
import { realInput } from '../real-input'
import { Editable, type EditableProps } from './editable'
import { ExtendableInput } from './extendable-input'
import { Input, UncontrolledWhenFocusedInput } from './input'
import { NumberInput } from './number-input'
import { PromptOnLeave } from './prompt-on-leave'
import { ValueField } from './value-field'

afterEach(() => {
  vi.restoreAllMocks()
})

test('an input tells its text before its event, and takes the focus twice, but from no other field', async () => {
  const log: string[] = []
  mount(
    <>
      <Input
        id="a"
        outline
        defaultValue="old"
        autoFocus="select"
        error="wrong"
        color="primary"
        onValueChange={(value) => log.push(value)}
        onChange={({ type }) => log.push(type)}
      />
      <button type="button" id="b" />
    </>,
  )
  const input = find<HTMLInputElement>('#a')
  expect([document.activeElement, input.selectionEnd]).toEqual([input, 3])
  expect([input.className.includes('border-negative'), input.className.includes('ink-400')]).toEqual([true, false])
  find('#b').focus()
  await vi.waitFor(() => expect(document.activeElement).toBe(input))
  await userEvent.keyboard('x')
  expect(log).toEqual(['x', 'change'])

  mount([<Input key="c" autoFocus />, <input key="d" id="d" />])
  find('#d').focus()
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(document.activeElement).toBe(find('#d'))
})

test('the wheel scrolls on over a number that was just written, and leaves it as it is', async () => {
  mount(
    <div id="panel" role="dialog" tabIndex={-1} style={{ height: 100, overflow: 'auto' }}>
      <Input type="number" defaultValue={12} />
      <div style={{ height: 500 }} />
    </div>,
  )
  const input = find<HTMLInputElement>('input')
  await userEvent.click(input)
  const { x, y } = input.getBoundingClientRect()
  await realInput.wheel([x + 10, y + 5], [0, 100])
  await expect.poll(() => find('#panel').scrollTop).toBeGreaterThan(0)
  expect(input.value).toBe('12')
  // Delete would remove what lies below the window.
  expect(document.activeElement).toBe(find('#panel'))
})

test('a value that changes while the user types waits until the field is left', async () => {
  const draw = (value?: number) => <UncontrolledWhenFocusedInput value={value} />
  const redraw = mount(draw(3))
  const input = find<HTMLInputElement>('input')
  await userEvent.click(input)
  await userEvent.keyboard('5')
  redraw(draw(4))
  expect(input.value).toBe('35')
  input.blur()
  expect(input.value).toBe('4')
  redraw(draw())
  expect(input.value).toBe('')
})

function Steps({
  start,
  loopButtonPress,
  ...rest
}: {
  start: number
  step: number
  max?: number
  loopButtonPress?: boolean
}) {
  const [value, setValue] = useState<string | number>(start)
  return <NumberInput value={value} onValueChange={setValue} loopButtonPress={loopButtonPress} {...rest} />
}

test('steps are written as the step is, and end at the bounds', async () => {
  const redraw = mount(<Steps key="a" start={0.1} step={0.2} />)
  await userEvent.click(page.getByRole('button', { name: 'Increase' }))
  expect(find<HTMLInputElement>('input').value).toBe('0.3')
  redraw(<Steps key="b" start={9} step={5} max={10} />)
  const increase = find<HTMLButtonElement>('[aria-label=Increase]')
  increase.focus()
  await userEvent.keyboard('{Enter}')
  expect([find<HTMLInputElement>('input').value, increase.disabled]).toEqual(['10', true])
})

test('a held step button repeats until it is let go', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const redraw = mount(<Steps key="a" start={0} step={1} />)
  const hold = async () => {
    const button = find('[aria-label=Increase]')
    button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    for (let ms = 0; ms < 2000; ms += 50) {
      if (ms === 1000) button.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
      vi.advanceTimersByTime(50)
      await nextFrame()
    }
    return find<HTMLInputElement>('input').value
  }
  expect(await hold()).toBe('7')
  redraw(<Steps key="b" start={0} step={1} loopButtonPress={false} />)
  expect(await hold()).toBe('1')
  vi.useRealTimers()
})

test.each([
  ['the clear button', () => userEvent.click(page.getByRole('button', { name: 'Clear' }))],
  ['Escape', () => userEvent.keyboard('{Tab}{Escape}')],
])('%s empties the text without a change', async (_, clear) => {
  const [onClear, onValueChange] = [vi.fn(), vi.fn()]
  mount(<ExtendableInput showClearButton onClear={onClear} inputProps={{ defaultValue: 'abc', onValueChange }} />)
  await clear()
  expect(find<HTMLInputElement>('input').value).toBe('')
  expect(document.activeElement).toBe(find('input'))
  expect([onClear.mock.calls.length, onValueChange.mock.calls.length]).toEqual([1, 0])
})

function Name(props: EditableProps) {
  const [value, setValue] = useState('')
  return <Editable {...props} value={value} onValueChange={setValue} triggerPlaceholder="No name" />
}

test('an editable text is confirmed by Enter or by leaving it, and cancelled by Escape', async () => {
  const [onConfirm, onCancel] = [vi.fn(), vi.fn()]
  mount(<Name onConfirm={onConfirm} onCancel={onCancel} maxSize={10} />)
  await userEvent.click(page.getByText('No name'))
  await userEvent.keyboard('Fire doors, level 2{Shift>}{Enter}{/Shift}')
  expect([onConfirm.mock.calls.length, find<HTMLInputElement>('input').size]).toEqual([0, 10])
  await userEvent.keyboard('{Enter}')
  expect(onConfirm.mock.calls).toEqual([['Fire doors, level 2']])
  await userEvent.click(page.getByText('Fire doors'))
  await userEvent.keyboard('!{Escape}')
  expect([onConfirm.mock.calls.length, onCancel.mock.calls]).toEqual([1, [['Fire doors, level 2!']]])
  await userEvent.click(page.getByText('Fire doors'))
  find('input').blur()
  expect(onConfirm).toHaveBeenCalledTimes(2)
})

test('Escape ends the editing alone, not the dialog around it, and leaves the focus there', async () => {
  mount(
    <Dialog.Root defaultOpen>
      <Dialog.Content aria-describedby={undefined}>
        <Dialog.Title>Layers</Dialog.Title>
        <Name />
      </Dialog.Content>
    </Dialog.Root>,
  )
  await vi.waitFor(() => expect(document.activeElement).toBe(find('input')))
  await userEvent.keyboard('Plans{Escape}')
  expect(document.activeElement?.textContent).toBe('Plans')
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement).toBe(find('input'))
  await userEvent.keyboard('{Escape}{Escape}')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
})

test('a page with unsaved input is left only when the user says so', async () => {
  const history = getHistory()
  const start = history.location
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false)
  const leave = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const draw = (when: boolean) => (
    <PromptOnLeave when={when} message={(_next, action) => (action === 'REPLACE' ? true : 'Leave?')} />
  )
  history.push('/before')
  const redraw = mount(draw(true))
  await vi.waitFor(() => expect(leave()).toBe(true))
  history.push('/elsewhere')
  history.replace('/replaced')
  expect([history.location.pathname, confirm.mock.calls]).toEqual(['/replaced', [['Leave?']]])
  history.goBack()
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledTimes(2))
  await vi.waitFor(() => expect(window.location.pathname).toBe('/replaced'))
  redraw(draw(false))
  await vi.waitFor(() => expect(leave()).toBe(false))
  history.push(start)
  expect(confirm).toHaveBeenCalledTimes(2)
})

test('a value counts when its field is left, and Escape forgets it', async () => {
  const change = vi.fn()
  mount(<ValueField label="Width" text="10" parse={Number} onChange={change} />)
  const field = page.getByRole('textbox', { name: 'Width' })
  await field.fill('55')
  await userEvent.keyboard('{Escape}')
  await field.fill('66')
  await userEvent.keyboard('{Tab}')
  await field.fill('77')
  await userEvent.keyboard('{Enter}')
  expect(change.mock.calls).toEqual([[66], [77]])
})

test('in a field with a list, the arrows go through it, and Escape leaves the keys to the window around', async () => {
  const change = vi.fn()
  mount(
    <Popover.Root defaultOpen>
      <Popover.Trigger>Stroke</Popover.Trigger>
      <Popover.Content>
        <ValueField label="Width" text="3" parse={Number} options={[1, 2, 4, 8]} onChange={change} />
      </Popover.Content>
    </Popover.Root>,
  )
  const field = page.getByRole('combobox', { name: 'Width' })
  await field.click()
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  await expect.element(page.getByRole('option', { name: '8' })).toHaveAttribute('aria-selected', 'true')
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{Enter}')
  await field.fill('55')
  await userEvent.keyboard('{Escape}')
  expect(change.mock.calls).toEqual([[2]])
  expect(document.activeElement).toBe(page.getByRole('dialog', { name: 'Stroke' }).element())
})

test('decimals with a comma are numbers, too, whichever language the user wants pages in', async () => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('de')
  const onValueChange = vi.fn()
  mount(<Input type="number" step="any" aria-label="Length" onValueChange={onValueChange} />)
  await page.getByLabelText('Length').click()
  await userEvent.keyboard('5x2,5')
  expect(onValueChange).toHaveBeenLastCalledWith('52.5')
  await userEvent.keyboard('６')
  expect(onValueChange).toHaveBeenLastCalledWith('52.56')
})

function LengthField() {
  const [value, setValue] = useState('')
  return (
    <label>
      Length
      <Input type="number" step="any" value={value} onValueChange={setValue} />
      <output>{value}</output>
    </label>
  )
}

test('who leaves a number field sees what it has understood', async () => {
  mount(<LengthField />)
  const field = page.getByLabelText('Length')
  await field.click()
  await userEvent.keyboard('1.200')
  expect(field.element()).toHaveProperty('value', '1.200')
  await userEvent.tab()
  expect(field.element()).toHaveProperty('value', '1.2')
  await expect.element(page.getByRole('status')).toHaveTextContent(/^1.2$/)
})

test.each(['-1 002,5 m', '-1.002,5 °', '−1’002.5 feet'])(
  'a length may be pasted as others write it: %s',
  async (text) => {
    const onValueChange = vi.fn()
    mount(
      <>
        <Input aria-label="Note" defaultValue={text} />
        <Input type="number" step="any" aria-label="Length" onValueChange={onValueChange} />
      </>,
    )
    // Tests that run beside this one may copy something in between.
    await vi.waitFor(
      async () => {
        find<HTMLInputElement>('[aria-label="Note"]').select()
        await userEvent.copy()
        await page.getByLabelText('Length').click()
        find<HTMLInputElement>('[aria-label="Length"]').select()
        await userEvent.paste()
        expect(onValueChange).toHaveBeenLastCalledWith('-1002.5')
      },
      { timeout: 5000 },
    )
  },
)
