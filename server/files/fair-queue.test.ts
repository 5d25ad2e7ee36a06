import { expect, it } from 'vitest'
import { createFairQueue } from './fair-queue'

it('lets others go ahead of whoever has their share already, or had a turn after them', async () => {
  const inTurn = createFairQueue({ most: 2, share: 1 })
  const begun: string[] = []
  const ends: (() => void)[] = []
  const work = (person: string) =>
    inTurn(person, () => {
      begun.push(person)
      return new Promise<void>((resolve) => ends.push(resolve))
    })
  const all = ['ann', 'ann', 'ann', 'ben', 'cleo'].map(work)
  await Promise.resolve()
  expect(begun).toEqual(['ann', 'ben'])
  for (let place = 0; place < all.length; place++) {
    await expect.poll(() => ends.length).toBeGreaterThan(place)
    ends[place]?.()
  }
  await Promise.all(all)
  expect(begun).toEqual(['ann', 'ben', 'cleo', 'ann', 'ann'])
})
