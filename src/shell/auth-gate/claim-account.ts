import { getIsCurrentUserAnonymous } from '@/account/profile'
import { singleFlight } from '@/core/async/calls'
import { isPassingFailure } from '@/core/errors'
import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { fetchDocumentsAction } from '@/documents/operations/document-fetching'
import { claimAnonymousDocuments } from '@/services/account'
import { forgetAnonymousAccount, isRefusal, readAnonymousCredentials } from '@/services/session/anonymous-account'
import { messageCritical, messageSuccess } from '@/ui/toasts/toasts-slice'

/**
 * What somebody did before signing in becomes theirs, also what the server hasn't got yet. The key is kept until the
 * server has taken the documents over, or says that there are none: after a failure the next start tries again.
 */
export const claimAnonymousAccount = singleFlight(async (): Promise<void> => {
  const credentials = readAnonymousCredentials()
  if (!credentials || getIsCurrentUserAnonymous(getState())) return
  try {
    const isClaimed = await claimAnonymousDocuments(null, credentials).then(
      () => true,
      (failure) => {
        if (!isRefusal(failure)) throw failure
        return false
      },
    )
    const { takeOverCommands } = await import('@/sync/command-queue')
    await takeOverCommands(credentials.userId, getCurrentUserId(getState()))
    forgetAnonymousAccount()
    if (!isClaimed) return
    messageSuccess('Successfully claimed anonymous documents')
    void fetchDocumentsAction({ force: true })
  } catch (failure) {
    // It is asked for again with whatever else the connection brings up to date.
    if (isPassingFailure(failure)) console.warn('Claiming what a guest has done must wait', failure)
    else messageCritical('claiming anonymous documents', failure)
  }
})
