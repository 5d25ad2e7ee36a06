/*
 * Checks the composer's enhancers by mounting small components in a browser, clicking them and
 * reading the DOM. `mount` returns a function that draws again with new props. `flushSync` brings
 * a click's state changes into the DOM before the next assertion, while effects and promises are
 * awaited with `vi.waitFor`. The `report` mock is shared and is cleared after each test.
 */
import { createContext, createRef } from 'react'
import { flushSync } from 'react-dom'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, expect, test, vi } from 'vitest'
import { setErrorReporter } from '@/core/errors'
import { find, mount } from '../kit/mount'
import { Hooks } from './hooks'

const report = vi.fn()
// The error reporter and the `console.error` spy outlive a test, so without this one test's errors
// would be counted in another.
afterEach(() => {
  report.mockReset()
  setErrorReporter(undefined)
  vi.restoreAllMocks()
})

test('enhancers run in order, and what is left of the props reaches the element', () => {
  const Counter = Hooks(
    Hooks.props<{ step: number; title?: string }>(),
    Hooks.default('title', 'counter'),
    Hooks.state('count', 'setCount', ({ step }) => step),
    Hooks.handler('onClick', ({ step, setCount }) => () => {
      // Both calls pass functions, so the second builds on the first. Adding to the rendered
      // `count` would lose one step.
      setCount((count) => count + step)
      setCount((count) => count + step)
    }),
    Hooks.assoc('children', ({ count }) => count),
    Hooks.consume(['step', 'count', 'setCount'])(Hooks.props()),
  )('button', 'Counter')
  const ref = createRef<HTMLButtonElement>()
  const draw = mount(<Counter ref={ref} step={1} title={undefined} />)
  // `title` is present here, though undefined, and the default doesn't replace it. The next draw
  // leaves it out and gets "counter".
  expect([ref.current?.title, ref.current?.textContent, ref.current?.hasAttribute('step')]).toEqual(['', '1', false])
  draw(<Counter ref={ref} step={10} />)
  flushSync(() => ref.current?.click())
  // The state took its start value 1 from the first `step` and keeps it when `step` becomes 10, so
  // the click gives 1 + 10 + 10 = 21.
  expect([ref.current?.textContent, ref.current?.title, Counter.displayName]).toEqual(['21', 'counter', 'Counter'])
})

test('a misspelt prop does not compile', () => {
  const props = Hooks.props<{ step: number }>()
  Hooks(
    props,
    // @ts-expect-error there is no such prop
    Hooks.assoc('twice', ({ stepp }) => stepp),
  )
  Hooks(
    props,
    // @ts-expect-error nor a dependency of that name
    Hooks.memo('twice', ({ step }) => step * 2, ['stepp']),
  )
  Hooks(
    props,
    // @ts-expect-error an effect can't wait
    Hooks.effect(async () => {}),
  )
})

test('a state drops values that it holds already, and inner state of a tap stays private', () => {
  const rendered = vi.fn()
  const Switch = Hooks(
    Hooks.tap(Hooks.state('on', 'setOn', false))(
      Hooks.handler('onClick', ({ setOn }) => () => {
        // The state goes from false to true, stays there, and ends at false again, so the click
        // may cost one render at most.
        setOn(true)
        setOn(true)
        setOn(false)
      }),
    ),
    Hooks.map((props) => {
      rendered(Object.keys(props))
      return props
    }),
  )('button')
  mount(<Switch />)
  const before = rendered.mock.calls.length
  flushSync(() => find('button').click())
  // `on` and `setOn` come from the inner enhancers of the tap, so only the key added by the outer
  // one gets out.
  expect(rendered).toHaveBeenLastCalledWith(['onClick'])
  expect(rendered.mock.calls.length - before).toBeLessThanOrEqual(1)
})

test('effects run on their dependencies, clean up, and neither a throw nor a promise ends the component', async () => {
  const log: string[] = []
  setErrorReporter(report)
  // The broken effect below logs on purpose; the spy keeps that out of the output and records it.
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const Watcher = Hooks(
    Hooks.props<{ id: string; other?: number }>(),
    Hooks.effect(
      ({ id }, { prev }) => {
        log.push(`${prev.id} to ${id}`)
        return () => log.push(`end of ${id}`)
      },
      ['id'],
    ),
    Hooks.tapEffect(() => Promise.resolve()),
    Hooks.effect(() => {
      throw new Error('broken')
    }),
    Hooks.effect((() => Promise.resolve()) as unknown as () => void),
  )(({ id }) => <b>{id}</b>)
  const draw = mount(<Watcher id="a" />)
  // Only `other` changes here, and the effect depends on `id`, so this draw must add nothing to
  // the log.
  draw(<Watcher id="a" other={1} />)
  draw(<Watcher id="b" />)
  // The clean-up of "a" comes before the run for "b", and `prev` is empty on the first run.
  await vi.waitFor(() => expect(log).toEqual(['undefined to a', 'end of a', 'a to b']))
  expect(find('b').textContent).toBe('b')
  expect(error).toHaveBeenCalledWith('Effect error', expect.objectContaining({ message: 'broken' }))
  // Two enhancers return a promise, but `tapEffect` drops its result, which leaves one report. The
  // redraws don't add more, since that effect has no dependencies.
  expect(report).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({
      message: expect.stringMatching(/^Hooks.effect cleanup wasn't .* Instead found \[object/),
    }),
  )
})

