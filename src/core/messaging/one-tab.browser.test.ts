import { expect, test } from 'vitest'
import { runInOneTab } from './one-tab'

test('the tab that is looked at works for all, and the next goes on when it is closed', async () => {
  const working = new Set<string>()
  const open = (tab: string) =>
    runInOneTab('test', async (signal) => {
      working.add(tab)
      await new Promise((resolve) => signal.addEventListener('abort', resolve))
      working.delete(tab)
    })
  const closeFirst = open('first')
  await expect.poll(() => [...working]).toEqual(['first'])
  const closeSecond = open('second')
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.poll(() => [...working]).toEqual(['second'])
  closeSecond()
  await expect.poll(() => [...working]).toEqual(['first'])
  closeFirst()
  await expect.poll(() => working.size).toBe(0)
})
