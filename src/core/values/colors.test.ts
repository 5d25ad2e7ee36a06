import { expect, test } from 'vitest'
import { argbToColor, argbToOpacity, colorToArgb } from './colors'

test('colours travel with their opacity', () => {
  expect(colorToArgb('#FF0000', 0.5)).toBe('80FF0000')
  expect(colorToArgb('#00ff00', 1)).toBe('ff00ff00')
  expect(colorToArgb('none', 0.3)).toBe('00000000')
  expect(colorToArgb('#FF0000', undefined)).toBeNull()
  expect(argbToColor('80FF0000')).toBe('#FF0000')
  expect(argbToOpacity('80FF0000')).toBeCloseTo(128 / 255, 9)
  expect(argbToColor('FF0000')).toBeNull()
  expect(argbToOpacity('')).toBe(0)
})