test('an asynchronous value keeps the latest run only', async () => {
  // Holds each run's resolver and signal by id, so that the test can finish the runs in the order
  // it wants.
  const runs = new Map<string, { finish: (value: string) => void; signal: AbortSignal }>()
  const Loader = Hooks(
    Hooks.props<{ id: string }>(),
    Hooks.memoAsync('value', ({ id }, signal) => new Promise<string>((finish) => runs.set(id, { finish, signal })), [
      'id',
    ]),
  )(({ value }) => <b>{value ?? 'none'}</b>)
  const draw = mount(<Loader id="a" />)
  await vi.waitFor(() => expect(runs.size).toBe(1))
  draw(<Loader id="b" />)
  await vi.waitFor(() => expect(runs.get('a')?.signal.aborted).toBe(true))
  runs.get('b')?.finish('B')
  await vi.waitFor(() => expect(find('b').textContent).toBe('B'))
  // The outdated run finishes last, which is the case where a naive version would show "A".
  runs.get('a')?.finish('A')
  // Lets the late promise's callbacks run first; otherwise the check below would pass before a
  // wrong update could show.
  await new Promise((resolve) => setTimeout(resolve))
  expect(find('b').textContent).toBe('B')
})

test('a controllable state follows its parent, or keeps itself and tells', () => {
  const Toggle = Hooks(
    Hooks.props<{ open?: boolean; onOpenChange?: (open: boolean | undefined) => void }>(),
    Hooks.controllableState('open', 'setOpen', 'onOpenChange'),
  )(({ open, setOpen }) => (
    <button type="button" onClick={() => setOpen((now) => !now)}>
      {String(open)}
    </button>
  ))
  const onOpenChange = vi.fn()
  mount([<Toggle key="own" onOpenChange={onOpenChange} />, <Toggle key="parent's" open onOpenChange={onOpenChange} />])
  const buttons = [...document.querySelectorAll('button')]
  for (const button of buttons) flushSync(() => button.click())
  // The first button owns its state: undefined turns into true. The second asks for false, but its
  // parent keeps passing `open`, so it still shows true.
  expect(buttons.map((button) => button.textContent)).toEqual(['true', 'true'])
  expect(onOpenChange.mock.calls).toEqual([[true], [false]])
})

test.each([
  [{ sm: true }, { size: 'sm', sm: true, wide: undefined }],
  [
    { size: 'sm', lg: true },
    { size: 'sm', sm: true, lg: true },
  ],
  [{ size: null }, { size: null }],
  [{ md: false }, { size: undefined, md: false }],
  [{ wide: () => 'yes' }, { size: 'md', md: true, wide: 'yes' }],
])('variants of %o', (given, expected) => {
  // "md" is the default size. A flag such as `sm` beats it, and an explicit null or `md: false`
  // switches it off. A function is called for its value. `toEqual` treats an undefined field like
  // a missing one, so `wide: undefined` stands for no `wide`.
  const read = Hooks.variants('look', { defaults: { size: 'md' }, size: ['sm', 'md', 'lg'], _: ['wide'] })
  expect(read({ id: 'x', ...given })).toEqual({ id: 'x', look: expected })
})

test('a context that must be there fails by its name', () => {
  // The display name is what the error message quotes.
  const Missing = Object.assign(createContext<string | null>(null), { displayName: 'Document' })
  const Reader = Hooks(Hooks.expectContext('document', Missing))(() => null)
  expect(() => renderToStaticMarkup(<Reader />)).toThrow(
    'Expected context "Document" but not found.  Tried to store in "document" key.',
  )
})

test('classes are added and taken away', () => {
  const join = Hooks.cx()
  // Without arguments the enhancer reads the `cx` and `cr` props. "p-*" takes out `p-2`, and the
  // later `text-lg` displaces `text-sm` when the lists are joined.
  expect(join({ className: 'p-2 text-sm', cx: { 'text-lg': true, hidden: false }, cr: 'p-*' }).className).toBe(
    'text-lg',
  )
})
