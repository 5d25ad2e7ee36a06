import { expect, it, vi } from 'vitest'
import { createDeferred } from './calls'
import { createConcurrentTaskQueue } from './task-queue'

const settle = () => new Promise((resolve) => setTimeout(resolve))

it('runs a bounded number of tasks, each of which makes room for the next; a pause lets the running ones end', async () => {
  const queue = createConcurrentTaskQueue({ maxConcurrent: 3 })
  const gates = Array.from({ length: 5 }, () => createDeferred())
  const started: number[] = []
  for (const [index, gate] of gates.entries()) {
    queue.addTask((_signal, number: number) => {
      started.push(number)
      return gate.promise
    }, index)
  }
  await settle()
  expect([started, queue.runningCount, queue.queue.length]).toEqual([[0, 1, 2], 3, 2])
  gates[1]?.resolve()
  await settle()
  expect(started).toEqual([0, 1, 2, 3])

  queue.pause()
  for (const gate of gates) gate.resolve()
  await settle()
  expect([started.length, queue.runningCount]).toEqual([4, 0])
  queue.resume()
  await settle()
  expect(started).toEqual([0, 1, 2, 3, 4])
})

it('goes on after a task that throws, and announces it', async () => {
  const queue = createConcurrentTaskQueue({ maxConcurrent: 1 })
  const events: string[] = []
  for (const type of ['taskWillStart', 'taskFailed', 'taskFinished'] as const) {
    queue.emitter.on(type, () => events.push(type))
  }
  const failing = queue.addTask({
    args: [],
    execute: () => {
      throw new Error('no')
    },
  })
  const next = queue.addTask(() => 'done')
  await expect(failing.result).rejects.toThrow('no')
  expect(await next.result).toBe('done')
  expect(events.slice(0, 4)).toEqual(['taskWillStart', 'taskFailed', 'taskFinished', 'taskWillStart'])
})

it('starts an aborted task in its turn, with its signal aborted', async () => {
  const queue = createConcurrentTaskQueue({ maxConcurrent: 1, paused: true })
  const execute = vi.fn((signal: AbortSignal) => signal.aborted)
  const handle = queue.addTask(execute)
  handle.abort()
  await settle()
  expect(execute).not.toHaveBeenCalled()
  queue.resume()
  expect(await handle.result).toBe(true)
})
