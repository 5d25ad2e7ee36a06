import { expect, test } from 'vitest'
import { CancelledError, NetworkRequestError } from '@/core/errors'
import { isFileUnreadable, toOpenFailure } from './open-failure'

test.each([
  ['not_pdf', new Error('not_pdf'), true],
  ['a password', new Error('passwordRequired'), true],
  ['no connection', new NetworkRequestError('FAILED_TO_FETCH'), false],
  ['no memory', new Error('memory'), false],
])('%s: is the file to blame?', (_name, cause, isBlamed) => {
  const failure = toOpenFailure(cause)
  expect(isFileUnreadable(failure)).toBe(isBlamed)
  // Its screen has told the user, and whoever waits hears that.
  expect(isFileUnreadable(new CancelledError('CANCELLED_X', 'handled').withCause(failure))).toBe(isBlamed)
})
