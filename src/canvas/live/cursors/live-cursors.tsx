import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { getUserFullName, isNameless } from '@/account/profile'
import { useStoreSelector } from '@/core/store/access'
import { smallTextColor } from '@/core/values/colors'
import { getDocumentUsers } from '@/documents/store/documents-slice'
import { type PresenceSettings, usePresence, usePresenceSettings, type Viewer, viewerCame } from '@/sync/presence'
import { userInitials } from '@/ui/kit/avatar'
import { usePersonColor } from '@/ui/kit/person-color'
import { useViewportEvent } from '../../viewport/viewport-context'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { subscribeCursors } from '../simulated-people'
import { CursorPlayer } from './cursor-player'

const FADED = 0.25
const LONGEST_NAME = 40

interface CursorProps {
  readonly player: CursorPlayer
  readonly name: string | null
  readonly color: string
  readonly isOnTop: boolean
}

function LiveCursor({ player, name, color, isOnTop }: CursorProps) {
  return (
    <div
      ref={player.setElement}
      className="absolute top-0 left-0 opacity-0 will-change-transform"
      style={{ zIndex: isOnTop ? 1 : 0 }}
    >
      <svg width="16" height="18" viewBox="0 0 16 18" aria-hidden="true" className="drop-shadow">
        <path d="M1 1 15 7.5 8.6 9.9 5.6 16.4Z" fill={color} stroke="white" strokeWidth="1.2" strokeLinejoin="round" />
      </svg>
      {name && (
        <span
          className="absolute top-[17px] left-[11px] whitespace-nowrap rounded-sm px-1.5 py-0.5 text-2xs font-medium forced-color-adjust-none"
          style={{ backgroundColor: color, color: smallTextColor(color) }}
        >
          {name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME)}...` : name}
        </span>
      )}
    </div>
  )
}

function useCursorName(userId: string, documentId: string, type: PresenceSettings['canvasCursorNameType']) {
  return useStoreSelector((state) => {
    const user = getDocumentUsers(documentId)(state)?.[userId]
    if (!user || type === 'none') return null
    if (isNameless(user)) return 'Anon'
    return type === 'initials' ? userInitials(user) : getUserFullName(user)
  })
}

interface PointerProps extends Omit<CursorProps, 'name' | 'color'> {
  readonly viewer: Viewer
  readonly documentId: string
}

function Pointer({ viewer, documentId, ...rest }: PointerProps) {
  const { canvasCursorNameType } = usePresenceSettings()
  const name = useCursorName(viewer.userId, documentId, canvasCursorNameType)
  const color = usePersonColor(viewer.userId)
  return <LiveCursor {...rest} name={name} color={color} />
}

interface LiveCursorsProps {
  readonly documentId: string
  readonly viewport: ViewportInstance
}

/** The pointers of all others who have the document open */
export function LiveCursors({ documentId, viewport }: LiveCursorsProps) {
  const { canvasCursorFocusVisibility } = usePresenceSettings()
  const viewers = usePresence(({ canvasActiveUsers }) => canvasActiveUsers)
  const followed = usePresence(({ canvasFollowingUser }) => canvasFollowingUser?.connectionId)
  const isPresenting = usePresence(({ canvasPresentingUsers, canvasMyConnectionId }) =>
    canvasPresentingUsers.some(({ connectionId }) => connectionId === canvasMyConnectionId),
  )
  const [players] = useState(() => new Map<string, CursorPlayer>())
  const playerOf = useMemo(
    () => (connectionId: string) => {
      const player = players.get(connectionId) ?? new CursorPlayer(documentId, viewport)
      players.set(connectionId, player)
      return player
    },
    [players, documentId, viewport],
  )

  useEffect(
    () =>
      subscribeCursors(({ userId, connectionId, data }) => {
        viewerCame({ userId, connectionId })
        playerOf(connectionId).add(data)
      }, documentId),
    [documentId, playerOf],
  )
  useEffect(() => {
    for (const [connectionId, player] of players)
      if (!viewers.some((viewer) => viewer.connectionId === connectionId)) {
        player.stop()
        players.delete(connectionId)
      }
  }, [viewers, players])
  useLayoutEffect(() => {
    const others = { show: 1, fade: FADED, hidden: 0 }[canvasCursorFocusVisibility]
    const isFocused = followed !== undefined || isPresenting
    for (const { connectionId } of viewers)
      playerOf(connectionId).setOpacity(!isFocused || connectionId === followed ? 1 : others)
  }, [viewers, followed, isPresenting, canvasCursorFocusVisibility, playerOf])
  useViewportEvent(viewport, 'onTransform', () => {
    for (const player of players.values()) player.settle()
  })

  return (
    <div className="pointer-events-none absolute inset-0 overflow-hidden" data-live-cursors="">
      {viewers.map((viewer) => (
        <Pointer
          key={viewer.connectionId}
          viewer={viewer}
          documentId={documentId}
          player={playerOf(viewer.connectionId)}
          isOnTop={viewer.connectionId === followed}
        />
      ))}
    </div>
  )
}
