import '@/core/store/store'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Messages } from '../toasts/toast-banners'
import { messageError } from '../toasts/toasts-slice'
import { Button } from './button/button'
import { Dialog } from './dialog/dialog'
import { LongName } from './long-name'
import { DropdownMenu } from './menu'
import { find, mount } from './mount'

/** Names of files have no blanks. */
const NAME = 'Level_2_plan_revision_C_'.repeat(10)

const overflow = (element: Element) => element.scrollWidth - element.clientWidth

test('a long name keeps the close marks of toasts and dialogs in sight', async () => {
  mount(
    <>
      <Messages />
      <Dialog.Root>
        <Dialog.Button>Open</Dialog.Button>
        <Dialog.Content sm aria-describedby={undefined}>
          <Dialog.Header title={<Dialog.Title>{NAME}</Dialog.Title>} />
          <p>{NAME}</p>
        </Dialog.Content>
      </Dialog.Root>
    </>,
  )
  messageError(NAME, { messageId: 'long', timeout: 'none' })
  const toast = await vi.waitFor(() => find('[role=status]'))
  expect(overflow(toast)).toBe(0)
  await userEvent.click(find('[aria-label="Close message"]'))
  await userEvent.click(find('button'))
  expect(overflow(find('[role=dialog]'))).toBe(0)
})

test('a menu shows the whole of a long name', async () => {
  mount(
    <DropdownMenu.Root>
      <DropdownMenu.Button>Open</DropdownMenu.Button>
      <DropdownMenu.Content>
        <DropdownMenu.Item>{NAME}</DropdownMenu.Item>
        <DropdownMenu.MenuItem type="checkbox" checked showIndicator>
          {NAME}
        </DropdownMenu.MenuItem>
      </DropdownMenu.Content>
    </DropdownMenu.Root>,
  )
  await userEvent.click(find('button'))
  expect([...document.querySelectorAll('[role^=menuitem]')].map(overflow)).toEqual([0, 0])
})

test('a dialog that is higher than the window scrolls from its first line to its last', async () => {
  mount(
    <Dialog.Root defaultOpen>
      <Dialog.Content aria-describedby={undefined}>
        <Dialog.Title>Terms</Dialog.Title>
        <p style={{ lineHeight: '3000px' }}>Text</p>
        <Button>Agree</Button>
      </Dialog.Content>
    </Dialog.Root>,
  )
  const dialog = find('[role=dialog]')
  await vi.waitFor(() => expect(dialog.getAnimations()).toHaveLength(0))
  const { top, bottom } = dialog.getBoundingClientRect()
  expect([top >= 0, bottom <= window.innerHeight, dialog.scrollHeight > dialog.clientHeight]).toEqual([
    true,
    true,
    true,
  ])
})

test('names that begin alike show where they differ', () => {
  mount(
    <div style={{ width: 120 }}>
      <LongName name={`${NAME}07.pdf`} />
    </div>,
  )
  const name = find(`[title="${NAME}07.pdf"]`)
  expect(name.lastElementChild?.textContent).toMatch(/07\.pdf$/)
  expect(overflow(name)).toBe(0)
})

test.each([
  ['परियोजना योजना.pdf', '.pdf'],
  ['تخطيط 12.pdf', '12.pdf'],
  ['Haus Su\u0308dplatz.pdf', 'dplatz.pdf'],
])('the end of %s begins with no letter that belongs to the one before', (name, end) => {
  mount(<LongName name={name} />)
  expect(find(`[title="${name}"]`).lastElementChild?.textContent).toBe(end)
})
