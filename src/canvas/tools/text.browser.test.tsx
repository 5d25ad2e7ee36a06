import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { AnnotationRecord } from '@/annotations/records'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { canvasHistoryBookUndo } from '@/documents/annotations/history'
import { getPageSelection } from '@/documents/annotations/selection'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { setCurrentTool } from '../toolbox/current-tool'
import { SAMPLE_PAGE, SampleToolPage } from './sample-tool-page'

type Point = readonly [x: number, y: number]

const initialState = getState()
beforeEach(async () => {
  await page.viewport(900, 820)
  setWholeState(initialState)
})

function open(turns = 0) {
  dispatch(setCurrentTool('text'))
  mount(
    <div style={{ width: 900, height: 800 }}>
      <SampleToolPage toolId="text" turns={turns} />
    </div>,
  )
}

const markups = (): AnnotationRecord[] => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})
const area = () => document.querySelector<HTMLTextAreaElement>('[data-text-annotation-input]')
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function click(at: Point) {
  await realInput.mouse('move', at)
  await realInput.mouse('down', at)
  await realInput.mouse('up', at)
  await wait(50)
}

test.each([0, 1, 2, 3])('a click writes a text where it was, upright on a page turned %s times', async (turns) => {
  open(turns)
  await click([400, 300])
  expect(document.activeElement).toBe(area())
  const { left, top, width, height } = area()?.getBoundingClientRect() ?? new DOMRect()
  expect(Math.hypot(left - 400, top - 300)).toBeLessThan(1.5)
  expect(width).toBeGreaterThan(height)
  await userEvent.keyboard('Hello')
  expect(find('[data-page] text').textContent).toBe('Hello')
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'text', content: 'Hello' }]))
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toEqual([markups()[0]?.id]))
  expect([area(), markups()[0]?.placeholder]).toEqual([null, undefined])
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markups()).toEqual([])
})
