import { expect, it } from 'vitest'
import { deferScopeAsync } from './request-scope'

it('cleans up in reverse order, also after a failure', async () => {
  const log: string[] = []
  const work = deferScopeAsync(async (defer) => {
    for (const step of ['first', 'second', 'third']) defer(() => log.push(step))
    throw new Error('no')
  })
  await expect(work).rejects.toThrow('no')
  expect(log).toEqual(['third', 'second', 'first'])
})
