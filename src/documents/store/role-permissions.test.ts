import { expect, test, vi } from 'vitest'
import { can, type DocumentAction } from './role-permissions'

test.each([
  ['document/markup', 'collaborator', true],
  ['document/pages/add', 'collaborator', false],
  ['document/delete', 'admin', false],
  ['document/markup', 'reader', false],
  ['document/layers/add', undefined, false],
] satisfies [DocumentAction, string | undefined, boolean][])('%s as %s: %s', (action, role, isAllowed) => {
  expect(can(action, role)).toBe(isAllowed)
})

test('nobody may do what the table does not know', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  expect(can('toString' as DocumentAction, 'owner')).toBe(false)
  expect(warn).toHaveBeenCalledExactlyOnceWith('Unknown can action', 'toString', 'owner')
  warn.mockRestore()
})
