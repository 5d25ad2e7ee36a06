/*
 * Measures how many frames a second a list of 10,000 rows reaches while scrolling, and how long a
 * dialog takes to open. Both screens are elements built once when the module loads; withScreen
 * shows one of them, and the measuring function then finds its parts in the document by selector.
 */
import '@/ui/style/global.css'
import { describe } from 'vitest'
import { Button } from '@/ui/kit/button/button'
import { Dialog, DialogContent } from '@/ui/kit/dialog/dialog'
import { Input } from '@/ui/kit/input/input'
import { VirtualizedList } from '@/ui/kit/list/virtualized-list'
import { figure } from './figure'
import { nextFrame, withScreen } from './screen'

function findOne(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(selector)
  if (!element) throw new Error(`Nothing matches ${selector}`)
  return element
}

const rows = Array.from({ length: 10_000 }, (_, index) => `Markup ${index + 1}`)
const longList = (
  <div style={{ width: 400, height: 800 }}>
    <VirtualizedList items={rows} estimateSize={() => 26}>
      {({ item }) => (
        <div className="border-fore-500 flex h-full items-center gap-4 border-b text-sm">
          <b>{item}</b>
          <span>Mara Lind</span>
          <span>18 Dec 2026</span>
        </div>
      )}
    </VirtualizedList>
  </div>
)

async function framesWhileScrolling(): Promise<number> {
  const viewport = findOne('[data-scroll-area-viewport]')
  const start = await nextFrame()
  let now = start
  let frames = 0
  // The loop ends with the first frame at or after two seconds, so the count is divided by the
  // time that really passed: 121 frames in 2,010 ms give 60.
  for (; now - start < 2000; frames++) {
    // At about 26 pixels a row, each step brings some 27 new rows. 120 steps cover 84,000 of
    // 260,000 pixels, so the end isn't reached at 60 frames a second.
    viewport.scrollTop += 700
    now = await nextFrame()
  }
  return Math.round((frames / (now - start)) * 1000)
}

const dialog = (
  <Dialog.Root>
    <Dialog.Trigger id="open">Open</Dialog.Trigger>
    <DialogContent size="md">
      <Dialog.Title>Set page scale</Dialog.Title>
      {rows.slice(0, 12).map((row) => (
        <div key={row} className="flex">
          <Input outline ghost aria-label={row} />
          <Button outline ghost>
            {row}
          </Button>
        </div>
      ))}
    </DialogContent>
  </Dialog.Root>
)

async function timeToOpen(): Promise<number> {
  const start = performance.now()
  findOne('#open').click()
  while (!document.querySelector('[role=dialog]')) await nextFrame()
  // The dialog is in the document now, but one more frame is counted for showing it.
  await nextFrame()
  return performance.now() - start
}

describe('component kit', () => {
  figure('frames while 10,000 rows scroll by', {
    unit: 'a second',
    limit: 60,
    measure: () => withScreen(longList, framesWhileScrolling),
  })
  figure('opening a dialog', { unit: 'ms', limit: 50, measure: () => withScreen(dialog, timeToOpen) })
})
