import { expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { fetchDocumentAction } from '@/documents/operations/document-fetching'
import { addDocument } from '@/documents/store/documents-slice'
import { getPresence, startFollowing, startPresenting } from './presence'
import { joinDocument } from './presence-news'

const hub = vi.hoisted(() => ({
  start: (_connection: object) => {},
  hear: (_message: object) => {},
  finishNames: () => {},
  present: (_message: object) => {},
  sendFollow: vi.fn(),
  sendPresent: vi.fn(),
}))

/** Nobody is heard who speaks before somebody listens. */
vi.mock('./live-hub', () => {
  const quiet = () => () => undefined
  return {
    onHubConnectionStart(start: typeof hub.start) {
      hub.start = start
      start({ connectionId: 'mine' })
      return () => undefined
    },
    onHubConnect(handler: typeof hub.hear) {
      hub.hear = handler
      return () => undefined
    },
    onPresent(handler: typeof hub.present) {
      hub.present = handler
      return () => undefined
    },
    sendPresent: hub.sendPresent,
    onFollow: quiet,
    sendFollow: hub.sendFollow,
    listenToDocument(_documentId: string, _userId: string, onStart: () => void) {
      hub.hear({ connected: true, userId: 'ben', connectionId: 'other' })
      hub.finishNames = onStart
      return () => undefined
    },
  }
})

vi.mock('@/documents/operations/document-fetching')

test('whoever comes into a document sees those who were there before', () => {
  const leave = joinDocument('plan', 'ada')
  const viewers = () => getPresence(getState()).canvasActiveUsers
  expect(viewers()).toEqual([{ userId: 'ben', connectionId: 'other' }])
  leave()
  expect(viewers()).toEqual([])
})

test('the document is asked who somebody is that came in while it was opened', async () => {
  vi.mocked(fetchDocumentAction).mockResolvedValue()
  addDocument({ id: 'plan', title: 'Plan', users: { ada: { id: 'ada' } } })
  const leave = joinDocument('plan', 'ada')
  await vi.waitFor(() => expect(fetchDocumentAction).toHaveBeenCalledExactlyOnceWith({ documentId: 'plan' }))
  leave()
})

test.each(['first', 'later'])('who is followed still is after the server was away, and is back %s', (order) => {
  const leave = joinDocument('plan', 'ada')
  hub.finishNames()
  startFollowing({ userId: 'ben', connectionId: 'other' }, 'Member list')
  hub.start({ connectionId: 'mine, too' })
  const ben = { connected: true, userId: 'ben', connectionId: 'another' }
  if (order === 'first') hub.hear(ben)
  hub.finishNames()
  if (order === 'later') hub.hear(ben)
  expect(getPresence(getState()).canvasFollowingUser).toMatchObject({ connectionId: 'another' })
  expect(hub.sendFollow).toHaveBeenLastCalledWith('another', true)
  leave()
})

test('who is followed is waited for only if their line broke', async () => {
  const leave = joinDocument('plan', 'ada')
  const ben = { userId: 'ben', connectionId: 'other' }
  for (const isBroken of [true, false]) {
    startFollowing(ben, 'Member list')
    hub.hear({ ...ben, connected: false, isBroken })
    await new Promise((resolve) => setTimeout(resolve))
    expect(getPresence(getState()).canvasFollowingUser).toEqual(isBroken ? ben : null)
  }
  leave()
})

test('a presenter whose line broke goes on only if nobody else presents by then', () => {
  vi.useFakeTimers()
  const leave = joinDocument('plan', 'ada')
  hub.finishNames()
  startPresenting('plan', 'ada', 'Member list')
  for (const isTaken of [false, true]) {
    vi.runAllTimers()
    hub.sendPresent.mockClear()
    hub.start({ connectionId: `mine ${isTaken}` })
    hub.finishNames()
    if (isTaken) hub.present({ userId: 'ben', connectionId: 'other', isPresenting: true })
    vi.runAllTimers()
    expect(hub.sendPresent).toHaveBeenCalledTimes(isTaken ? 0 : 1)
  }
  leave()
  vi.useRealTimers()
})
