import { expect, test } from 'vitest'
import type { Viewer } from '@/sync/presence'
import { alertKey, type PresenterAlert, shownAlerts, updateAlerts } from './alerts'

const viewer = (connectionId: string): Viewer => ({ userId: `user ${connectionId}`, connectionId })
const [ann, ben, me] = [viewer('ann'), viewer('ben'), viewer('me')]

/** The alerts after each of these moments: who presents, and whom the user follows */
function play(
  ...moments: readonly (readonly [presenting: readonly Viewer[], followed: Viewer | null, there?: readonly Viewer[]])[]
) {
  let alerts: readonly PresenterAlert[] = []
  let before: readonly Viewer[] = []
  return moments.map(([canvasPresentingUsers, canvasFollowingUser, canvasActiveUsers = [ann, ben]]) => {
    const presence = { canvasActiveUsers, canvasPresentingUsers, canvasFollowingUser, canvasMyConnectionId: 'me' }
    alerts = updateAlerts(alerts, presence, before)
    before = canvasPresentingUsers
    return shownAlerts(alerts, canvasFollowingUser).map(alertKey).join(' ')
  })
}

test.each([
  [
    'a new presenter takes the place of the last one',
    [[ann], null],
    [[ben], null],
    ['ann-newPresenter', 'ben-newPresenter'],
  ],
  ['nobody is told of their own presenting', [[me], null], [[me], ann], ['', '']],
  ['whoever follows is no longer asked to', [[ann], null], [[ann], ann], ['ann-newPresenter', '']],
  [
    'the end of the one who is followed comes first',
    [[ann], ann],
    [[ben], ann],
    ['', 'ann-stoppedPresenting ben-newPresenter'],
  ],
  ['whose line breaks has not stopped presenting', [[ann], ann], [[], ann, [ben]], ['', '']],
  ['one who only was followed has not stopped anything', [[], ann], [[], ann], ['', '']],
] as const)('%s', (_, first, second, expected) => {
  expect(play(first, second)).toEqual(expected)
})

test('who has said no is asked again only when the same person presents anew', () => {
  const presence = { canvasActiveUsers: [ann], canvasFollowingUser: null, canvasMyConnectionId: 'me' }
  const refused = updateAlerts([], { ...presence, canvasPresentingUsers: [ann] }, []).map((alert) => ({
    ...alert,
    isDismissed: true,
  }))
  const later = updateAlerts(refused, { ...presence, canvasPresentingUsers: [ann] }, [ann])
  expect(shownAlerts(later, null)).toEqual([])
  const ended = updateAlerts(later, { ...presence, canvasPresentingUsers: [] }, [ann])
  expect(shownAlerts(updateAlerts(ended, { ...presence, canvasPresentingUsers: [ann] }, []), null)).toHaveLength(1)
})
