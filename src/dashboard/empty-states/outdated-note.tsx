import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId, isGuestUserId } from '@/core/user/current-user'
import { getDocumentsFetchStatus } from '@/documents/store/documents-slice'
import { Button } from '@/ui/kit/button/button'
import { refreshDocumentListAction } from '../document-list/list-model'

/** Above a list that may be older than what the server has */
export function OutdatedNote() {
  const hasFailed = useStoreSelector(
    (state) => getDocumentsFetchStatus(state) === 'failed' && !isGuestUserId(getCurrentUserId(state)),
  )
  if (!hasFailed) return null
  return (
    <p role="status" className="flex items-center gap-2 px-3 py-1.5 text-fore-200 text-xs">
      The server can’t be reached. You see your documents as they were last known.
      <Button size={null} className="rounded px-1.5 font-semibold text-primary-500" onClick={refreshDocumentListAction}>
        Try again
      </Button>
    </p>
  )
}
