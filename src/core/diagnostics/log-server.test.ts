import { afterEach, expect, test, vi } from 'vitest'
import { appConfig } from '../platform/environment'
import { APP_VERSION } from './app-version'
import { logServerError } from './log-server'

afterEach(() => {
  vi.unstubAllGlobals()
  Object.assign(appConfig, { seqKey: '', seqDomain: '' })
})

test('posts nothing until the log server has an address', async () => {
  const fetch = vi.fn()
  vi.stubGlobal('fetch', fetch)
  await expect(logServerError('lost')).rejects.toThrow('Missing key or domain.')
  expect(fetch).not.toHaveBeenCalled()
})

test('posts an event that names neither guests nor secrets', async () => {
  const fetch = vi.fn(async (_address: string, _request: RequestInit) => new Response())
  vi.stubGlobal('fetch', fetch)
  const address = new URL('https://pdf.example/documents/links/s3cret?code=1')
  vi.stubGlobal('location', address)
  Object.assign(appConfig, { seqKey: 'key', seqDomain: 'https://log.example' })
  await logServerError('Sync failed', { pages: 3 })
  const [target, request] = fetch.mock.lastCall ?? []
  expect(target).toBe('https://log.example/api/events/raw?clef')
  expect(request?.headers).toMatchObject({ 'X-Seq-ApiKey': 'key' })
  expect(JSON.parse(String(request?.body))).toMatchObject({
    userId: null,
    version: APP_VERSION,
    location: 'https://pdf.example/documents/links/:token',
    '@l': 'Error',
    '@mt': 'Sync failed',
    pages: 3,
  })

  address.pathname = '/acceptLink'
  expect(await logServerError('Sync failed')).toBeUndefined()
  expect(fetch).toHaveBeenCalledTimes(1)
})
