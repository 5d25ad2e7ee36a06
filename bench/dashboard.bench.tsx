/*
 * Times the dashboard with 5,000 documents in the store: its first appearance, typing, filtering,
 * sorting, bulk changes and scrolling. `withDocuments` fills the store and shows the screen, then
 * runs a measurement on it. Changes are handed to `timeToShow` as functions, so that each one
 * starts under the clock, and scrolling is judged by `measureFrames` instead. The figures share
 * one global store, which is why the documents are reset at the start of each round.
 */
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { updateLayoutSizeAction } from '@/account/settings-changes'
import { HistoryRouter } from '@/core/navigation/browser-history'
import { dispatch, getState } from '@/core/store/access'
import { DashboardPage } from '@/dashboard/dashboard-page'
import { makeDocuments } from '@/dashboard/sample-documents'
import { selectDocumentFilterAction, setDocumentSortAction } from '@/documents/store/document-filters'
import { DOCUMENT_SORT_OPTIONS } from '@/documents/store/document-sorting'
import {
  addDocuments,
  changeDocuments,
  documentsSlice,
  getDocumentEntries,
  markDocumentsDeleted,
} from '@/documents/store/documents-slice'
import { DOCUMENT_FILTERS, tagFilter } from '@/documents/store/filter-kinds'
import { figure } from './figure'
import { measureFrames } from './frames'
import { nextFrame, untilPainted, withScreen } from './screen'

const COUNT = 5000

const dashboard = (
  <HistoryRouter>
    <div style={{ position: 'fixed', inset: 0 }}>
      <DashboardPage />
    </div>
  </HistoryRouter>
)

/**
 * The order matters: the store is filled before the screen is made, and the measurement starts
 * only after the first painting. Neither making the documents nor the first drawing ends up in its
 * result.
 */
async function withDocuments(measure: () => Promise<number>): Promise<number> {
  await page.viewport(1440, 900)
  documentsSlice.resetToInitialState()
  addDocuments(Object.values(makeDocuments(COUNT)))
  return withScreen(dashboard, async () => {
    await untilPainted()
    return measure()
  })
}

/** Until the change can be seen; the middle one of some */
async function timeToShow(...changes: readonly (() => unknown)[]): Promise<number> {
  const times: number[] = []
  for (const change of changes) {
    // Whatever the previous change still has to draw is finished here, outside the clock.
    await untilPainted()
    const start = performance.now()
    change()
    // A task of its own follows the one that draws.
    await nextFrame()
    await new Promise((resolve) => setTimeout(resolve))
    times.push(performance.now() - start)
  }
  // Logged before the sorting below, which works in place and would lose the order of the changes.
  console.log(times.map((time) => time.toFixed(0)).join(' '))
  // Five times give the one at index 2, three the one at index 1. Without changes the answer is 0.
  return times.sort((a, b) => a - b)[times.length >> 1] ?? 0
}

/**
 * Goes through the setter of the prototype because React puts its own on the field to follow the
 * value. Set directly, the text would count as known already and React would ignore the event.
 */
function type(text: string): void {
  const field = document.querySelector<HTMLInputElement>('[aria-label="Search documents"]')
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
  field?.dispatchEvent(new Event('input', { bubbles: true }))
}

async function scrollThrough(): Promise<number> {
  const list = document.querySelector('[role=listbox]')
  const { perSecond, work } = await measureFrames(async () => {
    // 120 steps of 700 pixels ask for 84,000 pixels of scrolling in all, one step to a frame.
    for (let frame = 0; frame < 120; frame++) {
      if (list) list.scrollTop += 700
      await nextFrame()
    }
  })
  console.log(`${perSecond} frames, ${work.toFixed(1)} ms of work each`)
  return perSecond
}

/**
 * The first ids in the order of the store's keys.
 */
const ids = (count: number) => Object.keys(getDocumentEntries(getState())).slice(0, count)

describe('5,000 documents with 200 tags', () => {
  figure('the list appears', {
    unit: 'ms',
    limit: 300,
    async measure() {
      // A first round fills the store and shows the screen once. The clock starts after it, so the
      // figure covers showing a list whose documents are there already, with its code having run
      // before.
      await withDocuments(async () => 0)
      const start = performance.now()
      return withScreen(dashboard, async () => {
        // Looks once a frame, so the result is rounded up to the frame in which the first option
        // is found.
        while (!document.querySelector('[role=option]')) await nextFrame()
        return performance.now() - start
      })
    },
  })
  figure('a letter is typed', {
    unit: 'ms',
    limit: 50,
    measure: () =>
      withDocuments(() => timeToShow(...['p', 'pl', 'pla', 'plan', 'plan 1'].map((text) => () => type(text)))),
  })
  figure('another filter is chosen', {
    unit: 'ms',
    limit: 50,
    measure: () =>
      withDocuments(() => {
        const { cloud, sharedByMe, googledrive, all } = DOCUMENT_FILTERS
        // Each filter differs from the one before it, so no step chooses what is chosen already.
        const filters = [cloud, sharedByMe, tagFilter('Tag 7'), googledrive, all]
        return timeToShow(...filters.map((filter) => () => selectDocumentFilterAction(filter)))
      }),
  })
  figure('another order is chosen', {
    unit: 'ms',
    limit: 50,
    measure: () =>
      withDocuments(() => {
        const { nameAsc, nameDesc, createdAsc, authorAsc, locationAsc } = DOCUMENT_SORT_OPTIONS
        const orders = [nameAsc, createdAsc, nameDesc, authorAsc, locationAsc]
        return timeToShow(...orders.map((order) => () => setDocumentSortAction(order)))
      }),
  })
  figure('500 documents are tagged', {
    unit: 'ms',
    limit: 50,
    // The same 500 documents get another tag each time, so every step really changes them. Picking
    // the ids and building the changes happens inside the function and is timed too.
    measure: () =>
      withDocuments(() =>
        timeToShow(
          ...['a', 'b', 'c'].map(
            (tag) => () => changeDocuments(Object.fromEntries(ids(500).map((id) => [id, { tags: [tag] }]))),
          ),
        ),
      ),
  })
  figure('500 documents are deleted', {
    unit: 'ms',
    limit: 50,
    // Each step takes another range by position: from 500, `ids(1000).slice(500)` leaves places
    // 500 to 999. The ids are looked up when the step runs, not when the list of steps is made.
    measure: () =>
      withDocuments(() =>
        timeToShow(
          ...[0, 500, 1000].map((from) => () => markDocumentsDeleted(ids(from + 500).slice(from), Date.now())),
        ),
      ),
  })
  for (const [layout, name] of [
    ['list_lg', 'rows'],
    ['grid_sm', 'tiles'],
  ] as const) {
    figure(`frames while ${name} scroll by`, {
      unit: 'a second',
      limit: 55,
      async measure() {
        // The layout is set before the screen is made, so switching it does not disturb the frames
        // that are counted.
        await dispatch(updateLayoutSizeAction(layout))
        return withDocuments(scrollThrough)
      },
    })
  }
})
