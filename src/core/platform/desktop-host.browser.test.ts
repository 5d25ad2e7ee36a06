import { afterAll, beforeAll, expect, test, vi } from 'vitest'

const host = { postMessage: vi.fn<(text: string) => void>() }
const page = window as unknown as { chrome?: object; sendWebviewMessage?(message: object): void }
const chromeBefore = page.chrome

beforeAll(() => {
  page.chrome = { webview: host }
})
afterAll(() => {
  page.chrome = chromeBefore
})

const posted = () => host.postMessage.mock.calls.map(([text]) => JSON.parse(text))

test('talks with the window around the page, and never writes a token down', async () => {
  const log = vi.spyOn(console, 'info').mockImplementation(() => undefined)
  const { initWebViewBridge, isWebViewHost, requestHost } = await import('./desktop-host')
  expect(isWebViewHost()).toBe(true)
  initWebViewBridge()
  page.sendWebviewMessage?.({ type: 'ping' })
  expect(posted()).toEqual([{ type: 'ready' }, { type: 'pong' }])

  host.postMessage.mockClear()
  const answers = [requestHost('auth/getAuthToken'), requestHost('auth/getAuthToken', { silent: true })]
  const [first, second] = posted()
  expect(second).toMatchObject({ type: 'auth/getAuthToken', data: { silent: true } })
  const answer = (request: { data: { requestId: string } }, authToken: string) =>
    page.sendWebviewMessage?.({ type: 'response', data: { requestId: request.data.requestId, authToken } })
  answer(second, 's3cret-2')
  answer(first, 's3cret-1')
  expect(await Promise.all(answers)).toMatchObject([{ authToken: 's3cret-1' }, { authToken: 's3cret-2' }])
  expect(JSON.stringify(log.mock.calls)).not.toContain('s3cret')
  log.mockRestore()
})
