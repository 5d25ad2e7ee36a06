import { expect, test } from 'vitest'
import { unsentSettings } from '@/account/settings'
import { normalizeAnnotation } from '@/annotations/records'
import { addToolbar, deleteToolbar, GUEST_TOOLBAR_ID } from '@/canvas/toolbox/favorite-toolbars'
import { createDeferred } from '@/core/async/calls'
import { setStoreAccessor, storeAccessor } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import { unfinishedWork, workLockName } from '@/documents/annotations/unfinished-work'
import { addDocument, removeDocument } from '@/documents/store/documents-slice'
import { answerCommands } from '@/sync/command-queue'
import { storeCommands } from '@/sync/command-store'
import { findWaitingWork } from './waiting-work'

const LONG_MS = 60_000

test('whoever keeps documents on this device signs out without a question; what was meant for the server is told', async () => {
  const user = { id: 'ada', email: 'ada@test.example' }
  setCurrentUser(user)
  addDocument({ id: 'kept here', ownerId: user.id })
  expect(await findWaitingWork(0)).toEqual([])
  addDocument({ id: 'on its way', isUploading: true })
  expect(await findWaitingWork(0)).toEqual([expect.stringContaining('have not reached the server')])
  removeDocument('on its way')
  // A native window keeps nothing.
  const { persistor } = storeAccessor
  setStoreAccessor({ ...storeAccessor, persistor: null })
  expect(await findWaitingWork(0)).toEqual([expect.stringContaining('lost when it is closed')])
  setStoreAccessor({ ...storeAccessor, persistor })
})

test('what another window hasn’t sent yet is told, too', async () => {
  const pageKey = makePageKey({ pageId: 'page', pageIndex: 0, documentKey: { documentId: 'plan' } })
  const annotation = normalizeAnnotation({ type: 'line', id: 'line' })
  const queued = { id: 'command', userId: 'ada', madeAt: 1, pageKey, command: { type: 'add', annotation } } as const
  await storeCommands([queued])
  expect(await findWaitingWork(0)).toEqual([expect.stringContaining('latest changes')])
  await answerCommands([{ ids: [queued.id], pageKey, annotationId: annotation.id, type: 'add' }])
  expect(await findWaitingWork(0)).toEqual([])
})

test('settings that the server lacks are told, but not how often a tool was used', async () => {
  unsentSettings.setState({ 'analyticsEvents.QuilloryPDF.webEraserCount': { count: 1 } })
  expect(await findWaitingWork(0)).toEqual([])
  unsentSettings.setState({ pageFit: 'width' })
  expect(await findWaitingWork(0)).toEqual([expect.stringContaining('settings')])
  unsentSettings.resetToInitialState()
})

test('toolbars that the server lacks are told, but not those that a guest begins with', async () => {
  const toolbar = { name: 'Mine', icon: 'star', toolIds: [] } as const
  addToolbar({ ...toolbar, id: GUEST_TOOLBAR_ID, isNew: true })
  expect(await findWaitingWork(0)).toEqual([])
  addToolbar({ ...toolbar, id: 'mine', isNew: true })
  expect(await findWaitingWork(0)).toEqual([expect.stringContaining('toolbars')])
  deleteToolbar('mine')
})

test('nobody is warned of a text that another window is just finishing, but of one that was left behind', async () => {
  const strayClick = { type: 'polygon', pageId: 'page', points: [{ x: 1, y: 1 }] }
  await unfinishedWork.set('stray click', JSON.stringify({ shape: strayClick }))
  expect(await findWaitingWork(LONG_MS)).toEqual([])
  await unfinishedWork.set('text', JSON.stringify(normalizeAnnotation({ type: 'text', pageId: 'page' })))
  expect(await findWaitingWork(LONG_MS)).toEqual([expect.stringContaining('not finished')])

  const [isHeld, isFinished] = [createDeferred<void>(), createDeferred<void>()]
  const other = navigator.locks.request(workLockName('text'), () => {
    isHeld.resolve()
    return isFinished.promise
  })
  await isHeld.promise
  const found = findWaitingWork(LONG_MS)
  // Whoever signs out waits for it by now.
  await expect.poll(async () => (await navigator.locks.query()).pending?.length).toBe(1)
  await unfinishedWork.del('text')
  isFinished.resolve()
  await other
  expect(await found).toEqual([])
})
