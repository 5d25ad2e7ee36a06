/*
 * Measures changes to a document of 5,000 pages in the store and the saving of them to a key-value
 * database. Both saving figures go through saveTimes, which sets up a database and persistor for
 * each call and returns the time for the whole document and for one page. The pages are filled in
 * anew for each measurement, so no figure depends on another.
 */
import { describe } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { createKeyValueStore } from '@/core/storage/key-value-store'
import { createPersistor } from '@/core/store/persistence'
import { store } from '@/core/store/store'
import type { PageRecord } from '@/documents/store/page-records'
import {
  addPages,
  changePages,
  deletePages,
  documentsPagesSlice,
  getPageById,
  setDocumentPages,
} from '@/documents/store/pages-slice'
import { figure, timeOf } from './figure'

const PAGES = 5000
const id = (index: number) => `page${index}`

function fillPages(): void {
  documentsPagesSlice.resetToInitialState()
  const pages = Array.from({ length: PAGES }, (_, index): PageRecord => {
    const cropBounds = [0, 842, 595, 0] as const
    const dimensions = pageDimensionsFromCrop(cropBounds, 0)
    // Orders lie 1,024 apart: page 5 has 5,120 and page 6 has 6,144, with room for others between
    // them.
    return { id: id(index), index, order: index * 1024, documentKey: { documentId: 'doc' }, dimensions, cropBounds }
  })
  setDocumentPages('doc', pages)
}

describe('a document of 5,000 pages', () => {
  figure('inserting and deleting a page', {
    unit: 'ms',
    limit: 16,
    measure() {
      fillPages()
      const page = getPageById(id(0))(store.getState())
      return timeOf(() => {
        // Adding and then deleting the same id leaves the 5,000 pages behind, so a repeated run
        // finds the same document.
        if (page) addPages('doc', [{ ...page, id: 'new' }])
        deletePages('doc', ['new'])
      })
    },
  })

  figure('saving all pages', {
    unit: 'ms',
    limit: 100,
    measure: async () => (await saveTimes()).all,
  })

  figure('saving one page that has changed', {
    unit: 'ms',
    limit: 50,
    measure: async () => (await saveTimes()).one,
  })
})

const setStatus = (pageId: string, cloudAnnotationsStatus: string) =>
  changePages('doc', { [pageId]: { cloudAnnotationsStatus } })

async function saveTimes() {
  const database = createKeyValueStore<unknown>('benchPages')
  await database.clear()
  const persistor = createPersistor(store, database as never)
  // Started on an empty database and before the pages are filled in, so the first flush has the
  // whole document to write.
  await persistor.start()
  fillPages()
  const time = async (change?: () => void) => {
    change?.()
    const start = performance.now()
    await persistor.flush()
    return performance.now() - start
  }
  const all = await time()
  // The three run one after another, and each sets a status that its page did not have yet; a
  // repeated value might leave nothing to save.
  const one = Math.min(
    await time(() => setStatus(id(5), 'inProgress')),
    await time(() => setStatus(id(5), 'done')),
    await time(() => setStatus(id(6), 'done')),
  )
  persistor.stop()
  return { all, one }
}
