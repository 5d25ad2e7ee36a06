/*
 * Sends destinations to a stub viewer and compares the arguments that reach its go method.
 */
import { expect, test, vi } from 'vitest'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { goToPageDestination } from './go-to-destination'

test('a place is brought into view, with room around it where it has no size', () => {
  const go = vi.fn()
  const key = { documentId: 'doc' }
  const area = { type: 'area', pageId: 'b', left: 10, top: 20, right: 10, bottom: 40 } as const
  setDocumentPages('doc', [
    { id: 'a', index: 0 },
    { id: 'b', index: 1 },
  ])
  expect(goToPageDestination({ type: 'page', pageNumber: 1 }, key, { go })).toBe(true)
  // Left and right are both 10, so the width is zero and each side moves out by 50: left becomes
  // -40, bottom 90.
  expect(goToPageDestination(area, key, { go }, 0)).toBe(true)
  expect(goToPageDestination({ ...area, right: 30 }, key, { go })).toBe(true)
  // Only two pages exist, so go isn't called and the list below has three entries for four
  // destinations.
  expect(goToPageDestination({ type: 'page', pageNumber: 3 }, key, { go })).toBe(false)
  expect(go.mock.calls).toMatchObject([
    [{ index: 0, fitMode: 'full' }, { duration: 200 }],
    [{ index: 1, box: { left: -40, top: -30, right: 60, bottom: 90 } }, { duration: 0 }],
    [{ index: 1, box: { left: 10, top: 20, right: 30, bottom: 40 } }, { duration: 200 }],
  ])
})
