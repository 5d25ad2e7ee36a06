import { expect, test, vi } from 'vitest'
import { find, mount } from '../mount'
import { realInput } from '../real-input'
import { DragAndDrop, type DragAndDropProps } from './drag-and-drop'

function open(props: DragAndDropProps = {}) {
  const heard = { onStart: vi.fn(), onMove: vi.fn(), onStop: vi.fn() }
  mount(
    <DragAndDrop id="grip" style={{ width: 200, height: 100 }} {...heard} {...props}>
      <input style={{ marginTop: 50 }} />
    </DragAndDrop>,
  )
  return heard
}

const moves = (spy: ReturnType<typeof vi.fn>) =>
  spy.mock.calls.map(([moved, step]) => [moved.x, moved.y, step.x, step.y])

test('a drag tells how far the pointer went, also beside the element', async () => {
  const { onStart, onMove, onStop } = open()
  await realInput.mouse('down', [20, 20])
  expect([onStart.mock.calls.length, find('#grip').dataset.dragging]).toEqual([1, 'true'])
  await realInput.mouse('move', [30, 25])
  await realInput.mouse('move', [300, 25])
  await realInput.mouse('up', [300, 25])
  expect(moves(onMove)).toEqual([
    [10, 5, 10, 5],
    [280, 5, 270, 0],
  ])
  expect(onStop).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: 'pointerup' }), { x: 280, y: 5 })
  expect(find('#grip').dataset.dragging).toBeUndefined()
})

test.each<[string, DragAndDropProps, number, number]>([
  ['moved a little', { lazyStart: true }, 6, 0],
  ['moved further', { lazyStart: true }, 7, 1],
  ['held', { lazyStart: 20 }, 0, 1],
  ['disabled', { disabled: true }, 50, 0],
])('a lazy drag that is %s', async (_name, props, distance, starts) => {
  const { onStart, onStop } = open(props)
  await realInput.mouse('down', [20, 20])
  await realInput.mouse('move', [20 + distance, 20])
  await new Promise((resolve) => setTimeout(resolve, 40))
  await realInput.mouse('up', [20 + distance, 20])
  expect([onStart.mock.calls.length, onStop.mock.calls.length]).toEqual([starts, props.disabled ? 0 : 1])
})

test.each<[string, DragAndDropProps, number]>([
  ['opens a menu and drags nothing', {}, 0],
  ['drags where every button does', { anyButton: true }, 1],
])('the right button %s', async (_name, props, starts) => {
  const { onStart } = open(props)
  await realInput.mouse('down', [20, 20], { button: 'right' })
  await realInput.mouse('move', [60, 20], { button: 'right' })
  await realInput.mouse('up', [60, 20], { button: 'right' })
  expect(onStart).toHaveBeenCalledTimes(starts)
})

test('a press in a text field selects text, and a second finger changes nothing', async () => {
  const { onStart, onMove, onStop } = open()
  await realInput.click([40, 60])
  expect(onStart).not.toHaveBeenCalled()
  await realInput.touch('start', [20, 20])
  await realInput.touch('start', [20, 20], [100, 20])
  await realInput.touch('move', [20, 20], [150, 20])
  expect([onStart.mock.calls.length, onMove.mock.calls.length, onStop.mock.calls.length]).toEqual([1, 0, 0])
  await realInput.touch('end')
})

test('a finger that has rested drags, and scrolls nothing, also where something lies over the list', async () => {
  const onStop = vi.fn()
  mount(
    <>
      <div id="list" className="h-50 w-50 overflow-y-auto bg-white will-change-scroll">
        <DragAndDrop lazyStart={20} onStop={onStop} className="h-500" />
      </div>
      <div className="pointer-events-none fixed inset-0 z-10">
        <div className="pointer-events-auto absolute top-100 size-5 touch-none" />
      </div>
    </>,
  )
  await new Promise((resolve) => setTimeout(resolve, 100))
  await realInput.touch('start', [50, 150])
  await vi.waitFor(() => expect(document.querySelector('[data-dragging]')).not.toBeNull())
  for (const y of [130, 110, 90, 70]) await realInput.touch('move', [50, y])
  await realInput.touch('end')
  await vi.waitFor(() => expect(onStop).toHaveBeenCalledOnce())
  expect([onStop.mock.calls[0]?.[0].type, find('#list').scrollTop]).toEqual(['pointerup', 0])
})
