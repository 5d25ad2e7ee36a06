import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { createBlockerSet } from './blockers'
import { useScrollOverflow } from './elements'
import { useSwipesWithin } from './leaving'
import { useCountdown, useDebouncedCallback } from './timers'
import { useAsyncValue, usePrevious } from './values'

const expectAct = (isExpected: boolean) => Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: isExpected })
expectAct(true)
const unmounts: (() => void)[] = []
afterEach(() => {
  expectAct(true)
  vi.useRealTimers()
  for (const unmount of unmounts.splice(0)) act(unmount)
})

async function render(node: ReactNode) {
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  unmounts.push(() => {
    root.unmount()
    host.remove()
  })
  const show = (next: ReactNode) => act(async () => root.render(next))
  await show(node)
  return { show, text: () => host.textContent, host }
}

function Previous({ value }: { value: string }) {
  return <>{String(usePrevious(value))}</>
}

test('remembers the value before the last committed change', async () => {
  const { show, text } = await render(<Previous value="a" />)
  await show(<Previous value="b" />)
  await show(<Previous value="b" />)
  expect(text()).toBe('a')
})

interface Loading {
  resolve(value: string): void
  signal: AbortSignal
}
const loads = new Map<string, Loading>()

function Loaded({ name }: { name: string }) {
  const { value, error } = useAsyncValue(
    (signal) => new Promise<string>((resolve) => loads.set(name, { resolve, signal })),
    [name],
  )
  return <>{value ?? error?.message ?? 'loading'}</>
}

test('shows only what the latest dependencies produced', async () => {
  const { show, text } = await render(<Loaded name="first" />)
  await show(<Loaded name="second" />)
  expect(loads.get('first')?.signal.aborted).toBe(true)
  await act(async () => loads.get('second')?.resolve('2'))
  await act(async () => loads.get('first')?.resolve('1'))
  expect(text()).toBe('2')
})

function Countdown({ onEnd }: { onEnd: () => void }) {
  return <>{useCountdown(3000, onEnd)}</>
}

test('counts down and calls back once', async () => {
  vi.useFakeTimers()
  const onEnd = vi.fn()
  const { text } = await render(<Countdown onEnd={onEnd} />)
  await act(async () => vi.advanceTimersByTime(2000))
  expect([text(), onEnd.mock.calls.length]).toEqual(['1000', 0])
  await act(async () => vi.advanceTimersByTime(5000))
  expect([text(), onEnd.mock.calls.length]).toEqual(['0', 1])
})

function Saving({ save, text }: { save: (text: string) => void; text: string }) {
  useDebouncedCallback(save, 50)(text)
  return null
}

test('joins calls across renders while the function stays the same', async () => {
  vi.useFakeTimers()
  const save = vi.fn()
  const { show } = await render(<Saving save={save} text="a" />)
  await show(<Saving save={save} text="ab" />)
  vi.advanceTimersByTime(60)
  expect(save).toHaveBeenCalledExactlyOnceWith('ab')
})

function ScrollingList({ items }: { items: number }) {
  const [ref, { state }] = useScrollOverflow<HTMLDivElement>('vertical')
  return (
    <>
      <div ref={ref} style={{ height: 100, width: 50, overflow: 'auto', whiteSpace: 'nowrap' }}>
        {Array.from({ length: items }, (_, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the items are all alike
          <div key={i} style={{ height: 40, width: 500 }} />
        ))}
      </div>
      <output>{`${state.before} ${state.after}`}</output>
    </>
  )
}

test('a list knows whether more lies above or below', async () => {
  const { show, text, host } = await render(<ScrollingList items={2} />)
  const settle = (expected: string) => vi.waitFor(() => expect(text()).toBe(expected))
  await settle('false false')
  await show(<ScrollingList items={9} />)
  await settle('false true')
  // The browser tells of the scrolling in its own time.
  expectAct(false)
  host.firstElementChild?.scrollTo(0, 10_000)
  await settle('true false')
})

test('a removed blocker holds until the next turn', async () => {
  const blockers = createBlockerSet()
  blockers.addBlock('menu')
  blockers.removeBlock('menu')
  expect(blockers.isBlocked()).toBe(true)
  await new Promise((resolve) => setTimeout(resolve))
  expect(blockers.isBlocked()).toBe(false)
})

function Within() {
  useSwipesWithin()
  return null
}

test('no swipe leads back until the last of what is open has gone, whichever came first', async () => {
  const swipes = () => document.documentElement.style.overscrollBehaviorX
  const { show } = await render(<Within key="document" />)
  await show([<Within key="document" />, <Within key="dialog" />])
  await show([<Within key="dialog" />])
  expect(swipes()).toBe('none')
  await show(null)
  expect(swipes()).toBe('')
})
