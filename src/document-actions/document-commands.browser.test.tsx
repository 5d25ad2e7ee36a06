import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { HttpError } from '@/core/errors'
import { setCurrentUser } from '@/core/user/current-user'
import { addDocuments, changeDocument } from '@/documents/store/documents-slice'
import { runCommand } from '@/ui/commands/command'
import { mount } from '@/ui/kit/mount'
import { Messages } from '@/ui/toasts/toast-banners'
import { DOCUMENT_COMMANDS } from './document-commands'

vi.mock('@/sync/cloud-upload', () => ({
  async uploadDocument(id: string) {
    if (id === 'scan') throw new HttpError(413, 'Content Too Large', undefined)
    changeDocument(id, { isCloud: true })
  },
}))

test('a document that is too large for the cloud keeps no other one from it', async () => {
  mount(<Messages />)
  setCurrentUser({ id: 'ada', email: 'ada@test.example' })
  addDocuments(['scan', 'plan'].map((id) => ({ id, title: id, role: 'owner' })))
  await runCommand(DOCUMENT_COMMANDS.upload, { documentIds: ['scan', 'plan'] })
  await expect
    .element(page.getByText(/^"scan" could not be uploaded, and is still on this device. It is larger/))
    .toBeVisible()
})
