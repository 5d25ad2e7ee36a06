import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { drag, find, mount, nextFrame } from '../mount'
import { ColorField } from './color-field'
import { ColorAlphaInput, ColorInput } from './color-inputs'
import { ColorPicker } from './color-picker-state'
import { ColorAlpha, ColorHue } from './color-sliders'
import { hexToHsv, hsvToHex } from './hsv'

interface PickerProps {
  start: string
  onColor?: (color: string, commit: boolean) => void
  onAlpha?: (alpha: number, commit: boolean) => void
}

function Picker({ start, onColor, onAlpha }: PickerProps) {
  const [color, setColor] = useState(start)
  const [alpha, setAlpha] = useState(0.5)
  return (
    <ColorPicker.Root
      value={color}
      alpha={alpha}
      onValueChange={(next, commit) => {
        setColor(next)
        onColor?.(next, commit)
      }}
      onAlphaChange={
        onAlpha &&
        ((next, commit) => {
          setAlpha(next)
          onAlpha(next, commit)
        })
      }
    >
      <div style={{ width: 100, height: 100 }}>
        <ColorField data-testid="field" />
      </div>
      <ColorHue />
      <ColorAlpha />
      <ColorInput />
      <ColorAlphaInput />
    </ColorPicker.Root>
  )
}

const field = () => find('[data-testid=field]')
const at = (x: number, y: number) => {
  const { left, top } = field().getBoundingClientRect()
  return [left + x, top + y] as const
}

test.each(['#e11d2e', '#00ff00', '#1a521d', '#808080', '#000000', '#ffffff'])('%s survives the conversion', (color) => {
  expect(hsvToHex(hexToHsv(color))).toBe(color)
})

test('a drag tells at most one live colour a frame and commits once', async () => {
  const onColor = vi.fn()
  mount(<Picker start="#ff0000" onColor={onColor} />)
  drag(field(), [at(10, 10), at(20, 10), at(30, 10), at(40, 50), at(50, 50)])
  expect(onColor.mock.calls).toEqual([['#804040', true]])
  await nextFrame()
  expect(onColor).toHaveBeenCalledOnce()
})

test('black keeps the hue that was chosen before', () => {
  const onColor = vi.fn()
  mount(<Picker start="#0000ff" onColor={onColor} />)
  drag(field(), [at(100, 0), at(80, 99), at(80, 150)])
  expect(onColor).toHaveBeenLastCalledWith('#000000', true)
  expect(field().style.background).toContain('rgb(0, 0, 255)')
  drag(field(), [at(80, 90), at(80, 50), at(100, 0)])
  expect(onColor).toHaveBeenLastCalledWith('#0000ff', true)
})

test('the hue of white can be set for what is picked next', async () => {
  const onColor = vi.fn()
  mount(<Picker start="#ffffff" onColor={onColor} />)
  find('[aria-label=Hue]').focus()
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}')
  expect(onColor.mock.calls).toEqual([['#ffffff', true]])
  expect(field().style.background).toContain('rgb(255, 42, 0)')
})

test.each([
  ['a colour without its "#"', '1A521D{Enter}', '#1a521d'],
  ['a colour cut short', '12{Tab}', '#ff0000'],
])('typing %s', async (_, typed, color) => {
  mount(<Picker start="#ff0000" />)
  const input = find<HTMLInputElement>('[name=color-input]')
  await userEvent.click(input)
  await userEvent.keyboard(`{Control>}a{/Control}${typed}`)
  expect(input.value).toBe(color)
})

test('the opacity is clamped, and hidden from owners that have none', async () => {
  const onAlpha = vi.fn()
  mount(<Picker start="#ff0000" onAlpha={onAlpha} />)
  const input = find<HTMLInputElement>('[name=alpha-input]')
  await userEvent.click(input)
  await userEvent.keyboard('{Control>}a{/Control}150x{Enter}')
  expect(onAlpha).toHaveBeenLastCalledWith(1, true)
  mount(<Picker start="#ff0000" />)
  expect(document.querySelectorAll('[name=alpha-input], [aria-label=Opacity]')).toHaveLength(2)
})
