import { expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { getPresence } from './presence'
import { joinDocument } from './presence-news'

/** Nobody is heard who speaks before somebody listens. */
vi.mock('./live-hub', () => {
  let hear: ((message: object) => void) | undefined
  const quiet = () => () => undefined
  return {
    onHubConnectionStart(start: (connection: object) => void) {
      start({ connectionId: 'mine' })
      return () => undefined
    },
    onHubConnect(handler: typeof hear) {
      hear = handler
      return () => undefined
    },
    onPresent: quiet,
    onFollow: quiet,
    listenToDocument() {
      hear?.({ connected: true, userId: 'ben', connectionId: 'other' })
      return () => undefined
    },
  }
})

test('whoever comes into a document sees those who were there before', () => {
  const leave = joinDocument('plan', 'ada')
  const viewers = () => getPresence(getState()).canvasActiveUsers
  expect(viewers()).toEqual([{ userId: 'ben', connectionId: 'other' }])
  leave()
  expect(viewers()).toEqual([])
})
