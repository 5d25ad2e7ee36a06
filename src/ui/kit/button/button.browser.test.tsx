import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { find, mount } from '../mount'
import { Button, type ButtonProps } from './button'
import { BUTTON_VARIANTS, buttonClassName } from './looks'

const has = (props: ButtonProps, ...names: string[]) => {
  const classes = buttonClassName(BUTTON_VARIANTS(props)[1]).split(' ')
  return names.map((name) => classes.includes(name))
}

test.each<[ButtonProps, string[], string[]]>([
  [{ size: 'sm', cta: true }, ['px-4', 'py-1.5', 'text-md'], ['min-h-7']],
  [{ size: null }, [], ['text-lg', 'px-3']],
  [{ md: false }, [], ['text-lg', 'px-3']],
  [{ outline: true, primary: true }, ['border-ink-400', 'text-fore-100'], ['bg-ink-400']],
  [{ plain: true, color: 'success' }, ['text-white', 'bg-lime-600'], ['text-lime-600']],
  [{ disabled: true }, ['opacity-40', 'dark:opacity-50'], ['hover:bg-back-next', 'cursor-pointer']],
])('%o', (props, present, absent) => {
  expect(has(props, ...present)).toEqual(present.map(() => true))
  expect(has(props, ...absent)).toEqual(absent.map(() => false))
})

test('a button waits for its promise and takes no click meanwhile', async () => {
  let finish = () => {}
  const onClick = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  mount(<Button onClick={onClick}>Save</Button>)
  const button = find<HTMLButtonElement>('button')
  await document.fonts.load('500 15px Inter')
  const { width } = button.getBoundingClientRect()
  button.click()
  button.click()
  expect(onClick).toHaveBeenCalledOnce()
  await vi.waitFor(() => expect(button.getAttribute('aria-busy')).toBe('true'))
  expect(button.getBoundingClientRect().width).toBe(width)
  finish()
  await vi.waitFor(() => expect(button.hasAttribute('aria-busy')).toBe(false))
  await userEvent.click(button)
  expect(onClick).toHaveBeenCalledTimes(2)
})

test('what is disabled or inert can’t be pressed, not even as a link', async () => {
  const onClick = vi.fn()
  mount(
    <>
      <Button asChild disabled onClick={onClick}>
        <a href="#somewhere">Chapter 2</a>
      </Button>
      <Button inert onClick={onClick} id="inert" />
      <Button as="input" id="input" onClick={onClick} loading>
        No children
      </Button>
    </>,
  )
  find('a').click()
  find('#inert').click()
  expect(onClick).not.toHaveBeenCalled()
  expect([window.location.hash, find('#inert').tagName, find('#input').childElementCount]).toEqual(['', 'DIV', 0])
})
