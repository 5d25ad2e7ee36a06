import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '@/ui/kit/mount'
import { NewDocumentDialog } from './new-document-dialog'

test('new pages go where the form says, also once another paper was picked for them', async () => {
  await page.viewport(1000, 700)
  const onCreate = vi.fn(async () => {})
  const pages = ['1', '2'].map((id) => ({ id, label: `Page ${id}` }))
  const newPages = {
    ranges: [{ title: 'a.pdf', pages }],
    place: { placement: 'before', pageId: '2' },
    onCreate,
  } as const
  mount(<NewDocumentDialog open onClose={() => {}} newPages={newPages} />)
  await page.getByRole('radio', { name: 'After' }).click()
  await page.getByRole('button', { name: 'Paper color' }).click()
  await page.getByRole('button', { name: 'Beige' }).click()
  // Many people press every button twice.
  await page.getByRole('button', { name: 'Add pages' }).dblClick()
  await vi.waitFor(() => expect(onCreate).toHaveBeenCalledWith(expect.any(File), { placement: 'after', pageId: '2' }))
  expect(onCreate).toHaveBeenCalledOnce()
})
