import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { getHistory, replaceLocation } from '@/core/navigation/browser-history'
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
  const listeners: Record<string, (value?: unknown) => void> = {}
  const addListener = (event: string, listener: (value?: unknown) => void) => {
    listeners[event] = listener
  }
  const minimizeApp = vi.fn()
  const deleteFile = vi.fn()
  const readFile = async () => ({ data: btoa('%PDF') })
  const Filesystem = { readFile, deleteFile }
  vi.stubGlobal('Capacitor', {
    Plugins: { App: { addListener, minimizeApp }, ViewIntent: { addListener }, Filesystem },
  })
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
  listeners.backButton?.()
  remove()
  expect([close.mock.calls.length, minimizeApp.mock.calls.length]).toEqual([1, 0])
  listeners.backButton?.()
  await expect.element(question).not.toBeInTheDocument()
  expect(getHistory().location.pathname).toBe('/documents/1')
  listeners.backButton?.()
  expect(getHistory().location.pathname).toBe('/')
  expect(minimizeApp).not.toHaveBeenCalled()
  listeners.backButton?.()
  expect(minimizeApp).toHaveBeenCalledOnce()

  vi.mocked(openFile).mockResolvedValueOnce(false)
  listeners.onView?.({ path: 'a', type: 'application/pdf' })
  await vi.waitFor(() => expect(openFile).toHaveBeenCalledOnce())
  listeners.onView?.({ path: 'b', name: 'Plan.pdf', type: 'application/pdf' })
  await vi.waitFor(() => expect(deleteFile).toHaveBeenCalled())
  expect(deleteFile).toHaveBeenCalledExactlyOnceWith({ path: 'b', directory: 'CACHE' })
  const [file] = vi.mocked(openFile).mock.lastCall ?? []
  expect([file?.name, await file?.text()]).toEqual(['Plan.pdf', '%PDF'])
})
