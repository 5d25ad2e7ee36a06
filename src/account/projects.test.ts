import { expect, test, vi } from 'vitest'
import { defineRoute } from '@/core/navigation/routes'
import { getState } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import { answerRequests, refusal } from '@/services/fake-server'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))
vi.mock(import('@/services/endpoints'), async (load) => {
  const { apiRoot, ...others } = await load()
  const addresses = {
    projectsPath: defineRoute('projects', apiRoot),
    projectWorkspacePath: defineRoute('projects/:projectId/workspace', apiRoot),
    workspacePath: defineRoute('workspaces/:workspaceId', apiRoot),
  }
  return { apiRoot, ...others, ...(addresses as object) }
})

const { getProject, isSameOrganizationProject, projectBookCountAdjust, projectsFetch } = await import('./projects')
const { projectWorkspaceUpdate, requireProjectWorkspace, workspaceOfProject } = await import('./workspaces')

const DEMO = '0000ffff-1'
const house = { id: 'house', workspaceId: 'w1', organizationId: 'o1', status: 1, issuesCount: 3, documentCount: 1 }

function answer(answers: Readonly<Record<string, unknown>>): string[] {
  const asked: string[] = []
  answerRequests((request) => {
    asked.push(request)
    return answers[request]
  })
  return asked
}

test('projects are known as the server lists them; those that it lists no more stay known', async () => {
  answer({ 'GET projects': [house, { id: DEMO, status: 2 }] })
  await projectsFetch()
  answer({ 'GET projects': null })
  expect(await projectsFetch()).toEqual([])
  expect(getState().projects?.ids).toEqual([])
  expect(getProject('house')(getState())).toMatchObject({ status: 'active', isDemo: false, issueCount: 3 })
  expect(getProject(DEMO)(getState())).toMatchObject({ status: 'locked', isDemo: true })
})

test.each([
  ['drawing', 2, { drawingCount: 2, documentCount: 1 }],
  ['document', -3, { drawingCount: 2, documentCount: 0 }],
])('counts what came and went: %s %i', (kind, change, counts) => {
  projectBookCountAdjust('house', kind, change)
  projectBookCountAdjust('unknown', kind, change)
  expect(getProject('house')(getState())).toMatchObject(counts)
  expect(getProject('unknown')(getState())).toBeUndefined()
})

test.each([
  ['house', 'o1', true],
  ['house', 'o2', false],
  ['unknown', 'o1', false],
  // Neither belongs to any.
  [DEMO, undefined, false],
])('the project %s belongs to the organisation of a user of %s: %s', (projectId, organizationId, expected) => {
  setCurrentUser({ id: 'me', organizationId })
  expect(isSameOrganizationProject(projectId)(getState())).toBe(expected)
})

test('a workspace is fetched once, and a project goes to another one when the server has agreed', async () => {
  const asked = answer({
    'GET workspaces/w1': { workspaceId: 'w1', workspaceName: 'Office', currentUserRole: 1, securitySettings: {} },
  })
  await requireProjectWorkspace('house')
  await requireProjectWorkspace('house')
  expect(asked).toEqual(['GET workspaces/w1'])
  const office = { id: 'w1', name: 'Office', role: 'admin', securitySettings: {} }
  expect(workspaceOfProject('house')(getState())).toEqual(office)

  answer({ 'PUT projects/house/workspace': refusal(403) })
  await expect(projectWorkspaceUpdate('house', 'w2')).rejects.toThrow()
  expect(workspaceOfProject('house')(getState())).toEqual(office)
  answer({})
  await projectWorkspaceUpdate('house', 'w2')
  expect(getProject('house')(getState())?.workspaceId).toBe('w2')
})
