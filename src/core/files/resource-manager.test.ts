import { expect, it, vi } from 'vitest'
import { createDeferred } from '../async/calls'
import { createResourceManager } from './resource-manager'

function setUp(maxBytes: number) {
  const freed: string[] = []
  const load = vi.fn((name: string): string | Promise<string> => name)
  const free = vi.fn((name: string): unknown => freed.push(name))
  return { freed, load, free, manager: createResourceManager({ debugName: 'test', get: load, free, maxBytes }) }
}

it('shares one load among all who ask, and tries again after a failure', async () => {
  const { load, manager } = setUp(10)
  load.mockRejectedValueOnce(new Error('offline'))
  const first = [manager.get('a', 'a'), manager.get('a', 'a')]
  await expect(Promise.all(first)).rejects.toThrow('offline')
  expect(load).toHaveBeenCalledTimes(1)
  expect(await manager.get('a', 'a')).toBe('a')
  expect(load).toHaveBeenCalledTimes(2)
})

it('frees what was unused for the longest time once the budget is exceeded, and nothing that is in use', async () => {
  const { freed, manager } = setUp(2)
  const now = vi.spyOn(Date, 'now')
  for (const [time, name] of ['held', 'old', 'older', 'new'].entries()) {
    now.mockReturnValue(name === 'older' ? 0 : time)
    await manager.get(name, name)
  }
  expect(freed).toEqual([])
  for (const name of ['new', 'old', 'older']) await manager.release(name)
  expect(freed).toEqual(['new', 'old'])
  expect([manager.getTotalBytes(), manager.retainedCount()]).toEqual([2, 2])
  now.mockRestore()
})

it('loads anew what is out of date, once nobody uses the old one', async () => {
  const { freed, load, manager } = setUp(10)
  await manager.expire('a')
  await manager.get('a', 'a')
  await manager.expire('a')
  expect(freed).toEqual([])
  await manager.release('a')
  await manager.get('a', 'a')
  expect([freed, load.mock.calls.length]).toEqual([['a'], 2])
})

it('spares a resource that somebody takes while another one is freed', async () => {
  const { freed, free, manager } = setUp(10)
  for (const name of ['a', 'b']) {
    await manager.get(name, name)
    await manager.release(name)
  }
  const slow = createDeferred()
  free.mockImplementationOnce((name) => {
    freed.push(name)
    return slow.promise
  })
  const freeing = manager.forceFreeUnusedResources()
  const taken = manager.get('b', 'b')
  slow.resolve()
  expect(await freeing).toBe(true)
  expect([await taken, freed]).toEqual(['b', ['a']])
})

it('frees a resource that arrives after it was given up, and tells who waits', async () => {
  const { freed, load, manager } = setUp(10)
  const slow = createDeferred<string>()
  load.mockReturnValueOnce(slow.promise)
  const waiting = manager.get('a', 'a')
  const freeing = manager.dangerouslyFreeResource('a')
  slow.resolve('a')
  await expect(waiting).rejects.toMatchObject({ uniqueCode: 'CANCELLED_RESOURCE_MANAGER_GET' })
  await freeing
  expect(freed).toEqual(['a'])
})

it('keeps nothing of a key that was held but never loaded, and refuses to replace a resource', async () => {
  const { manager } = setUp(10)
  const letGo = manager.preventRelease('a')
  expect(() => manager.dangerouslyInsertResource('a', 'x')).toThrow('test resource already exists with key: a')
  letGo()
  letGo()
  expect(manager.retainedCount()).toBe(0)
  manager.dangerouslyInsertResource('b', 'x')
  expect(await manager.get('b', 'unused')).toBe('x')
})

it('reports who lets go more often than he takes', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const { manager } = setUp(10)
  await manager.get('a', 'a')
  await manager.release('a')
  await manager.release('a')
  expect(error.mock.lastCall?.[0].message).toMatch(/^Resource with key 'a reference count is negative \(-1\)/)
  error.mockRestore()
})
