import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ThemeStyleProvider } from '../style/themes'
import { Button } from './button/button'
import { IconButton } from './button/icon-button'
import { Dialog } from './dialog/dialog'
import { Drawer } from './dialog/drawer'
import { Input } from './input/input'
import { ContextMenu, DropdownMenu } from './menu'
import { find, mount } from './mount'
import { PopConfirm, Popover } from './popover'
import { realInput } from './real-input'
import { Tooltip } from './tooltip'

const press = (name: string) => userEvent.click(page.getByRole('button', { name, exact: true }))

test('a menu opens in the application’s root in the theme of its place, and stays open when it should', async () => {
  const onSelect = vi.fn()
  mount(
    <ThemeStyleProvider mode="dark">
      <DropdownMenu.Root>
        <DropdownMenu.Button>Edit</DropdownMenu.Button>
        <DropdownMenu.Content>
          <DropdownMenu.Item select onSelect={onSelect}>
            Stay
          </DropdownMenu.Item>
          <DropdownMenu.MenuItem type="checkbox" checked showIndicator>
            On
          </DropdownMenu.MenuItem>
          <DropdownMenu.MenuItem type="checkbox" checked showIndicator disabled>
            Off
          </DropdownMenu.MenuItem>
          <DropdownMenu.Item onSelect={onSelect}>Go</DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </ThemeStyleProvider>,
  )
  await press('Edit')
  const menu = find('[role=menu]')
  expect([menu.classList.contains('dark'), find('#app-root').contains(menu)]).toEqual([true, true])
  expect(
    [...document.querySelectorAll('[role=menuitemcheckbox]')].map((item) => item.querySelectorAll('svg').length),
  ).toEqual([1, 0])
  await userEvent.click(page.getByText('Stay'))
  expect(document.activeElement?.textContent).toBe('Stay')
  // The focus moves on in a task of its own.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await userEvent.keyboard(`{${key}}`)
  expect(onSelect).toHaveBeenCalledTimes(2)
  await vi.waitFor(() => expect(document.querySelector('[role=menu]')).toBeNull())
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Edit'))
})

test('a hand that moves a little in a right click chooses nothing; one that goes on to an entry chooses that', async () => {
  const onSelect = vi.fn()
  mount(
    <ContextMenu.Root>
      <ContextMenu.Trigger>Page</ContextMenu.Trigger>
      <ContextMenu.Content>
        <ContextMenu.Item onSelect={onSelect}>Delete</ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu.Root>,
  )
  const at = (x: number) => ({ bubbles: true, cancelable: true, button: 2, clientX: x, clientY: 50 })
  const trigger = page.getByText('Page').element()
  trigger.dispatchEvent(new PointerEvent('pointerdown', at(50)))
  trigger.dispatchEvent(new MouseEvent('contextmenu', at(50)))
  const entry = await vi.waitFor(() => find('[role=menuitem]'))
  entry.dispatchEvent(new PointerEvent('pointerup', at(57)))
  expect(onSelect).not.toHaveBeenCalled()
  entry.dispatchEvent(new PointerEvent('pointerup', at(90)))
  expect(onSelect).toHaveBeenCalledOnce()
})

test('a tooltip shows what it has to say, and nothing when that is nothing', async () => {
  mount(
    <>
      <Tooltip content="Cloud" delayDuration={0}>
        <button type="button">K</button>
      </Tooltip>
      <Tooltip content="" delayDuration={0}>
        <button type="button">L</button>
      </Tooltip>
    </>,
  )
  await userEvent.hover(page.getByText('L'))
  await userEvent.hover(page.getByText('K'))
  await vi.waitFor(() => expect(find('[data-tooltip]').textContent).toBe('Cloud'))
})

test('the name of a button, shown over its neighbour, does not keep the pointer from it', async () => {
  const onClick = vi.fn()
  mount(
    <div className="flex">
      <IconButton label="Settings" side="right" />
      <IconButton label="Undo" onClick={onClick} />
    </div>,
  )
  await userEvent.keyboard('{Tab}')
  await vi.waitFor(() => expect(find('[data-tooltip]').textContent).toBe('Settings'))
  await press('Undo')
  expect(onClick).toHaveBeenCalledOnce()
})

test('a question is asked before, unless there is nothing to ask', async () => {
  const log: string[] = []
  const ask = (name: string, skipConfirm: boolean) => (
    <PopConfirm
      key={name}
      title={`${name}?`}
      skipConfirm={skipConfirm}
      onClick={() => log.push(`click ${name}`)}
      onConfirm={() => log.push(`confirm ${name}`)}
      onCancel={() => log.push(`cancel ${name}`)}
    >
      <Button>{name}</Button>
    </PopConfirm>
  )
  mount([ask('Empty', true), ask('Full', false)])
  await press('Empty')
  expect(log.splice(0)).toEqual(['click Empty', 'confirm Empty'])
  await press('Full')
  await press('Confirm')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  await press('Full')
  await press('Cancel')
  expect(log).toEqual(['click Full', 'confirm Full', 'click Full', 'cancel Full'])
})

function Screen({ focusTrap }: { focusTrap: boolean }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <DropdownMenu.Root>
        <DropdownMenu.Button>More</DropdownMenu.Button>
        <DropdownMenu.Content>
          <DropdownMenu.Item onSelect={() => setOpen(true)}>Rename</DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
      <Dialog.Root open={isOpen} onOpenChange={setOpen}>
        <Dialog.Content sm focusTrap={focusTrap} aria-describedby={undefined}>
          <Dialog.Title>Rename</Dialog.Title>
          <input />
          <Dialog.Close />
        </Dialog.Content>
      </Dialog.Root>
    </>
  )
}

