import { expect, test } from 'vitest'
import { userInitials } from './avatar'

test.each([
  [{ fullName: 'mara van lind' }, 'ML'],
  [{ fullName: 'Mara' }, 'M'],
  [{ firstName: 'Tove', lastName: 'Aas', fullName: 'Someone Else' }, 'TA'],
  [{ fullName: '🦊 Weber' }, '🦊W'],
  [{}, ''],
])('%o', (names, initials) => {
  expect(userInitials(names)).toBe(initials)
})
