import { type ReactNode, useMemo, useState } from 'react'
import { useLatestRef } from '@/core/hooks/values'
import { useStoreSelector } from '@/core/store/access'
import { toSearchText } from '@/core/text/search-text'
import { getCurrentUserId } from '@/core/user/current-user'
import type { Organization, OrganizationInvite, OrganizationMember } from '@/services/organizations'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconTitleSubtitle, InitialsCircle } from '@/ui/kit/avatar'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { DataTable, type DataTableOptions, TablePlaceholder, tableColumns } from '@/ui/kit/data-table/data-table'
import { TableSearch } from '@/ui/kit/data-table/table-search'
import { DropdownMenu } from '@/ui/kit/menu'
import type { DirectoryTab } from '../dialog/settings-tabs'
import { InviteDialog, type InviteMethod } from '../member-invites/invite-dialog'
import { type Directory, useDirectory } from './directory'
import { RoleSelect } from './role-select'
import { canAssignRole, isOrganizationAdmin, roleName } from './roles'

const PLACEHOLDERS: Record<DirectoryTab, { icon: IconDefinition; title: string; subtitle?: string }> = {
  activeUsers: { icon: ICON_DEFINITIONS.noUsers, title: 'There are currently no active users' },
  disabledUsers: {
    icon: ICON_DEFINITIONS.noUsers,
    title: 'There are currently no disabled users',
    subtitle: 'You can restore any users who have been disabled',
  },
  invitedUsers: {
    icon: ICON_DEFINITIONS.invitedUser,
    title: 'There are currently no invited users',
    subtitle: 'You can invite users from the Active tab',
  },
}

const RowAction = (props: ButtonProps) => (
  <Button size={null} className="ml-auto gap-1.5 rounded-sm text-xs underline max-sm:whitespace-normal" {...props} />
)

const byText = <Row,>(read: (row: Row) => string) => ({
  sortFn: (one: { original: Row }, other: { original: Row }) => read(one.original).localeCompare(read(other.original)),
})

interface TableContext {
  readonly directory: Directory
  readonly userId: string
  readonly isActive: boolean
}

const member = tableColumns<OrganizationMember>()

function useMemberColumns({
  directory,
  userId,
  isActive,
}: TableContext): DataTableOptions<OrganizationMember>['columns'] {
  const ownRole = directory.members?.find(({ id }) => id === userId)?.role
  const latest = useLatestRef(directory)
  return useMemo(() => {
    const name = member.accessor('name', {
      id: 'Name',
      header: 'Name',
      ...byText<OrganizationMember>((row) => row.name),
      cell: ({ row: { original } }) => (
        <IconTitleSubtitle
          className="max-w-[30vw] sm:max-w-[25vw] lg:max-w-[220px]"
          icon={
            <InitialsCircle
              userId={original.id}
              fullName={original.name}
              size={28}
              className="shrink-0"
              {...(!isActive && { style: { backgroundColor: '#76819b', color: '#fff' } })}
            />
          }
          title={original.name}
          subtitle={original.email}
        />
      ),
    })
    const role = member.accessor('role', {
      id: 'Role',
      header: 'Role',
      ...byText<OrganizationMember>((row) => roleName(row.role)),
      cell: ({ row: { original } }) =>
        canAssignRole(ownRole, original.role) ? (
          <RoleSelect
            size="xs"
            className="w-[124px] sm:w-[136px]"
            label={`Role of ${original.name}`}
            value={original.role}
            ownRole={ownRole}
            disabled={original.id === userId}
            onChange={(next) => latest.current.setRole(original, next)}
          />
        ) : (
          roleName(original.role)
        ),
    })
    const action = member.display({
      id: 'Action',
      cell: ({ row: { original } }) =>
        isActive ? (
          original.id !== userId &&
          canAssignRole(ownRole, original.role) && (
            <RowAction onClick={() => void latest.current.disable(original)}>Disable user</RowAction>
          )
        ) : (
          <RowAction onClick={() => void latest.current.restore(original)}>
            <QlIcon icon={ICON_DEFINITIONS.refresh} width={12} />
            Restore user
          </RowAction>
        ),
    })
    return [name, ...(isActive ? [role] : []), ...(isOrganizationAdmin(ownRole) ? [action] : [])]
  }, [ownRole, userId, isActive, latest])
}

const invite = tableColumns<OrganizationInvite>()

