import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { checked, soundRecords } from '@/core/store/stored-values'
import { hasFields, isText } from '@/core/values/checks'
import { ownValue } from '@/core/values/records'
import { projectWorkspacePath, workspacePath } from '@/services/endpoints'
import { httpGet, httpPut } from '@/services/http-client'
import { getProject, projectsFetch, projectUpdate } from './projects'

// Projects lie in workspaces. Only a project's document needs this module: load it when there is one.

const ROLES = { 1: 'admin', 100: 'member' } as const

interface WorkspaceApiRecord {
  readonly workspaceId: string
  readonly workspaceName?: string
  readonly role?: number
  readonly currentUserRole?: number
  readonly securitySettings?: unknown
}

interface WorkspaceRecord {
  readonly id: string
  readonly name: string | undefined
  /** Of the user */
  readonly role: (typeof ROLES)[keyof typeof ROLES] | undefined
  /** Lists of workspaces leave them out. */
  readonly securitySettings?: unknown
}

type Workspaces = Readonly<Record<string, WorkspaceRecord>>

declare module '@/core/store/root-state' {
  interface RootState {
    workspaces?: Workspaces
  }
}

const workspaces = defineStore(store, {
  key: 'workspaces',
  initialState: {},
  persist: { load: (stored) => soundRecords(stored, checked<WorkspaceRecord>(hasFields({ id: isText }))) },
  reach: 'window',
})

function workspaceFromApi({ workspaceId, workspaceName, ...workspace }: WorkspaceApiRecord): WorkspaceRecord {
  const { role, currentUserRole, ...fields } = workspace
  return {
    ...fields,
    id: workspaceId,
    name: workspaceName,
    role: ROLES[(role ?? currentUserRole) as keyof typeof ROLES],
  }
}

const setWorkspace = workspaces.defineSliceAction('setWorkspace', (state, workspace: WorkspaceRecord) => ({
  ...state,
  [workspace.id]: workspace,
}))

export const workspaceOfProject =
  (projectId: string) =>
  (state: RootState): WorkspaceRecord | undefined =>
    ownValue(workspaces.getState(state), getProject(projectId)(state)?.workspaceId)

const fetchWorkspace = httpGet<WorkspaceApiRecord>(workspacePath)
const putProjectWorkspace = httpPut<unknown, { workspaceId: string }>(projectWorkspacePath)

/** Learns what holds in a project, unless it is known. */
export async function requireProjectWorkspace(projectId: string): Promise<void> {
  if (workspaceOfProject(projectId)(getState())?.securitySettings) return
  if (!getProject(projectId)(getState())) await projectsFetch()
  const workspaceId = getProject(projectId)(getState())?.workspaceId
  if (workspaceId) setWorkspace(workspaceFromApi(await fetchWorkspace({ workspaceId })))
}

/** Moves a project to another workspace. */
export async function projectWorkspaceUpdate(projectId: string, workspaceId: string): Promise<void> {
  await putProjectWorkspace({ projectId }, { workspaceId })
  projectUpdate(projectId, { workspaceId })
  projectsFetch().catch((failure) => console.warn('Fetching projects failed', failure))
}
