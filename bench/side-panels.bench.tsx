/*
 * Measures how panels beside a document cope with thousands of pages, markups, bookmarks or search
 * results. The measurements fill the global store or open a sample document, show a panel and
 * watch the page's elements to learn when the content is there. Late frames are counted only after
 * that, when painting has calmed down, while the opening of thumbnails is timed from before they
 * are mounted. Several measurements use the same document id, so each sets up the pages it needs
 * anew.
 */
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { normalizeAnnotation } from '@/annotations/records'
import { pointsToPath } from '@/core/geometry/path-commands'
import { rectCorners } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { pageKeyOf } from '@/core/values/document-keys'
import { recordsById } from '@/core/values/records'
import { BookmarksPanel } from '@/document-screen/bookmarks/bookmarks-panel'
import { DocumentPage } from '@/document-screen/frame/document-page'
import { PagesPanel } from '@/document-screen/pages/pages-panel'
import { canvasPanelLayoutStore } from '@/document-screen/panels/panel-layout'
import { openBesidePages } from '@/document-screen/sample-screen'
import { SearchPanel } from '@/document-screen/search/search-panel'
import { setPageAnnotations } from '@/documents/annotations/collection'
import { keepFile, pageWithText } from '@/documents/opening/sample-document'
import { setDocumentBookmarks } from '@/documents/store/bookmarks'
import { addDocument } from '@/documents/store/documents-slice'
import { getDocumentPages, setDocumentPages } from '@/documents/store/pages-slice'
import { realInput } from '@/ui/kit/real-input'
import { figure } from './figure'
import { lateFrames } from './frames'
import { nextFrame, untilPainted, withScreen } from './screen'

const documentKey = { documentId: 'panels' }

async function until(isReady: () => boolean): Promise<void> {
  // Looks once a frame and has no time limit of its own, so the condition must be one that the
  // screen will reach.
  while (!isReady()) await nextFrame()
}

function setPages(count: number) {
  const dimensions = pageDimensionsFromCrop([0, 300, 200, 0], 0)
  // Ids follow the index from 0, and the markups and bookmarks below refer to pages by these same
  // ids.
  const pages = Array.from({ length: count }, (_, index) => ({ id: `page ${index}`, index, documentKey, dimensions }))
  addDocument({ id: documentKey.documentId, title: '', role: 'owner' })
  setDocumentPages(documentKey.documentId, pages)
}

/** 2,000 markups for a page */
function crowd() {
  const markups = Array.from({ length: 2000 }, (_, index) => {
    // Lays the markups out in 50 columns and 40 rows: number 123 is at left 23 * 4 = 92 and top 2
    // * 7 = 14. The last ends at 199 by 278, within the page of 200 by 300, and none overlap.
    const [left, top] = [(index % 50) * 4, Math.floor(index / 50) * 7]
    const geometry = pointsToPath(rectCorners({ left, top, right: left + 3, bottom: top + 5 }), true)
    return normalizeAnnotation({ type: 'rectangle', id: `${index}`, userId: 'guest', geometry })
  })
  return Object.fromEntries(markups.map((markup) => [markup.id, markup]))
}

async function openingTime(count: number): Promise<number> {
  setPages(count)
  const times: number[] = []
  const panel = (
    <div style={{ width: 340, height: 800 }}>
      <PagesPanel documentKey={documentKey} />
    </div>
  )
  for (let i = 0; i < 10; i++) {
    // The clock starts before the panel is mounted, so the time includes rendering it and the
    // frame that withScreen waits for.
    const start = performance.now()
    await withScreen(panel, async () => {
      while (!document.querySelector('[data-page-index]')) await nextFrame()
      times.push(performance.now() - start)
      // Lets the remaining thumbnails settle, so that their work doesn't run into the next round.
      await untilPainted()
    })
  }
  // Other work on the machine can only add time, so the shortest of the ten rounds is the least
  // disturbed.
  return Math.min(...times)
}

