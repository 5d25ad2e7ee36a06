import { getState } from '@/core/store/access'
import {
  acceptDocumentInvitation,
  fetchDocumentLink,
  removeDocumentUser as removeOnServer,
  setDocumentUserRole,
} from '@/services/document-requests'
import { mapRole } from '../store/document-records'
import { getDocumentById, removeUser, setDocument, setUserRole } from '../store/documents-slice'
import type { DocumentRole } from '../store/role-permissions'

/** Whoever was shut out before and now may come in again. */
export function clearAccessRevoked(documentId: string): void {
  const { accessRevoked, ...document } = getDocumentById(documentId)(getState()) ?? { id: documentId }
  if (accessRevoked) setDocument(document)
}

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
  await removeOnServer({ documentId, userId })
  removeUser({ documentId, userId })
}
