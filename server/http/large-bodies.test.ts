import { expect, it } from 'vitest'
import { forgetBody, holdBody } from './large-bodies'

const MB = 2 ** 20

it('has room for large bodies, but for one person only a part of it', () => {
  const requests = Array.from({ length: 6 }, () => new Request('http://a'))
  const hold = (place: number, person: string, size: number) => holdBody(requests[place] as Request, person, size * MB)
  expect([hold(0, 'ann', 90), hold(0, 'ann', 120), hold(1, 'ann', 1)]).toEqual([true, true, false])
  expect([hold(2, 'ben', 100), hold(3, 'cleo', 100), hold(4, 'dan', 100)]).toEqual([true, true, false])
  for (const request of requests) forgetBody(request)
  expect(hold(5, 'ann', 90)).toBe(true)
  forgetBody(requests[5] as Request)
})
