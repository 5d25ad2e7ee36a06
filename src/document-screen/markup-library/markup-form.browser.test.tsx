import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { MarkupLibraryForm } from './markup-form'

test('a tag that is still being typed is saved, wherever the button is pressed', async () => {
  const onSubmit = vi.fn()
  const defaultValues = { name: 'Frame', tags: ['wall'] }
  mount(<MarkupLibraryForm open title="" annotations={[]} onClose={() => {}} {...{ defaultValues, onSubmit }} />)
  await page.getByLabelText('Add tags').click()
  await userEvent.keyboard('x'.repeat(101))
  await expect.element(page.getByText('Cannot be longer than 100 characters')).toBeVisible()
  await page.getByLabelText('Add tags').fill('door')
  const save = page.getByRole('button', { name: 'Save' })
  await expect.element(save).toBeEnabled()
  const { x, y } = save.element().getBoundingClientRect()
  await realInput.mouse('down', [x + 9, y + 4])
  await realInput.mouse('up', [x + 9, y + 4])
  await expect.poll(() => onSubmit.mock.calls).toEqual([[{ name: 'Frame', tags: ['door', 'wall'] }]])
})
