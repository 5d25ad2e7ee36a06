import { signinAction } from '@/account/profile'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { getCurrentUserId, isGuestUserId, isSignedIn } from '@/core/user/current-user'
import { getDocumentsFetchStatus } from '@/documents/store/documents-slice'
import { Button } from '@/ui/kit/button/button'
import { refreshDocumentListAction } from '../document-list/list-model'

/** Above a list that may be older than what the server has */
export function OutdatedNote() {
  const hasFailed = useStoreSelector(
    (state) => getDocumentsFetchStatus(state) === 'failed' && !isGuestUserId(getCurrentUserId(state)),
  )
  const isSessionOver = !useStoreSelector(isSignedIn)
  if (!hasFailed) return null
  const [text, help, run] = isSessionOver
    ? ['You are signed out.', 'Sign in again', () => dispatch(signinAction())]
    : ['The server can’t be reached.', 'Try again', refreshDocumentListAction]
  return (
    <p role="status" className="flex items-center gap-2 px-3 py-1.5 text-fore-200 text-xs">
      {text} You see your documents as they were last known.
      <Button size={null} className="rounded px-1.5 font-semibold text-primary-500" onClick={run}>
        {help}
      </Button>
    </p>
  )
}
