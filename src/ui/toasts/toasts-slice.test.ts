import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HttpError, setErrorReporter } from '@/core/errors'
import { tellSuccess, tellUser } from '@/core/storage/tell-user'
import { storeDispatch, storeGetState } from '@/core/store/store'
import {
  getMessagesList,
  messageCritical,
  messageError,
  messageInfo,
  messageRefusal,
  messageSuccess,
  pushMessage,
  type ToastContent,
} from './toasts-slice'

const shown = () => getMessagesList(storeGetState())
const toast = (id: string) => storeGetState().messages.collection[id]

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  for (const id of shown()) storeDispatch('messagesRemove', id)
  vi.useRealTimers()
  setErrorReporter(undefined)
})

test('keeps the five newest toasts, newest first', () => {
  for (const messageId of ['1', '2', '3', '4', '5', '6']) messageInfo(`Toast ${messageId}`, { messageId })
  expect(shown()).toEqual(['6', '5', '4', '3', '2'])
  expect(toast('1')).toBeUndefined()
})

test('removes a toast after its time', () => {
  messageInfo('Saved', { messageId: 'info' })
  messageError('Failed', { messageId: 'error' })
  messageSuccess('Stays', { messageId: 'stays', timeout: 'none' })
  vi.advanceTimersByTime(3000)
  expect(shown()).toEqual(['stays', 'error'])
  vi.advanceTimersByTime(6000)
  expect(shown()).toEqual(['stays'])
})

test('what could not be done stays until it has worked', () => {
  tellUser('Not saved', 'saving')
  vi.advanceTimersByTime(600_000)
  expect(shown()).toEqual(['saving'])
  tellSuccess('saving')
  expect(shown()).toEqual([])
})

test('a toast that is pushed again moves to the front and gets its full time', () => {
  messageInfo('First', { messageId: 'a' })
  messageInfo('Other', { messageId: 'b', timeout: 'none' })
  vi.advanceTimersByTime(2000)
  messageInfo('Second', { messageId: 'a' })
  expect(shown()).toEqual(['a', 'b'])
  expect(toast('a')?.children).toBe('Second')
  vi.advanceTimersByTime(2000)
  expect(shown()).toEqual(['a', 'b'])
  vi.advanceTimersByTime(1000)
  expect(shown()).toEqual(['b'])
})

test('"extend" prolongs a shown toast and leaves its text and place', () => {
  messageInfo('Uploading', { messageId: 'a' })
  messageInfo('Other', { messageId: 'b', timeout: 'none' })
  vi.advanceTimersByTime(2000)
  messageInfo('Ignored', { messageId: 'a', extend: true, timeout: 5000 })
  vi.advanceTimersByTime(4000)
  expect(shown()).toEqual(['b', 'a'])
  expect(toast('a')?.children).toBe('Uploading')
  vi.advanceTimersByTime(1000)
  expect(shown()).toEqual(['b'])
})

test('content that a screen cannot draw becomes an error toast and is reported', () => {
  const report = vi.fn()
  setErrorReporter(report)
  pushMessage({ type: 'info', children: { status: 500 } as unknown as ToastContent }, { messageId: 'bad' })
  expect(toast('bad')).toMatchObject({ type: 'error', children: 'An unknown error occurred' })
  expect(report).toHaveBeenCalledOnce()
  vi.advanceTimersByTime(3000)
  expect(shown()).toEqual([])
})

test('a critical notice tells the user what failed and reports the cause', () => {
  const report = vi.fn()
  setErrorReporter(report)
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const cause = new Error('offline')
  messageCritical('updating settings', cause)
  expect(toast(shown()[0] ?? '')?.children).toBe(
    'Oops, something went wrong while updating settings, try again later or contact support',
  )
  expect(report.mock.calls[0]?.[0]).toMatchObject({ cause })
  log.mockRestore()
})

test('a refusal is told in the words of the server', () => {
  const errors = [{ errorMessage: 'Please confirm your e-mail address first.' }]
  messageRefusal('requesting access', new HttpError(400, undefined, { errors }))
  expect(toast(shown()[0] ?? '')?.children).toBe(errors[0]?.errorMessage)
})
