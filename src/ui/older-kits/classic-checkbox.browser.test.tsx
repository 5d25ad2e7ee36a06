/*
 * Checks in a browser that the classic checkbox and switch leave their state to the caller, and
 * how progress is drawn at its upper end.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { find, mount } from '../kit/mount'
import { ClassicCheckbox } from './classic-checkbox'
import { ClassicProgressArc, ClassicProgressBar } from './classic-progress'

test('a box tells the opposite of its value and keeps none; an inert one says nothing', async () => {
  const onValueChange = vi.fn()
  const draw = mount(<ClassicCheckbox value onValueChange={onValueChange} />)
  await userEvent.click(find('label'))
  // The click reports `false`, yet the box stays checked, since `value` was not changed.
  expect([onValueChange.mock.calls, find<HTMLInputElement>('input').checked]).toEqual([[[false]], true])
  draw(<ClassicCheckbox.Switch inert value={false} onValueChange={onValueChange} />)
  await userEvent.click(find('label'))
  expect(onValueChange).toHaveBeenCalledOnce()
})

test('a full circle is drawn as well, and a bar knows when it is complete', () => {
  const draw = mount(<ClassicProgressBar max={4} value={4} success />)
  expect(find('.complete').style.transform).toBe('scaleX(1)')
  draw(
    <svg>
      <title>Progress</title>
      <ClassicProgressArc size={1} ratio={1} animationDuration={0} />
    </svg>,
  )
  // The sine of 0.9999 of a turn is about -0.00063, so the arc ends just left of its start, with
  // the large-arc flag set.
  expect(find('path').getAttribute('d')).toMatch(/^M0,-1 A1,1 0 1,1 -0\.0006/)
})
