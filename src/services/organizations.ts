import {
  organizationListMyPath,
  organizationMemberInvitePath,
  organizationMemberInvitePathWithId,
  organizationMemberInvitesPath,
  organizationMemberLicensePath,
  organizationMemberRolePath,
  organizationMembersPath,
} from './endpoints'
import { httpDelete, httpGet, httpPatch, httpPost } from './http-client'

export type OrganizationRole = 'Member' | 'Administrator' | 'AccountOwner'

export interface Organization {
  readonly id: string
  readonly name: string
}

export interface OrganizationMember {
  readonly id: string
  readonly name: string
  readonly email: string
  readonly role: OrganizationRole
  /** False for those who were disabled */
  readonly assigned: boolean
}

export interface OrganizationInvite {
  readonly id: string
  readonly email: string
}

interface List<Item> {
  readonly result?: readonly Item[]
}

interface Invitee {
  readonly email: string
  readonly role: OrganizationRole
  readonly assignLicense: boolean
}

export const fetchMyOrganizations = httpGet<List<Organization>>(organizationListMyPath)
export const fetchOrganizationMembers = httpGet<List<OrganizationMember>>(organizationMembersPath)
export const fetchOrganizationInvites = httpGet<List<OrganizationInvite>>(organizationMemberInvitesPath)
/** The role goes as its number. */
export const updateOrganizationMemberRole = httpPatch<unknown, { role: number }>(organizationMemberRolePath)
export const disableOrganizationMember = httpDelete(organizationMemberLicensePath)
export const restoreOrganizationMember = httpPatch(organizationMemberLicensePath)
export const sendOrganizationInvites = httpPost<unknown, { invites: readonly Invitee[] }>(organizationMemberInvitePath)
export const deleteOrganizationInvite = httpDelete(organizationMemberInvitePathWithId)
