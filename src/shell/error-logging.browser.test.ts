import { expect, test, vi } from 'vitest'
import { logServerError } from '@/core/diagnostics/log-server'
import { appConfig } from '@/core/platform/environment'
import { startErrorLogging } from './error-logging'

vi.mock('@/core/diagnostics/log-server', () => ({ logServerError: vi.fn(), logServerWarning: vi.fn() }))

test('a failed call of our own servers is told without its ids, tokens and texts', async () => {
  Object.assign(appConfig, { apiUrl: 'https://pdf.example/api/v1' })
  const answer = vi.fn<typeof fetch>()
  vi.stubGlobal('fetch', answer)
  startErrorLogging()
  const call = async (url: string, response: Response) => {
    answer.mockResolvedValueOnce(response)
    expect(await fetch(url, { method: 'POST', body: 'a secret text' })).toBe(response)
  }
  await call('https://pdf.example/api/v1/documents/links/secret?token=secret', new Response('secret', { status: 500 }))
  await call('https://pdf.example/api/v1/documents', new Response(null, { status: 404 }))
  await call('https://other.example/', new Response(null, { status: 500 }))
  expect(logServerError).toHaveBeenCalledOnce()
  const told = vi.mocked(logServerError).mock.calls[0]
  expect(told?.[1]).toMatchObject({ method: 'POST', host: 'pdf.example', status: 500 })
  expect(JSON.stringify(told)).not.toContain('secret')
})
