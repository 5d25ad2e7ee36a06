/*
 * Checks how routes become addresses and how addresses are matched back to routes. The building
 * cases compare plain strings; the last test stubs globals, which are restored after each test so
 * that no platform or origin leaks into another.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  appendQueryParams,
  deepLink,
  defineRoute,
  documentAccessRoute,
  documentRoute,
  inviteAcceptRoute,
  isCanvasLocation,
  linkConsumeRoute,
  matchPathParams,
  newDocumentRoute,
  rootRoute,
  settingsRoute,
  signinCallbackRoute,
  toQueryString,
} from './routes'

afterEach(() => vi.unstubAllGlobals())

/**
 * As a root its address is used unchanged; otherwise ":8080" would be taken for a parameter and
 * replaced.
 */
const api = defineRoute('https://api.example:8080/api/v1', undefined, true)

// A value of 0 counts as missing and leaves the segment empty. In queries null keeps the bare key,
// while undefined drops it.
test.each([
  [documentAccessRoute({ documentId: 'abc', status: 'denied' }), '/documents/abc/access/denied'],
  [documentRoute(), '/documents/'],
  [documentRoute({ documentId: 0 }), '/documents/'],
  [documentRoute.route(), '/documents/:documentId'],
  [documentAccessRoute.route({ documentId: 'abc' }), '/documents/abc/access/:status'],
  [rootRoute({}, { a: 1, b: null }), '/?a=1&b'],
  [settingsRoute({}, { a: undefined }, { tab: 'x y' }), '/settings#tab=x%20y'],
  [documentRoute.partial({ documentId: 'abc' })(), '/documents/abc'],
  [documentRoute.partial({ documentId: 'abc' })({ documentId: 'x' }), '/documents/x'],
  [defineRoute('users/:id', api)({ id: 5 }), 'https://api.example:8080/api/v1/users/5'],
  [linkConsumeRoute({ token: '../../deleted/empty?x' }), '/documents/links/..%2F..%2Fdeleted%2Fempty%3Fx/consume'],
])('%s', (path, expected) => {
  expect(path).toBe(expected)
})

test('no value of an address leads out of its segment', () => {
  // Percent-encoding leaves dots unchanged, so ".." has to be refused instead.
  expect(() => inviteAcceptRoute({ token: '..' })).toThrow('".." is no value for "token" in an address.')
})

test('writes queries', () => {
  expect(toQueryString({ tags: ['x', 'y z'], none: [], off: false })).toBe('tags=x&tags=y%20z&off=false')
  // This goes through `URLSearchParams`, which writes a space as "+", where `toQueryString` writes
  // "%20".
  expect(appendQueryParams('https://a.example/b?c=1', { d: 'e f' })).toBe('https://a.example/b?c=1&d=e+f')
  expect(() => appendQueryParams('/b', {})).toThrow()
})

// Ids of 32 and 36 characters fit the document pattern, "new" with 3 doesn't. Matching the
// beginning is enough, so "/access/denied" may follow.
test.each([
  [documentRoute({ documentId: '0123456789abcdef0123456789abcdef' }), true],
  [`${documentRoute({ documentId: '01234567-89ab-cdef-0123-456789abcdef' })}/access/denied`, true],
  [linkConsumeRoute({ token: 't' }), true],
  [newDocumentRoute(), false],
  [settingsRoute(), false],
])('%s shows a document: %s', (pathname, isCanvas) => {
  expect(isCanvasLocation({ location: { pathname } })).toBe(isCanvas)
})

test('finds the parameters of a path', () => {
  expect(matchPathParams({ pathname: '/documents/a%20b/access/denied' }, documentAccessRoute.route())).toEqual({
    documentId: 'a b',
    status: 'denied',
  })
  // With `exact`, the leftover "/more" prevents a match, which gives an empty object rather than
  // null.
  expect(matchPathParams({ pathname: '/documents/a/more' }, documentRoute.route(), { exact: true })).toEqual({})
})

test('signing in leads back to the page, or into the phone application', () => {
  vi.stubGlobal('window', { location: { origin: 'https://pdf.example' } })
  expect(deepLink(signinCallbackRoute)()).toBe('https://pdf.example/signin/callback')
  // The platform is asked when the address is built, so this stub affects the next call.
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  expect(deepLink(signinCallbackRoute)()).toBe('com-quillory://pdf/signin/callback')
})
