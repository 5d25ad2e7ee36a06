import { requireProjectWorkspace } from '@/account/workspaces'
import { keyedSingleFlight } from '@/core/async/calls'
import { getState } from '@/core/store/access'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { checked, soundRecords } from '@/core/store/stored-values'
import { getCurrentUserId } from '@/core/user/current-user'
import { hasFields, isListOf } from '@/core/values/checks'
import type { DocumentUser } from '@/documents/store/document-records'
import {
  projectOwnerUpdatePath,
  projectRemoveUserPath,
  projectUpdateUserPath,
  projectUserReferencesPath,
  projectUsersPath,
} from '@/services/endpoints'
import { httpGet, httpPost, httpPut } from '@/services/http-client'

interface ProjectMember {
  readonly id: string
  /** "Owner", "Admin" or another level of permissions */
  readonly role?: string
  /** Those who were invited or shut out aren't. */
  readonly isActive?: boolean
  /** The person's names and the like */
  readonly [field: string]: unknown
}

interface ProjectUsers {
  /** In the order of the server */
  readonly members: readonly ProjectMember[]
  /** Whom the project's documents name: those who have left it, too */
  readonly users: Readonly<Record<string, DocumentUser>>
}

declare module '@/core/store/root-state' {
  interface RootState {
    /** By the id of the project */
    projectUsers?: Readonly<Record<string, ProjectUsers>>
  }
}

const isKnown = hasFields({ members: isListOf(hasFields({})), users: hasFields({}) })

const projectUsers = defineStore(store, {
  key: 'projectUsers',
  initialState: {},
  persist: { load: (stored) => soundRecords(stored, checked<ProjectUsers>(isKnown)) },
  reach: 'window',
})

const NOBODY: ProjectUsers = { members: [], users: {} }

const defineChange = <Args extends unknown[]>(
  name: string,
  change: (known: ProjectUsers, ...args: Args) => Partial<ProjectUsers>,
) =>
  projectUsers.defineSliceAction(name, (state, projectId: string, ...args: Args) => {
    const known = state[projectId] ?? NOBODY
    return { ...state, [projectId]: { ...known, ...change(known, ...args) } }
  })

const byId = (users: readonly DocumentUser[]) => Object.fromEntries(users.map((user) => [user.id, user]))

const setMembers = defineChange('setMembers', ({ users }, members: readonly ProjectMember[]) => ({
  members,
  // What they may do in the project says nothing of its documents.
  users: { ...users, ...byId(members.map(({ role: _role, ...user }) => user)) },
}))
const addNamed = defineChange('addNamed', ({ users }, named: readonly DocumentUser[]) => ({
  users: { ...byId(named), ...users },
}))
const removeMember = defineChange('removeMember', ({ members }, userId: string) => ({
  members: members.filter(({ id }) => id !== userId),
}))
const setRoles = defineChange('setRoles', ({ members }, roles: Readonly<Record<string, string>>) => ({
  members: members.map((member) => ({ ...member, role: roles[member.id] ?? member.role })),
}))

const fetchMembers = httpGet<readonly ProjectMember[] | null>(projectUsersPath)
const fetchNamed = httpGet<readonly DocumentUser[] | null>(projectUserReferencesPath)
const postPermissions = httpPost<unknown, { userId: string; permissions: string }>(projectUpdateUserPath)
const postOwner = httpPost<unknown, { userId: string; permissions: 'Owner' }>(projectOwnerUpdatePath)
const putRemoved = httpPut<unknown, { users: readonly string[] }>(projectRemoveUserPath)

const fetching = keyedSingleFlight<string, void>()

/** Without an answer, those stay who are known. */
export const projectUsersFetch = (projectId: string): Promise<void> =>
  fetching(projectId, async () => {
    try {
      setMembers(projectId, (await fetchMembers({ projectId }, { inactiveUsers: true })) ?? [])
    } catch (failure) {
      console.error('Fetching the members of a project failed', failure)
    }
  })

export async function projectUserPermissionsSet(projectId: string, userId: string, permissions: string): Promise<void> {
  await postPermissions({ projectId }, { userId, permissions })
  setRoles(projectId, { [userId]: permissions })
}

export async function projectUserDelete(projectId: string, userId: string): Promise<void> {
  await putRemoved({ projectId }, { users: [userId] })
  removeMember(projectId, userId)
  await projectUsersFetch(projectId)
}

/** Hands a project over: whoever had it goes on as one who manages it. */
export async function projectOwnerUpdate(projectId: string, userId: string): Promise<void> {
  await postOwner({ projectId }, { userId, permissions: 'Owner' })
  setRoles(projectId, { [getCurrentUserId(getState())]: 'Admin', [userId]: 'Owner' })
}

/** Learns what the documents of a project show of it. They open without it, too. */
export async function requireProject(projectId: string): Promise<void> {
  const tasks = [
    projectUsersFetch(projectId),
    fetchNamed({ projectId }).then((named) => addNamed(projectId, named ?? [])),
    requireProjectWorkspace(projectId),
  ]
  for (const result of await Promise.allSettled(tasks))
    if (result.status === 'rejected') console.warn('Something of a project is unknown', result.reason)
}
