import { expect, test } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { editedValue } from './style-edits'

test('a caption without a look of its own is said to look as it is drawn', () => {
  const length = normalizeAnnotation({ type: 'polyLength', id: 'a', stroke: '#E11D2E', strokeWidth: 1 })
  expect(editedValue(length, 'caption', 'captionColor')).toBe('#E11D2E')
  expect(editedValue(length, 'caption', 'captionFontSize')).toBeGreaterThan(5)
  expect(editedValue({ ...length, captionFontSize: 20 }, 'caption', 'captionFontSize')).toBe(20)
})
