/*
 * Times how long menus and the properties panel take to reach the screen on a page with 2,000
 * markups. A run fills the store with markups, selection and page size, mounts the shared screen,
 * and then opens and closes the same thing five times. Clicks are real DOM events, and the clock
 * stops only after a frame containing the awaited element has been painted.
 */
import { useState } from 'react'
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { CanvasContextMenuRoot, useCanvasContextMenu } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { SAMPLE_PAGE, SampleToolPage } from '@/canvas/tools/sample-tool-page'
import { translationMatrix } from '@/core/geometry/matrices'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { SelectionMenu } from '@/document-screen/selection/menu/selection-menu'
import { PropertiesPanel } from '@/document-screen/selection/properties-panel'
import { SelectionDataProvider } from '@/document-screen/selection/selection-data'
import { ToolEditor } from '@/document-screen/tool-properties/tool-editor'
import { setPageAnnotations } from '@/documents/annotations/collection'
import { setPageSelection } from '@/documents/annotations/selection'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { figure } from './figure'
import { nextFrame, untilPainted, withScreen } from './screen'

const samples = SAMPLE_GROUPS.flatMap((group) => group.samples).map((sample) => sample.annotation)
const markups = Array.from({ length: 2000 }, (_, index): AnnotationRecord => {
  const sample = samples[index % samples.length] as AnnotationRecord
  // Offsets stay within 0 to 499 across and 100 to 699 up, inside the page of 600 by 800 set
  // below; index 1 gets (419, 429).
  const place = translationMatrix((index * 7919) % 500, 100 + ((index * 104_729) % 600))
  return { ...sample, id: `markup${index}`, matrix: place, userId: 'guest', isLocked: false }
})

/**
 * A component of its own, because the hook has to be called below CanvasContextMenuRoot; the menu
 * may be undefined there, hence the optional access.
 */
function Page() {
  const menu = useCanvasContextMenu()
  return <SampleToolPage toolId="select" openContextMenu={menu?.open} closeContextMenu={menu?.close} />
}

/** All properties of what is selected, or else of a tool that has many */
function Panel() {
  // The content exists only while this is true, so each opening mounts it anew and the time
  // includes that mount.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <button id="panel" type="button" onClick={() => setIsOpen(!isOpen)} />
      {isOpen && (
        <PropertiesPanel>
          <ToolEditor toolId="area" documentKey={SAMPLE_PAGE} isExpanded />
        </PropertiesPanel>
      )}
    </>
  )
}

const screen = (
  <CanvasContextMenuRoot>
    <div style={{ width: 660, height: 940 }}>
      <Page />
    </div>
    <SelectionDataProvider documentKey={SAMPLE_PAGE} canMarkup>
      <SelectionMenu />
      <Panel />
    </SelectionDataProvider>
  </CanvasContextMenuRoot>
)

const closeMenu = async () => {
  const menu = document.querySelector('[role=menu]')
  // The event must bubble, since React listens at its root and not on the menu element. Without a
  // menu nothing is sent and only the wait remains.
  menu?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  await untilPainted()
}

async function withSelection(selectedCount: number, measure: () => Promise<number>): Promise<number> {
  await page.viewport(1000, 950)
  const map = Object.fromEntries(markups.map((markup) => [markup.id, markup]))
  // A count of 0 gives an empty selection, and markups.length selects the whole page.
  const ids = markups.slice(0, selectedCount).map(({ id }) => id)
  // Read from the inside out: the markups enter the state first, then the selection that refers to
  // their ids, and the store gets both in one change.
  setWholeState(setPageSelection(setPageAnnotations(getState(), SAMPLE_PAGE, map), SAMPLE_PAGE, ids))
  const dimensions = pageDimensionsFromCrop([0, 800, 600, 0], 0)
  setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0, dimensions }])
  return withScreen(screen, async () => {
    // The first rendering of the page is over before the clock of the measurement starts.
    await untilPainted()
    return measure()
  })
}

/** The first task after a frame runs when that has been painted. */
async function paintedWith(selector: string) {
  // At least one frame is awaited even if the element is already there, because the message below
  // has to be posted from within a frame. The loop ends only on a match, so the selector must
  // follow changes to roles and labels.
  do await nextFrame()
  while (!document.querySelector(selector))
  // A message arrives as a task, after the frame's rendering; a promise would resolve before the
  // paint, and a timer could add a delay of its own.
  const { port1, port2 } = new MessageChannel()
  await new Promise((resolve) => {
    port1.onmessage = resolve
    port2.postMessage(null)
  })
}

/** From the right click until the menu has been painted, the best of some: the others were disturbed. */
const openMenu = (name: string, selectedCount: number) =>
  withSelection(selectedCount, async () => {
    const target = document.querySelector('[data-playground]')
    const corner = target?.getBoundingClientRect() ?? new DOMRect()
    // With a selection the click goes 300 pixels into the page, without one 3 pixels from its
    // corner. The menu that opens there must carry the name the caller passed, as the wait depends
    // on it.
    const at = selectedCount > 0 ? 300 : 3
    const times: number[] = []
    for (let i = 0; i < 5; i++) {
      await nextFrame()
      const start = performance.now()
      // Moves one pixel to the right in each round, for example from 3 to 7, so no two clicks hit
      // the same spot.
      const place = { clientX: corner.x + at + i, clientY: corner.y + at }
      target?.dispatchEvent(new MouseEvent('contextmenu', { ...place, button: 2, bubbles: true, cancelable: true }))
      await paintedWith(`[role=menu][aria-label="${name}"]`)
      times.push(performance.now() - start)
      await closeMenu()
    }
    return Math.min(...times)
  })

const openPanel = (selectedCount: number) =>
  withSelection(selectedCount, async () => {
    const times: number[] = []
    for (let i = 0; i < 5; i++) {
      await nextFrame()
      const start = performance.now()
      document.getElementById('panel')?.click()
      // Waiting for a slider inside the panel, not for the panel alone, makes the time cover its
      // controls.
      await paintedWith('[data-properties-panel] [role=slider]')
      times.push(performance.now() - start)
      // The same button closes the panel again; the wait after it lets the next round start from a
      // closed one.
      document.getElementById('panel')?.click()
      await untilPainted()
    }
    return Math.min(...times)
  })

describe('menus of a page with 2,000 markups, from the click to the screen', () => {
  figure('the menu of the page opens', {
    unit: 'ms',
    limit: 50,
    measure: () => openMenu('Page context menu', 0),
  })
  figure('the menu of the selection opens, with all selected', {
    unit: 'ms',
    limit: 50,
    measure: () => openMenu('Selection context menu', markups.length),
  })
  figure('the properties of a tool open', { unit: 'ms', limit: 50, measure: () => openPanel(0) })
  figure('the properties of the selection open, with all selected', {
    unit: 'ms',
    limit: 50,
    measure: () => openPanel(markups.length),
  })
})
