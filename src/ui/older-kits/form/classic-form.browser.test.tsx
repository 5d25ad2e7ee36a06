/*
 * Mounts a small invitation form in a real browser and checks how validation, submitting, server
 * errors, unmounting and redrawing behave together. Each test types or presses as a user would,
 * then reads the messages from the page and the state from a shared variable that the form's owner
 * refills whenever it draws. Changes that reach the page or that variable only with a later draw
 * are awaited with `vi.waitFor`.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { find, mount } from '../../kit/mount'
import { ClassicButton } from '../button/classic-button'
import { ClassicForm } from './classic-form'
import { type ClassicFormState, type FormValues, useClassicForm } from './classic-form-state'

interface TextProps {
  id: string
  value: string
  invalid: boolean
  error?: string
  onValueChange: (value: string) => void
  onBlur: () => void
}

let drawn: string[] = []

/**
 * The field passes `error` even while it should stay unsaid, so only `invalid` decides whether the
 * message is drawn.
 */
function Text({ id, value, invalid, error, onValueChange, onBlur }: TextProps) {
  drawn.push(id)
  return (
    <label>
      <input id={id} value={value} onBlur={onBlur} onChange={({ target }) => onValueChange(target.value)} />
      <output id={`${id}-error`}>{invalid && error}</output>
    </label>
  )
}

/**
 * Its plain fields, such as `isValid`, date from the owner's last draw, while its methods act on
 * the latest state.
 */
let form: ClassicFormState
const errors = () => [...document.querySelectorAll('output')].map(({ textContent }) => textContent)

interface InviteProps {
  send?: (values: FormValues) => unknown
  withMail?: boolean
  persist?: boolean
  isValid?: boolean
}

function Invite({ send, withMail = true, persist = false, isValid = true }: InviteProps) {
  // The 0 is falsy, so mounting the field replaces it with the `defaultValue`, and `count` starts
  // as '3' without becoming dirty.
  const state = useClassicForm('invite', { name: 'Mara', count: 0 }, { isValid: (props) => props.isValid }, { isValid })
  form = state as unknown as ClassicFormState
  return (
    <ClassicForm form={state} {...(send && { onSubmit: send })}>
      <ClassicForm.Field name="name" id="name" component={Text} validate={ClassicForm.required} />
      {withMail && (
        <ClassicForm.Field
          name="mail"
          id="mail"
          component={Text}
          persist={persist}
          validate={[ClassicForm.required, ClassicForm.email]}
        />
      )}
      <ClassicForm.Field name="count" id="count" component={Text} defaultValue="3" />
      <ClassicForm.Submit id="send" component={ClassicButton} text="Send" whenDirty />
    </ClassicForm>
  )
}

test('a form checks its fields and says so once they were used or it was sent', async () => {
  const send = vi.fn()
  mount(<Invite send={send} />)
  expect([form.isValid, form.isDirty, form.getFieldValue('count')]).toEqual([false, false, '3'])
  expect(errors()).toEqual(['', '', ''])
  // Without `force` an invalid form never reaches `send`; it only becomes submitted, which lets
  // the untouched mail field show its message.
  form.submit(send)
  await vi.waitFor(() => expect(errors()).toEqual(['', 'required', '']))
  await userEvent.type(find('#mail'), 'x')
  expect(errors()).toEqual(['', 'is not a valid email', ''])
  expect(send).not.toHaveBeenCalled()

  // Enter in a field sends nothing either while the button is disabled.
  await userEvent.keyboard('{Enter}')
  expect(send).not.toHaveBeenCalled()
  await userEvent.type(find('#mail'), '@example.com{Enter}')
  expect(send).toHaveBeenCalledOnce()
  expect(send.mock.calls[0]?.[0]).toEqual({ name: 'Mara', mail: 'x@example.com', count: '3' })

  form.reset()
  await vi.waitFor(() => expect(find<HTMLInputElement>('#mail').value).toBe(''))
  expect([form.isDirty, form.isSubmitted, errors()]).toEqual([false, false, ['', '', '']])
})

test('a refused form keeps every word and shows the messages of the server at their fields', async () => {
  let refuse = () => {}
  const send = vi.fn(() =>
    new Promise((_, reject) => (refuse = () => reject(new Error('refused')))).catch(() => {
      form.setFieldsError({ mail: 'is invited already' })
    }),
  )
  mount(<Invite send={send} />)
  await userEvent.type(find('#mail'), 'a@b')
  await userEvent.click(find('#send'))
  expect([form.submitInProgress, find('#send').getAttribute('aria-busy')]).toEqual([true, 'true'])
  await userEvent.type(find('#name'), '{Enter}')
  expect(send).toHaveBeenCalledOnce()
  refuse()
  await vi.waitFor(() => expect(find('#send').getAttribute('aria-busy')).toBeNull())
  expect(errors()).toEqual(['', 'is invited already', ''])
  // A server message leaves `isValid` true, since only validator errors count, and the next letter
  // clears it.
  expect([form.isValid, form.getFieldValue('mail')]).toEqual([true, 'a@b'])
  await userEvent.type(find('#mail'), 'c')
  expect(errors()).toEqual(['', '', ''])
})

// Without `persist` the record goes with the field, so its value is undefined and its error no
// longer counts; with it, the empty mail still fails `required`.
test.each([
  ['a field that goes takes its mistake along', false, true, undefined],
  ['a field can leave its value in the form', true, false, ''],
])('%s', async (_, persist, isValid, value) => {
  const draw = mount(<Invite persist={persist} />)
  draw(<Invite persist={persist} withMail={false} />)
  await vi.waitFor(() => expect([form.isValid, form.getFieldValue('mail')]).toEqual([isValid, value]))
})

test('the owner may hold the form back', async () => {
  // Without the mail field no validator fails, so the owner's `isValid` alone decides.
  const draw = mount(<Invite withMail={false} isValid={false} />)
  await vi.waitFor(() => expect(form.isValid).toBe(false))
  draw(<Invite withMail={false} />)
  await vi.waitFor(() => expect(form.isValid).toBe(true))
})

test('a letter draws its own field alone', async () => {
  mount(<Invite />)
  // The first letter turns `isDirty` on, which redraws the owner and all fields, so counting
  // starts after it.
  await userEvent.type(find('#name'), 'a')
  drawn = []
  await userEvent.type(find('#name'), 'bc')
  expect(drawn).toEqual(['name', 'name'])
})
