import { expect, test } from 'vitest'
import { announce } from './announce'

test('what happens again is said again: the region is empty in between', async () => {
  const said: string[] = []
  const observer = new MutationObserver(() => said.push(document.querySelector('[role=status]')?.textContent ?? ''))
  announce('Page 2 of 3')
  const region = document.querySelector('[role=status]')
  observer.observe(document.body, { childList: true, subtree: true })
  await expect.poll(() => region?.textContent).toBe('Page 2 of 3')
  announce('Page 3 of 3')
  announce('Page 2 of 3')
  await expect.poll(() => said).toEqual(['Page 2 of 3', '', 'Page 2 of 3'])
})
