import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Input } from '../input/input'
import { find, mount } from '../mount'
import { useAppForm } from './app-form'
import { FormRoot } from './fields'
import { ClassicField, ClassicLabelField, Form } from './form'
import { fieldValidators, validateMaxLength, validateRequired } from './validators'

const send = vi.fn(async (_values: unknown) => {})
const outer = vi.fn()

function NameForm({ error }: { error?: string }) {
  const [saved, setSaved] = useState({ name: 'Plan' })
  const form = useAppForm({
    defaultValues: saved,
    async onSubmit({ value }) {
      await send(value)
      setSaved(value)
      form.reset(value)
    },
  })
  return (
    <div onSubmit={outer}>
      <form.AppForm>
        <FormRoot onSubmit={() => form.handleSubmit()}>
          <form.AppField name="name" validators={fieldValidators({ validate: validateRequired })}>
            {(field) => (
              <>
                <field.LabelInputField label="Name" error={error} />
                <field.FieldErrors className="below" />
              </>
            )}
          </form.AppField>
          <form.Submit>Apply</form.Submit>
        </FormRoot>
      </form.AppForm>
    </div>
  )
}

test('a form can be sent once it has changed and is right, and only once', async () => {
  const redraw = mount(<NameForm />)
  const submit = find<HTMLButtonElement>('button')
  const input = page.getByLabelText('Name')
  expect(submit.disabled).toBe(true)
  await userEvent.type(input, 's')
  expect(submit.disabled).toBe(false)
  await userEvent.clear(input)
  expect(find('[role=alert]').textContent).toBe('Required')
  expect([find('.below').textContent, submit.disabled]).toEqual(['required', true])
  redraw(<NameForm error="taken" />)
  expect(find('[role=alert]').textContent).toBe('Taken')
  await userEvent.type(input, 'Plan')
  await vi.waitFor(() => expect(submit.disabled).toBe(true))
  await userEvent.type(input, ' 2')
  await userEvent.click(submit)
  await vi.waitFor(() => expect(send.mock.calls).toEqual([[{ name: 'Plan 2' }]]))
  // Back to what it was at first is a change, too.
  await vi.waitFor(() => expect(submit.disabled).toBe(true))
  await userEvent.type(input, '{Backspace}{Backspace}')
  await userEvent.click(submit)
  await vi.waitFor(() => expect(send).toHaveBeenLastCalledWith({ name: 'Plan' }))
  await userEvent.type(input, ' 3{Enter}')
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(3))
  expect(outer).not.toHaveBeenCalled()
})

test('a form element makes its own state, and inputs inside are bound by their name', async () => {
  const [submit, reset] = [vi.fn(), vi.fn()]
  mount(
    <Form defaultValues={{ title: 'Plan', size: '' }} onSubmit={submit} onReset={reset}>
      <ClassicLabelField name="title" label="Title" validate={[validateRequired, validateMaxLength(8)]}>
        <Input />
      </ClassicLabelField>
      <ClassicField name="size">{({ inputProps }) => <Input {...inputProps} aria-label="Size" />}</ClassicField>
      <button type="reset">Reset</button>
      <button type="submit">Send</button>
    </Form>,
  )
  const title = page.getByLabelText('Title')
  await userEvent.type(title, ' of the roof{Enter}')
  expect(find('[role=alert]').textContent).toBe('Cannot be longer than 8 characters')
  expect(submit).not.toHaveBeenCalled()
  await userEvent.clear(title)
  await userEvent.type(title, 'Roof')
  await userEvent.type(page.getByLabelText('Size'), 'A3{Enter}')
  await vi.waitFor(() => expect(submit.mock.calls[0]?.[0]).toEqual({ title: 'Roof', size: 'A3' }))
  await userEvent.click(page.getByRole('button', { name: 'Reset' }))
  expect(reset).toHaveBeenCalledOnce()
  await expect.element(title).toHaveValue('Plan')
})
