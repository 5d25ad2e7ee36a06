import { afterAll, expect, test, vi } from 'vitest'
import { UnexpectedError } from '../errors'
import { addBreadcrumb, initCrashReporting, reportError, reportErrorOnce } from './crash-reporting'

const fetchBefore = window.fetch
const addressBefore = window.location.href
afterAll(() => {
  window.fetch = fetchBefore
  window.history.replaceState(null, '', addressBefore)
})

test('sends what was reported before the client had loaded, without secrets', async () => {
  const posts: { address: string; body: string }[] = []
  const recordingFetch: typeof fetch = async (input, init) => {
    const address = String(input)
    if (!address.includes('ingest.example')) return fetchBefore(input, init)
    posts.push({ address, body: await new Response(init?.body).text() })
    return new Response()
  }
  // The client looks for the browser's own function behind any other.
  window.fetch = Object.assign(recordingFetch, { toString: () => 'function fetch() { [native code] }' })
  window.history.replaceState(null, '', '/documents/links/s3cret/consume?code=s3cret')

  addBreadcrumb({ category: 'test', message: 'opened /documents/invites/s3cret/accept' })
  reportErrorOnce('key', new UnexpectedError('early').withData({ page: 7 }))
  reportErrorOnce('key', new UnexpectedError('never sent'))
  await initCrashReporting({
    sentryPublicKey: '0123456789abcdef0123456789abcdef',
    sentryProjectId: '42',
    ingestHost: 'ingest.example',
    platform: 'web',
    version: '1.0.0',
    buildNumber: 'test',
    environment: 'staging',
  })
  reportError(new Error('Failed to fetch'))
  new UnexpectedError('at once').captureInSentry()

  const events = () => posts.filter(({ body }) => body.includes('"exception"')).map(({ body }) => body)
  await vi.waitFor(() => expect(events()).toHaveLength(2))
  const [early, atOnce] = events()
  expect(early).toContain('early')
  expect(early).toContain('"errorData 0":{"page":7}')
  expect(early).toContain('"release":"1.0.0-test"')
  expect(early).toContain('/documents/links/:token/consume')
  expect(early).toContain('"browserState"')
  expect(atOnce).toContain('at once')
  expect(posts.map(({ body }) => body).join()).not.toContain('s3cret')
})
