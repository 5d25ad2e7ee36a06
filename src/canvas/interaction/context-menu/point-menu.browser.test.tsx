import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { DropdownMenu } from '@/ui/kit/menu'
import { mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { PointMenu } from './point-menu'

test.each([
  ['left', 'goes on to an entry, chooses nothing, and wants no menu', 20, [0, 1]],
  ['right', 'goes on to an entry, chooses what is there', 20, [1, 0]],
  ['right', 'only trembles, chooses nothing', 1, [0, 0]],
] as const)('the %s press that has opened a menu, and %s', async (button, _, distance, expected) => {
  const [onSelect, onClose] = [vi.fn(), vi.fn()]
  document.addEventListener('contextmenu', (event) => event.preventDefault(), { once: true })
  await realInput.mouse('down', [100, 100], { button })
  mount(
    <PointMenu at={{ left: 100, top: 100 }} label="Menu" onClose={onClose}>
      <DropdownMenu.Item onSelect={onSelect}>Delete</DropdownMenu.Item>
    </PointMenu>,
  )
  const place = () => page.getByText('Delete').element().getBoundingClientRect()
  await vi.waitFor(() => expect(place().y).toBeGreaterThan(0))
  const entry = [place().x + distance, place().y + 1] as const
  await realInput.mouse('move', entry, { button })
  const closed = onClose.mock.calls.length
  await realInput.mouse('up', entry, { button })
  expect([onSelect.mock.calls.length, closed]).toEqual(expected)
})

test('the finger that has opened a menu by resting may tremble; when it moves on, it wants none', async () => {
  document.body.style.touchAction = 'none'
  const onClose = vi.fn()
  await realInput.touch('start', [100, 100])
  mount(
    <PointMenu at={{ left: 100, top: 100 }} label="Menu" onClose={onClose}>
      {null}
    </PointMenu>,
  )
  await realInput.touch('move', [107, 104])
  const trembled = onClose.mock.calls.length
  await realInput.touch('move', [100, 140])
  await realInput.touch('end')
  document.body.style.touchAction = ''
  expect([trembled, onClose.mock.calls.length > 0]).toEqual([0, true])
})

test('a press that is told as a move, since the release of the right click was missed, chooses an entry', async () => {
  const [onSelect, onClose] = [vi.fn(), vi.fn()]
  mount(
    <PointMenu at={{ left: 100, top: 100 }} label="Menu" onClose={onClose}>
      <DropdownMenu.Item onSelect={onSelect}>Delete</DropdownMenu.Item>
    </PointMenu>,
  )
  const entry = await vi.waitFor(() => page.getByText('Delete').element())
  const at = { bubbles: true, clientX: 150, clientY: 150 }
  entry.dispatchEvent(new PointerEvent('pointermove', { ...at, buttons: 1 }))
  const closed = onClose.mock.calls.length
  entry.dispatchEvent(new PointerEvent('pointerup', at))
  expect([onSelect.mock.calls.length, closed]).toEqual([1, 0])
})
