import { expect, test } from 'vitest'
import { getState, setStoreAccessor, storeAccessor } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { addDocument, removeDocument } from '@/documents/store/documents-slice'
import { mount } from '@/ui/kit/mount'
import { Events } from './events'

const asksBeforeLeaving = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('where no state is saved, nobody closes the last window with a document of this device without a question', async () => {
  setStoreAccessor({ ...storeAccessor, persistor: null })
  mount(<Events documentId={undefined} />)
  const own = { id: 'own', isCloud: false, ownerId: 'ada' }
  addDocument({ ...own, id: 'cloud', isCloud: true })
  // Somebody has only looked into the builder.
  addDocument({ ...own, id: 'empty view', isVirtual: true })
  expect(asksBeforeLeaving()).toBe(false)
  addDocument(own)
  await expect.poll(asksBeforeLeaving).toBe(true)
  removeDocument(own.id)
  await expect.poll(asksBeforeLeaving).toBe(false)
  // Its owner has signed out, and may come back.
  setWholeState({ ...getState(), waitingDocuments: { own } })
  await expect.poll(asksBeforeLeaving).toBe(true)
})
