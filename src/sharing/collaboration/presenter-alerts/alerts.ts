import type { PresenceState, Viewer } from '@/sync/presence'

export interface PresenterAlert {
  readonly presenter: Viewer
  readonly type: 'newPresenter' | 'stoppedPresenting'
  /** Answered; while the same person goes on, nobody is asked again. */
  readonly isDismissed: boolean
}

export const alertKey = ({ presenter, type }: PresenterAlert): string => `${presenter.connectionId}-${type}`

const isAmong = (viewers: readonly Viewer[], { connectionId }: Viewer) =>
  viewers.some((viewer) => viewer.connectionId === connectionId)

/** What there is to ask after somebody has begun or ended to present. `before` are those who presented until then. */
export function updateAlerts(
  alerts: readonly PresenterAlert[],
  presence: Pick<
    PresenceState,
    'canvasActiveUsers' | 'canvasPresentingUsers' | 'canvasFollowingUser' | 'canvasMyConnectionId'
  >,
  before: readonly Viewer[],
): readonly PresenterAlert[] {
  const { canvasPresentingUsers, canvasFollowingUser: followed, canvasMyConnectionId: mine } = presence
  const presenting = canvasPresentingUsers.filter(({ connectionId }) => connectionId !== mine)
  const kept = alerts.filter(({ type, presenter }) =>
    type === 'newPresenter'
      ? isAmong(presenting, presenter)
      : presenter.connectionId === followed?.connectionId && !isAmong(presenting, presenter),
  )
  const started = presenting
    .filter((presenter) => !kept.some((alert) => alert.presenter.connectionId === presenter.connectionId))
    .map((presenter): PresenterAlert => ({ presenter, type: 'newPresenter', isDismissed: false }))
  // Whose line is broken has stopped nothing, and mostly comes back.
  const hasStopped =
    followed &&
    isAmong(presence.canvasActiveUsers, followed) &&
    !isAmong(presenting, followed) &&
    isAmong(before, followed) &&
    !kept.some(({ type }) => type === 'stoppedPresenting')
  const stopped: readonly PresenterAlert[] = hasStopped
    ? [{ presenter: followed, type: 'stoppedPresenting', isDismissed: false }]
    : []
  return [...stopped, ...kept, ...started]
}

const MOST_SHOWN = 3

/** Whoever follows already isn't asked to. */
export const shownAlerts = (alerts: readonly PresenterAlert[], followed: Viewer | null): readonly PresenterAlert[] =>
  alerts
    .filter(
      ({ type, presenter, isDismissed }) =>
        !isDismissed && (type === 'stoppedPresenting' || presenter.connectionId !== followed?.connectionId),
    )
    .slice(0, MOST_SHOWN)
