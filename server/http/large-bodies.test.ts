import { Readable } from 'node:stream'
import { expect, it, onTestFinished, vi } from 'vitest'
import { readBody } from './call'
import type { ApiFailure } from './failures'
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

it('takes millions of numbers from one person only now and then', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const text = Buffer.from(`[${'0,'.repeat(3_000_000)}0]`)
  const send = async (address: string, id?: string, isAnonymous = false) => {
    const caller = id ? { id, isAnonymous, sessionId: '', scopes: new Set<string>() } : null
    const call = { request: new Request('http://a'), incoming: Readable.from([text]), address, caller }
    const answer = readBody(call, Array.isArray, 10 * MB)
    return answer.then(
      () => 'taken',
      (failure: ApiFailure) => failure.status,
    )
  }
  expect([await send('ann'), await send('ann'), await send('ben')]).toEqual(['taken', 429, 'taken'])
  expect([await send('office', 'cleo'), await send('office', 'dan'), await send('office', 'dan')]).toEqual([
    'taken',
    'taken',
    429,
  ])
  expect([await send('café', 'eve', true), await send('café', 'fay', true)]).toEqual(['taken', 429])
  vi.advanceTimersByTime(10_000)
  expect(await send('ann')).toBe('taken')
})
