import { getUserFullName } from '@/account/profile'
import { useStoreSelector } from '@/core/store/access'
import { joinList } from '@/core/values/text'
import { getDocumentUsers } from '@/documents/store/documents-slice'
import { usePresence } from '@/sync/presence'
import { Tooltip } from '@/ui/kit/tooltip'
import { translate } from '@/ui/messages/lookup'

const MOST_NAMES = 3

/** How many follow this window; its tooltip names them. */
export function FollowerCount({ documentId }: { readonly documentId: string }) {
  const followers = usePresence(({ canvasFollowers }) => canvasFollowers)
  const names = useStoreSelector((state) => {
    const users = getDocumentUsers(documentId)(state)
    const all = followers.map(({ userId }) => getUserFullName(users?.[userId] ?? {}, '')).filter(Boolean)
    const shown = all.length > MOST_NAMES ? [...all.slice(0, 2), `${all.length - 2} more`] : all
    return joinList(shown)
  })
  const following = translate('collaboration.states.following')
  return (
    <Tooltip content={names}>
      <span>{`${followers.length} ${following}`}</span>
    </Tooltip>
  )
}
