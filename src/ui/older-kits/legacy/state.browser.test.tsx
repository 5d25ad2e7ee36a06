/*
 * Draws small components in a browser to check two state hooks: a change held back for 60 ms shows
 * only when it outlasts the wait, and a setter answers whether it changed the value.
 */
import { expect, test, vi } from 'vitest'
import { mount } from '../../kit/mount'
import { type TellingSetter, useBooleanState, useDelayedState } from './state'

const seen: boolean[] = []

function Delayed(props: { loading: boolean }) {
  const { loading } = useDelayedState(props, (now, before) => ({ loading: now.loading && !before.loading }), 60)
  seen.push(loading)
  return null
}

test('a short wait is never seen', async () => {
  const draw = mount(<Delayed loading={false} />)
  draw(<Delayed loading />)
  draw(<Delayed loading={false} />)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(seen).not.toContain(true)
  // The first hold ran out during the 100 ms above, so this change starts a hold of its own.
  draw(<Delayed loading />)
  expect(seen.at(-1)).toBe(false)
  await vi.waitFor(() => expect(seen.at(-1)).toBe(true))
})

function Switch({ onDraw }: { onDraw: (setter: TellingSetter) => void }) {
  onDraw(useBooleanState()[1])
  return null
}

test('a setter tells whether it changed anything', () => {
  const onDraw = vi.fn<(setter: TellingSetter) => void>()
  const draw = mount(<Switch onDraw={onDraw} />)
  const set = onDraw.mock.calls[0]?.[0]
  expect([set?.(false), set?.(true), set?.(true)]).toEqual([false, true, false])
  // The value is true by now, so only the unmounting makes the answer below false.
  draw(null)
  expect(set?.(false)).toBe(false)
})
