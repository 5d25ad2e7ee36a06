import { expect, test, vi } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { normalizeAnnotation } from '@/annotations/records'
import { createKeyValueStore } from '@/core/storage/key-value-store'
import { getPersistor, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getCurrentUserRecord, setCurrentUser, setSettings } from '@/core/user/current-user'
import { setAnnotation } from '@/documents/annotations/collection'
import { annotationResourceStore, saveAnnotationResource } from '@/documents/annotations/resources'
import { unfinishedWork } from '@/documents/annotations/unfinished-work'
import { hasStoredDocument, putDocumentFile } from '@/documents/storage/browser-storage'
import { addDocument, getDocumentEntries } from '@/documents/store/documents-slice'
import { setDocumentLayers } from '@/documents/store/layers'
import { setPageScales } from '@/documents/store/page-scales'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { addActiveTab, getTabs } from '@/documents/store/tabs'
import { takeBackDocuments } from '@/documents/store/waiting-documents'
import { addConsumedLink, fetchAccountEnd } from '@/services/account'
import { forgetAccount } from './forget-account'

vi.mock('@/services/account', { spy: true })

/** A document with something of everything in it. Each of its names begins alike. */
async function makeDocument(name: string, isCloud: boolean): Promise<void> {
  const [id, page, layer, markup] = ['', '-page', '-layer', '-markup'].map((part) => name + part) as [
    string,
    string,
    string,
    string,
  ]
  addDocument({ id, title: `${name} title`, isCloud, hasRemoteResources: isCloud, ownerId: 'ada' })
  setDocumentPages(id, [{ id: page, index: 0 }])
  setDocumentLayers(id, { [layer]: { id: layer, label: layer, isStatic: false, isPrivate: false } })
  setPageScales([{ ...METRIC_IDENTITY, documentId: id, pageId: page }])
  const record = normalizeAnnotation({ type: 'rectangle', id: markup, layerId: layer })
  const pageKey = { documentId: id, pageId: page }
  setWholeState(setAnnotation(getState(), pageKey, record))
  if (!isCloud) setWholeState(setAnnotation(getState(), pageKey, { ...record, id: 'copied-markup' }))
  addActiveTab({ id: isCloud ? 'second' : 'first', documentId: id })
  await putDocumentFile(id, 'application/pdf', new Blob(['file']), id)
}

const readSavedState = () => createKeyValueStore('persist:root').transaction((records) => records.getAll())

test('nothing of an account is left, and what is only on this device waits for its owner', async () => {
  await getPersistor()?.start()
  await makeDocument('mine', false)
  await makeDocument('theirs', true)
  addDocument({ id: 'theirs, never opened', isCloud: true })
  addDocument({ id: 'guest document', ownerId: 'guest' })
  setCurrentUser({ id: 'ada', email: 'ada@theirs.example' })
  setSettings({ pageFit: 'theirs' })
  setWholeState({ ...getState(), authToken: 'theirs', canvasAnnotationsClipboard: { theirs: true } as never })
  addConsumedLink('theirs', 'theirs')
  const pictures = { 'mine-markup': 'mine', 'copied-markup': 'theirs', 'theirs-markup': 'theirs' }
  for (const [key, documentId] of Object.entries(pictures))
    await saveAnnotationResource(key, { file: new Blob(['picture']) }, { documentId })
  for (const name of ['mine', 'theirs'])
    await unfinishedWork.set(name, JSON.stringify(normalizeAnnotation({ type: 'text', pageId: `${name}-page` })))
  await getPersistor()?.flush()
  await forgetAccount()
  await getPersistor()?.flush()

  const state = JSON.stringify(getState())
  expect(state).not.toContain('theirs')
  expect(JSON.stringify([await readSavedState(), { ...localStorage }])).not.toContain('theirs')
  expect(await annotationResourceStore.getAllKeys()).toEqual(['copied-markup', 'mine-markup'])
  expect(await unfinishedWork.getAllKeys()).toEqual(['mine'])
  for (const part of ['mine title', 'mine-page', 'mine-layer', 'mine-markup']) expect(state).toContain(part)
  expect(getTabs(getState())).toEqual([])
  const listed = () => Object.keys(getDocumentEntries(getState()))
  expect(listed()).toEqual(['guest document'])
  takeBackDocuments('ben')
  expect(listed()).toEqual(['guest document'])
  takeBackDocuments('ada')
  expect(listed()).toEqual(['guest document', 'mine'])
  expect(getCurrentUserRecord(getState())).toBeNull()
  expect([await hasStoredDocument('mine'), await hasStoredDocument('theirs')]).toEqual([true, false])
})

test('documents of an account that was deleted on another device stay on this one', async () => {
  await getPersistor()?.start()
  addDocument({ id: 'of eve', title: 'Of Eve', ownerId: 'eve' })
  setCurrentUser({ id: 'eve', email: 'eve@test.example' })
  vi.mocked(fetchAccountEnd).mockResolvedValueOnce({ isDeleted: true })
  await forgetAccount()
  expect(getDocumentEntries(getState())).toHaveProperty('of eve')
})

test('a window that has slept leaves alone what belongs to the next person', async () => {
  await getPersistor()?.start()
  setCurrentUser({ id: 'ben', email: 'ben@test.example' })
  setSettings({ pageFit: 'width' })
  await getPersistor()?.flush()
  // As that window still knows it, which has saved all that it had to save
  getPersistor()?.stop()
  setWholeState({ ...getState(), currentUser: { id: 'ada' }, userSettings: null })
  await forgetAccount()
  expect(getCurrentUserRecord(getState())).toBeNull()
  const saved = await getPersistor()?.readSaved()
  expect([saved?.currentUser?.id, saved?.userSettings?.pageFit]).toEqual(['ben', 'width'])
})