test('a dialog that a menu opened gives the focus back to the menu’s button', async () => {
  mount(<Screen focusTrap={false} />)
  await press('More')
  await userEvent.click(page.getByText('Rename'))
  const dialog = find('[role=dialog]')
  await vi.waitFor(() => expect(dialog.contains(document.activeElement)).toBe(true))
  find('[data-overlay]').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  expect(dialog.dataset.state).toBe('open')
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  expect(document.activeElement?.textContent).toBe('More')
})

function Invitations() {
  const [shown, setShown] = useState<'popover' | 'dialog'>()
  return (
    <>
      <Popover.Root open={shown === 'popover'} onOpenChange={(isOpen) => isOpen && setShown('popover')}>
        <Popover.Trigger>Members</Popover.Trigger>
        <Popover.Content>
          <Button onClick={() => setShown('dialog')}>Invite</Button>
        </Popover.Content>
      </Popover.Root>
      <Dialog.Root open={shown === 'dialog'}>
        <Dialog.Content aria-describedby={undefined}>
          <Dialog.Title>Invitations</Dialog.Title>
          <Input autoFocus aria-label="Email" />
        </Dialog.Content>
      </Dialog.Root>
    </>
  )
}

test('what is written in a popover stays in view when a keyboard leaves half of the window', async () => {
  await page.viewport(390, 800)
  mount(
    <Drawer open label="More" onClose={vi.fn()}>
      <div className="h-[500px] shrink-0" />
      <Popover.Root>
        <Popover.Trigger>Add tags</Popover.Trigger>
        <Popover.Content side="top">
          <Input aria-label="Tags" />
        </Popover.Content>
      </Popover.Root>
    </Drawer>,
  )
  await press('Add tags')
  await page.getByRole('textbox').click()
  await page.viewport(390, 400)
  await expect.poll(() => find('input').getBoundingClientRect().bottom).toBeLessThan(400)
})

test('a dialog that a popover opened as it closed has the keys', async () => {
  mount(<Invitations />)
  await press('Members')
  await press('Invite')
  await expect.element(page.getByText('Invite', { exact: true })).not.toBeInTheDocument()
  // The popover gives the focus back in a task of its own.
  await new Promise((resolve) => setTimeout(resolve))
  await userEvent.keyboard('ada')
  await expect.element(page.getByLabelText('Email')).toHaveValue('ada')
})

test('one Escape closes a popover in which a tooltip is shown', async () => {
  mount(
    <Popover.Root defaultOpen>
      <Popover.Trigger>Open</Popover.Trigger>
      <Popover.Content>
        <IconButton label="Pin" />
      </Popover.Content>
    </Popover.Root>,
  )
  await userEvent.keyboard('{Tab}')
  await vi.waitFor(() => expect(find('[data-tooltip]').textContent).toBe('Pin'))
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Open'))
})

function Rename() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setIsOpen(true)}>Rename</Button>
      <Dialog.Root open={isOpen} onOpenChange={setIsOpen}>
        <Dialog.Content aria-describedby={undefined}>
          <Dialog.Title>Name</Dialog.Title>
          <Input autoFocus aria-label="Title" />
        </Dialog.Content>
      </Dialog.Root>
    </>
  )
}

test('a dialog gives the focus back, also when a field of it has taken it first', async () => {
  mount(<Rename />)
  await press('Rename')
  await vi.waitFor(() => expect(document.activeElement?.ariaLabel).toBe('Title'))
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Rename'))
})

test.each(['pointer', 'keys'])('whoever opened a dialog by the %s goes on that way', async (way) => {
  mount(
    <Dialog.Root>
      <Dialog.Trigger>Settings</Dialog.Trigger>
      <Dialog.Content aria-describedby={undefined}>
        <Dialog.Title>App</Dialog.Title>
      </Dialog.Content>
    </Dialog.Root>,
  )
  if (way === 'pointer') await press('Settings')
  else await userEvent.keyboard('{Tab}{Enter}')
  await vi.waitFor(() => expect(document.activeElement?.role).toBe('dialog'))
  await userEvent.keyboard('{Escape}')
  const hasRing = way === 'keys'
  await vi.waitFor(() => {
    const { activeElement } = document
    expect([activeElement?.textContent, activeElement?.matches(':focus-visible')]).toEqual(['Settings', hasRing])
  })
})

test('whoever presses a button twice finds the dialog that it opened', async () => {
  mount(
    <Dialog.Root>
      <Dialog.Trigger>Settings</Dialog.Trigger>
      <Dialog.Content aria-describedby={undefined}>
        <Dialog.Title>App</Dialog.Title>
      </Dialog.Content>
    </Dialog.Root>,
  )
  const { x, y } = find('button').getBoundingClientRect()
  await realInput.click([x + 5, y + 5])
  await vi.waitFor(() => expect(document.activeElement?.role).toBe('dialog'))
  await realInput.click([x + 5, y + 5])
  expect(find('[role=dialog]').dataset.state).toBe('open')
  expect(document.activeElement?.role).toBe('dialog')
})

function Report({ send }: { readonly send: () => void }) {
  const [isOpen, setIsOpen] = useState(true)
  function onClick() {
    send()
    setIsOpen(false)
  }
  return (
    <Dialog.Root open={isOpen}>
      <Dialog.Content aria-describedby={undefined}>
        <Dialog.Title>Report</Dialog.Title>
        <Button onClick={onClick}>Send</Button>
      </Dialog.Content>
    </Dialog.Root>
  )
}

test('whoever presses a button twice does once what closes its dialog', async () => {
  const send = vi.fn()
  mount(<Report send={send} />)
  const { x, y } = find('button').getBoundingClientRect()
  for (const _press of [1, 2]) await realInput.click([x + 5, y + 5])
  expect(send).toHaveBeenCalledOnce()
})
