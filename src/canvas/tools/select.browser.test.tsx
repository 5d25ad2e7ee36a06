import type { ComponentProps } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import type { ToolId } from '@/annotations/tool-catalogue'
import { rectCenter } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import type { PageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canvasHistoryBookUndo } from '@/documents/annotations/history'
import { getPageSelection } from '@/documents/annotations/selection'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import { onSamplePage as at, sampleBox as box, SAMPLE_PAGE, SampleToolPage } from './sample-tool-page'

type Point = readonly [x: number, y: number]

const initialState = getState()
beforeEach(async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
})

const Page = (props: ComponentProps<typeof SampleToolPage>) => (
  <div style={{ width: 800, height: 800 }}>
    <SampleToolPage {...props} />
  </div>
)

/** Three boxes in a row, each 100 wide, and a locked one below them */
function open(toolId: ToolId = 'select') {
  const boxes = [
    box('a', [50, 600, 150, 700]),
    box('b', [200, 600, 300, 700], { fill: '#FFD84D', fillOpacity: 1 }),
    box('c', [350, 600, 450, 700]),
    box('locked', [200, 500, 300, 550], { isLocked: true }),
  ]
  setWholeState(setPageAnnotations(getState(), SAMPLE_PAGE, Object.fromEntries(boxes.map((one) => [one.id, one]))))
  return mount(<Page toolId={toolId} />)
}

const markupsOf = (key: PageKey) => Object.values(getPageAnnotationMap(getState(), key) ?? {})
const selected = () => [...(getPageSelection(getState(), SAMPLE_PAGE) ?? [])].sort().join()

interface DragOptions {
  readonly modifiers?: ('ctrl' | 'shift' | 'alt')[]
  readonly duration?: number
}

async function drag(path: readonly [Point, ...Point[]], { modifiers = [], duration = 400 }: DragOptions = {}) {
  const start = performance.now() - duration
  for (const [index, point] of path.entries()) {
    const time = start + (index * duration) / path.length
    await realInput.mouse(index === 0 ? 'down' : 'move', at(point), { modifiers, time })
  }
  await realInput.mouse('up', at(path.at(-1) ?? path[0]), { modifiers, time: start + duration })
  await new Promise((resolve) => setTimeout(resolve, 30))
}

test.each<[string, ToolId, readonly [Point, ...Point[]], DragOptions, string]>([
  [
    'a rectangle selects all that it touches',
    'select',
    [
      [100, 750],
      [160, 700],
      [250, 520],
    ],
    {},
    'a,b',
  ],
  [
    'a rectangle may begin beside the page',
    'select',
    [
      [-50, 750],
      [60, 700],
      [250, 520],
    ],
    {},
    'a,b',
  ],
  [
    'a lasso selects what it crosses',
    'lassoSelect',
    [
      [100, 650],
      [250, 650],
      [250, 580],
      [100, 580],
    ],
    {},
    'a,b',
  ],
  [
    'with Ctrl, it draws a lasso',
    'select',
    [
      [100, 750],
      [400, 750],
      [400, 690],
      [390, 740],
    ],
    { modifiers: ['ctrl'] },
    'c',
  ],
  [
    'a lasso inside a filled shape selects it',
    'lassoSelect',
    [
      [240, 640],
      [260, 640],
      [260, 660],
    ],
    {},
    'b',
  ],
  [
    'a drag that is too short in time selects nothing',
    'select',
    [
      [100, 750],
      [400, 520],
    ],
    { duration: 0 },
    '',
  ],
  [
    'a slow click selects once',
    'select',
    [
      [51, 650],
      [52, 650],
    ],
    { modifiers: ['shift'] },
    'a',
  ],
])('%s', async (_, toolId, path, options, expected) => {
  open(toolId)
  await drag(path, options)
  expect(selected()).toBe(expected)
})

test('a click beside the page leaves nothing selected', async () => {
  open()
  await userEvent.keyboard('{Control>}a{/Control}')
  await drag([[-50, 400]], { duration: 50 })
  expect(selected()).toBe('')
})

test('Ctrl+A selects all markups of the page but those that are locked', async () => {
  open()
  await userEvent.keyboard('{Control>}a{/Control}')
  expect(selected()).toBe('a,b,c')
})

test('what is pasted lands at the pointer, on the page that has come under it since it moved', async () => {
  const next = { ...SAMPLE_PAGE, pageId: 'next', page: 2 }
  const dimensions = pageDimensionsFromCrop([0, 800, 600, 0], 0)
  setDocumentPages(
    SAMPLE_PAGE.documentId,
    [SAMPLE_PAGE.pageId, next.pageId].map((id, index) => ({ id, index, dimensions })),
  )
  const draw = open()
  await drag([[51, 650]], { duration: 50 })
  await realInput.mouse('move', at([200, 300]))
  const clipboard = { clipboardData: new DataTransfer(), bubbles: true }
  document.body.dispatchEvent(new ClipboardEvent('copy', clipboard))
  draw(<Page key="next" toolId="select" pageId={next} pageIndex={1} />)
  document.body.dispatchEvent(new ClipboardEvent('paste', clipboard))
  await vi.waitFor(() => expect(markupsOf(next)).toHaveLength(1))
  const box = annotationsBoundingBox(markupsOf(next))
  expect(box && rectCenter(box)).toMatchObject({ x: expect.closeTo(200, 0), y: expect.closeTo(300, 0) })
})

test('markups are copied also after a value was typed or chosen for them, but not from below a question', async () => {
  const { documentId, pageId: id } = SAMPLE_PAGE
  setDocumentPages(documentId, [{ id, index: 0, dimensions: pageDimensionsFromCrop([0, 800, 600, 0], 0) }])
  open()
  await drag([[51, 650]], { duration: 50 })
  const colors = document.createElement('div')
  colors.innerHTML = '<input><button></button>'
  colors.role = 'dialog'
  document.body.append(colors)
  const field = find('[role="dialog"] input')
  const copy = () => {
    const clipboardData = new DataTransfer()
    field.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
    return clipboardData.types
  }
  field.focus()
  expect(copy()).toEqual([])
  find('[role="dialog"] button').focus()
  expect(copy()).toEqual(['text/html'])
  // Below a question, nothing would be seen of what is cut or pasted.
  colors.dataset.overlay = ''
  colors.dataset.state = 'open'
  expect(copy()).toEqual([])
  colors.remove()
})

test('the eraser takes again what Undo has brought back', async () => {
  open('eraser')
  const rub = async () => {
    await drag([
      [100, 650],
      [50, 650],
    ])
    await vi.waitFor(() => expect(markupsOf(SAMPLE_PAGE)).toHaveLength(3))
  }
  await rub()
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markupsOf(SAMPLE_PAGE)).toHaveLength(4)
  await rub()
})
