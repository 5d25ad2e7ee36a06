import { expect, test } from 'vitest'
import { validateInviteeEmail } from '../member-invites/invite-by-email'
import { canAssignRole, getAssignableRoles } from './roles'

test.each([
  [undefined, [], []],
  ['Member', ['Member'], []],
  ['Administrator', ['Administrator', 'Member'], ['Member', 'Administrator']],
  ['AccountOwner', ['AccountOwner', 'Administrator', 'Member'], ['Member', 'Administrator', 'AccountOwner']],
] as const)('%s gives no more than they have', (own, given, changeable) => {
  expect(getAssignableRoles(own)).toEqual(given)
  const all = ['Member', 'Administrator', 'AccountOwner'] as const
  expect(all.filter((role) => canAssignRole(own, role))).toEqual(changeable)
})

test.each([
  ['', 'Email is required'],
  ['tove', 'tove is not a valid email address'],
  ['ada@a.example', 'ada@a.example is already a member'],
  ['tove@a.example', ''],
])('the address "%s" says "%s"', (text, message) => {
  expect(validateInviteeEmail(text, [{ email: 'ada@a.example' }])).toBe(message)
})
