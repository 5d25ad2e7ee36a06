import { expect, test } from 'vitest'
import { NotFoundError, UnexpectedError } from '../errors'
import { filterBreadcrumb, filterEvent } from './report-filters'
import { safeAddress } from './safe-address'

test.each([
  ['https://pdf.example/documents/links/s3cret/consume?a=1#b', 'https://pdf.example/documents/links/:token/consume'],
  ['/documents/invites/s3cret/accept', '/documents/invites/:token/accept'],
  ['/api/v1/documents/access/approve/s3cret', '/api/v1/documents/access/approve/:token'],
  ['/signin/callback?code=s3cret', '/signin/callback'],
  ['/documents/0123456789abcdef', '/documents/0123456789abcdef'],
])('%s is reported as %s', (address, safe) => {
  expect(safeAddress(address)).toBe(safe)
})

const filter = (error: unknown, isUnloading = false, tags = {}) =>
  filterEvent({ tags, contexts: { app: {} } }, { originalException: error }, isUnloading)

test('an unexpected error is fatal and brings the data of its causes along', () => {
  const cause = new NotFoundError('NOT_FOUND_X', 'x').withData({ inner: 1 })
  const error = new UnexpectedError('odd').withData({ outer: 1 }).withCause(cause)
  expect(filter(error)).toMatchObject({
    level: 'fatal',
    contexts: { app: {}, 'errorData 0': { outer: 1 }, 'errorData 1': { inner: 1 } },
  })
  expect(filter(error, false, { from: 'ErrorBoundary' })).not.toHaveProperty('level')
})

test('requests that a closing page breaks off are no faults', () => {
  const error = new UnexpectedError('Loading failed').withCause(new TypeError('Failed to fetch'))
  expect(filter(error, true)).toBeNull()
  expect(filter(error, false)).not.toBeNull()
  expect(filter(new UnexpectedError('Other'), true)).not.toBeNull()
})

test('breadcrumbs lose their secrets, and analytics leave none', () => {
  const quiet = ['https://collect.example']
  const request = (url: string) => filterBreadcrumb({ category: 'fetch', data: { method: 'POST', url } }, quiet)
  expect(request('https://collect.example/2/httpapi')).toBeNull()
  expect(request('/documents/links/s3cret?x')?.data).toEqual({ method: 'POST', url: '/documents/links/:token' })
})
