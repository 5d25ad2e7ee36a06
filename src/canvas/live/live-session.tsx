import { useEffect, useRef } from 'react'
import { throttle } from '@/core/async/calls'
import { getState, useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { shallowEqualObjects } from '@/core/values/records'
import { openLiveCursorStream, openLiveViewportStream } from '@/sync/live-hub'
import { getPresence, stopFollowing, usePresence, usePresenceSettings } from '@/sync/presence'
import { useViewport, useViewportEvent } from '../viewport/viewport-context'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { sampleCursor } from './cursors/cursor-sampling'
import { LiveCursors } from './cursors/live-cursors'
import { followedView } from './following/followed-view'
import { describeView, readLayout, type ViewEntry } from './following/view-messages'
import { whenReleased } from './following/when-released'
import { subscribeViews } from './simulated-people'

interface LiveProps {
  readonly documentId: string
  readonly viewport: ViewportInstance
}

/** Shows the others where this pointer is. */
function useOwnCursor({ documentId, viewport }: LiveProps): void {
  const others = usePresence(({ canvasActiveUsers }) => canvasActiveUsers)
  const sampling = useRef<ReturnType<typeof sampleCursor>>(undefined)
  useEffect(() => {
    const stream = openLiveCursorStream(documentId)
    sampling.current = sampleCursor(documentId, viewport, stream)
    return () => {
      sampling.current?.stop()
      stream.complete()
    }
  }, [documentId, viewport])
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever has just come knows no pointer yet.
  useEffect(() => sampling.current?.repeat(), [others])
}

const VIEW_EVERY = 800
/** Milliseconds, until the pages lie as the user has just chosen */
const LAYOUT_MS = 100

/** Shows the followers what is seen here, and shows here what the followed one sees. */
function useFollowing({ documentId, viewport }: LiveProps): void {
  const hasFollowers = usePresence(({ canvasFollowers }) => canvasFollowers.length > 0)
  const followers = usePresence(({ canvasFollowers }) => canvasFollowers)
  const followed = usePresence(({ canvasFollowingUser }) => canvasFollowingUser?.connectionId)
  const stream = useRef<ReturnType<typeof openLiveViewportStream>>(undefined)
  const via = useRef<readonly string[]>([])
  const isMoving = useRef(false)

  useEffect(() => {
    const opened = openLiveViewportStream(documentId)
    stream.current = opened
    return () => opened.complete()
  }, [documentId])

  const tell = useRef(throttle((): void => {}, VIEW_EVERY))
  useEffect(() => {
    tell.current = throttle(() => {
      const message = describeView(documentId, viewport, via.current)
      if (message) stream.current?.next(JSON.stringify(message))
    }, VIEW_EVERY)
  }, [documentId, viewport])
  // A new follower lands here at once.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new follower wants to know.
  useEffect(() => {
    if (hasFollowers) tell.current()
  }, [followers, hasFollowers])
  const layout = useStoreSelector(readLayout, shallowEqualObjects)
  // biome-ignore lint/correctness/useExhaustiveDependencies: on few pages, another layout moves nothing.
  useEffect(() => {
    if (!hasFollowers) return
    const timer = setTimeout(() => tell.current(), LAYOUT_MS)
    return () => clearTimeout(timer)
  }, [layout, hasFollowers])

  useViewportEvent(viewport, 'onTransform', (_matrix, _isFirst, options) => {
    if (hasFollowers) tell.current()
    if (followed && options?.breakFollowing && !isMoving.current) stopFollowing()
  })

  useEffect(() => {
    via.current = followed ? [followed] : []
    if (!followed) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const view = followedView(documentId, viewport)
    const views = whenReleased((entry: ViewEntry) => {
      // What the application moves by itself is no wish of the user.
      isMoving.current = true
      clearTimeout(timer)
      const isLaidOut = view.show(entry)
      timer = setTimeout(
        () => {
          isMoving.current = false
        },
        isLaidOut ? 1200 : 350,
      )
    })
    const stop = subscribeViews(
      ({ connectionId, data }) => {
        const entry = data.entries.at(-1)
        if (!entry || connectionId !== followed) return
        const { canvasMyConnectionId } = getPresence(getState())
        if (canvasMyConnectionId && entry.via?.includes(canvasMyConnectionId)) return stopFollowing()
        via.current = [followed, ...(entry.via ?? [])]
        views.take(entry)
      },
      documentId,
      followed,
    )
    return () => {
      clearTimeout(timer)
      isMoving.current = false
      view.stop()
      views.stop()
      stop()
    }
  }, [followed, documentId, viewport])
}

function Live(props: LiveProps) {
  const { canvasCursorsVisible } = usePresenceSettings()
  useOwnCursor(props)
  useFollowing(props)
  return canvasCursorsVisible && <LiveCursors {...props} />
}

/** Others in the same document: their pointers, and the view of whoever leads */
export function LiveSession({ documentId }: { readonly documentId: string }) {
  const viewport = useViewport()
  const userId = useStoreSelector((state) => getCurrentUser(state).id)
  return viewport && <Live key={`${documentId} ${userId}`} documentId={documentId} viewport={viewport} />
}
