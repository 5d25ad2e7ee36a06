import { getUserFullName } from '@/account/profile'
import { getState, useStoreSelector } from '@/core/store/access'
import { smallTextColor } from '@/core/values/colors'
import { getDocumentUsers } from '@/documents/store/documents-slice'
import { findMyPresentingUser, getPresence, stopFollowing, stopPresenting, usePresence } from '@/sync/presence'
import { usePersonColor } from '@/ui/kit/person-color'
import { translate } from '@/ui/messages/lookup'
import { FollowerCount } from './follower-count'

/** While the user follows or presents, a frame in the colour of whoever leads, with the way out of it */
export function FollowFrame({ documentId }: { readonly documentId: string }) {
  const following = usePresence(({ canvasFollowingUser }) => canvasFollowingUser)
  const presenting = usePresence(findMyPresentingUser)
  const leader = following ?? presenting
  const color = usePersonColor(leader?.userId)
  const name = useStoreSelector((state) =>
    getUserFullName(getDocumentUsers(documentId)(state)?.[following?.userId ?? ''] ?? {}),
  )
  const followingText = translate('collaboration.states.following')
  const whilePresenting = translate('collaboration.states.whilePresenting')
  const stopFollowingText = translate('collaboration.memberList.stopFollowing')
  const stop = translate('actions.stop')
  if (!leader) return null

  function onStop() {
    if (getPresence(getState()).canvasFollowingUser) stopFollowing('Canvas overlay')
    else stopPresenting(documentId, 'Canvas overlay')
  }
  return (
    <div
      className="peer pointer-events-none absolute inset-0 border-2"
      style={{ borderColor: color }}
      data-follow-frame=""
    >
      <div
        className="pointer-events-auto absolute top-0 right-0 flex h-7 items-center gap-2 rounded-bl-md px-3 text-sm font-semibold"
        style={{ backgroundColor: color, color: smallTextColor(color) }}
      >
        {following && !presenting && <span className="max-w-60 truncate">{name}</span>}
        {following && presenting && <span className="truncate">{`${followingText} ${name} ${whilePresenting}`}</span>}
        {!following && <FollowerCount documentId={documentId} />}
        <button type="button" className="rounded-full bg-black/25 px-2 text-xs hover:bg-black/40" onClick={onStop}>
          {following && presenting ? stopFollowingText : stop}
        </button>
      </div>
    </div>
  )
}
