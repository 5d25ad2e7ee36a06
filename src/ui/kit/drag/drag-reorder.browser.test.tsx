import { createRef, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { find, mount, nextFrame } from '../mount'
import { realInput } from '../real-input'
import { DragReorder } from './drag-reorder'
import { useReorderedList } from './use-reordered-list'

let remove: (name: string) => void

function Letters({ onOrder }: { readonly onOrder: (order: readonly string[]) => void }) {
  const [letters, setLetters] = useState<readonly string[]>(['a', 'b', 'c', 'd'])
  remove = (name) => setLetters((all) => all.filter((letter) => letter !== name))
  const [order, handlers] = useReorderedList(letters, (next) => {
    setLetters(next)
    onOrder(next)
  })
  return (
    <DragReorder id="letters" style={{ display: 'flex', height: 100, overflow: 'auto' }} {...handlers}>
      {order.map((letter) => (
        <DragReorder.Item key={letter} value={letter} component="div" axis="x">
          <DragReorder.Grip id={letter} style={{ width: 60, height: 40 }}>
            {letter}
          </DragReorder.Grip>
        </DragReorder.Item>
      ))}
    </DragReorder>
  )
}

const shown = () => find('#letters').textContent

function open() {
  const onOrder = vi.fn()
  mount(<Letters onOrder={onOrder} />)
  return onOrder
}

async function dragFirstOverThird() {
  await realInput.mouse('down', [30, 20])
  await realInput.mouse('move', [90, 20])
  await realInput.mouse('move', [150, 20])
  await vi.waitFor(() => expect(shown()).toBe('bcad'))
}

test('an item goes where it is dragged, and its owner hears of it once', async () => {
  const onOrder = open()
  const onClick = vi.fn()
  find('#a').addEventListener('click', onClick)
  await dragFirstOverThird()
  expect(onOrder).not.toHaveBeenCalled()
  await realInput.mouse('up', [150, 20])
  await vi.waitFor(() => expect(onOrder.mock.calls).toEqual([[['b', 'c', 'a', 'd']]]))
  expect([shown(), find('#a').getBoundingClientRect().x]).toEqual(['bcad', 120])
  expect(onClick).not.toHaveBeenCalled()
  await realInput.click([150, 20], { to: [152, 20] })
  await vi.waitFor(() => expect(onClick).toHaveBeenCalledOnce())
})

test.each<[string, () => unknown, string]>([
  ['Escape', () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true })), 'abcd'],
  ['a lost pointer', () => document.dispatchEvent(new PointerEvent('pointercancel', { pointerId: 1 })), 'abcd'],
  ['deleting the item', () => remove('a'), 'bcd'],
])('%s brings back the order', async (_name, end, order) => {
  const onOrder = open()
  await dragFirstOverThird()
  end()
  await vi.waitFor(() => expect(shown()).toBe(order))
  await realInput.mouse('move', [200, 20])
  await realInput.mouse('up', [200, 20])
  await nextFrame()
  expect([shown(), onOrder.mock.calls.length]).toEqual([order, 0])
})

test('a finger that moves at once scrolls; one that rests drags', async () => {
  open()
  const isHeld = () => document.querySelector('[data-dragged]') !== null
  await realInput.touch('start', [30, 20])
  await realInput.touch('move', [60, 20])
  await nextFrame()
  expect(isHeld()).toBe(false)
  await realInput.touch('end')
  await realInput.touch('start', [30, 20])
  await vi.waitFor(() => expect(isHeld()).toBe(true))
  await realInput.touch('move', [90, 20])
  await realInput.touch('move', [150, 20])
  await vi.waitFor(() => expect(shown()).toBe('bcad'))
  await realInput.touch('end')
})

test('a list scrolls no farther than it goes, wherever something is dragged', async () => {
  const scroller = createRef<HTMLDivElement>()
  mount(
    <div ref={scroller} style={{ width: 100, height: 100, overflow: 'auto' }}>
      <DragReorder scroller={scroller} style={{ transform: 'translate(0)' }}>
        <DragReorder.Item value="a" component="div">
          <DragReorder.Grip style={{ width: 60, height: 40 }} />
        </DragReorder.Item>
      </DragReorder>
    </div>,
  )
  await realInput.mouse('down', [30, 20])
  for (const x of [60, 150, 200, 250]) {
    await realInput.mouse('move', [x, 20])
    await nextFrame()
  }
  expect(scroller.current?.scrollLeft).toBe(0)
  // In another order, rows may be higher or wider.
  scroller.current?.append(Object.assign(document.createElement('div'), { style: 'width: 120px; height: 1px' }))
  for (const x of [251, 250, 251, 250]) {
    await realInput.mouse('move', [x, 20])
    await nextFrame()
  }
  expect(scroller.current?.scrollLeft).toBe(20)
  await realInput.mouse('up', [250, 20])
})
