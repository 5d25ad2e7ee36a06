import type { OrganizationRole } from '@/services/organizations'

/** In the order of what they may */
const ROLES: Readonly<Record<OrganizationRole, { readonly name: string; readonly number: number }>> = {
  Member: { name: 'Member', number: 0 },
  Administrator: { name: 'Admin', number: 1 },
  AccountOwner: { name: 'Account Owner', number: 2 },
}

type MaybeRole = OrganizationRole | undefined

export const roleName = (role: OrganizationRole): string => ROLES[role]?.name ?? 'Unknown'
export const roleNumber = (role: OrganizationRole): number => ROLES[role].number
export const isOrganizationAdmin = (role: MaybeRole): boolean => role === 'Administrator' || role === 'AccountOwner'

/** Nobody gives more than they have. */
export const getAssignableRoles = (own: MaybeRole): OrganizationRole[] =>
  (Object.keys(ROLES) as OrganizationRole[]).filter((role) => own && roleNumber(role) <= roleNumber(own)).reverse()

export const canAssignRole = (own: MaybeRole, role: OrganizationRole): boolean =>
  isOrganizationAdmin(own) && getAssignableRoles(own).includes(role)
