/*
 * Drives the inputs in a real browser with presses, keys and uploads, and checks focus, ring,
 * error texts and file sorting. Invite and Title are small hosts that hold the state a field
 * needs, one through a form and one without.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { setErrorDisplay } from '@/core/storage/tell-user'
import { find, mount } from '../../kit/mount'
import { ClassicForm } from '../form/classic-form'
import { useClassicForm } from '../form/classic-form-state'
import { ClassicInput } from './classic-input'
import { InputType } from './input-type'

test.each([
  ['a plain wish for the focus is not heard', true, false],
  ['one that insists is', 'force', true],
])('%s', async (_, autoFocus, hasFocus) => {
  mount(<ClassicInput name="a" autoFocus={autoFocus} autoFocusDelay={10} />)
  // Well past the 10 ms of autoFocusDelay, so a missing focus means that it was refused and not
  // that it is late.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(document.activeElement === find('input')).toBe(hasFocus)
})

test('a press anywhere on an input counts once and takes the focus, unless it must not', async () => {
  const onPress = vi.fn()
  const draw = mount(
    <ClassicInput onPress={onPress} preventAutoFocus>
      <b>Name</b>
    </ClassicInput>,
  )
  // Lands on the child and not on the input itself, which is where a press could be counted twice
  // or leave the input without focus.
  await userEvent.click(find('b'))
  expect([onPress.mock.calls.length, document.activeElement === find('input')]).toEqual([1, false])
  draw(
    <ClassicInput onPress={onPress}>
      <b>Name</b>
    </ClassicInput>,
  )
  // The mock is the same as before the redraw, so 2 stands for one more press.
  await userEvent.click(find('b'))
  expect([onPress.mock.calls.length, document.activeElement === find('input')]).toEqual([2, true])
})

test('only the keyboard brings the ring', async () => {
  mount(
    <>
      <InputType id="first" />
      <InputType id="second" />
    </>,
  )
  const shadowOf = (box: string) => getComputedStyle(find(box)).boxShadow
  await userEvent.click(find('#first input'))
  // Waiting for the focus ground proves that the focus styles have arrived; only then does a
  // missing shadow on the next line mean anything.
  await vi.waitFor(() => expect(getComputedStyle(find('#first')).backgroundColor).toBe('rgb(243, 246, 252)'))
  expect(shadowOf('#first')).toBe('none')
  await userEvent.keyboard('{Tab}')
  await vi.waitFor(() => expect(shadowOf('#second')).not.toBe('none'))
})

function Invite() {
  // Starting from "x", the typed "y" makes "xy", which passes required and fails email. Clearing
  // the input makes required fail instead.
  const form = useClassicForm('invite', { mail: 'x' })
  return (
    <ClassicForm form={form}>
      <InputType.Field name="mail" label="E-mail" validate={[ClassicForm.required, ClassicForm.email]} />
    </ClassicForm>
  )
}

test('a labelled field says what is wrong with it, and keeps the room for that', async () => {
  mount(<Invite />)
  // Measured before there is an error, to be compared once the alert shows.
  const height = find('form').offsetHeight
  const input = page.getByLabelText('E-mail')
  await userEvent.type(input, 'y')
  await vi.waitFor(() => expect(find('[role=alert]').textContent).toBe('Is not a valid email'))
  expect(find('form').offsetHeight).toBe(height)
  // Holds only while aria-describedby and the id of the error line agree.
  await expect.element(input).toHaveAccessibleDescription('Is not a valid email')
  await userEvent.clear(input)
  expect(find('[role=alert]').textContent).toBe('Required')
})

function Title() {
  const [value, setValue] = useState('a')
  // No form is around it, so the value has to come back through onValueChange for the typed letter
  // to stay.
  return <InputType.Field name="a" label="Title" value={value} onValueChange={setValue} noError />
}

test('a labelled field also stands outside a form', async () => {
  mount(<Title />)
  await userEvent.type(page.getByLabelText('Title'), 'b')
  expect(find<HTMLInputElement>('input').value).toBe('ab')
})

/**
 * Empty contents will do, as the picker's verdict here goes with name and type.
 */
const png = new File([], 'a.png', { type: 'image/png' })
const text = new File([], 'notes.txt', { type: 'text/plain' })

test('a file picker sorts out files of the wrong kind and names them', async () => {
  const [onPick, tell] = [vi.fn(), vi.fn()]
  // No onReject is given below, so the picker falls back to tellUser, whose display is replaced
  // here to catch the text.
  setErrorDisplay(tell)
  mount(<InputType.File accept={['pdf', '.png']} multiple onPick={onPick} />)
  // The kind "pdf" is turned into its MIME type, while an entry that starts with a dot is kept as
  // it is.
  expect(find<HTMLInputElement>('input').accept).toBe('application/pdf,.png')
  // The same file twice: InputFile empties the input after a pick, so the second one has to arrive
  // too.
  for (let times = 0; times < 2; times++) await userEvent.upload(find('input'), [png])
  expect(onPick.mock.calls.map(([files]) => files[0].name)).toEqual(['a.png', 'a.png'])
  await userEvent.upload(find('input'), [text])
  // Still 2, since onPick is not called when no file was accepted.
  expect(onPick).toHaveBeenCalledTimes(2)
  expect(tell.mock.calls[0]?.[0]).toBe(`"notes.txt" can't be used here. Allowed: PDF, PNG.`)
})
