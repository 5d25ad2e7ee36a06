import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HttpError } from '@/core/errors'
import { setCurrentUser } from '@/core/user/current-user'
import { inviteUsersAction } from '@/documents/operations/document-edits'
import { addDocuments } from '@/documents/store/documents-slice'
import { mount } from '@/ui/kit/mount'
import { ShareModal } from './share-dialog'

vi.mock('@/documents/operations/document-edits', { spy: true })

const invite = vi.mocked(inviteUsersAction)
const field = page.getByLabelText('Enter email address')
const send = page.getByRole('button', { name: 'Send Invite' })

beforeEach(() => {
  invite.mockReset()
  setCurrentUser({ id: 'me', email: 'me@x.example' })
  addDocuments([{ id: 'plan', title: 'Plan', isCloud: true, role: 'owner' }])
  mount(<ShareModal documentId="plan" view="invite" onClose={() => undefined} />)
})

test('who is written down stays while the user looks at the links', async () => {
  await field.fill('ada.lovelace@x.example')
  await userEvent.keyboard('{Enter}')
  await field.fill('ben@')
  await page.getByRole('button', { name: 'Link share settings' }).click()
  await page.getByRole('button', { name: 'Back to Invite' }).click()
  await expect.element(page.getByText('Ada Lovelace')).toBeVisible()
  await expect.element(field).toHaveValue('ben@')
})

test('refused addresses stay, each with its reason; all others are invited', async () => {
  const refusal = new HttpError(400, '', { errors: [{ errorMessage: 'Has the document already' }] })
  invite.mockResolvedValue([
    { status: 'fulfilled', value: undefined },
    { status: 'rejected', reason: refusal },
  ])
  await field.fill('ada@x.example')
  await userEvent.keyboard('{Enter}{Enter}')
  // The last one counts without being confirmed.
  await field.fill('ben@x.example')
  await send.click()
  expect(invite).toHaveBeenCalledWith(
    { documentId: 'plan' },
    { role: 'collaborator', emails: ['ada@x.example', 'ben@x.example'] },
  )
  await expect.element(page.getByText('ben@x.example: Has the document already')).toBeVisible()
  await expect.element(page.getByText('Ada', { exact: true })).not.toBeInTheDocument()
})

test('what is no address can’t be sent; the last one can be typed anew', async () => {
  await field.fill('ada.lovelace@x.example')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Ada Lovelace')).toBeVisible()
  await userEvent.keyboard('{Backspace}')
  await expect.element(field).toHaveValue('ada.lovelace@x.example')
  await field.fill('ada')
  await expect.element(page.getByText('is not a valid email')).toBeVisible()
  await expect.element(send).toBeDisabled()
})

test('addresses may stand beside names, as in a list that was copied from a mail', async () => {
  invite.mockResolvedValue([])
  await field.click()
  await userEvent.keyboard('Ada Lovelace <ada@x.example>,')
  await field.fill("Ben <ben@x.example>; 'cem.o'neil@x.example'")
  await send.click()
  const emails = ['ada@x.example', 'ben@x.example', "cem.o'neil@x.example"]
  expect(invite).toHaveBeenCalledWith({ documentId: 'plan' }, { role: 'collaborator', emails })
})

test('the next address, typed while invitations are being sent, waits for its turn', async () => {
  let answer = (_outcomes: PromiseSettledResult<unknown>[]): void => undefined
  invite.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await field.fill('ada@x.example')
  await send.click()
  await field.fill('ben@x.example')
  answer([{ status: 'fulfilled', value: undefined }])
  await expect.element(page.getByText('Ada', { exact: true })).not.toBeInTheDocument()
  await expect.element(field).toHaveValue('ben@x.example')
})
