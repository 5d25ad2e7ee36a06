/*
 * Measures the central store and its saving to IndexedDB: how fast markups change, how much of the
 * state a change replaces, and what saving and loading cost. Changes go through an action that is
 * declared and handled here for the purpose. The measurements of saving run inside withSavedState,
 * which fills the store and writes it to a fresh database first, so that they see only what is
 * changed afterwards.
 */
import { describe } from 'vitest'
import type { AnnotationRecord } from '@/annotations/records'
import { createKeyValueStore, type KeyValueStore } from '@/core/storage/key-value-store'
import type { Persistor } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import { joinChanges } from '@/core/store/join-changes'
import { createPersistor } from '@/core/store/persistence'
import { setWholeState, store, storeDispatch } from '@/core/store/store'
import '@/documents/annotations/history'
import { getPageAnnotationMap, setAnnotation, setDocumentAnnotations } from '@/documents/annotations/collection'
import { figure, timeOf } from './figure'

/**
 * Adds the action to the types alone, so that the handler and the dispatches below are checked.
 * The handler registered further down makes it work at run time and has to be there before the
 * first dispatch.
 */
declare module '@/core/store/root-state' {
  interface CentralActions {
    benchMarkupSet: [pageId: string, record: AnnotationRecord]
  }
}

const PAGES = 100
const MARKUPS = 200

const keyOf = (pageId: string) => ({ documentId: 'doc', pageId })
/**
 * Builds a new object on each call. The position lies only in the matrix, so `x` moves the markup
 * and leaves its geometry as it is.
 */
const markup = (id: string, x = 0, points = 20) =>
  ({
    id,
    type: 'ink',
    page: 1,
    matrix: [1, 0, 0, 1, x, 0],
    geometry: Array.from({ length: points }, (_, index) => ({ type: 'L', x: 100 + index / 7, y: index * 2 })),
    stroke: '#ff0000',
    strokeWidth: 2,
    userId: 'somebody',
    created: '2026-01-01T00:00:00.000Z',
  }) as unknown as AnnotationRecord

intentRegistry.handler('benchMarkupSet', (state, pageId, record) => setAnnotation(state, keyOf(pageId), record))

/** The outline of a short word */
const stroke = (index: number) => markup(`stroke${index}`, 0, 150)

function drawStroke(index: number): void {
  const annotation = stroke(index)
  storeDispatch('benchMarkupSet', 'crowded', annotation)
  // The undo step holds the same annotation object that was just put on the page, so each stroke
  // adds to both the markups and the history.
  const changes = [{ before: { pageKey: { ...keyOf('crowded'), page: 1 }, annotation } }]
  const entry = { documentKey: keyOf(''), changes, createdAt: index, action: 'undo', entryId: `step${index}` }
  storeDispatch('canvasHistoryBookUndoAdd', keyOf(''), entry)
}

/** For how long the page can't answer the user, at worst, while something runs. */
async function longestBlock(run: () => Promise<unknown>): Promise<number> {
  // A message is sent back and forth, each arrival being a task of its own, so a long gap between
  // two means that something else held the thread. Arrivals at 0, 1 and 9 ms give 8. Nested timers
  // would not do, as browsers stretch them to at least 4 ms, which is as much as the limit below.
  const { port1, port2 } = new MessageChannel()
  let longest = 0
  let last = performance.now()
  port1.onmessage = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
    port2.postMessage(undefined)
  }
  // Sent before the work starts, so that its first synchronous stretch already delays an arrival.
  port2.postMessage(undefined)
  await run()
  port1.close()
  return longest
}

function fillState(): void {
  // The same 200 ids are used on all 100 pages, so a markup is identified only together with its
  // page.
  const ids = Array.from({ length: MARKUPS }, (_, index) => crypto.randomUUID() + index)
  const pages = Array.from({ length: PAGES }, (_, index) => [
    `page${index}`,
    Object.fromEntries(ids.map((id) => [id, markup(id)])),
  ])
  setWholeState(setDocumentAnnotations(store.getState(), keyOf(''), Object.fromEntries(pages)))
}

function changeMarkups(count: number): void {
  const page = getPageAnnotationMap(store.getState(), keyOf('page50')) ?? {}
  const [id = ''] = Object.keys(page)
  // Changes the first markup of one page again and again, each time with a new object, while the
  // other 99 pages have no reason to change.
  for (let i = 0; i < count; i++) storeDispatch('benchMarkupSet', 'page50', markup(id, i))
}

describe('store', () => {
  figure('markups changed among 100 pages of 200', {
    unit: 'a second',
    limit: 10_000,
    measure() {
      fillState()
      // 1,000 changes in t milliseconds are 1,000,000 / t a second: 50 ms make 20,000.
      return 1_000_000 / timeOf(() => changeMarkups(1000))
    },
  })

  figure('pages that a change of one markup makes anew', {
    unit: 'records',
    limit: 1,
    measure() {
      fillState()
      const pagesNow = () =>
        Array.from({ length: PAGES }, (_, i) => getPageAnnotationMap(store.getState(), keyOf(`page${i}`)))
      const before = pagesNow()
      changeMarkups(1)
      // Compares by identity: a page counts if its map is another object than before, even with
      // equal content. One is the least possible, as the changed page needs a new map.
      return pagesNow().filter((page, index) => page !== before[index]).length
    },
  })

  figure('saving one changed markup', {
    unit: 'ms',
    limit: 20,
    measure: () =>
      withSavedState(async (persistor) => {
        const times: number[] = []
        for (let i = 0; i < 5; i++) {
          changeMarkups(1)
          const start = performance.now()
          // The whole state was written before the first round, so each flush has only the latest
          // change to save.
          await persistor.flush()
          times.push(performance.now() - start)
        }
        return Math.min(...times)
      }),
  })

  figure('page blocked while a stroke is saved among 2,000 of its page', {
    unit: 'ms',
    limit: 4,
    measure: () =>
      withSavedState(async (persistor) => {
        // The crowd of strokes is drawn and saved before anything is measured.
        for (let i = 0; i < 2000; i++) drawStroke(i)
        await persistor.flush()
        const times: number[] = []
        for (let i = 0; i < 20; i++) {
          drawStroke(2000 + i)
          // The stroke is already in the store, so only the saving is watched. `flush` is handed
          // over without its object and therefore must not rely on `this`.
          times.push(await longestBlock(persistor.flush))
        }
        return Math.min(...times)
      }),
  })

  figure('loading the saved state of 20,000 markups', {
    unit: 'ms',
    limit: 500,
    measure: () =>
      withSavedState(async (_persistor, database) => {
        // Done before the clock starts, so the time covers only a second persistor that loads from
        // the same database.
        await joinChanges(database)
        const start = performance.now()
        const next = createPersistor(store, database)
        await next.start()
        const time = performance.now() - start
        next.stop()
        return time
      }),
  })
})

/** Runs with a filled state that a database of its own holds. */
async function withSavedState<T>(
  use: (persistor: Persistor, database: KeyValueStore<unknown>) => Promise<T>,
): Promise<T> {
  fillState()
  // A name of its own for each run, so that starting the persistor finds nothing saved by an
  // earlier one.
  const name = `bench-${Math.random()}`
  const database = createKeyValueStore(name)
  const persistor = createPersistor(store, database)
  await persistor.start()
  // Writes the filled state before the measurement gets its turn, otherwise the first flush there
  // would include all 20,000 markups.
  await persistor.flush()
  const result = await use(persistor, database)
  // Stopped before the database is deleted, so that it doesn't go on saving to it.
  persistor.stop()
  indexedDB.deleteDatabase(name)
  return result
}
