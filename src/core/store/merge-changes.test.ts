import { expect, it } from 'vitest'
import { applyChanges, findChanges } from './merge-changes'

it('keeps a text that was written in two tabs in the box of its own words', () => {
  const base = { id: 'text', content: 'two lines', bounds: { left: 0, bottom: 36 }, stroke: 'red' }
  const shorter = { ...base, content: 'one', bounds: { left: 0, bottom: 18 }, stroke: 'blue' }
  const asHigh = { ...base, content: 'new words' }
  const stored = applyChanges(findChanges(base, shorter) ?? { value: base }, structuredClone(base))
  expect(applyChanges(findChanges(base, asHigh) ?? { value: base }, stored)).toEqual({ ...asHigh, stroke: 'blue' })
})
