/*
 * Drops files on a sample page with the image tool in hand and checks what becomes of them. The
 * files come in made-up drag events, while the tool and the store are the real ones. Placing a
 * picture is asynchronous, so the tests wait for the annotation before they look at its place or
 * selection.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageSelection } from '@/documents/annotations/selection'
import { find, mount } from '@/ui/kit/mount'
import { selectCurrentTool, setCurrentTool } from '../toolbox/current-tool'
import { SAMPLE_PAGE, SampleToolPage } from './sample-tool-page'

const initialState = getState()
beforeEach(async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
  dispatch(setCurrentTool('image'))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="image" />
    </div>,
  )
})

const pictures = () => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})

async function drawPicture(): Promise<File> {
  // A real PNG of 40 by 20 pixels, since the picture has to be decoded on its way to the page.
  const canvas = new OffscreenCanvas(40, 20)
  canvas.getContext('2d')?.fillRect(0, 0, 40, 20)
  return new File([await canvas.convertToBlob()], 'wall.png', { type: 'image/png' })
}

/** Answers whether the browser would still do something of its own. */
function drop(file: File, type = 'drop'): boolean {
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(file)
  // Without cancelable, preventDefault would have no effect and drop() would answer true every
  // time.
  const options = { bubbles: true, cancelable: true, clientX: 300, clientY: 200, dataTransfer }
  return find('[data-playground]').dispatchEvent(new DragEvent(type, options))
}

test('a dropped picture lies where it was let go, once', async () => {
  const file = await drawPicture()
  // False means that the page has claimed the drag; a browser lets files be dropped only where
  // that happens.
  expect(drop(file, 'dragover')).toBe(false)
  await vi.waitFor(() => expect(document.querySelector('[stroke="#5AE284"]')).not.toBeNull())
  drop(file)
  await vi.waitFor(() => expect(pictures()).toHaveLength(1))
  const { type, bounds } = pictures()[0] ?? {}
  // The pointer's 300 in the window is 200 on this page, and the middle of the picture must lie
  // there.
  expect([type, bounds && (bounds.left + bounds.right) / 2]).toEqual(['image', 200])
  expect(document.querySelector('[stroke="#5AE284"]')).toBeNull()
})

test.each([true, false])(
  'a picture is selected, unless somebody has taken a pen before it came: %s',
  async (hasPen) => {
    drop(await drawPicture())
    // The pen is taken right after the drop, while the picture is still being turned into an
    // annotation.
    if (hasPen) dispatch(setCurrentTool('ink'))
    await vi.waitFor(() => expect(pictures()).toHaveLength(1))
    // Gives a selection that comes after saving the time to appear, so that its absence means
    // something.
    await new Promise((resolve) => setTimeout(resolve))
    expect(getPageSelection(getState(), SAMPLE_PAGE) ?? []).toHaveLength(hasPen ? 0 : 1)
  },
)

test('a dropped PDF opens as a document of its own; anything else is left alone', () => {
  const opened = vi.fn()
  window.addEventListener('openFileInCanvas', ({ detail }) => opened(detail.name), { once: true })
  drop(new File(['%PDF-1.7'], 'plan.pdf', { type: 'application/pdf' }))
  // True: nobody prevented the default, so the browser may deal with the text file itself.
  expect(drop(new File(['a'], 'a.txt', { type: 'text/plain' }))).toBe(true)
  expect([opened.mock.calls, pictures(), selectCurrentTool(getState())]).toEqual([[['plan.pdf']], [], 'image'])
})
