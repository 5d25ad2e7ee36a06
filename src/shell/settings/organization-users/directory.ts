import { useEffect, useReducer, useState } from 'react'
import {
  deleteOrganizationInvite,
  disableOrganizationMember,
  fetchOrganizationInvites,
  fetchOrganizationMembers,
  type OrganizationInvite,
  type OrganizationMember,
  type OrganizationRole,
  restoreOrganizationMember,
  updateOrganizationMemberRole,
} from '@/services/organizations'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import type { DirectoryTab } from '../dialog/settings-tabs'
import { roleNumber } from './roles'

/**
 * Everybody in an organisation, and who is invited. What is changed shows at once, and goes back if it is refused; what
 * others do, as joining, shows with the next tab.
 */
export function useDirectory(organizationId: string, tab: DirectoryTab) {
  const [members, setMembers] = useState<readonly OrganizationMember[]>()
  const [invites, setInvites] = useState<readonly OrganizationInvite[]>()
  const [round, reload] = useReducer((count: number) => count + 1, 0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each round and tab loads anew
  useEffect(() => {
    const aborter = new AbortController()
    const { signal } = aborter
    const fail = (doing: string) => (failure: unknown) => {
      if (signal.aborted) return undefined
      messageCritical(doing, failure)
      return []
    }
    const load = { organizationId }
    fetchOrganizationMembers(load, null, null, { signal })
      .then(({ result = [] }) => result, fail('searching members'))
      .then((list) => list && !signal.aborted && setMembers(list))
    fetchOrganizationInvites(load, null, null, { signal })
      .then(({ result = [] }) => result, fail('searching invites'))
      .then((list) => list && !signal.aborted && setInvites(list))
    return () => aborter.abort()
  }, [organizationId, tab, round])

  async function change(
    member: OrganizationMember,
    fields: Partial<OrganizationMember>,
    send: () => Promise<unknown>,
    doing: string,
  ): Promise<void> {
    const put = (next: Partial<OrganizationMember>) =>
      setMembers((list) => list?.map((each) => (each.id === member.id ? { ...each, ...next } : each)))
    put(fields)
    try {
      await send()
      // A tab that was opened meanwhile may have asked too early.
      reload()
    } catch (failure) {
      put(member)
      messageCritical(doing, failure)
    }
  }
  const paramsOf = ({ id: memberId }: OrganizationMember) => ({ organizationId, memberId })

  return {
    members,
    invites,
    reload,
    setRole: (member: OrganizationMember, role: OrganizationRole) =>
      change(
        member,
        { role },
        () => updateOrganizationMemberRole(paramsOf(member), { role: roleNumber(role) }),
        'updating user role',
      ),
    disable: (member: OrganizationMember) =>
      change(member, { assigned: false }, () => disableOrganizationMember(paramsOf(member)), 'deleting license'),
    restore: (member: OrganizationMember) =>
      change(member, { assigned: true }, () => restoreOrganizationMember(paramsOf(member)), 'updating license'),
    async removeInvite(invite: OrganizationInvite): Promise<void> {
      setInvites((list) => list?.filter(({ id }) => id !== invite.id))
      try {
        await deleteOrganizationInvite({ organizationId, inviteId: invite.id })
      } catch (failure) {
        setInvites((list) => list && [...list, invite].sort((one, other) => one.email.localeCompare(other.email)))
        messageCritical('deleting invite', failure)
      }
    },
  }
}

export type Directory = ReturnType<typeof useDirectory>
