import { afterEach, expect, test, vi } from 'vitest'
import {
  BadInputError,
  deserializeError,
  errorDataContexts,
  HttpError,
  IndexedDbError,
  isMemoryError,
  isSerializedError,
  MemoryError,
  matchError,
  NetworkRequestError,
  NotFoundError,
  QuilloryError,
  type SerializedError,
  serializeError,
  setErrorReporter,
  UnexpectedError,
} from './errors'

afterEach(() => setErrorReporter(undefined))

const overTheWire = (error: unknown) => {
  const record = serializeError(error)
  return deserializeError(structuredClone(record) as SerializedError)
}

test('comes back from a worker as what it was', () => {
  const sent = new IndexedDbError('INDEXED_DB_FULL', 'No space left').withData({ key: 7 }).withCause(new Error('quota'))
  const received = overTheWire(sent)
  expect(IndexedDbError.is(received)).toBe(true)
  expect(NotFoundError.is(received)).toBe(false)
  expect(received).toMatchObject({
    uniqueCode: 'INDEXED_DB_FULL',
    message: 'No space left',
    data: { key: 7 },
    stack: sent.stack,
    cause: { message: 'quota' },
  })

  const http = overTheWire(new HttpError(404, 'Not Found', { why: 'gone' }, { call: 'a' }))
  expect(http).toMatchObject({ status: 404, body: { why: 'gone' }, name: 'HTTP_Not Found', code: 'HTTP' })
  expect((http as HttpError).data).toEqual({ body: { why: 'gone' }, status: 404, statusText: 'Not Found', call: 'a' })
  expect(overTheWire(new NetworkRequestError('FAILED_TO_FETCH'))).toMatchObject({ networkErrorType: 'FAILED_TO_FETCH' })
  expect(overTheWire(new UnexpectedError('Odd'))).toMatchObject({ message: 'Odd', mustCaptureInSentry: true })
})

test('carries what was thrown without being one of ours', () => {
  expect(serializeError('plain text')).toEqual({ isError: true, name: 'Unknown', message: 'plain text' })
  expect(overTheWire('plain text')).toMatchObject({ name: 'Unknown', message: 'plain text' })
  expect(serializeError(undefined)).toBeUndefined()
  expect(serializeError(new TypeError())).toMatchObject({ name: 'TypeError', message: '<<no error.message>>' })
  expect(isSerializedError({ isError: false })).toBe(true)
  expect(isSerializedError(null)).toBe(false)
})

test.each([
  [new MemoryError('MEMORY_OOM', 'Out of memory'), true],
  [new UnexpectedError('Odd'), false],
  ['a text that a library has thrown', false],
])('whether %s means that there is no memory left: %s', (error, isMemory) => {
  expect([error, serializeError(error), overTheWire(error)].map(isMemoryError)).toEqual([isMemory, isMemory, isMemory])
})

test('refuses records that it does not know', () => {
  const record = { isError: true, isQuilloryError: true, name: 'X', message: 'x', code: 'constructor' } as const
  expect(() => deserializeError(record)).toThrow('Unknown QuilloryError code "constructor" while deserializing.')
  expect(() => deserializeError({ a: 1 } as unknown as SerializedError)).toThrow(
    'Unknown error type while deserializing: {"a":1}',
  )
})

test('a successful status is no HTTP error', () => {
  expect(() => new HttpError(204, 'No Content', '')).toThrow('HTTPError should not be instantiated from a 2xx request.')
  expect(new HttpError(404, undefined, '').name).toBe('HTTP_???')
})

test.each([
  ['TypeError: Failed to fetch', 'FAILED_TO_FETCH'],
  ['Load failed', 'FAILED_TO_FETCH'],
  ['NetworkError when attempting to fetch resource', 'NETWORK_ERROR'],
  ['failed to fetch', undefined],
])('takes "%s" for a network failure: %s', (message, type) => {
  expect(NetworkRequestError.tryFrom(new Error(message))?.networkErrorType).toBe(type)
})

test('picks the most exact handler', () => {
  const error = new NotFoundError('NOT_FOUND_PAGE', 'No such page')
  const handlers = { NOT_FOUND: () => 'code', '*': () => 'any' }
  expect(matchError(error, { ...handlers, NOT_FOUND_PAGE: () => 'unique' })).toBe('unique')
  expect(matchError(error, handlers)).toBe('code')
  expect(matchError('text', handlers)).toBe('any')
  expect(() => matchError(error, {})).toThrow('Unhandled QuilloryError variant.')
  expect(() => matchError('text', {})).toThrow('Expected QuilloryError variant but instead found text')
})

test('gathers the data of the whole chain of causes', () => {
  const cause = new BadInputError('BAD_INPUT_X', 'x').withData({ inner: 1 })
  const error = new UnexpectedError('outer').withData({ outer: 1 }).withCause(new Error('between', { cause }))
  expect(errorDataContexts(error)).toEqual({ 'errorData 0': { outer: 1 }, 'errorData 2': { inner: 1 } })
  const circle = new Error('circle')
  circle.cause = circle
  expect(errorDataContexts(circle)).toEqual({})
  expect(new UnexpectedError('x').withCause('a text').cause).toMatchObject({ data: { cause: 'a text' } })
})

test('assertions report, and only some of them throw', () => {
  const report = vi.fn(() => {
    throw new Error('the reporter fails, too')
  })
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  setErrorReporter(report)
  UnexpectedError.assertSentry(false, 'Only reported', { a: 1 })
  UnexpectedError.assertHasKey({}, 'id')
  expect(report).toHaveBeenCalledTimes(2)
  expect(report).toHaveBeenLastCalledWith(expect.objectContaining({ message: 'Object is missing key "id".' }))
  expect(() => UnexpectedError.assert(0, 'Thrown')).toThrow('Thrown')
  expect(new NotFoundError('A', 'a').captureInSentry()).toBeInstanceOf(QuilloryError)
  expect(report).toHaveBeenCalledTimes(3)
  log.mockRestore()
})
