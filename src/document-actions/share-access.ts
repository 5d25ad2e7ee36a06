import { getIsCurrentUserAnonymous } from '@/account/profile'
import { trackEvent } from '@/account/usage-events'
import { getState } from '@/core/store/access'
import { ownValue } from '@/core/values/records'
import { changeDocumentUserRole, removeDocumentUser } from '@/documents/operations/document-access'
import { createShareLinkAction, deleteShareLinkAction } from '@/documents/operations/document-edits'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { can, type DocumentRole } from '@/documents/store/role-permissions'
import { messageCritical, messageInfo, messageSuccess } from '@/ui/toasts/toasts-slice'

/** In the order in which they are told */
const SHARE_ROLES = {
  owner: { text: 'Document Owner', description: 'Owns the document' },
  reader: { text: 'Reader', description: 'Can view only' },
  collaborator: { text: 'Collaborator', description: 'Can view and markup' },
  admin: { text: 'Admin', description: 'Full permissions' },
} as const satisfies Record<DocumentRole, { text: string; description: string }>

/** Nobody makes somebody else an owner. */
export const GIVEN_ROLES = ['reader', 'collaborator', 'admin'] as const satisfies readonly DocumentRole[]

export const getRoleText = (role: string | null | undefined): string => ownValue(SHARE_ROLES, role)?.text ?? 'Unknown'
export const getRoleDescription = (role: string | null | undefined): string =>
  ownValue(SHARE_ROLES, role)?.description ?? ''

interface RoleTarget {
  readonly documentId: string
  readonly role: DocumentRole
}

/**
 * Answers the link if the browser didn't take it: then the user has to copy it by hand. The server is always asked: the one
 * that is known here may have been deleted elsewhere.
 */
export async function copyShareLink({ documentId, role }: RoleTarget): Promise<string | undefined> {
  const making = createShareLinkAction({ documentId, role })
  try {
    // Handed over with the click itself: browsers refuse what comes after a request.
    const text = making.then((link) => new Blob([link], { type: 'text/plain' }))
    await navigator.clipboard.write([new ClipboardItem({ 'text/plain': text })])
  } catch {
    try {
      return await making
    } catch (failure) {
      messageCritical('generating shared link', failure)
      return undefined
    }
  }
  messageInfo('Share link copied to clipboard')
  trackEvent('QuilloryPDF.SharelinkCopied-Sender', { platform: 'web', permissionLevel: role })
  trackEvent('activation.docshared.linkcopied')
  return undefined
}

async function andTell(work: Promise<unknown>, success: string, failed: string): Promise<void> {
  try {
    await work
    messageSuccess(success)
  } catch (failure) {
    messageCritical(failed, failure)
  }
}

export const revokeShareLinkAndNotify = (target: RoleTarget) =>
  andTell(deleteShareLinkAction(target), 'Share link access revoked', 'revoking share link')

interface PersonTarget {
  readonly documentId: string
  readonly userId: string
}

export const updateUserRoleAndNotify = ({ role, ...target }: PersonTarget & { readonly role: DocumentRole }) =>
  andTell(
    changeDocumentUserRole(target, { role }),
    `Access updated to ${getRoleText(role)}`,
    'updating user permissions',
  )

export const revokeUserAccessAndNotify = (target: PersonTarget) =>
  andTell(removeDocumentUser(target), 'User access revoked', 'revoking access')

export const canInviteToDocument = (document: DocumentRecord | null | undefined): boolean =>
  isCloudDocument(document) &&
  !document?.accessRevoked &&
  !getIsCurrentUserAnonymous(getState()) &&
  can('document/invite', document?.role)

export const canSetDocumentRole = (role: string | null | undefined): boolean =>
  !getIsCurrentUserAnonymous(getState()) && can('document/setRole', role)
