import { beforeEach, expect, test, vi } from 'vitest'
import { find, mount } from '../mount'
import { ClassicTransition, CssTransition } from './transition'
import type { TransitionHandle } from './use-transition'

// Under automation nothing enters with a transition.
beforeEach(() => {
  vi.spyOn(Navigator.prototype, 'webdriver', 'get').mockReturnValue(false)
})

const copies = () => document.querySelectorAll('[data-transition-clone]')

test('an element enters from its first style and gets its own styles back', async () => {
  const onEnterDone = vi.fn()
  mount(
    <ClassicTransition name="slideFadeTopSmallQuick" onEnterDone={onEnterDone}>
      <p style={{ transform: 'rotate(3deg)', opacity: 0.5 }}>Text</p>
    </ClassicTransition>,
  )
  const { style } = find('p')
  expect([style.transform, style.opacity]).toEqual(['rotate(3deg) translate(0px, 24px)', '0'])
  await vi.waitFor(() => expect(onEnterDone).toHaveBeenCalledOnce())
  expect([style.transform, style.opacity]).toEqual(['rotate(3deg)', '0.5'])
})

test('a copy of a removed element fades out and goes', async () => {
  const onLeaveDone = vi.fn()
  const draw = mount(
    <ClassicTransition component="section" name="fadeSuperQuick" noEnter onLeaveDone={onLeaveDone}>
      Text
    </ClassicTransition>,
  )
  draw(null)
  expect(copies()).toHaveLength(1)
  expect(copies()[0]?.textContent).toBe('Text')
  expect(document.querySelectorAll('section')).toHaveLength(1)
  await vi.waitFor(() => expect(onLeaveDone).toHaveBeenCalledOnce())
  expect(copies()).toHaveLength(0)
})

test('class names are taken off when the phase is over', async () => {
  const onEnterDone = vi.fn()
  mount(
    <CssTransition wrap custom="own" onEnterDone={onEnterDone} data-testid="box">
      Text
    </CssTransition>,
  )
  const { classList } = find('[data-testid=box]')
  expect([...classList]).toEqual(['own-enter'])
  await vi.waitFor(() => expect([...classList]).toEqual(['own-enter', 'own-enter-active']))
  await vi.waitFor(() => expect(onEnterDone).toHaveBeenCalledOnce())
  expect([...classList]).toEqual([])
})

test('an owner can hide and show the element without unmounting it', async () => {
  const handle: { current: TransitionHandle | null } = { current: null }
  const onLeaveDone = vi.fn()
  mount(
    <ClassicTransition ref={handle} noEnter onLeaveDone={onLeaveDone}>
      <p>Text</p>
    </ClassicTransition>,
  )
  handle.current?.runLeave()
  expect(find('p').style.display).toBe('none')
  await vi.waitFor(() => expect(onLeaveDone).toHaveBeenCalledOnce())
  handle.current?.runEnter()
  expect(find('p').style.display).toBe('')
})
