import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { addDocument, changeDocument } from '@/documents/store/documents-slice'
import { setPageScales } from '@/documents/store/page-scales'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { mount } from '@/ui/kit/mount'
import { PageScaleBar } from './page-scale-bar'

test.each([
  ['collaborator', 1],
  ['reader', 0],
] as const)('tells the scale; a %s finds %i buttons there to change it', async (role, buttons) => {
  addDocument({ id: 'plan', title: 'Plan' })
  changeDocument('plan', { role })
  setDocumentPages('plan', [{ id: 'first', index: 0 }])
  setPageScales([{ id: '', title: '', documentId: 'plan', pageId: 'first', factor: 50, unit: 'mm', precision: 2 }])
  mount(
    <div style={{ display: 'flex', width: 400 }}>
      <PageScaleBar documentKey={{ documentId: 'plan' }} />
    </div>,
  )
  await expect.element(page.getByText('1:50')).toBeVisible()
  expect(page.getByRole('button').elements()).toHaveLength(buttons)
})
