/*
 * Measures two things beside 2,000 rectangles: how soon a tool is in hand, and how smoothly a
 * toolbar is dragged. Each measurement runs inside onPage, which opens a one-page document, waits
 * for its svg and passes on a fill function, so the measurement itself decides when the page
 * becomes crowded. The markups go straight into the global store, while keys, clicks and drags
 * arrive as input events.
 */
import { describe } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { normalizeAnnotation } from '@/annotations/records'
import { selectCurrentTool } from '@/canvas/toolbox/current-tool'
import { setFavoriteToolbarVisible } from '@/canvas/toolbox/toolbar-visibility'
import { pointsToPath } from '@/core/geometry/path-commands'
import { rectCorners } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { pageKeyOf } from '@/core/values/document-keys'
import { DocumentPage } from '@/document-screen/frame/document-page'
import { setPageAnnotations } from '@/documents/annotations/collection'
import { keepFile } from '@/documents/opening/sample-document'
import { addDocument } from '@/documents/store/documents-slice'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { realInput } from '@/ui/kit/real-input'
import { figure } from './figure'
import { lateFrames } from './frames'
import { nextFrame, untilPainted, withScreen } from './screen'

const documentId = 'toolbar'

/**
 * Asks before the first wait, then once a frame. There is no time limit, so a condition that never
 * holds keeps the caller waiting.
 */
async function until(isReady: () => boolean): Promise<void> {
  while (!isReady()) await nextFrame()
}

function crowd() {
  const markups = Array.from({ length: 2000 }, (_, index) => {
    // 50 columns, 4 apart, and 40 rows, 7 apart. Index 1999 lands in column 49 and row 39, at left
    // 196 and top 273; with a size of 3 by 5, no two rectangles touch.
    const [left, top] = [(index % 50) * 4, Math.floor(index / 50) * 7]
    const geometry = pointsToPath(rectCorners({ left, top, right: left + 3, bottom: top + 5 }), true)
    return normalizeAnnotation({ type: 'rectangle', id: `${index}`, userId: 'guest', geometry })
  })
  return Object.fromEntries(markups.map((markup) => [markup.id, markup]))
}

/** From a press to the end of the frame that shows the tool in hand */
async function change(type: 'keydown' | 'click', act: () => Promise<void>, toolId: string): Promise<number> {
  // The listener must be in place before act runs, or the event would pass unseen and the promise
  // would never resolve.
  const isShown = new Promise<number>((resolve) => {
    const begin = () => {
      const start = performance.now()
      requestAnimationFrame(() => {
        // A frame callback runs before the browser lays out and paints. The message posted from it
        // is handled as a later task, so the time includes that work.
        const { port1, port2 } = new MessageChannel()
        port2.onmessage = () => resolve(performance.now() - start)
        port1.postMessage(null)
      })
    }
    // Capturing on the window comes before the handlers further down the page, so their work is
    // timed as well.
    window.addEventListener(type, begin, { capture: true, once: true })
  })
  await act()
  const time = await isShown
  if (selectCurrentTool(getState()) !== toolId) throw new Error(`${toolId} is not in hand`)
  return time
}

async function changeTools(): Promise<number> {
  const times: number[] = []
  const ellipse = page.getByRole('button', { name: 'Enable Ellipse Tool' })
  // Each step asks for a tool other than the one in hand, so all 30 times belong to real changes.
  for (let round = 0; round < 10; round++) {
    times.push(await change('keydown', () => userEvent.keyboard('r'), 'rectangle'))
    times.push(await change('click', () => ellipse.click(), 'ellipse'))
    times.push(await change('keydown', () => userEvent.keyboard('p'), 'ink'))
  }
  // With 30 times this is index 15, the upper of the two middle values.
  return times.toSorted((a, b) => a - b)[times.length >> 1] ?? 0
}

/** An open document of one page, empty at first */
async function onPage(measure: (fill: () => Promise<void>) => Promise<number>): Promise<number> {
  await page.viewport(1400, 900)
  await keepFile(documentId, [{}])
  addDocument({ id: documentId, title: '', role: 'owner' })
  const screen = (
    <div style={{ position: 'fixed', inset: 0 }}>
      <DocumentPage documentKey={{ documentId }} onOpenDocumentError={console.error} />
    </div>
  )
  return withScreen(screen, async () => {
    await until(() => document.querySelector('[data-page] svg') !== null)
    return measure(async () => {
      const [first] = getDocumentPages(documentId)(getState())
      if (first) setWholeState(setPageAnnotations(getState(), pageKeyOf({ documentId }, first), crowd()))
      // The store is filled at once, but the measurement may go on only when the markups are
      // drawn.
      await until(() => document.querySelectorAll('[data-page] svg path').length >= 2000)
      await untilPainted()
    })
  })
}

describe('toolbars', () => {
  figure('a tool is in hand after its key or click, beside 2,000 markups', {
    unit: 'ms',
    // One frame, which may just have begun
    limit: 2 * 16.7,
    measure: () =>
      onPage(async (fill) => {
        await untilPainted()
        // This run is only logged; the figure is the second run, on the crowded page.
        console.log(`on an empty page: ${await changeTools()} ms`)
        await fill()
        return changeTools()
      }),
  })

  figure('frames that are late while a toolbar is dragged over 2,000 markups', {
    unit: 'percent',
    limit: 3,
    measure: () =>
      onPage(async (fill) => {
        dispatch(setFavoriteToolbarVisible(true))
        await fill()
        await until(() => document.querySelector('[data-toolbar-handle]') !== null)
        return lateFrames(async () => {
          const { x = 0, y = 0 } = document.querySelector('[data-toolbar-handle]')?.getBoundingClientRect() ?? {}
          await realInput.mouse('down', [x + 9, y + 9])
          // The pointer goes left from 900 to 610 in 30 moves, jumps back to 900 and does it once
          // more.
          for (let frame = 0; frame < 60; frame++) await realInput.mouse('move', [900 - (frame % 30) * 10, 450])
          await realInput.mouse('move', [x, y])
          await realInput.mouse('up', [x, y])
        })
      }),
  })
})