function useInviteColumns({ directory, userId }: TableContext): DataTableOptions<OrganizationInvite>['columns'] {
  const isAdmin = isOrganizationAdmin(directory.members?.find(({ id }) => id === userId)?.role)
  const latest = useLatestRef(directory)
  return useMemo(() => {
    const email = invite.accessor('email', {
      id: 'Email',
      header: 'Email',
      ...byText<OrganizationInvite>((row) => row.email),
      cell: ({ row: { original } }) => <span className="wrap-anywhere">{original.email}</span>,
    })
    const action = invite.display({
      id: 'Action',
      cell: ({ row: { original } }) => (
        <RowAction color="danger" onClick={() => void latest.current.removeInvite(original)}>
          <QlIcon icon={ICON_DEFINITIONS.circleCross} width={12} />
          Remove invite
        </RowAction>
      ),
    })
    return [email, ...(isAdmin ? [action] : [])]
  }, [isAdmin, latest])
}

const AddMembers = ({ onChoose }: { readonly onChoose: (method: InviteMethod) => void }) => (
  <DropdownMenu.Root>
    <DropdownMenu.Trigger asChild>
      <Button
        plain
        color="primary"
        shape="pill"
        size="sm"
        className="shrink-0 gap-1.5 font-semibold text-sm text-white"
      >
        <QlIcon icon={ICON_DEFINITIONS.plus} width={10} />
        Add members
      </Button>
    </DropdownMenu.Trigger>
    <DropdownMenu.Content align="end">
      <DropdownMenu.IconItem icon={ICON_DEFINITIONS.letter} onSelect={() => onChoose('email')}>
        Invite users by email
      </DropdownMenu.IconItem>
      <DropdownMenu.IconItem icon={ICON_DEFINITIONS.list} onSelect={() => onChoose('csv')}>
        Import email list
      </DropdownMenu.IconItem>
    </DropdownMenu.Content>
  </DropdownMenu.Root>
)

interface ListProps<Row extends object> {
  readonly rows: readonly Row[] | undefined
  readonly columns: DataTableOptions<Row>['columns']
  readonly textOf: (row: Row) => string
  readonly search: string
  readonly placeholder: ReactNode
}

function List<Row extends object>({ rows, columns, textOf, search, placeholder }: ListProps<Row>) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const found = useMemo(() => {
    const wanted = toSearchText(search.trim())
    return (rows ?? []).filter((row) => toSearchText(textOf(row)).includes(wanted))
  }, [rows, search, textOf])
  const options = useMemo(() => ({ data: found, columns }), [found, columns])
  return (
    <div ref={setScroller} className="mt-2 min-h-40 flex-1 overflow-auto [scrollbar-width:thin]">
      <DataTable options={options} isLoading={!rows} scroller={scroller} {...(rows?.length === 0 && { placeholder })} />
    </div>
  )
}

const memberText = ({ name, email }: OrganizationMember) => `${name} ${email}`
const inviteText = ({ email }: OrganizationInvite) => email

interface OrganizationUsersProps {
  readonly tab: DirectoryTab
  readonly organization: Organization
}

/** Who belongs to an organisation, who did, and who is invited */
export function OrganizationUsers({ tab, organization }: OrganizationUsersProps) {
  const [search, setSearch] = useState('')
  const [method, setMethod] = useState<InviteMethod>()
  const userId = useStoreSelector(getCurrentUserId)
  const directory = useDirectory(organization.id, tab)
  const { members, invites, reload } = directory
  const isActive = tab === 'activeUsers'
  const context = { directory, userId, isActive }
  const memberColumns = useMemberColumns(context)
  const inviteColumns = useInviteColumns(context)
  const shown = useMemo(() => members?.filter(({ assigned }) => Boolean(assigned) === isActive), [members, isActive])
  const ownRole = members?.find(({ id }) => id === userId)?.role
  const common = { search, placeholder: <TablePlaceholder {...PLACEHOLDERS[tab]} /> }
  return (
    <>
      <div className="flex flex-wrap items-center gap-3">
        <TableSearch size="sm" placeholder="Search users" searchString={search} setSearchString={setSearch} />
        {isActive && isOrganizationAdmin(ownRole) && <AddMembers onChoose={setMethod} />}
      </div>
      {tab === 'invitedUsers' ? (
        <List key={tab} rows={invites} columns={inviteColumns} textOf={inviteText} {...common} />
      ) : (
        <List key={tab} rows={shown} columns={memberColumns} textOf={memberText} {...common} />
      )}
      <InviteDialog
        method={method}
        organizationId={organization.id}
        ownRole={ownRole}
        members={members ?? []}
        onInvited={reload}
        onClose={() => setMethod(undefined)}
      />
    </>
  )
}
