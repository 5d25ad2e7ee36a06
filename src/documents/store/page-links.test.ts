import { beforeEach, describe, expect, it, test } from 'vitest'
import {
  buildHyperlinkUri,
  type PageDestination,
  parseHyperlinkUrl,
  parseLinkUriData,
  parsePageHash,
  parseWebAddress,
  resolveHyperlinkUriData,
  toPageHash,
} from './page-links'
import { setDocumentPages } from './pages-slice'

describe('the place on a page in an address', () => {
  it.each([
    ['#pageId-3f-2a', { type: 'page', pageId: '3f-2a' }],
    ['#page-4', { type: 'page', pageNumber: 4 }],
    ['#pageId-3f2a-area--5-20.5-30-40', { type: 'area', pageId: '3f2a', left: -5, top: 20.5, right: 30, bottom: 40 }],
    ['#page-four', null],
    ['#pageId-', null],
    ['#12', null],
  ])('%s', (hash, destination) => {
    expect(parsePageHash(hash)).toEqual(destination)
    if (hash.startsWith('#pageId') && destination) expect(toPageHash(destination as PageDestination)).toBe(hash)
  })

  it('is rounded, and needs the id of its page', () => {
    const area = { type: 'area', left: 10.25, top: 0, right: 1, bottom: 2 } as const
    expect(toPageHash({ ...area, pageId: 'a' })).toBe('#pageId-a-area-10.3-0-1-2')
    expect(() => toPageHash({ type: 'page', pageNumber: 4 })).toThrow('No pageId provided')
  })
})

test.each([
  ['example.com/a b', 'http://example.com/a%20b'],
  ['example.com:8080/x', 'http://example.com:8080/x'],
  ['https://example.com', 'https://example.com/'],
  ['mailto:ada@example.com', 'mailto:ada@example.com'],
  ['ada@example.com', 'mailto:ada@example.com'],
  ['tel:123', 'tel:123'],
  ['javascript:alert(1)', undefined],
  [' JavaScript:alert(1)', undefined],
  ['data:text/html,x', undefined],
  ['file:///etc/passwd', undefined],
  ['blob:https://example.com/1', undefined],
  ['', undefined],
])('a link may lead to a website, a mailbox or a telephone: %j', (text, address) => {
  expect(parseWebAddress(text)).toBe(address)
})

describe('a link in a file', () => {
  beforeEach(() =>
    setDocumentPages('doc', [
      { id: 'a', index: 0 },
      { id: 'b', index: 1 },
    ]),
  )

  it.each([
    [{ type: 'website', url: 'example.com' }, 'http://example.com/'],
    [{ type: 'page', pageNumber: 2, area: null }, '#pageId-b'],
    [{ type: 'area', pageNumber: 1, area: { left: 1, top: 2, right: 3, bottom: 4 } }, '#pageId-a-area-1-2-3-4'],
    [{ type: 'area', pageNumber: 1, area: null }, '#pageId-a'],
    [{ type: 'page', pageNumber: 9, area: null }, undefined],
  ] as const)('%j is read as %s', (uriData, uri) => {
    expect(resolveHyperlinkUriData('doc', { id: 'x', uriData })).toEqual(uri ? { id: 'x', uri } : { id: 'x' })
  })

  it('leads to the same place again', () => {
    const write = parseLinkUriData((pageId) => (pageId === 'b' ? 1 : 0))
    expect(write('#pageId-b-area-1-2-3-4')).toEqual({
      type: 'area',
      pageIndex: 1,
      left: 1,
      top: 2,
      right: 3,
      bottom: 4,
    })
    expect(write('#page-2')).toEqual({ type: 'page', pageIndex: 1 })
    expect(write('example.com')).toEqual({ type: 'website', location: 'http://example.com/' })
    expect(write('javascript:alert(1)')).toBeUndefined()
  })
})

test('a website that can’t be read is kept as it was typed', () => {
  expect(buildHyperlinkUri({ type: 'website', url: 'http://' })).toBe('http://')
  expect(parseHyperlinkUrl('')).toEqual({ type: 'website', location: '' })
  expect(() => buildHyperlinkUri({ type: 'document' })).toThrow('No document id')
})
