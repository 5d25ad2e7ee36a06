import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { getHistory, replaceLocation } from '@/core/navigation/browser-history'
import { standInPhone } from '@/core/platform/stand-in-hosts'
import { openFile } from '@/document-actions/open-file'
import { pushBackButtonHandler } from '@/ui/kit/back-button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { mount } from '@/ui/kit/mount'
import { listenToPhone, placeOfLink } from './phone-shell'

vi.mock('@/document-actions/open-file', () => ({ openFile: vi.fn(async () => true) }))
afterEach(() => vi.unstubAllGlobals())

test.each([
  ['com-quillory://pdf/documents/1?page=2', '/documents/1?page=2'],
  ['com-quillory://pdf', '/'],
  ['com-quillory://pdf/documents/1#3', '/documents/1#3'],
  ['https://pdf.example/documents/1?page=2', '/documents/1?page=2'],
  ['com-quillory://pdf/signin/callback/silent?code=1', undefined],
  ['com-quillory://pdf/content://files/1', undefined],
  ['nonsense', undefined],
])('the link %s leads to %s', (link, place) => {
  expect(placeOfLink(link)).toBe(place)
})

test('back closes what is open, then leads home, then out; a file goes from the cache once it is kept here', async () => {
  const phone = standInPhone(new Map(['a', 'b'].map((name) => [`CACHE/${name}`, btoa('%PDF')])))
  const { minimizeApp } = phone.App
  listenToPhone()
  replaceLocation('/documents/1')
  mount(
    <Dialog.Root defaultOpen>
      <Dialog.Content aria-describedby={undefined}>
        <Dialog.Title>Question</Dialog.Title>
      </Dialog.Content>
    </Dialog.Root>,
  )
  const question = page.getByRole('dialog')
  await expect.element(question).toBeVisible()

  const close = vi.fn()
  const remove = pushBackButtonHandler(close)
  phone.tell('backButton')
  remove()
  expect([close.mock.calls.length, minimizeApp.mock.calls.length]).toEqual([1, 0])
  phone.tell('backButton')
  await expect.element(question).not.toBeInTheDocument()
  expect(getHistory().location.pathname).toBe('/documents/1')
  phone.tell('backButton')
  expect(getHistory().location.pathname).toBe('/')
  expect(minimizeApp).not.toHaveBeenCalled()
  phone.tell('backButton')
  expect(minimizeApp).toHaveBeenCalledOnce()

  vi.mocked(openFile).mockResolvedValueOnce(false)
  phone.tell('onView', { path: 'a', type: 'application/pdf' })
  await vi.waitFor(() => expect(openFile).toHaveBeenCalledOnce())
  phone.tell('onView', { path: 'b', name: 'Plan.pdf', type: 'application/pdf' })
  await vi.waitFor(() => expect([...phone.files.keys()]).toEqual(['CACHE/a']))
  const [file] = vi.mocked(openFile).mock.lastCall ?? []
  expect([file?.name, await file?.text()]).toEqual(['Plan.pdf', '%PDF'])
})
