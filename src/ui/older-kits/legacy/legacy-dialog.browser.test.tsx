/*
 * Checks in a real browser which events close a legacy dialog and how a confirm question behaves
 * when its action fails. Each test draws its dialogs beside two fixed buttons, one an ordinary
 * outside target and one wrapped in ClickOut.Prevent. The helpers read what is open from the
 * document, since the content of a closed dialog isn't there.
 */
import type { MouseEvent, ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ComponentsRoot } from '../../kit/event-bus'
import { find, mount } from '../../kit/mount'
import { useDialogState } from '../dialog/dialog-state'
import { ClickOut } from './click-out'
import { LegacyButton, LegacyLink } from './legacy-button'
import { LegacyDialog, type LegacyDialogProps } from './legacy-dialog'

/**
 * Gives each dialog its own state and toggle. An Owner among the children of another puts the
 * second toggle inside the first dialog, which is how the tests nest them. The rest comes last and
 * may override the placement.
 */
function Owner({ name, ...rest }: Omit<LegacyDialogProps, 'dialog'> & { name: string }) {
  const dialog = useDialogState(name)
  return (
    <>
      <LegacyDialog.Toggle dialog={dialog} component={LegacyButton} id={`open-${name}`}>
        Open
      </LegacyDialog.Toggle>
      <LegacyDialog dialog={dialog} transition="none" placement="bottom" {...rest} />
    </>
  )
}

const draw = (content: ReactNode) =>
  mount(
    <ComponentsRoot>
      <button type="button" id="outside" style={{ position: 'fixed', right: 0, bottom: 0 }}>
        Outside
      </button>
      <ClickOut.Prevent id="prevented" style={{ position: 'fixed', left: 0, bottom: 0 }}>
        Prevented
      </ClickOut.Prevent>
      {content}
    </ComponentsRoot>,
  )

/**
 * The order is that of this list, not of opening, so results can be compared as arrays.
 */
const shown = () => ['parent', 'child'].filter((name) => document.getElementById(`in-${name}`))
/**
 * Retries until the list matches; without names it waits until both are gone.
 */
const becomes = (...names: string[]) => vi.waitFor(() => expect(shown()).toEqual(names))

async function openBoth() {
  draw(
    <Owner name="parent">
      <p id="in-parent">Parent</p>
      <Owner name="child">
        <p id="in-child">Child</p>
      </Owner>
    </Owner>,
  )
  await userEvent.click(find('#open-parent'))
  // The toggle of the child is part of the parent's content, so it can't be pressed before that is
  // drawn.
  await becomes('parent')
  await userEvent.click(find('#open-child'))
  await becomes('parent', 'child')
}

test('one press outside closes the newest dialog alone', async () => {
  await openBoth()
  // Neither a press on the prevented element nor one inside the child may count as outside.
  await userEvent.click(find('#prevented'))
  await userEvent.click(find('#in-child'))
  expect(shown()).toEqual(['parent', 'child'])
  // This press is outside the parent too, yet the parent has to survive it and go with the next
  // one.
  await userEvent.click(find('#outside'))
  await becomes('parent')
  await userEvent.click(find('#outside'))
  await becomes()
})

test('a dialog that no press outside closes still hears Escape', async () => {
  draw(
    <Owner name="parent" withoutClickout>
      <p id="in-parent">Parent</p>
    </Owner>,
  )
  await userEvent.click(find('#open-parent'))
  await becomes('parent')
  // The press is refused by withoutClickout, while a keydown is still let through because
  // withoutEscape isn't set.
  await userEvent.click(find('#outside'))
  expect(shown()).toEqual(['parent'])
  await userEvent.keyboard('{Escape}')
  await becomes()
})

test('the toggle of an open dialog closes it', async () => {
  draw(
    <Owner name="parent">
      <p id="in-parent">Parent</p>
    </Owner>,
  )
  await userEvent.click(find('#open-parent'))
  await becomes('parent')
  await userEvent.click(find('#open-parent'))
  await becomes()
  // Were it closed by the press and opened by the click, it would be back by now.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(shown()).toEqual([])
})

/** Handles the failure, which would otherwise be reported as one that nobody did. */
const Confirm = ({ onClick, children }: { onClick: (event: MouseEvent) => Promise<void>; children?: ReactNode }) => (
  <button type="button" onClick={(event) => void onClick(event).catch(() => {})}>
    {children}
  </button>
)

test('a question stays open until what was confirmed is done', async () => {
  // The first call rejects and later ones resolve, so the same question can be failed once and
  // then confirmed.
  const onConfirm = vi.fn(async () => {}).mockRejectedValueOnce(new Error('No connection.'))
  const onCancel = vi.fn()
  draw(
    <LegacyLink.Confirm
      id="ask"
      dialogClassName="mine"
      dialogProps={{ confirmComponent: Confirm }}
      {...{ onConfirm, onCancel }}
    >
      Delete
    </LegacyLink.Confirm>,
  )
  const question = () => document.querySelector('[role="alertdialog"]')
  // Buttons count from one in the order they are drawn: 1 cancels and 2 confirms.
  async function answer(index: number) {
    const button = await vi.waitFor(() => find(`[role="alertdialog"] button:nth-of-type(${index})`))
    await userEvent.click(button)
  }
  await userEvent.click(find('#ask'))
  await vi.waitFor(() => find('.mine [role="alertdialog"]'))
  await answer(2)
  // The error text appears inside the question, which proves that it was not closed by the
  // failure.
  await vi.waitFor(() => expect(question()?.textContent).toContain('No connection.'))
  await answer(2)
  await vi.waitFor(() => expect(question()).toBeNull())
  await userEvent.click(find('#ask'))
  await answer(1)
  await vi.waitFor(() => expect(question()).toBeNull())
  // Two confirmations, the failed one and the repeated one, and one cancel from the second
  // opening.
  expect([onConfirm.mock.calls.length, onCancel.mock.calls.length]).toEqual([2, 1])
})
