import { expect, test, vi } from 'vitest'
import { chooseFile } from './choose-file'

const findInput = () => document.querySelector<HTMLInputElement>('input[type=file]')

test('the page knows its chooser until a file is chosen, or none', async () => {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {})
  const file = new File([''], 'plan.pdf')
  const chosen = chooseFile('.pdf')
  const input = findInput() as HTMLInputElement
  const data = new DataTransfer()
  data.items.add(file)
  input.files = data.files
  input.dispatchEvent(new Event('change'))
  expect((await chosen)?.name).toBe('plan.pdf')

  const closed = chooseFile('.pdf')
  findInput()?.dispatchEvent(new Event('cancel'))
  expect([await closed, findInput()]).toEqual([undefined, null])
})
