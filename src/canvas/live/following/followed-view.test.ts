import { afterEach, expect, test, vi } from 'vitest'
import { addTab, setActiveTab } from '@/documents/store/tabs'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { followedView } from './followed-view'
import { readLayout, type ViewEntry } from './view-messages'

afterEach(() => vi.useRealTimers())

test('who follows stays where the followed person has gone since choosing another layout', () => {
  vi.useFakeTimers()
  addTab({ id: 'tab' })
  setActiveTab('tab')
  const go = vi.fn()
  const viewport = { viewer: { go }, onSceneTransformEvent: () => () => {} } as unknown as ViewportInstance
  const entryOn = (pageIndex: number) =>
    ({ ...readLayout(), layout: 'double', pageBounds: [], pageIndex }) as unknown as ViewEntry
  const view = followedView('doc', viewport)
  expect(view.show(entryOn(1))).toBe(true)
  expect(view.show(entryOn(5))).toBe(false)
  vi.runAllTimers()
  expect(go.mock.calls.map(([{ index }]) => index)).toEqual([5])
})
