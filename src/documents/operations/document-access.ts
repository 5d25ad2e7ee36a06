import { whileNoOtherTab } from '@/core/messaging/one-tab'
import { getPdfConfig } from '@/core/platform/environment'
import { getState } from '@/core/store/access'
import { addConsumedLink, findConsumedLink } from '@/services/account'
import {
  acceptDocumentInvitation,
  consumeLinkAnonymously,
  consumeLinkSignedIn,
  fetchDocumentLink,
  removeDocumentUser as removeOnServer,
  setDocumentUserRole,
} from '@/services/document-requests'
import { isRefusal, readAnonymousCredentials, setAnonymousCredentials } from '@/services/session/anonymous-account'
import { readSession } from '@/services/session/stored-session'
import { signInAnonymous } from '@/services/session/web-session'
import { mapRole } from '../store/document-records'
import { changeDocument, getDocumentById, removeUser, setUserRole } from '../store/documents-slice'
import type { DocumentRole } from '../store/role-permissions'
import { sendOwnChange } from './own-changes'

/** Whoever was shut out before and now may come in again. */
const clearAccessRevoked = (documentId: string): void => changeDocument(documentId, { accessRevoked: undefined })

export async function acceptInvitationAction({ token }: { token: string }): Promise<{ documentId: string }> {
  const answer = await acceptDocumentInvitation({ token })
  clearAccessRevoked(answer.documentId)
  return answer
}

export async function fetchLinkAction({ token }: { token: string }): Promise<{ documentId: string }> {
  const answer = await fetchDocumentLink({ token })
  clearAccessRevoked(answer.documentId)
  return answer
}

/**
 * Opens an account of its own for whoever has none. Resolves to the document that the link leads to. One link is followed
 * after the other: the account that the first one makes opens the others, too.
 */
export const consumeShareLink = ({ token }: { token: string }): Promise<string> =>
  whileNoOtherTab('open a share link', async () => {
    const known = findConsumedLink(token)?.documentId
    if (known && getDocumentById(known)(getState())) return known
    const credentials = readAnonymousCredentials()
    if (credentials && !readSession()?.access_token)
      // Else the server would make another account, and this one's documents could never be opened again.
      await signInAnonymous(credentials).catch((failure) => {
        if (!isRefusal(failure)) throw failure
      })
    const session = readSession()
    const consume = session?.access_token ? consumeLinkSignedIn : consumeLinkAnonymously
    const { userId, secret, documentId } = await consume({ token }, { clientId: getPdfConfig().clientId })
    addConsumedLink(token, documentId)
    // Nobody gets a secret of an account that has a password.
    if (secret) setAnonymousCredentials(userId, secret)
    if (userId !== session?.profile.sub) await signInAnonymous({ userId, secret })
    clearAccessRevoked(documentId)
    return documentId
  })

interface PersonTarget {
  readonly documentId: string
  readonly userId: string
}

export async function changeDocumentUserRole(
  { documentId, userId }: PersonTarget,
  { role }: { role: DocumentRole },
): Promise<void> {
  await setDocumentUserRole({ documentId, userId }, { role: mapRole(role) })
  setUserRole({ documentId, userId }, role)
}

export async function removeDocumentUser({ documentId, userId }: PersonTarget): Promise<void> {
  await sendOwnChange(documentId, () => removeOnServer({ documentId, userId }))
  removeUser({ documentId, userId })
}
