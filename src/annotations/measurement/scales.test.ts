import { expect, test } from 'vitest'
import {
  applyToNumber,
  formatScaleRatioLabel,
  getPresetScale,
  guessScaleTitle,
  PRESET_SCALES_BY_ID,
  presetToCalibration,
  revertToNumber,
  scaleFactor,
} from './scales'

test('presets have the ratio that their title promises', () => {
  expect(PRESET_SCALES_BY_ID.size).toBe(34)
  for (const { title, factor } of PRESET_SCALES_BY_ID.values()) {
    const [paper, world] = title.split(':').map(Number)
    if (paper && world) expect(factor, title).toBe(world / paper)
  }
  expect(getPresetScale('cf1028d7-6566-4033-96b5-e05240357d8d')?.factor).toBe(48)
  expect(presetToCalibration('cf1028d7-6566-4033-96b5-e05240357d8d', 0)).toEqual({
    fromValue: 0.25,
    fromUnit: 'in',
    toValue: 1,
    toUnit: 'ft',
    displayUnit: 'fractional_ft_in',
    precision: 0,
  })
})

test('scales lengths both ways', () => {
  const scale = {
    factor: scaleFactor({ fromValue: 1, fromUnit: 'mm', toValue: 0.1, toUnit: 'm' }),
    unit: 'mm',
  } as const
  expect(applyToNumber(scale, 72)).toBeCloseTo(2540, 9)
  expect(revertToNumber(scale, 2540)).toBeCloseTo(72, 9)
})

test('names a calibration by its ratio and author', () => {
  expect(guessScaleTitle({ fromValue: 1, fromUnit: 'mm', toValue: 100, toUnit: 'mm' })).toBe('1 : 100')
  expect(guessScaleTitle({ fromValue: 2, fromUnit: 'mm', toValue: 1, toUnit: 'mm' })).toBe('2 : 1')
  const typed = { fromValue: '0.25', fromUnit: 'in', toValue: '1′', toUnit: 'fractional_ft_in' } as const
  expect(guessScaleTitle(typed, { email: 'ada@example.com' })).toBe('1 : 48 (ada@example.com)')
})

test.each([
  [100, 'mm', 0, '1:100'],
  [0.5, 'mm', 2, '2:1'],
  [48, 'fractional_ft_in', 0, '1″ = 4′'],
  [12, 'fractional_ft_in', 1, '1″ = 1′'],
  [8, 'fractional_in', 2, '1 1/2″ = 12″'],
  [0.5, 'fractional_in', 2, '1″ = 1/2″'],
  [0.3, 'fractional_in', 2, '3 1/4″ = 1″'],
  [128, 'fractional_ft_in', 0, '1″ = 10′-8″'],
  [undefined, 'mm', 0, undefined],
  // Files that name no unit
  [0.792, ' ' as 'mm', 2, undefined],
] as const)('labels the factor %d in %s at precision %d as %s', (factor, displayUnit, precision, label) => {
  expect(formatScaleRatioLabel({ factor, displayUnit, precision })).toBe(label)
})
