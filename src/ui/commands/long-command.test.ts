/*
 * Holds two runs of one long command open with promises settled by hand, to check that only work
 * on the same page is blocked.
 */
import { expect, test, vi } from 'vitest'
import '@/core/store/store'
import { createDeferred } from '@/core/async/calls'
import { getState } from '@/core/store/access'
import { readCommand, runCommand } from './command'
import { longCommand } from './long-command'

test('a second press is no second one until the first has ended, also when that failed', async () => {
  const [first, second] = [createDeferred(), createDeferred()]
  const run = vi.fn((page: string) => (page === 'a' ? first.promise : second.promise))
  const command = longCommand({ id: 'delete', label: '!Delete page', run }, (page) => page)
  const pressed = runCommand(command, 'a')
  // The store already lists `delete a`, so `whyNot` answers and `run` isn't reached; `delete b`
  // below is other work.
  expect(runCommand(command, 'a')).toBe(false)
  expect(readCommand(command, getState(), 'a').whyNot).toBe('It is being done')
  const other = runCommand(command, 'b')
  expect(run).toHaveBeenCalledTimes(2)
  vi.spyOn(console, 'error').mockReturnValue()
  // Even a rejection must take `delete a` off the list.
  first.reject(new Error('Full'))
  second.resolve()
  expect([await pressed, await other]).toEqual([false, true])
  expect(readCommand(command, getState(), 'a').whyNot).toBeUndefined()
})
