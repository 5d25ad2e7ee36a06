import { expect, it } from 'vitest'
import { findPickerTools } from './picker-tools'

const found = (search: string) =>
  findPickerTools(search)
    .map(({ name, tools }) => `${name}: ${tools.map((tool) => tool.name + (tool.displayOnly ? '*' : '')).join(' ')}`)
    .join('; ')

it.each([
  ['pen', 'Free-form: ink; Shape: polygon'],
  ['sqare', 'Shape: rectangle'],
  [
    'Review',
    'Free-form: highlighter tape; Review: textHighlight textUnderline textSquiggly textStrike textCleaner* redaction*',
  ],
  ['line', 'Review: textUnderline; Shape: line arrow polyLine polygon; Insert: hyperlink'],
  ['zzz', ''],
])('finds tools for "%s" by their names and by other words, and forgives mistakes', (search, tools) => {
  expect(found(search)).toBe(tools)
})

it('offers every tool that a toolbar can hold, in the order of the toolbar', () => {
  expect(found('')).toContain('length perimeter polyLength area volume')
  expect(found('')).toContain('Free-form: ink highlighter tape eraser')
  expect(found('')).toMatch(/^Select: lassoSelect laserPointer\*/)
})
