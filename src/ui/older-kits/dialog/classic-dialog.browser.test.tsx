import type { ComponentProps, ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Button } from '../../kit/button/button'
import { ComponentsRoot } from '../../kit/event-bus'
import { DropdownMenu } from '../../kit/menu'
import { find, mount } from '../../kit/mount'
import { ClassicDialog, type ClassicDialogProps } from './classic-dialog'
import { type DialogState, useDialogState } from './dialog-state'
import { shiftInto } from './screen-boundaries'

test.each([
  ['inside', 100, 200, 0],
  ['over the start', -20, 80, 28],
  ['over the end', 950, 1050, -58],
  ['as large as the window', 10, 1005, -2],
  ['too large', 30, 1100, -30],
])('a box that lies %s is moved', (_, start, end, shift) => {
  expect(shiftInto({ start, end }, { start: 0, end: 1000 }, 8)).toBe(shift)
})

const dialogs: Record<string, DialogState> = {}

function Pressable({
  onPress,
  dialog: _,
  ...rest
}: ComponentProps<'button'> & { onPress: () => void; dialog?: unknown }) {
  return <button type="button" onClick={onPress} {...rest} />
}

function Owner({ name, ...rest }: ClassicDialogProps & { name: string }) {
  const dialog = useDialogState(name)
  dialogs[name] = dialog
  return (
    <>
      <ClassicDialog.Toggle component={Pressable} id={`open-${name}`} dialog={dialog} isAnchor>
        Open
      </ClassicDialog.Toggle>
      <ClassicDialog dialog={dialog} transition="none" {...rest} />
    </>
  )
}

const isOpen = (name: string) => dialogs[name]?.isOpen
const draw = (content: ReactNode) =>
  mount(
    <ComponentsRoot>
      <p id="outside">Outside</p>
      {content}
    </ComponentsRoot>,
  )
async function open(name: string) {
  const count = () => document.querySelectorAll('[data-dialog]').length
  const before = count()
  await userEvent.click(find(`#open-${name}`))
  await vi.waitFor(() => expect(count()).toBe(before + 1))
}

function Nested() {
  return (
    <Owner name="parent" withoutScrollout>
      <div style={{ width: 300, height: 200 }}>
        <p id="in-parent">Parent</p>
        <Owner name="child" withoutScrollout placement="bottom">
          <p id="in-child">Child</p>
        </Owner>
      </div>
    </Owner>
  )
}

test('Escape closes the innermost dialog and gives the focus back', async () => {
  draw(<Nested />)
  await open('parent')
  await open('child')
  await userEvent.keyboard('{Escape}')
  expect([isOpen('parent'), isOpen('child')]).toEqual([true, false])
  expect(document.activeElement?.id).toBe('open-child')
  await userEvent.keyboard('{Escape}')
  expect(isOpen('parent')).toBe(false)
})

test.each([
  ['#in-child', true, true],
  ['#in-parent', true, false],
  ['#outside', false, false],
])('a click on %s', async (target, parent, child) => {
  draw(<Nested />)
  await open('parent')
  await open('child')
  find(target).click()
  const shown = (selector: string) => document.querySelector(selector) !== null
  await vi.waitFor(() => expect([shown('#in-parent'), shown('#in-child')]).toEqual([parent, child]))
})

test('a menu that is opened inside a dialog belongs to it', async () => {
  draw(
    <Owner name="dialog" withoutScrollout>
      <DropdownMenu.Root>
        <DropdownMenu.Trigger asChild>
          <Button id="menu">Menu</Button>
        </DropdownMenu.Trigger>
        <DropdownMenu.Content>
          <DropdownMenu.MenuItem id="item">Item</DropdownMenu.MenuItem>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </Owner>,
  )
  await open('dialog')
  await userEvent.click(find('#menu'))
  await vi.waitFor(() => find('#item'))
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(document.querySelector('#item')).toBeNull())
  expect(isOpen('dialog')).toBe(true)
  await userEvent.click(find('#menu'))
  await vi.waitFor(() => find('#item').click())
  expect(isOpen('dialog')).toBe(true)
})

test('a dialog without room on its side goes to the other', async () => {
  draw(
    <div style={{ position: 'absolute', right: 20, top: 100 }}>
      <Owner name="dialog" placement="right" margin={8}>
        <div id="box" style={{ width: 200, height: 50 }} />
      </Owner>
    </div>,
  )
  await open('dialog')
  const anchor = find('#open-dialog').getBoundingClientRect()
  await vi.waitFor(() => expect(find('#box').getBoundingClientRect().right).toBeCloseTo(anchor.left - 8))
})

test.each([true, false])('a backdrop that lets the pointer through: %s', async (withoutBackdropMouseEvents) => {
  draw(
    <Owner name="dialog" withBackdrop {...{ withoutBackdropMouseEvents }}>
      <div id="box" />
    </Owner>,
  )
  await open('dialog')
  const { x, y } = find('#outside').getBoundingClientRect()
  const isReached = () => document.elementFromPoint(x + 1, y + 1)?.id === 'outside'
  await vi.waitFor(() => expect(isReached()).toBe(withoutBackdropMouseEvents))
})
