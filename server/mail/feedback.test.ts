import { once } from 'node:events'
import { get } from 'node:http'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from '../testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.stop())

it('takes what guests have to say, but not without end', async () => {
  const say = (text: unknown) => server.guest('POST', '/api/v1/feedback', { kind: 'Issue', text, details: {} })
  expect((await say('The pen is too thin')).status).toBe(204)
  expect(await (await fetch(`${server.url}/outbox`)).text()).toContain('The pen is too thin')
  // A proxy on this machine passes on what comes from anywhere.
  // And any page can give this machine a name of its own.
  for (const headers of [{ 'X-Forwarded-For': '192.0.2.1' }, { Host: 'elsewhere.example' }])
    expect((await once(get(`${server.url}/outbox`, { headers }), 'response'))[0].statusCode).toBe(404)
  expect((await say(5)).status).toBe(400)
  const answers = await Promise.all(Array.from({ length: 20 }, () => say('More')))
  expect(answers.map(({ status }) => status)).toContain(429)
})
