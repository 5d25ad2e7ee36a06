import { useEffect, useRef, useState } from 'react'
import { trackEvent } from '@/account/usage-events'
import { FollowerCount } from '@/canvas/live/following/follower-count'
import { useCountdown } from '@/core/hooks/timers'
import { useStoreSelector } from '@/core/store/access'
import { SECOND_MS } from '@/core/values/numbers'
import { getDocumentUsers } from '@/documents/store/documents-slice'
import {
  findMyPresentingUser,
  type PresenceState,
  startFollowing,
  stopFollowing,
  usePresence,
  usePresenceSettings,
  type Viewer,
} from '@/sync/presence'
import { Button } from '@/ui/kit/button/button'
import { usePersonColor } from '@/ui/kit/person-color'
import { CountdownCircle } from '@/ui/kit/progress'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { type MessageKey, translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { alertKey, type PresenterAlert, shownAlerts, updateAlerts } from './alerts'

const COUNTDOWN = 15
const CARD = 'pointer-events-auto rounded-lg border border-fore-500 bg-back-100 text-sm text-fore-100 shadow-md'

interface Texts {
  readonly title: MessageKey
  readonly ignore: MessageKey
  readonly accept: MessageKey
  readonly run: (presenter: Viewer) => void
}

const KINDS: Readonly<Record<PresenterAlert['type'], Texts>> = {
  newPresenter: {
    title: 'collaboration.memberList.checkIfFollow',
    ignore: 'actions.ignore',
    accept: 'collaboration.memberList.startFollowing',
    run: (presenter) => startFollowing(presenter, 'Presenter alert'),
  },
  stoppedPresenting: {
    title: 'collaboration.memberList.stoppedPresenting',
    ignore: 'collaboration.memberList.keepFollowing',
    accept: 'collaboration.memberList.stopFollowing',
    run: () => stopFollowing('Presenter alert'),
  },
}

interface AlertProps {
  readonly alert: PresenterAlert
  readonly documentId: string
  readonly onDismiss: () => void
}

/** Asks whether to go along; without an answer, everything stays as it is. */
function Alert({ alert: { presenter, type }, documentId, onDismiss }: AlertProps) {
  const user = useStoreSelector((state) => getDocumentUsers(documentId)(state)?.[presenter.userId])
  const color = usePersonColor(presenter.userId)
  const { title, ignore, accept, run } = KINDS[type]
  const track = (event: string) => void trackEvent(`UX.Canvas.LiveCursors.PresenterAlert.${event}`, { type })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is shown once
  useEffect(() => track('AlertShown'), [])
  function onIgnore() {
    track('Ignore')
    onDismiss()
  }
  function onAccept() {
    onDismiss()
    track('Accept')
    run(presenter)
  }
  const left = useCountdown(COUNTDOWN * SECOND_MS, onIgnore)
  return (
    <div
      role="alert"
      className={cx(CARD, 'flex max-w-full animate-in flex-wrap items-center gap-x-4 gap-y-1 p-2 fade-in-0')}
    >
      <span className="flex min-w-0 items-center gap-2">
        <span className="rounded-full border-2" style={{ borderColor: color }}>
          <UserAvatar user={{ id: presenter.userId, firstName: user?.firstName, lastName: user?.lastName }} size={20} />
        </span>
        <span className="truncate">{`${user?.firstName || 'Guest'} ${translate(title)}`}</span>
      </span>
      <span className="ml-auto flex gap-1">
        <Button size="sm" className="gap-1.5 text-fore-200" onClick={onIgnore}>
          {translate(ignore)}
          <CountdownCircle maximumValue={COUNTDOWN} currentValue={Math.ceil(left / SECOND_MS)} />
        </Button>
        <Button plain primary size="sm" shape="pill" onClick={onAccept}>
          {translate(accept)}
        </Button>
      </span>
    </div>
  )
}

const FOLLOWERS_TIME = 2500

/** For a moment, how many see what is seen here: whenever somebody comes along or leaves */
function FollowersAlert({ documentId, isHidden }: { readonly documentId: string; readonly isHidden: boolean }) {
  const count = usePresence(({ canvasFollowers }) => canvasFollowers.length)
  const before = useRef(count)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [isShown, setIsShown] = useState(false)
  const show = () => {
    clearTimeout(timer.current)
    setIsShown(true)
    timer.current = setTimeout(() => setIsShown(false), FOLLOWERS_TIME)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change of the number is news
  useEffect(() => {
    if (count !== before.current) show()
    before.current = count
    return () => clearTimeout(timer.current)
  }, [count])
  if (!isShown || isHidden) return null
  return (
    <div role="status" className={cx(CARD, 'px-3 py-1.5')} onPointerEnter={show}>
      <FollowerCount documentId={documentId} />
    </div>
  )
}

function Alerts({ documentId }: { readonly documentId: string }) {
  const presence = usePresence((state) => state)
  const [alerts, setAlerts] = useState<readonly PresenterAlert[]>([])
  const before = useRef<Pick<PresenceState, 'canvasPresentingUsers' | 'canvasMyConnectionId'>>(undefined)
  const { canvasActiveUsers, canvasPresentingUsers, canvasFollowingUser, canvasMyConnectionId } = presence
  useEffect(() => {
    const now = { canvasActiveUsers, canvasPresentingUsers, canvasFollowingUser, canvasMyConnectionId }
    // With a new connection, nobody is known to present yet: that isn't the end of it.
    const isSame = before.current?.canvasMyConnectionId === canvasMyConnectionId
    const previous = (isSame && before.current?.canvasPresentingUsers) || []
    before.current = now
    setAlerts((last) => updateAlerts(last, now, previous))
  }, [canvasActiveUsers, canvasPresentingUsers, canvasFollowingUser, canvasMyConnectionId])
  const shown = shownAlerts(alerts, canvasFollowingUser)
  const dismiss = ({ presenter }: PresenterAlert) =>
    setAlerts((last) =>
      last.map((alert) =>
        alert.presenter.connectionId === presenter.connectionId ? { ...alert, isDismissed: true } : alert,
      ),
    )
  return (
    <div className="pointer-events-none flex max-w-full flex-col items-center gap-2">
      {shown.map((alert) => (
        <Alert key={alertKey(alert)} alert={alert} documentId={documentId} onDismiss={() => dismiss(alert)} />
      ))}
      <FollowersAlert
        documentId={documentId}
        isHidden={shown.length > 0 || findMyPresentingUser(presence) !== undefined}
      />
    </div>
  )
}

/** Tells of those who begin or end to present, unless the user wants to hear nothing of it. */
export function PresenterAlerts({ documentId }: { readonly documentId: string }) {
  const { canvasPresenterAlertVisibility } = usePresenceSettings()
  return canvasPresenterAlertVisibility === 'none' ? null : <Alerts key={documentId} documentId={documentId} />
}
