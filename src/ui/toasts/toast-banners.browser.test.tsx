import '@/core/store/store'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { Dialog } from '../kit/dialog/dialog'
import { find, mount } from '../kit/mount'
import { useMessagesBelow } from './bars'
import { Message, Messages } from './toast-banners'
import { messageCustom, messageInfo } from './toasts-slice'

const banners = () => [...document.querySelectorAll('[role=status]')].map((banner) => banner.textContent)

test('shows the newest toast on top and removes one when its close mark is pressed', async () => {
  mount(<Messages />)
  const onClose = vi.fn()
  messageInfo('Stays', { timeout: 'none', onClose })
  messageInfo('Goes', { timeout: 'none' })
  await vi.waitFor(() => expect(banners()).toEqual(['Goes', 'Stays']))
  const [closeGoes, closeStays] = document.querySelectorAll<HTMLElement>('[aria-label="Close message"]')
  closeGoes?.click()
  closeStays?.click()
  expect(onClose).toHaveBeenCalledOnce()
  await vi.waitFor(() => expect(banners()).toEqual(['Stays']))
})

test('a message for which the screen has a place is shown there alone', async () => {
  mount(
    <>
      <Messages />
      <div id="place">
        <Message isPlaced id="guide" />
      </div>
    </>,
  )
  messageInfo('Beside the page', { messageId: 'guide', timeout: 'none', isPlaced: true })
  await vi.waitFor(() => expect(find('#place').textContent).toBe('Beside the page'))
  expect(banners().filter((text) => text === 'Beside the page')).toHaveLength(1)
})

test('a toast of its own making gets the way to close it', async () => {
  mount(<Messages />)
  messageCustom(({ onClose }) => <button id="own" type="button" onClick={onClose} />, { timeout: 'none' })
  await vi.waitFor(() => find('#own').click())
  await vi.waitFor(() => expect(document.querySelector('#own')).toBeNull())
})

test('what fails while a dialog is open is told to screen readers, too, and closed without the dialog', async () => {
  mount(
    <>
      <Messages />
      <Dialog.Root defaultOpen>
        <Dialog.Content aria-describedby={undefined}>
          <Dialog.Title>Share</Dialog.Title>
        </Dialog.Content>
      </Dialog.Root>
    </>,
  )
  messageInfo('Not sent', { timeout: 'none' })
  const toast = await vi.waitFor(() => find('[role=status]'))
  expect(toast.closest('[aria-hidden=true]')).toBeNull()
  await page.getByRole('status').filter({ hasText: 'Not sent' }).getByRole('button').click()
  await vi.waitFor(() => expect(banners()).not.toContain('Not sent'))
  await expect.element(page.getByRole('dialog')).toHaveAttribute('data-state', 'open')
})

const Bar = () => <div id="bar" ref={useMessagesBelow()} style={{ position: 'fixed', top: 0, height: 40 }} />

test('messages lie below the bar over a screen, also when it has grown or moved', async () => {
  mount(
    <>
      <Messages />
      <Bar />
    </>,
  )
  messageInfo('Below', { timeout: 'none' })
  const top = () => find('[aria-live=polite]').getBoundingClientRect().top
  await vi.waitFor(() => expect(top()).toBe(40))
  find('#bar').style.height = '80px'
  await vi.waitFor(() => expect(top()).toBe(80))
  find('#bar').style.top = '20px'
  messageInfo('The next one', { timeout: 'none' })
  await vi.waitFor(() => expect(top()).toBe(100))
})
