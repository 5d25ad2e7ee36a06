import { expect, it } from 'vitest'
import { applyChanges, findChanges, parseChanges } from './merge-changes'

it('keeps a text that was written in two tabs in the box of its own words', () => {
  const base = { id: 'text', content: 'two lines', bounds: { left: 0, bottom: 36 }, stroke: 'red' }
  const shorter = { ...base, content: 'one', bounds: { left: 0, bottom: 18 }, stroke: 'blue' }
  const asHigh = { ...base, content: 'new words' }
  const stored = applyChanges(findChanges(base, shorter) ?? { value: base }, structuredClone(base))
  expect(applyChanges(findChanges(base, asHigh) ?? { value: base }, stored)).toEqual({ ...asHigh, stroke: 'blue' })
})

it('leaves out what a text can’t hold: the change would count as damaged, with all that came with it', () => {
  const base = { id: 'a', pageKey: { pageId: 'p' } }
  const ours = { id: 'a', pageKey: { pageId: 'q', toString: () => 'q' } }
  const text = JSON.stringify(findChanges(base, ours))
  expect(applyChanges(parseChanges(text) ?? { gone: true }, structuredClone(base))).toEqual({
    id: 'a',
    pageKey: { pageId: 'q' },
  })
})
