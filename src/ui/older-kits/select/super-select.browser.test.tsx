/*
 * Works the select with real clicks and keys, through a small host that keeps the value and
 * filters the words by the search text. The tests follow labels, focus, search and a long list.
 * Opening, closing and moving the focus can take several frames, so such results are awaited with
 * vi.waitFor.
 */
import { type ReactNode, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ComponentsRoot } from '../../kit/event-bus'
import { find, mount } from '../../kit/mount'
import type { SuperSelectProps } from './select-core'
import { SuperSelect } from './super-select'

/**
 * Shared by all hosts here, so a test that counts calls has to clear it first.
 */
const onValueChange = vi.fn()
const WORDS = ['zero', 'one', 'two', 'three']
const list = () => document.querySelector('[role=listbox]')
/**
 * Looks upwards from the focus, which may lie on an element inside the option.
 */
const focusedOption = () => document.activeElement?.closest('[role=option]')?.textContent
const button = () => page.getByRole('button')

interface NumbersProps extends SuperSelectProps {
  start: unknown
  words?: readonly string[]
}

function Numbers({ start, words = WORDS, ...rest }: NumbersProps) {
  const [value, setValue] = useState(start)
  const [search, setSearch] = useState('')
  // The value is the index in the full list, so filtering does not renumber: a search for 't'
  // leaves 2 and 3.
  const options: ReactNode[] = words.flatMap((word, index) =>
    word.includes(search) ? [<SuperSelect.Menu.Option key={word} value={index} />] : [],
  )
  return (
    <ComponentsRoot>
      <SuperSelect.Menu
        value={value}
        placeholder="Choose"
        getValueLabel={(index: number) => words[index]}
        onSearchValueChange={setSearch}
        onValueChange={(next: unknown) => {
          onValueChange(next)
          setValue(next)
        }}
        {...rest}
      >
        {options}
      </SuperSelect.Menu>
    </ComponentsRoot>
  )
}

// Both values are falsy, but only 0 is allowed by default.
test.each([
  [0, 'zero'],
  ['', 'Choose\u00a0'],
])('%o counts as %s', (start, text) => {
  mount(<Numbers start={start} />)
  expect(find('[role=button]').textContent).toBe(text)
})

test('the keyboard opens, goes through the options and chooses; what is chosen already changes nothing', async () => {
  onValueChange.mockClear()
  mount(<Numbers start={1} />)
  await userEvent.click(button())
  await vi.waitFor(() => expect(focusedOption()).toBe('one'))
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(list()).toBeNull())
  expect(onValueChange).not.toHaveBeenCalled()
  // The focus returns in a later task than the closing, hence the wait.
  await vi.waitFor(() => expect(document.activeElement).toBe(button().element()))

  await userEvent.keyboard(' ')
  await vi.waitFor(() => expect(focusedOption()).toBe('one'))
  // The arrow goes from 'one' to 'two', and the space picks index 2, the only call since the
  // clearing.
  await userEvent.keyboard('{ArrowDown} ')
  await vi.waitFor(() => expect(button().element().textContent).toBe('two'))
  expect(onValueChange.mock.calls).toEqual([[2]])
})

test('a field to search in takes the place of the button', async () => {
  mount(<Numbers start={1} withSearch />)
  await userEvent.click(button())
  const field = page.getByRole('combobox')
  await vi.waitFor(() => expect(document.activeElement).toBe(field.element()))
  await userEvent.keyboard('t')
  // The chosen 'one' is filtered out, so no check mark adds to the text.
  await vi.waitFor(() => expect(list()?.textContent).toBe('twothree'))
  await userEvent.keyboard('{Tab}')
  // The field's key handler moves the focus at once, so there is nothing to wait for.
  expect(focusedOption()).toBe('two')
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(document.activeElement).toBe(button().element()))
  await vi.waitFor(() => expect(list()).toBeNull())
})

test('of many options only those in sight are drawn, and the list opens at the chosen one', async () => {
  mount(<Numbers start={700} words={Array.from({ length: 1000 }, (_, index) => `number ${index}`)} />)
  await userEvent.click(button())
  await vi.waitFor(() => expect(focusedOption()).toBe('number 700'))
  // At an estimated 36 a row, a height of 320 holds about nine rows; with four spare ones at each
  // end that makes some 17.
  expect(document.querySelectorAll('[role=option]').length).toBeLessThan(40)
})