describe('panels beside the pages', () => {
  figure('2,000 thumbnails open, against 50', {
    unit: 'times',
    limit: 1.2,
    // A ratio depends less on the speed of the machine than a time does: 60 ms against 50 ms would
    // be 1.2. The two run one after the other, as both replace the pages of the same document.
    measure: async () => (await openingTime(2000)) / (await openingTime(50)),
  })

  figure('frames that are late while thumbnails with 2,000 markups change their size', {
    unit: 'percent',
    limit: 3,
    async measure() {
      await page.viewport(1000, 950)
      setPages(100)
      // Has to name the first page made by setPages: its id counts from 0, its page number from 1.
      const pageKey = { ...documentKey, pageId: 'page 0', page: 1 }
      setWholeState(setPageAnnotations(getState(), pageKey, crowd()))
      const panel = (
        <div id="panel" style={{ width: 340, height: 800 }}>
          <PagesPanel documentKey={documentKey} />
        </div>
      )
      return withScreen(panel, async () => {
        // The markups have to be drawn before the width changes, or the frames would measure their
        // first drawing instead.
        await until(() => document.querySelectorAll('#panel svg path').length >= 2000)
        await untilPainted()
        return lateFrames(async () => {
          for (let frame = 0; frame < 60; frame++) {
            const element = document.getElementById('panel')
            // Set on the element directly, so that no render of the surrounding component is
            // added. The width grows from 340 to 398 pixels and jumps back after 30 frames, which
            // makes for one large change among the small ones.
            if (element) element.style.width = `${340 + (frame % 30) * 2}px`
            await nextFrame()
          }
        })
      })
    },
  })

  figure('frames that are late while the edge of a panel is dragged beside 2,000 markups', {
    unit: 'percent',
    limit: 3,
    async measure() {
      await page.viewport(1400, 900)
      const documentId = 'edge'
      await keepFile(documentId, [{}])
      addDocument({ id: documentId, title: '', role: 'owner' })
      // The panel is opened in the layout store before the screen is mounted, so the screen starts
      // with it and has an edge to drag.
      canvasPanelLayoutStore.openPanel({ slot: 'left', panelId: 'layers', pinned: true })
      const screen = (
        <div style={{ position: 'fixed', inset: 0 }}>
          <DocumentPage documentKey={{ documentId }} onOpenDocumentError={console.error} />
        </div>
      )
      return withScreen(screen, async () => {
        await until(() => document.querySelector('[data-page] svg') !== null)
        // The page's key is known only once the document has opened. The markups are therefore
        // added after the first drawing, followed by a second wait until they are drawn too.
        const [first] = getDocumentPages(documentId)(getState())
        if (first) setWholeState(setPageAnnotations(getState(), pageKeyOf({ documentId }, first), crowd()))
        await until(() => document.querySelectorAll('[data-page] svg path').length >= 2000)
        await untilPainted()
        return lateFrames(async () => {
          const edge = document.querySelector('[data-slot-resize-handle]')?.getBoundingClientRect()
          // Two pixels inside the handle, to be on it and not on its border. The height of 450 is
          // the middle of the window.
          const x = (edge?.left ?? 0) + 2
          await realInput.mouse('down', [x, 450])
          // The edge goes up to 145 pixels to the right, jumps back and does so again. Each move
          // is awaited, so the input sets the pace here and not the frames.
          for (let frame = 0; frame < 60; frame++) await realInput.mouse('move', [x + (frame % 30) * 5, 450])
          await realInput.mouse('up', [x, 450])
        })
      })
    },
  })

  figure('frames that are late while 5,000 bookmarks scroll', {
    unit: 'percent',
    limit: 3,
    async measure() {
      await page.viewport(1000, 950)
      setPages(100)
      // A flat list, as no bookmark has a parent, with 50 bookmarks for each of the 100 pages.
      const bookmarks = Array.from({ length: 5000 }, (_, index) => ({
        ...{ id: `${index}`, documentId: documentKey.documentId, title: `Section ${index}`, index, parent: null },
        ...{ pageId: `page ${index % 100}`, fitMode: 'full' as const },
      }))
      setDocumentBookmarks(documentKey.documentId, recordsById(bookmarks))
      const panel = (
        <div style={{ width: 340, height: 800 }}>
          <BookmarksPanel documentKey={documentKey} />
        </div>
      )
      return withScreen(panel, async () => {
        await untilPainted()
        const list = document.querySelector('[role=tree]')
        return lateFrames(async () => {
          for (let frame = 0; frame < 60; frame++) {
            // Sixty steps of 60 pixels scroll through 3,600 pixels, so new rows keep coming into
            // view.
            list?.scrollBy(0, 60)
            await nextFrame()
          }
        })
      })
    },
  })

  figure('a word on page 1 of 2,000 is listed after its last letter', {
    unit: 'ms',
    limit: 300,
    async measure() {
      await openBesidePages(
        Array.from({ length: 2000 }, (_, index) => pageWithText(`Wall ${index + 1}`)),
        (key) => <SearchPanel documentKey={key} />,
      )
      await untilPainted()
      const field = page.getByRole('textbox', { name: 'Keyword search' })
      await field.fill('Wal')
      // The shorter word has to be found first. Its mark then stays distinct from that of the full
      // word, and the time covers the last letter alone.
      while (document.querySelector('mark')?.textContent !== 'Wal') await nextFrame()
      // The listener is attached before the letter is typed and notes the time of the input event
      // itself, which leaves out how long the test driver takes to type.
      const isTyped = new Promise<number>((resolve) =>
        field.element().addEventListener('input', () => resolve(performance.now()), { once: true }),
      )
      await field.fill('Wall')
      const start = await isTyped
      // The first mark reads `Wall` only when the new result is on the page, as the earlier one
      // reads `Wal`.
      while (document.querySelector('mark')?.textContent !== 'Wall') await nextFrame()
      return performance.now() - start
    },
  })
})
