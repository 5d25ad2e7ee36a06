import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { drag, find, mount } from '../mount'
import { Draggable } from './draggable'
import { Resizable } from './resizable'

test.each([
  ['mouse', 3, 0],
  ['mouse', 3.1, 1],
  ['touch', 6, 0],
  ['touch', 6.1, 1],
])('a %s that moves by %f px starts %i drags', (pointerType, distance, drags) => {
  const onDragStart = vi.fn()
  mount(<Draggable data-testid="box" onDragStart={onDragStart} />)
  drag(
    find('[data-testid=box]'),
    [
      [10, 10],
      [10 + distance, 10],
    ],
    pointerType,
  )
  expect(onDragStart).toHaveBeenCalledTimes(drags)
})

test('the click that ends a drag is no click, nor one for what lies around', async () => {
  const [onClick, onClickAround, onDragEnd] = [vi.fn(), vi.fn(), vi.fn()]
  mount(
    <button type="button" onClick={onClickAround}>
      <Draggable data-testid="box" onClick={onClick} onDragEnd={onDragEnd} />
    </button>,
  )
  const box = find('[data-testid=box]')
  drag(box, [
    [0, 0],
    [10, 0],
    [20, 5],
  ])
  box.click()
  expect(onDragEnd.mock.calls[0]?.[0]).toEqual({ x: 20, y: 5 })
  expect(onClick).not.toHaveBeenCalled()
  expect(onClickAround).not.toHaveBeenCalled()
  await vi.waitFor(() => {
    box.click()
    expect(onClick).toHaveBeenCalledOnce()
  })
})

function Content({ side, drawn }: { side: 'left' | 'right' | 'top' | 'bottom'; drawn: () => void }) {
  drawn()
  return <Resizable.Handle side={side} />
}

test.each([
  ['right', 50, { width: '250px' }],
  ['left', -50, { width: '250px' }],
  ['left', 50, { width: '150px' }],
  ['bottom', 20, { height: '120px' }],
  ['top', -20, { height: '120px' }],
] as const)('pulling the %s edge by %i px resizes the box without drawing it again', (side, by, size) => {
  const [onDimensionsChange, drawn] = [vi.fn(), vi.fn()]
  mount(
    <Resizable.Container style={{ width: 200, height: 100 }} onDimensionsChange={onDimensionsChange}>
      <Content side={side} drawn={drawn} />
    </Resizable.Container>,
  )
  const draws = drawn.mock.calls.length
  drag(find('[data-resizable-handle]'), [
    [0, 0],
    [5, 5],
    [by, by],
  ])
  expect(onDimensionsChange).toHaveBeenLastCalledWith(size)
  expect(find('[data-resizable]').style).toMatchObject(size)
  expect(drawn).toHaveBeenCalledTimes(draws)
})

test('arrow keys move an edge that has the focus', async () => {
  mount(
    <Resizable.Container style={{ width: 200, height: 100 }}>
      <Resizable.Handle side="left" />
    </Resizable.Container>,
  )
  find('[data-resizable-handle]').focus()
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{ArrowRight}{ArrowUp}')
  expect(find('[data-resizable]').style).toMatchObject({ width: '216px', height: '100px' })
})
