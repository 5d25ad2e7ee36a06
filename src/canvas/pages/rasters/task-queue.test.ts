import { expect, it, vi } from 'vitest'
import { createDeferred } from '@/core/async/calls'
import { createTaskQueue } from './task-queue'

const turn = () => new Promise((resolve) => setTimeout(resolve, 5))

/** Work that notes when it starts and ends when it is told to. */
function recorder() {
  const started: string[] = []
  const running = new Map<string, { end: () => void; signal: AbortSignal }>()
  const work = (name: string, priority: number | null, params: unknown[] = []) => ({
    params,
    priority: () => priority,
    run(signal: AbortSignal) {
      const { promise, resolve } = createDeferred<string>()
      started.push(name)
      running.set(name, { end: () => resolve(name), signal })
      return promise
    },
  })
  /** However long a busy machine takes */
  const start = (name: string) => vi.waitFor(() => expect(started).toContain(name), { interval: 1 })
  return { started, start, running, work }
}

it('does one piece at a time, the most urgent first, and leaves what waits', async () => {
  const queue = createTaskQueue()
  const { started, start, running, work } = recorder()
  const view = {}
  queue.schedule(view, 'a', work('a', 3))
  queue.schedule(view, 'b', work('b', 2))
  queue.schedule(view, 'c', work('c', 2))
  queue.schedule(view, 'never', work('never', null))
  for (const name of ['b', 'c', 'a']) {
    await start(name)
    expect(started.at(-1)).toBe(name)
    running.get(name)?.end()
  }
  await turn()
  expect(started).toEqual(['b', 'c', 'a'])
  expect(queue.has('never')).toBe(true)
  // It would be looked at for ever, also while the tests that share the process have a clock of their own.
  queue.cancel(view)
})

it('starts waiting work as soon as it may', async () => {
  const queue = createTaskQueue()
  let mayStart = false
  const result = queue.schedule({}, 'text', { priority: () => (mayStart ? 1 : null), run: async () => 'read' })
  await turn()
  mayStart = true
  await expect(result).resolves.toBe('read')
})

it('gives work up when the last view that wants it goes', async () => {
  const queue = createTaskQueue()
  const { start, running, work } = recorder()
  const [thumbnail, page] = [{}, {}]
  queue.schedule(page, 'low', work('low', 1))
  queue.schedule(thumbnail, 'low', work('low', 1))
  await start('low')
  queue.cancel(thumbnail)
  expect(running.get('low')?.signal.aborted).toBe(false)
  queue.cancel(page)
  expect(running.get('low')?.signal.aborted).toBe(true)
  expect(queue.has('low')).toBe(false)
})

it('starts running work again only for other parameters', async () => {
  const queue = createTaskQueue()
  const { started, start, running, work } = recorder()
  const view = {}
  queue.schedule(view, 'high', work('first', 1, [{ hash: 'x' }]))
  await start('first')
  queue.schedule(view, 'high', work('same', 1, [{ hash: 'x' }]))
  expect(running.get('first')?.signal.aborted).toBe(false)
  const result = queue.schedule(view, 'high', work('second', 1, [{ hash: 'y' }]))
  expect(running.get('first')?.signal.aborted).toBe(true)
  running.get('first')?.end()
  await start('second')
  expect(started).toEqual(['first', 'second'])
  running.get('second')?.end()
  await expect(result).resolves.toBe('second')
})

it('goes on after a failure', async () => {
  const queue = createTaskQueue()
  const { started, start, running, work } = recorder()
  const failing = { priority: () => 1, run: () => Promise.reject(new Error('damaged')) }
  const result = queue.schedule({}, 'a', failing)
  queue.schedule({}, 'b', work('b', 2))
  await expect(result).rejects.toThrow('damaged')
  await start('b')
  expect(started).toEqual(['b'])
  // The queue would wait for its end for ever.
  running.get('b')?.end()
})
