/*
 * Presses real keys and buttons in a browser to check how commands answer in key bindings,
 * buttons, dialogs, messages and menus. Two sample commands share the one mock `run`, so each test
 * that counts its calls resets it first. Whether they can be done comes from the `isLocked` of the
 * context alone: mounting or redrawing with another value is enough to switch them.
 */
import '@/core/store/store'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { defineShortcut } from '@/core/keyboard/keys'
import { getHistory, pushLocation } from '@/core/navigation/browser-history'
import { askUser } from '../kit/dialog/ask-user'
import { ShownDialogs } from '../kit/dialog/shown-dialog'
import { DropdownMenu } from '../kit/menu'
import { mount } from '../kit/mount'
import { Slider } from '../kit/slider'
import { Messages } from '../toasts/toast-banners'
import type { KeyCommand } from './command'
import { CommandButton } from './command-button'
import { useCommandKeys } from './command-keys'
import { CommandItems } from './command-menu'

interface Sample {
  readonly isLocked: boolean
}

const run = vi.fn()
const remove: KeyCommand<Sample> = {
  id: 'remove',
  label: 'actions.delete',
  shortcuts: [defineShortcut('b', 'ctrl')],
  whyNot: (_, { isLocked }) => (isLocked ? 'actions.undo.nothing' : undefined),
  run,
}

/**
 * Keeps the `whyNot` and `run` of `remove`, so calls from either command land in the same mock.
 * Its own id keeps it apart, since messages go by the id.
 */
const turnPage: KeyCommand<Sample> = { ...remove, id: 'next', shortcuts: [defineShortcut('arrowRight')] }

function Keys({ isLocked }: Sample) {
  useCommandKeys([remove, turnPage], { isLocked })
  return <input aria-label="Name" />
}

test('a key runs its command where nobody writes, and only if it can be done', async () => {
  run.mockReset()
  const redraw = mount(<Keys isLocked={false} />)
  await userEvent.keyboard('{Control>}b{/Control}')
  expect(run).toHaveBeenCalledExactlyOnceWith({ isLocked: false })
  await page.getByLabelText('Name').click()
  // The field has the focus now, and `remove` doesn't set `worksInFields`: this press must not
  // count.
  await userEvent.keyboard('{Control>}b{/Control}')
  // Without the blur, the field would hold back the next press, and the test would no longer show
  // that the lock does.
  document.querySelector('input')?.blur()
  redraw(<Keys isLocked />)
  await userEvent.keyboard('{Control>}b{/Control}')
  // Counts all three presses: only the first one, outside the field and unlocked, got through.
  expect(run).toHaveBeenCalledOnce()
})

test('a key that a control has used does nothing else', async () => {
  run.mockReset()
  const chosen = vi.fn()
  mount(
    <>
      <Slider label="Width" value={3} onChange={chosen} />
      <button type="button">Beside</button>
      <Keys isLocked={false} />
    </>,
  )
  // The first Tab lands on the slider, which takes the arrow for its own value. The second Tab
  // moves on to the plain button, which has no use for the arrow, so there it turns the page.
  await userEvent.keyboard('{Tab}{ArrowRight}')
  expect(chosen).toHaveBeenCalled()
  expect(run).not.toHaveBeenCalled()
  await userEvent.keyboard('{Tab}{ArrowRight}')
  expect(run).toHaveBeenCalledOnce()
})

test('keys wait for the answer to a question, also after a press beside it', async () => {
  run.mockReset()
  mount(
    <>
      <Keys isLocked={false} />
      <ShownDialogs />
    </>,
  )
  const answer = askUser({ title: 'Delete page', confirmText: 'Delete' })
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  await userEvent.keyboard('{Control>}b{/Control}')
  // A corner of the overlay, well away from the dialog. The question must survive this press: its
  // Cancel button is still needed below.
  await page.elementLocator(document.querySelector('[data-overlay]') as Element).click({ position: { x: 5, y: 5 } })
  await userEvent.keyboard('{Control>}b{/Control}')
  expect(run).not.toHaveBeenCalled()
  await page.getByRole('button', { name: 'Cancel' }).click()
  expect(await answer).toBe(false)
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  await userEvent.keyboard('{Control>}b{/Control}')
  expect(run).toHaveBeenCalledOnce()
})

test('a dialog goes with the screen that it was opened over, and a question is answered then', async () => {
  mount(<ShownDialogs />)
  // Gives `goBack` a step to take within the app, and the dialog a screen of its own to go with.
  pushLocation('/documents/plan')
  const answer = askUser({ title: 'Delete page', confirmText: 'Delete' })
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  getHistory().goBack()
  expect(await answer).toBe(false)
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
})

test('a button that can’t be pressed is reached by the keyboard, and says why', async () => {
  run.mockReset()
  const redraw = mount(<CommandButton command={remove} context={{ isLocked: true }} />)
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('tooltip')).toHaveTextContent(/Delete.*Nothing to undo/)
  await userEvent.keyboard('{Enter}')
  expect(run).not.toHaveBeenCalled()
  redraw(<CommandButton command={remove} context={{ isLocked: false }} />)
  // No second Tab: the focus has to stay on the button through the redraw, which it would lose if
  // the button were replaced.
  await userEvent.keyboard('{Enter}')
  expect(run).toHaveBeenCalledOnce()
})

test('the user hears of a failure, until the same command succeeds', async () => {
  // `runCommand` logs each failure, and two are wanted here.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Two rejections are queued; the third press gets undefined from the bare mock, which counts as
  // success.
  run.mockReset().mockRejectedValueOnce(new Error('offline')).mockRejectedValueOnce(new Error('offline'))
  mount(
    <>
      <Messages />
      <CommandButton command={remove} context={{ isLocked: false }} />
    </>,
  )
  const press = () => page.getByRole('button', { name: 'Delete' }).click()
  await press()
  await press()
  // Both failures carry the messageId `remove`, so one message is expected rather than two. An
  // error that merely says offline gets the general sentence, not the one about the connection.
  await expect.element(page.getByRole('status')).toHaveTextContent('"Delete" did not work. Please try again.')
  await press()
  await expect.poll(() => document.querySelectorAll('[role=status]').length).toBe(0)
  log.mockRestore()
})

test('a menu has groups and submenus; what can’t be done leaves it open', async () => {
  // Wide enough for a submenu beside the menu. On a narrow screen its entries would stand in the
  // menu itself, with no entry `Others` to click.
  await page.viewport(800, 600)
  run.mockReset()
  // Having `isOn` is what makes it a checkbox item, found by that role below.
  const lock: KeyCommand<Sample> = { id: 'lock', label: 'actions.lock', isOn: (_, { isLocked }) => isLocked, run }
  mount(
    <DropdownMenu.Root defaultOpen>
      <DropdownMenu.Trigger>Menu</DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <CommandItems groups={[[remove], [{ label: '!Others', groups: [[lock]] }]]} context={{ isLocked: true }} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>,
  )
  // The item is `aria-disabled`, so an ordinary click would wait for it to become enabled; `force`
  // skips that.
  await page.getByRole('menuitem', { name: /Delete/ }).click({ force: true })
  expect(run).not.toHaveBeenCalled()
  // Also proves that the click on Delete has left the menu open.
  await page.getByRole('menuitem', { name: 'Others' }).click()
  const item = page.getByRole('menuitemcheckbox', { name: 'Lock' })
  await expect.element(item).toBeChecked()
  await item.click()
  expect(run).toHaveBeenCalledOnce()
})
