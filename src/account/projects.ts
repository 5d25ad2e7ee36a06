import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { checked, likeStart, soundRecords } from '@/core/store/stored-values'
import { getCurrentUser } from '@/core/user/current-user'
import { hasFields, isText } from '@/core/values/checks'
import { ownValue } from '@/core/values/records'
import { projectsPath } from '@/services/endpoints'
import { httpGet } from '@/services/http-client'

const STATUSES = { 1: 'active', 2: 'locked', 3: 'archived' } as const

interface ProjectFields {
  readonly id: string
  readonly organizationId?: string
  readonly workspaceId?: string
  readonly drawingCount?: number
  readonly documentCount?: number
}

interface ProjectApiRecord extends ProjectFields {
  readonly status?: number
  readonly issuesCount?: number
  readonly activeIssuesCount?: number
  readonly isDemo?: boolean
}

export interface ProjectRecord extends ProjectFields {
  readonly status: (typeof STATUSES)[keyof typeof STATUSES] | undefined
  readonly issueCount: number | undefined
  readonly activeIssueCount: number | undefined
  readonly isDemo: boolean
}

interface ProjectsState {
  /** Those that the user has now */
  readonly ids: readonly string[]
  /** Also of those that the user had before: documents of theirs may still be open. */
  readonly records: Readonly<Record<string, ProjectRecord>>
}

declare module '@/core/store/root-state' {
  interface RootState {
    projects?: ProjectsState
  }
}

const NO_PROJECTS: ProjectsState = { ids: [], records: {} }

const projects = defineStore(store, {
  key: 'projects',
  initialState: NO_PROJECTS,
  persist: {
    load(stored) {
      const { ids, records } = likeStart(NO_PROJECTS, stored)
      return { ids, records: soundRecords(records, checked<ProjectRecord>(hasFields({ id: isText }))) }
    },
  },
  reach: 'window',
})

/** How the ids of all demo projects begin */
const DEMO_ID = '0000ffff'

function projectFromApi({ status, issuesCount, activeIssuesCount, ...project }: ProjectApiRecord): ProjectRecord {
  return {
    ...project,
    issueCount: issuesCount,
    activeIssueCount: activeIssuesCount,
    status: STATUSES[status as keyof typeof STATUSES],
    isDemo: project.isDemo || project.id.startsWith(DEMO_ID),
  }
}

export const getProject =
  (projectId: string) =>
  (state: RootState): ProjectRecord | undefined =>
    ownValue(projects.getState(state).records, projectId)

export const isSameOrganizationProject =
  (projectId: string) =>
  (state: RootState): boolean => {
    const organizationId = getProject(projectId)(state)?.organizationId
    return Boolean(organizationId) && organizationId === getCurrentUser(state).organizationId
  }

const setProjects = projects.defineSliceAction('setProjects', ({ records }, list: readonly ProjectRecord[]) => ({
  ids: list.map(({ id }) => id),
  records: { ...records, ...Object.fromEntries(list.map((project) => [project.id, project])) },
}))

const fetchProjects = httpGet<readonly ProjectApiRecord[] | null>(projectsPath)

export async function projectsFetch(): Promise<readonly ProjectRecord[]> {
  const list = ((await fetchProjects()) ?? []).map(projectFromApi)
  setProjects(list)
  return list
}

/** A project that isn't known stays unknown. */
function withChange(state: ProjectsState, id: string, change: (project: ProjectRecord) => Partial<ProjectRecord>) {
  const project = ownValue(state.records, id)
  return project ? { ...state, records: { ...state.records, [id]: { ...project, ...change(project) } } } : state
}

export const projectUpdate = projects.defineSliceAction(
  'projectUpdate',
  (state, projectId: string, fields: Partial<ProjectFields>) => withChange(state, projectId, () => fields),
)

/** After something was added to a project, or taken from it */
export const projectBookCountAdjust = projects.defineSliceAction(
  'projectBookCountAdjust',
  (state, projectId: string, kind: string, change: number) => {
    const field = kind === 'drawing' ? 'drawingCount' : 'documentCount'
    return withChange(state, projectId, (project) => ({ [field]: Math.max(0, (project[field] ?? 0) + change) }))
  },
)
