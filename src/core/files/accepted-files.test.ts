import { expect, test } from 'vitest'
import { describeAccept, isAcceptedFile } from './accepted-files'

test.each([
  ['.png', { name: 'a.PNG', type: 'image/png' }, true],
  ['.png', { type: 'image/png' }, true],
  ['.jpeg', { name: 'a.jpg', type: 'image/jpeg' }, true],
  ['image/*', { name: 'a.tif', type: '' }, true],
  ['application/pdf', { name: 'plan.pdf', type: '' }, true],
  ['application/pdf', { name: 'plan', type: '' }, false],
  ['application/pdf', { name: 'notes.txt', type: 'text/plain' }, false],
  ['.png,.csv', { name: 'a.pdf', type: 'application/pdf' }, false],
  ['', { name: 'anything', type: '' }, true],
])('an input for "%s" and %o: %s', (accept, file, isAccepted) => {
  expect(isAcceptedFile(accept, file)).toBe(isAccepted)
})

test('what is accepted can be said', () => {
  expect(describeAccept('application/pdf, .png,image/*')).toBe('PDF, PNG, any image')
})
