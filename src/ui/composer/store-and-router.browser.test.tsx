/*
 * Checks the store and router enhancers in a real browser, with a small fake store and the
 * window's own history. The fake store is the module variable state plus a set of listeners,
 * written over the members of the shared storeAccessor before each test. A test mounts a
 * component, then calls change or clicks a button, and flushSync makes the result visible to the
 * next line. Afterwards the accessor and the address are put back.
 */
import { flushSync } from 'react-dom'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setErrorReporter } from '@/core/errors'
import { getHistory } from '@/core/navigation/browser-history'
import { storeAccessor } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { find, mount } from '../kit/mount'
import { Hooks } from './hooks'
import { navigate, toLocation, updateLocationQuery } from './navigation'

interface Sample {
  names: string[]
  other: number
}
let state: Sample
const listeners = new Set<() => void>()
/**
 * A copy of the members, taken before the first beforeEach overwrites them; a plain reference
 * would be overwritten too.
 */
const original = { ...storeAccessor }
const read = (root: RootState) => root as unknown as Sample

function change(next: Partial<Sample>) {
  state = { ...state, ...next }
  // The state is replaced before the listeners run, since they read it through getState. flushSync
  // finishes the renders they cause before change returns.
  flushSync(() => {
    for (const listener of listeners) listener()
  })
}

beforeEach(() => {
  state = { names: ['Mara', 'Jonas'], other: 0 }
  // Written into the same object, because the enhancers hold a reference to storeAccessor and read
  // its members when they need them.
  Object.assign(storeAccessor, {
    getState: () => state,
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    dispatch: vi.fn(),
  })
})
const start = window.location.href
afterEach(() => setErrorReporter(undefined))
afterAll(() => {
  Object.assign(storeAccessor, original)
  window.history.replaceState(null, '', start)
})

test('a component renders again only when what it selected has changed', () => {
  const render = vi.fn()
  const onChange = vi.fn()
  const List = Hooks(
    Hooks.props<{ suffix: string }>(),
    Hooks.storeState('count', () => (root) => read(root).names.length),
    Hooks.memoStoreStateEquals(
      'labels',
      () => (root) => read(root).names,
      ({ suffix }) =>
        (names: string[]) =>
          names.map((name) => name + suffix),
      ['suffix'],
    ),
    Hooks.lazyStoreState('readOther', () => (root) => read(root).other),
    Hooks.onStoreChange(
      () => (root) => read(root).other,
      () => (other) => onChange(other),
    ),
  )(({ count, labels, readOther }) => {
    // Records the identity of labels at each render, which the expectations below compare.
    render(labels)
    // Calling readOther subscribes to nothing, so the title catches up only when something else
    // makes the component render.
    return <button type="button" title={`${readOther()}`}>{`${count} ${labels?.join()}`}</button>
  })
  mount(<List suffix="!" />)
  const first = render.mock.lastCall?.[0]
  const before = render.mock.calls.length
  change({ other: 7 })
  expect(render).toHaveBeenCalledTimes(before)
  // The 0 comes from the check after mounting, the 7 from the store's change. Neither count nor
  // names moved, so nothing was rendered.
  expect(onChange.mock.calls).toEqual([[0], [7]])
  // The same names in a new list: the component may render again, but labels must remain the very
  // array of the first render.
  change({ names: ['Mara', 'Jonas'] })
  expect(render.mock.lastCall?.[0]).toBe(first)
  // One name is left, so count falls from 2 to 1 and the label becomes 'Tove!'.
  change({ names: ['Tove'] })
  expect(find('button').textContent).toBe('1 Tove!')
})

test('a broken selector leaves its prop unset and is reported', () => {
  const report = vi.fn()
  setErrorReporter(report)
  const Broken = Hooks(
    Hooks.storeState('value', () => (): string => {
      throw new Error('broken')
    }),
  )(({ value }) => <b>{value ?? 'unset'}</b>)
  mount(<Broken />)
  expect(find('b').textContent).toBe('unset')
  expect(report).toHaveBeenCalledWith(expect.objectContaining({ message: "hooks: Error in storeState('value')" }))
})

test('places are named by paths, by changes of the current one, or by a list of these, the last one first', () => {
  navigate('/documents?tag=a&tag=b#top')
  const { location } = getHistory()
  // The updater gets the query of the current place. Both values of tag survive, page is added
  // after them, and the hash stays.
  expect(toLocation(updateLocationQuery(({ tag }) => ({ tag, page: 2 })))).toMatchObject({
    search: '?tag=a&tag=b&page=2',
    hash: '#top',
  })
  const last = updateLocationQuery({ page: 1 })
  const first = updateLocationQuery((query) => ({ ...query, from: 'first' }))
  // The list is applied from its end: last replaces the whole query with page=1, then first
  // spreads that and adds from=first.
  expect(toLocation([first, last])).toMatchObject({ pathname: location.pathname, search: '?page=1&from=first' })
})

test('a state in the history is left by one step back, however often it changed', async () => {
  navigate('/documents')
  const Panel = Hooks(
    Hooks.routerLocationState('panel', 'setPanel', (): string | null => null),
    Hooks.routerLocationQueryState('tag', 'setTag'),
  )(({ panel, setPanel, tag, setTag }) => (
    <>
      <b>{`${panel} ${tag}`}</b>
      <button type="button" onClick={() => setPanel((now) => (now === 'layers' ? 'pages' : 'layers'))} />
      <button type="button" onClick={() => setPanel(null)} />
      <button type="button" onClick={() => setTag((now) => (now ? '' : 'new'))} />
    </>
  ))
  mount(<Panel />)
  const [next, leave, tag] = [...document.querySelectorAll('button')]
  const length = window.history.length
  flushSync(() => next?.click())
  flushSync(() => next?.click())
  // The panel went from null to 'layers' to 'pages', yet the history grew by one entry: the second
  // change reuses the entry of the first.
  expect([find('b').textContent, window.history.length]).toEqual(['pages null', length + 1])
  leave?.click()
  // Setting null goes back in the history, which the browser does asynchronously, so the test has
  // to wait.
  await vi.waitFor(() => expect(find('b').textContent).toBe('null null'))
  flushSync(() => tag?.click())
  expect([find('b').textContent, window.location.search]).toEqual(['null new', '?tag=new'])
  flushSync(() => tag?.click())
  expect(window.location.search).toBe('')
})
