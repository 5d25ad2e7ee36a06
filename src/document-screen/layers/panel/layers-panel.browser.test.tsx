import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getState } from '@/core/store/access'
import { type DocumentKey, MULTI_BOOK, makePageKey, withBookDocumentId } from '@/core/values/document-keys'
import { addDocument, changeDocument } from '@/documents/store/documents-slice'
import { getLayersOfDocument, type LayerRecord, setDocumentLayers } from '@/documents/store/layers'
import type { DocumentRole } from '@/documents/store/role-permissions'
import {
  getActiveLayerId,
  getHiddenLayerIds,
  setActiveLayerId,
  setFocusedDocumentPageKey,
  setHiddenLayerIds,
} from '@/documents/store/viewer-state'
import { mount } from '@/ui/kit/mount'
import { NewLayerDialogProvider } from '../dialogs/new-layer-dialog'
import { LayersPanel } from './layers-panel'

const documentKey: DocumentKey = { documentId: 'doc' }

const layer = (id: string, index: number, parentId?: string): LayerRecord => ({
  ...{ id, label: id, isStatic: false, isPrivate: false, index },
  ...(parentId && { parentId }),
})

function open(layers: readonly LayerRecord[], role: DocumentRole = 'owner') {
  addDocument({ id: 'doc', title: '' })
  changeDocument('doc', { role })
  setDocumentLayers('doc', Object.fromEntries(layers.map((one) => [one.id, one])))
  show(documentKey)
}

function show(documentKey: DocumentKey) {
  mount(
    <NewLayerDialogProvider>
      <button type="button">Before</button>
      <div style={{ width: 300, height: 600 }}>
        <LayersPanel documentKey={documentKey} />
      </div>
    </NewLayerDialogProvider>,
  )
}

beforeEach(async () => {
  await page.viewport(900, 700)
  setActiveLayerId(null)
  setHiddenLayerIds('doc', [])
})

const row = (name: string) => page.getByRole('treeitem', { name, exact: true })
const stored = (label: string) =>
  Object.values(getLayersOfDocument('doc')(getState()) ?? {}).find((one) => one.label === label)
const active = () => getActiveLayerId(documentKey)(getState())
const hidden = () => getHiddenLayerIds('doc')(getState())

test('thousands of layers: only those in view are drawn, and the keys reach each of them', async () => {
  open(Array.from({ length: 5000 }, (_, index) => layer(`Layer ${index}`, index)))
  await expect.element(row('Layer 3')).toBeVisible()
  expect(document.querySelectorAll('[role=treeitem]').length).toBeLessThan(40)

  await page.getByRole('button', { name: 'Before' }).click()
  // The box for all layers and the focus switch come first; the whole list is one more stop.
  await userEvent.keyboard('{Tab}{Tab}{Tab}')
  expect(document.activeElement?.getAttribute('role')).toBe('tree')
  await userEvent.keyboard('{End}')
  await expect.element(row('Layer 4999')).toBeVisible()
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(active()).toBe('Layer 4998')
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement?.textContent).toBe('Add layer')
})

test('a layer is hidden with all below it; the box above hides all others, then all, and shows all again', async () => {
  open([layer('Walls', 0), layer('Doors', 1, 'Walls'), layer('Roof', 2)])
  await row('Walls').getByRole('checkbox').click()
  expect(hidden()).toEqual(['Walls', 'Doors'])
  await row('Walls').getByRole('checkbox').click()
  await row('Roof').getByText('Roof').click()
  const all = page.getByRole('checkbox', { name: 'All layers' })
  await all.click()
  expect(hidden()).toEqual(['general', 'Walls', 'Doors'])
  await all.click()
  expect(hidden()).toHaveLength(4)
  await all.click()
  expect(hidden()).toEqual([])
})

test('a new layer goes below the one that it was asked for, and is drawn on from then on', async () => {
  open([{ ...layer('Walls', 0), visibleInExport: false }, layer('Doors', 1, 'Walls')])
  await row('Walls').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Add layer' }).click()
  await page.getByRole('menuitem', { name: 'As child' }).click()
  const name = page.getByRole('textbox', { name: 'Layer name' })
  await name.fill(' ')
  await expect.element(page.getByRole('button', { name: 'Create' })).toBeDisabled()
  await name.fill('Windows')
  // Its parent isn't exported, so it can't be.
  await page.getByRole('dialog').getByRole('switch').click()
  await page.getByRole('button', { name: 'Create' }).click()
  await expect.element(row('Windows')).toHaveAttribute('aria-selected', 'true')
  expect(stored('Windows')).toMatchObject({ parentId: 'Walls', index: 1025, visibleInExport: false })
})

test('who may only read a document can hide its layers, and nothing else', async () => {
  open([layer('Walls', 0)], 'reader')
  await row('Walls').click({ button: 'right' })
  expect(
    page
      .getByRole('menuitem')
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(['Select all annotations', 'Hide/show layer'])
  await page.getByRole('menuitem', { name: 'Hide/show layer' }).click()
  expect(hidden()).toEqual(['Walls'])
  await expect.element(page.getByRole('button', { name: 'Add layer' })).toBeDisabled()
  expect(document.querySelector('[aria-selected=true]')).toBeNull()
})

test('a combined view has the layers of the drawing in focus', async () => {
  const drawing = withBookDocumentId({ projectId: 'p', kind: 'drawing', bookId: 'b', rev: 1, fromMultiBook: true })
  addDocument({ id: drawing.documentId, title: 'Ground floor' })
  setDocumentLayers(drawing.documentId, { walls: layer('walls', 0) })
  show({ type: MULTI_BOOK, documentId: MULTI_BOOK })
  await expect.element(page.getByText('Select a drawing')).toBeVisible()
  setFocusedDocumentPageKey(makePageKey({ pageId: 'page', documentKey: drawing }))
  await expect.element(row('walls')).toBeVisible()
  await expect.element(page.getByText('Ground floor')).toBeVisible()
  await page.getByRole('button', { name: 'Leave this drawing' }).click()
  await expect.element(page.getByText('Select a drawing')).toBeVisible()
})
