import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { HttpError } from '@/core/errors'
import { DOCUMENT_STATUS } from '@/documents/store/document-records'
import { addDocuments, documentsSlice } from '@/documents/store/documents-slice'
import { failUpload, fileUploadSetAction, fileUploadsDeleteAction } from '@/services/uploads'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { mount } from '@/ui/kit/mount'
import { EventsTray } from './events-tray'

const upload = (id: string, fields: object) =>
  fileUploadSetAction({ id, kind: 'cloudDocument', progress: 0, status: 'queueing', ...fields })

beforeEach(() => {
  documentsSlice.resetToInitialState()
  fileUploadsDeleteAction('cloudDocument', ['a', 'b', 'c', 'd', 'e', 'f'])
})

test('uploads show how far they are and why they fail; what is cleared are those that have ended', async () => {
  addDocuments([
    { id: 'a', title: 'Plan' },
    { id: 'b', title: 'Scan' },
    { id: 'd', title: 'Odd' },
    { id: 'e', title: 'Late', status: DOCUMENT_STATUS.uploadWithoutRoom },
    { id: 'f', title: 'Slow', isUploading: true },
    // Kept in step with a drive
    { id: 'c', title: 'Sheet', fileSource: { name: 'GoogleDrive', id: 'x' } },
  ])
  upload('a', { status: 'inProgress', progress: 0.426 })
  upload('b', { status: 'failed', error: new HttpError(422, '', '{"type":"invalidPDF","errors":[]}') })
  upload('c', { status: 'inProgress' })
  upload('d', { status: 'succeeded', progress: 1 })
  failUpload('cloudDocument', 'd', { type: 'processingFailed' })
  upload('e', { status: 'succeeded', progress: 1 })
  upload('f', { status: 'failed', error: new TypeError('Failed to fetch') })
  mount(<EventsTray documentId={undefined} />)
  await page.getByRole('button', { name: 'Uploads: 5' }).click()
  await expect.element(page.getByText('Cloud uploads error')).toBeVisible()
  await expect.element(page.getByText('Uploading 42%')).toBeVisible()
  await expect.element(page.getByText(/has an invalid PDF format/)).toBeVisible()
  await expect.element(page.getByText(/went wrong while syncing/)).toBeVisible()
  await expect.element(page.getByText(/server has no room left/)).toBeVisible()
  await expect.element(page.getByText(/tried again now/)).toBeVisible()
  await page.getByRole('button', { name: 'Clear all' }).click()
  await expect.element(page.getByText('Scan')).not.toBeInTheDocument()
  await expect.element(page.getByText('Plan')).toBeVisible()
})

test('documents that were taken back are told of where none is open', async () => {
  addDocuments(['a', 'b'].map((id) => ({ id, title: `Plan ${id}`, isCloud: true, accessRevoked: true })))
  const draw = mount(<EventsTray documentId="a" />)
  expect(page.getByRole('button').elements()).toEqual([])
  draw(<EventsTray documentId={undefined} />)
  await page.getByRole('button', { name: 'Documents unavailable: 2' }).click()
  await expect.element(page.getByText('Documents unavailable')).toBeVisible()
  await page.getByRole('button', { name: 'Delete' }).first().click()
  await expect.element(page.getByText('Document unavailable')).toBeVisible()
})

test('whoever looks at the uploads over a dialog still has the dialog', async () => {
  await page.viewport(1200, 800)
  upload('a', { status: 'inProgress' })
  mount(
    <>
      <EventsTray documentId={undefined} />
      <Dialog.Root defaultOpen>
        <Dialog.Content aria-describedby={undefined}>
          <Dialog.Title>Share</Dialog.Title>
        </Dialog.Content>
      </Dialog.Root>
    </>,
  )
  await page.getByRole('button', { name: 'Uploads: 1', includeHidden: true }).click()
  await expect.element(page.getByText('Cloud uploads')).toBeVisible()
  await expect.element(page.getByRole('dialog')).toHaveAttribute('data-state', 'open')
})
