import { expect, test, vi } from 'vitest'
import { answerRequests, refusal } from '@/services/fake-server'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))
vi.mock('@/services/uploads', () => ({ fileUploadCreate: async () => undefined, fileUploadsDeleteAction: () => {} }))

const templates = await import('./custom-templates')
const { store } = await import('@/core/store/store')

const template = (id: string) => ({ id, name: id, pageSize: '595x842' })
const names = () => Object.values(templates.getCustomTemplates(store.getState())).map(({ name }) => name)
const listOf = (...ids: string[]) => ({ templates: ids.map(template) })

test('templates are those of the server, and one that was uploaded while it answered', async () => {
  answerRequests(() => listOf('a', 'b'))
  await templates.refreshCustomTemplates()
  expect(names()).toEqual(['a', 'b'])
  answerRequests(async () => {
    await templates.uploadCustomTemplate(template('new'), new File([], 'new.pdf'))
    return listOf('b')
  })
  await templates.refreshCustomTemplates()
  expect(names()).toEqual(['b', 'new'])
})

test('what the server refuses changes nothing here', async () => {
  answerRequests(() => listOf('a'))
  await templates.refreshCustomTemplates()
  answerRequests(() => refusal(500))
  await expect(templates.renameCustomTemplate(template('a'), 'z')).rejects.toThrow()
  await expect(templates.deleteCustomTemplate(template('a'))).rejects.toThrow()
  expect(names()).toEqual(['a'])
})

test('a colour that is there already is not added again, however it is written', () => {
  const colors = () => templates.getCustomColors(store.getState())
  const before = colors()
  templates.addCustomColor('#ff4d5c')
  expect(colors()).toEqual(before)
  templates.addCustomColor('#123456')
  expect(colors()).toEqual([...before, '#123456'])
})
