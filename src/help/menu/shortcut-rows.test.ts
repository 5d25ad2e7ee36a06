import { expect, test } from 'vitest'
import { shortcutRows } from './shortcut-rows'

const find = (category: Parameters<typeof shortcutRows>[0], title: string) =>
  shortcutRows(category).find((row) => row.title === title)

test('keys stand as they are pressed: with a wheel or a drag, only what is held', () => {
  expect(find('tools', 'Polygon')?.keys).toEqual(['shift', 'p'])
  expect(find('documentNavigation', 'Scroll')).toMatchObject({ keys: [], action: 'mouse wheel' })
  expect(find('viewportControls', 'Zoom in/out')?.keys).toEqual(['ctrl'])
  expect(find('annotations', 'Deselect')).toMatchObject({ keys: ['alt'], action: 'click' })
  expect(find('annotations', 'Move left / right / up / down')?.keys).toEqual(['←', '→', '↑', '↓'])
  expect(find('tools', 'Signature')).toBeUndefined()
  expect(find('annotations', 'Hide')?.keys).toEqual(['ctrl', 'shift', 'h'])
})
