import type { Socket } from 'node:net'
import { afterAll, expect, test } from 'vitest'
import { actAsPage } from '../../../server/testing/page'
import { startTestServer } from '../../../server/testing/test-server'

const server = await startTestServer()
const { leave } = actAsPage(server)
const { setAuthHooks } = await import('@/services/http-client')
const { dispatch } = await import('@/core/store/access')
const { SigningChannel } = await import('./status-channel')

const lines = new Set<Socket>()
server.http.on('connection', (line) => {
  lines.add(line)
  line.on('close', () => lines.delete(line))
})
const breakLines = () => {
  for (const line of lines) line.destroy()
}

afterAll(() => {
  leave()
  return server.stop()
})

test('a signature arrives once, whichever line breaks while it is sent', async () => {
  const ann = await server.register('ann')
  setAuthHooks({ getAuthToken: async () => ann.token ?? '' })
  dispatch('authTokenSet', ann.token)
  const heard: string[] = []
  const host = new SigningChannel(({ status }) => void heard.push(status))
  const phone = new SigningChannel(() => undefined)
  const groupId = await host.createGroup()
  await phone.post(groupId, { status: 'ready' })
  breakLines()
  const sending = phone.post(groupId, { status: 'submit', annotation: { annotationId: 'a' } as never })
  await expect.poll(() => lines.size).toBeGreaterThan(0)
  breakLines()
  await sending
  expect(heard).toEqual(['ready', 'submit'])
  phone.close()
  host.close()
})
