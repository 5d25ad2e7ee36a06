import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { addDocument, changeDocument } from '@/documents/store/documents-slice'
import { setPageScales } from '@/documents/store/page-scales'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { mount } from '@/ui/kit/mount'
import { PageScaleBar } from './page-scale-bar'

function showBar(role: 'collaborator' | 'reader', factor: number) {
  addDocument({ id: 'plan', title: 'Plan' })
  changeDocument('plan', { role })
  setDocumentPages('plan', [{ id: 'first', index: 0 }])
  setPageScales([{ id: '', title: '', documentId: 'plan', pageId: 'first', factor, unit: 'mm', precision: 0 }])
  mount(
    <div style={{ display: 'flex', width: 400 }}>
      <PageScaleBar documentKey={{ documentId: 'plan' }} />
    </div>,
  )
}

test.each([
  ['collaborator', 1],
  ['reader', 0],
] as const)('tells the scale; a %s finds %i buttons there to change it', async (role, buttons) => {
  showBar(role, 50)
  await expect.element(page.getByText('1:50')).toBeVisible()
  expect(page.getByRole('button').elements()).toHaveLength(buttons)
})

test.each([
  [3.1496, '1:3.15'],
  [12.5, '1:12.5'],
  [99.94, '1:100'],
  [0.3333, '3:1'],
])('a ratio of %d is told with no more digits than it needs: %s', async (factor, label) => {
  showBar('collaborator', factor)
  await expect.element(page.getByRole('button', { name: `Set page scale: ${label}`, exact: true })).toBeVisible()
})
