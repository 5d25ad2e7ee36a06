import { getUserFullName } from '@/account/profile'
import {
  canInviteToDocument,
  canSetDocumentRole,
  revokeUserAccessAndNotify,
  updateUserRoleAndNotify,
} from '@/document-actions/share-access'
import type { DocumentRecord } from '@/documents/store/document-records'
import type { DocumentRole } from '@/documents/store/role-permissions'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { removeOne } from '@/ui/kit/button/press'
import { Loading } from '@/ui/kit/loading'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { translate } from '@/ui/messages/lookup'
import { RoleSelect } from './role-select'

type DocumentUser = NonNullable<DocumentRecord['users']>[string]

interface UserItemProps {
  readonly user: DocumentUser
  readonly role: DocumentRole
  readonly documentId: string
  readonly currentUserRole: DocumentRole | undefined
}

/** Somebody who has the document, and what they may do */
function UserItem({ user, role, documentId, currentUserRole }: UserItemProps) {
  const { id: userId, email } = user
  const name = getUserFullName(user)
  const canChange = role !== 'owner' && canSetDocumentRole(currentUserRole)
  return (
    <li className="flex min-h-12 items-center gap-3 border-b border-fore-500 py-2 last:border-0">
      <UserAvatar user={user} size="sm" noDefaultImage />
      <div className="min-w-0 grow">
        <div className="truncate text-sm font-medium">{name}</div>
        <div className="truncate text-xs text-fore-200">{email || '-'}</div>
      </div>
      {canChange && (
        <>
          <RoleSelect
            value={role}
            label={`Role of ${name}`}
            onValueChange={(next) => void updateUserRoleAndNotify({ documentId, userId, role: next })}
          />
          <IconButton
            label={`Take access away from ${name}`}
            icon={ICON_DEFINITIONS.delete}
            className="text-carmine-500"
            onClick={removeOne(() => revokeUserAccessAndNotify({ documentId, userId }))}
          />
        </>
      )}
    </li>
  )
}

/** Who may do most comes first. */
const GROUPS = ['owner', 'admin', 'collaborator', 'reader'] as const satisfies readonly DocumentRole[]

interface SharedWithProps {
  readonly document: DocumentRecord
  readonly openInvite: () => void
}

/** Who has the document, by role */
export function SharedWith({ document, openInvite }: SharedWithProps) {
  const { id, users, role: currentUserRole } = document
  const groups = GROUPS.map((role) => ({
    role,
    members: Object.values(users ?? {}).filter((user) => user.role === role),
  })).filter(({ members }) => members.length > 0)
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <div>
        <h2 className="text-2xl font-semibold">{translate('share.modal.shareWith.title')}</h2>
        <p className="text-sm text-fore-200">{translate('share.modal.shareWith.description')}</p>
      </div>
      <div className="min-h-0 grow overflow-y-auto">
        {!users && <Loading className="mx-auto my-8" width={24} />}
        {groups.map(({ role, members }) => (
          <section key={role} className="mb-4">
            <h3 className="text-xs font-semibold text-fore-200 capitalize">{`${role} (${members.length})`}</h3>
            <ul>
              {members.map((user) => (
                <UserItem key={user.id} user={user} role={role} documentId={id} currentUserRole={currentUserRole} />
              ))}
            </ul>
          </section>
        ))}
      </div>
      {canInviteToDocument(document) && (
        <Button primary plain cta shape="pill" className="justify-center self-end" onClick={openInvite}>
          Invite to collaborate
        </Button>
      )}
    </div>
  )
}

/** The person who owns the document */
export function DocumentOwner({ document }: { readonly document: DocumentRecord }) {
  const owner = document.users?.[document.ownerId ?? '']
  return (
    owner && (
      <ul>
        <UserItem {...{ user: owner, role: 'owner', documentId: document.id, currentUserRole: document.role }} />
      </ul>
    )
  )
}
