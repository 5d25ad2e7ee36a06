import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { setCurrentUser } from '@/core/user/current-user'
import { addDocument } from '@/documents/store/documents-slice'
import { mount } from '@/ui/kit/mount'
import { ShareModal } from './share-dialog'

const fetchDocument = vi.hoisted(() => vi.fn())
vi.mock('@/services/document-requests', async (original) => ({ ...(await original<object>()), fetchDocument }))

test('each time, it shows who has the document by now; until that is known, whom it had before', async () => {
  setCurrentUser({ id: 'me', email: 'me@x.example' })
  const person = (id: string, role = 'Owner') => ({ id, role, firstName: id, email: `${id}@x.example` })
  const answerWith = (...users: readonly object[]) => ({ document: { id: 'plan', role: 'Owner', pages: [], users } })
  addDocument({ id: 'plan', title: 'Plan', isCloud: true, role: 'owner' })
  const open = () => mount(<ShareModal documentId="plan" view="users" onClose={() => undefined} />)

  fetchDocument.mockResolvedValue(answerWith(person('me'), person('ben', 'Reader')))
  const draw = open()
  await expect.element(page.getByText('ben@x.example')).toBeVisible()
  draw(null)

  let answer: (document: object) => void = () => undefined
  fetchDocument.mockReturnValue(new Promise<object>((resolve) => (answer = resolve)))
  open()
  await expect.element(page.getByText('ben@x.example')).toBeVisible()
  answer(answerWith(person('me'), person('cleo', 'Admin')))
  await expect.element(page.getByText('cleo@x.example')).toBeVisible()
  expect(page.getByText('ben@x.example').elements()).toEqual([])
})
