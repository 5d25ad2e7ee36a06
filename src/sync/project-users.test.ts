import { beforeEach, expect, test, vi } from 'vitest'
import { defineRoute } from '@/core/navigation/routes'
import { getState } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import { bookDocumentId } from '@/core/values/document-keys'
import { getDocumentUsers } from '@/documents/store/documents-slice'
import { answerRequests, refusal } from '@/services/fake-server'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))
vi.mock(import('@/services/endpoints'), async (load) => {
  const { apiRoot, ...others } = await load()
  const addresses = {
    projectOwnerUpdatePath: defineRoute('projects/:projectId/owner', apiRoot),
    projectRemoveUserPath: defineRoute('projects/:projectId/removed', apiRoot),
    projectUpdateUserPath: defineRoute('projects/:projectId/permissions', apiRoot),
    projectUserReferencesPath: defineRoute('projects/:projectId/references', apiRoot),
    projectUsersPath: defineRoute('projects/:projectId/users', apiRoot),
  }
  return { apiRoot, ...others, ...(addresses as object) }
})

const { projectOwnerUpdate, projectUserDelete, projectUserPermissionsSet, projectUsersFetch, requireProject } =
  await import('./project-users')

const LIST = 'GET projects/p/users?inactiveUsers=true'
const me = { id: 'me', firstName: 'Ann', role: 'Owner' }
const tom = { id: 'tom', firstName: 'Tom', role: 'Member' }
let asked: string[]

function answer(answers: Readonly<Record<string, unknown>> = {}) {
  asked = []
  answerRequests((request) => {
    asked.push(request)
    return request in answers ? answers[request] : request === LIST ? [me, tom] : null
  })
}

const roles = () => Object.fromEntries((getState().projectUsers?.p?.members ?? []).map(({ id, role }) => [id, role]))
const names = () => {
  const users = getDocumentUsers(bookDocumentId({ projectId: 'p', kind: 'drawing', bookId: 'b', rev: 1 }))(getState())
  return Object.values(users ?? {}).map(({ firstName }) => firstName)
}

beforeEach(async () => {
  setCurrentUser({ id: 'me' })
  answer()
  await Promise.all([projectUsersFetch('p'), projectUsersFetch('p')])
  expect(asked).toEqual([LIST])
})

test.each([
  ['other permissions', () => projectUserPermissionsSet('p', 'tom', 'Admin'), { me: 'Owner', tom: 'Admin' }],
  ['another owner', () => projectOwnerUpdate('p', 'tom'), { me: 'Admin', tom: 'Owner' }],
])('gives somebody %s, once the server has agreed', async (_, change, changed) => {
  answer({ 'POST projects/p/permissions': refusal(403), 'POST projects/p/owner': refusal(403) })
  await expect(change()).rejects.toThrow()
  expect(roles()).toEqual({ me: 'Owner', tom: 'Member' })
  answer()
  await change()
  expect(roles()).toEqual(changed)
})

test('documents name those who have left the project, too', async () => {
  answer({ [LIST]: [me], 'GET projects/p/references': [{ id: 'eve', firstName: 'Eve' }] })
  await projectUserDelete('p', 'tom')
  await requireProject('p')
  expect(roles()).toEqual({ me: 'Owner' })
  expect(names().toSorted()).toEqual(['Ann', 'Eve', 'Tom'])
})

test('without an answer, those stay who are known', async () => {
  answer({ [LIST]: refusal(500) })
  await projectUsersFetch('p')
  expect(roles()).toEqual({ me: 'Owner', tom: 'Member' })
})
