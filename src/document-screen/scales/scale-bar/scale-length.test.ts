import { expect, test } from 'vitest'
import { getPresetScale, METRIC_IDENTITY, PRESET_SCALES_API_LIST } from '@/annotations/measurement/scales'
import { niceScaleLength, scaleBarLength } from './scale-length'

test.each([
  [28.2, 20, 0],
  [50, 50, 0],
  [0.37, 0.2, 1],
  [0.0199, 0.01, 2],
  [1, 1, 0],
  [0, 1, 0],
])('below %d, the longest round length is %d', (length, value, precision) => {
  const nice = niceScaleLength(length)
  expect(nice).toEqual({ value: expect.closeTo(value, 9), precision })
})

test('the bar is as long on the screen as its length', () => {
  expect(scaleBarLength(METRIC_IDENTITY, 1)).toEqual({ text: '20 mm', width: expect.closeTo(56.69, 2) })
  const eighth = getPresetScale(PRESET_SCALES_API_LIST.find(({ title }) => title === '1/8″ = 1′')?.id)
  expect(eighth && scaleBarLength(eighth, 1)).toEqual({ text: '5 ft', width: expect.closeTo(45, 9) })
  expect(scaleBarLength(METRIC_IDENTITY, 0)).toBeUndefined()
})
