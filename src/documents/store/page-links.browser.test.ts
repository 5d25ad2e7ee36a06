import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getHistory } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { getMessagesList } from '@/ui/toasts/toasts-slice'
import { openHyperlinkDestination, parseHyperlinkUrl } from './page-links'
import { setDocumentPages } from './pages-slice'

const open = vi.spyOn(window, 'open')
const follow = (url: string) => openHyperlinkDestination(parseHyperlinkUrl(url), { documentId: 'doc' })
const { origin } = window.location
let start: ReturnType<typeof getHistory>['location']

beforeEach(() => {
  start = getHistory().location
  open.mockReset().mockReturnValue(null)
  setDocumentPages('doc', [{ id: 'a', index: 0 }])
})
afterEach(() => getHistory().replace(start))

test('websites open beside the application and can’t reach it', () => {
  expect(follow('example.com')).toBe(true)
  // Begins like the application's own address, but is another host.
  expect(follow(`${origin}@example.com/`)).toBe(true)
  expect(open.mock.calls).toEqual([
    ['http://example.com/', '_blank', 'noopener,noreferrer'],
    [`${origin}@example.com/`, '_blank', 'noopener,noreferrer'],
  ])
})

test('nothing but a message comes of links that would run something', () => {
  const messages = getMessagesList(getState()).length
  expect(openHyperlinkDestination({ type: 'website', location: 'javascript:alert(1)' }, { documentId: 'doc' })).toBe(
    false,
  )
  expect(open).not.toHaveBeenCalled()
  expect(getMessagesList(getState())).toHaveLength(messages + 1)
})

test('places of the application open in it', () => {
  expect(parseHyperlinkUrl(`${origin}/documents/1?page=3`)).toMatchObject({ type: 'document', pageNumber: 3 })
  expect(follow(`${origin}/documents/1?page=3`)).toBe(true)
  expect(getHistory().location).toMatchObject({ pathname: '/documents/1', search: '?page=3' })
  expect(follow('#page-1')).toBe(true)
  expect(getHistory().location).toMatchObject({ pathname: '/documents/1', hash: '#pageId-a' })
  expect(follow('#page-2')).toBe(false)
  expect(open).not.toHaveBeenCalled()
})
