import { useEffect, useState } from 'react'
import { getIsCurrentUserAnonymous, signinAction } from '@/account/profile'
import { hasStatus } from '@/core/errors'
import { replaceLocation, useSearchParam } from '@/core/navigation/browser-history'
import { documentRoute, rootRoute } from '@/core/navigation/routes'
import { dispatch, getState } from '@/core/store/access'
import { isSignedIn } from '@/core/user/current-user'
import { acceptInvitationAction, consumeShareLink, fetchLinkAction } from '@/documents/operations/document-access'
import {
  approveDocumentAccess,
  fetchInvitationDetails,
  type InvitationDetails,
  rejectDocumentAccess,
} from '@/services/document-requests'
import { serverErrorsOf } from '@/services/refusals'
import { InvitationPage } from '@/sharing/invitations/invitation-page'
import { messageCritical, messageError, messageSuccess } from '@/ui/toasts/toasts-slice'
import type { ScreenProps } from './screen-table'
import { Splash } from './splash'

const goHome = () => replaceLocation(rootRoute())

/** Its screen is on its way by now: one that is still missing would be shown 300 ms after it has come. */
async function openDocument(documentId: string): Promise<void> {
  await import('@/document-screen/route/document-route').catch(() => undefined)
  replaceLocation(documentRoute({ documentId }))
}

/** Leads back to here. Whoever comes back without having signed in goes on as before. */
async function signInFirst(): Promise<void> {
  await dispatch(signinAction())
  goHome()
}

// ---- share links ----

async function consumeLinkAsUser(token: string): Promise<string> {
  try {
    return (await fetchLinkAction({ token })).documentId
  } catch (failure) {
    // The document is theirs already.
    const known = hasStatus(failure, 409) && serverErrorsOf(failure)[0]?.customState?.documentId
    if (known) return known
    throw failure
  }
}

async function openShareLink(token: string): Promise<void> {
  const isGuest = getIsCurrentUserAnonymous(getState())
  // Their sign-in has ended: the document is to come to their account, not to a new one.
  if (!isGuest && !isSignedIn(getState())) return signInFirst()
  try {
    await openDocument(await (isGuest ? consumeShareLink({ token }) : consumeLinkAsUser(token)))
  } catch (failure) {
    if (hasStatus(failure, 404)) messageError('Invalid share link', { timeout: 'none' })
    else messageCritical(isGuest ? 'consuming share link' : 'using share link', failure)
    goHome()
  }
}

/** Takes the document that somebody has shared by a link. */
export function ConsumeLink({ params: { token = '' } }: ScreenProps) {
  useEffect(() => void openShareLink(token), [token])
  return <Splash />
}

// ---- invitations by mail ----

/** Only somebody with an account takes it; everybody else sees what it is about, and comes back with one. */
async function openInvitation(token: string, show: (details: InvitationDetails) => void): Promise<void> {
  const isGuest = getIsCurrentUserAnonymous(getState())
  if (!isGuest && !isSignedIn(getState())) return signInFirst()
  try {
    if (isGuest) show((await fetchInvitationDetails({ token })).result)
    else await openDocument((await acceptInvitationAction({ token })).documentId)
  } catch (failure) {
    // It was accepted long ago, and leads back only whoever has done so.
    if (isGuest && hasStatus(failure, 403)) return signInFirst()
    if (hasStatus(failure, 404)) messageError('Invalid invitation', { timeout: 'none' })
    else messageCritical(isGuest ? 'getting invitation details' : 'accepting invitation', failure)
    goHome()
  }
}

export function AcceptInvite({ params: { token = '' } }: ScreenProps) {
  const [details, setDetails] = useState<InvitationDetails>()
  useEffect(() => void openInvitation(token, setDetails), [token])
  return details ? <InvitationPage details={details} /> : <Splash />
}

// ---- requests for access ----

/** Links come by mail, and anybody can write one. */
const TOKEN = /^[\w.-]+$/

async function answerRequest(documentId: string, isApproved: boolean, token: string | null): Promise<void> {
  const refuse = (reason: string) => {
    messageError(`We can not process your request. ${reason}`)
    goHome()
  }
  if (!token) return refuse('The token is missing.')
  if (!TOKEN.test(token)) return refuse('The token is invalid.')
  // Only the owner may answer: whoever isn't signed in comes back to here afterwards.
  if (getIsCurrentUserAnonymous(getState()) || !isSignedIn(getState())) return signInFirst()
  try {
    await (isApproved ? approveDocumentAccess : rejectDocumentAccess)({ token })
    messageSuccess(`Successfully ${isApproved ? 'approved' : 'denied'} the collaboration request.`, { timeout: 'none' })
    await openDocument(documentId)
  } catch (failure) {
    const [error] = serverErrorsOf(failure)
    if (error?.propertyName === 'token' && error.errorCode === 'NotFound') return refuse('The token is invalid.')
    messageCritical('processing document access', failure)
    goHome()
  }
}

/** From the mail that tells an owner of somebody who wants to see a document */
export function DocumentAccess({ params: { documentId = '', status } }: ScreenProps) {
  const token = useSearchParam('token')
  useEffect(() => void answerRequest(documentId, status === 'approve', token), [documentId, status, token])
  return <Splash />
}
