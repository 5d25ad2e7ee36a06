import type { ReactNode } from 'react'
import { isConnectionFailure, UnexpectedError } from '@/core/errors'
import { isRenderable } from '@/core/hooks/renderable'
import { unreadableCanvasReason } from '@/core/images/canvas-pixels'
import { setErrorDisplay } from '@/core/storage/tell-user'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry, registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { newId } from '@/core/values/ids'
import { refusalOf } from '@/services/refusals'

const MAX_MESSAGES = 5
const DEFAULT_MESSAGE_TIMEOUT = 3000
export const LONG_MESSAGE_TIMEOUT = 9000

export type ToastType = 'info' | 'success' | 'error' | 'warning' | 'custom'
export type ToastContent = ReactNode | ((toast: { onClose?: (() => void) | undefined }) => ReactNode)
type Timer = ReturnType<typeof setTimeout>

export interface ToastMessage {
  id: string
  type?: ToastType | undefined
  children?: ToastContent
  timeoutId: Timer | null
  /** Stands in for removing the toast when its close mark is pressed. */
  onClose?: (() => void) | undefined
  isPlaced?: boolean
}

export interface ToastOptions {
  /** What the message is about. It takes the place of an earlier one about the same; by default, of one that said the same. */
  messageId?: string
  /** Milliseconds; "none" keeps the toast until it is removed. */
  timeout?: number | 'none'
  /** Another toast that goes when this one comes */
  replace?: string
  /** Gives a toast that is shown under this id new time instead of showing another */
  extend?: boolean
  onClose?: () => void
  /** The screen has a place for it, where it draws a `Message`. */
  isPlaced?: boolean
}

type ToastFields = Pick<ToastMessage, 'type' | 'children'>
type RemoveToast = () => void
type Pusher = (children: ToastContent, options?: ToastOptions) => RemoveToast | undefined

declare module '@/core/store/root-state' {
  interface RootState {
    messages: {
      collection: Readonly<Record<string, ToastMessage>>
      /** Newest first */
      list: readonly string[]
    }
  }
  interface Intents {
    messagesPush: typeof pushMessage
    messagesUpdate: typeof updateMessage
    messagesPushInfo: Pusher
    messagesPushSuccess: Pusher
    messagesPushCustom: Pusher
    messagesPushError: Pusher
    messagesPushWarning: Pusher
    messagesPushCritical: typeof messageCritical
  }
  interface CentralActions {
    messagesPush: [id: string, message: ToastMessage]
    messagesRemove: [id: string]
    messagesUpdate: [id: string, fields: Partial<ToastMessage>]
  }
}

registerStartValue('messages', { collection: {}, list: [] }, { persist: false, reach: 'window' })

export const getMessage = (state: RootState, id: string): ToastMessage | undefined => state.messages.collection[id]
export const getMessagesList = (state: RootState): readonly string[] => state.messages.list

function removeMessage(state: RootState, id: string): RootState {
  const { collection, list } = state.messages
  if (!(id in collection)) return state
  const { [id]: _removed, ...rest } = collection
  return { ...state, messages: { collection: rest, list: list.filter((other) => other !== id) } }
}

function removeLastMessage(state: RootState): RootState {
  const oldest = state.messages.list.at(-1)
  return oldest === undefined ? state : removeMessage(state, oldest)
}

function checkedMessage(id: string, message: ToastMessage): ToastMessage {
  if (typeof message.children === 'function' || isRenderable(message.children)) return message
  new UnexpectedError("A toast's content is neither a renderable node nor a render function.")
    .withData(message)
    .captureInSentry()
  return { id, type: 'error', children: 'An unknown error occurred', timeoutId: message.timeoutId }
}

function addMessage(state: RootState, id: string, message: ToastMessage): RootState {
  let next = removeMessage(state, id)
  if (next.messages.list.length >= MAX_MESSAGES) next = removeLastMessage(next)
  const { collection, list } = next.messages
  return {
    ...next,
    messages: { collection: { ...collection, [id]: checkedMessage(id, message) }, list: [id, ...list] },
  }
}

function mergeMessage(state: RootState, id: string, fields: Partial<ToastMessage>): RootState {
  const message = getMessage(state, id)
  if (!message) return state
  const collection = { ...state.messages.collection, [id]: { ...message, ...fields } }
  return { ...state, messages: { ...state.messages, collection } }
}

/** The toast may have gone meanwhile, and another one of that name have come: it has a timer of its own. */
function removalTimer(id: string, timeout: number | 'none'): Timer | null {
  if (timeout === 'none') return null
  const timer = setTimeout(() => {
    if (getMessage(getState(), id)?.timeoutId === timer) dispatch('messagesRemove', id)
  }, timeout)
  return timer
}

export function pushMessage(message: ToastFields, options: ToastOptions = {}): RemoveToast | undefined {
  const { children } = message
  const ownId = typeof children === 'string' ? children : newId()
  const { messageId: id = ownId, timeout = DEFAULT_MESSAGE_TIMEOUT, ...fields } = options
  if (fields.replace) dispatch('messagesRemove', fields.replace)
  const timeoutId = removalTimer(id, timeout)
  if (fields.extend && getMessage(getState(), id)) {
    dispatch('messagesUpdate', id, { ...fields, timeoutId })
    return undefined
  }
  dispatch('messagesPush', id, { ...message, id, timeoutId, ...fields })
  return () => dispatch('messagesRemove', id)
}

function updateMessage(children: ToastContent, { messageId, ...fields }: ToastOptions & { messageId: string }) {
  dispatch('messagesUpdate', messageId, { ...fields, children })
}

const messageOfType =
  (type: ToastType, fixedOptions: ToastOptions = {}): Pusher =>
  (children, options) =>
    pushMessage({ type, children }, { ...fixedOptions, ...options })

export const messageInfo = messageOfType('info')
export const messageSuccess = messageOfType('success')
export const messageCustom = messageOfType('custom')
export const messageError = messageOfType('error', { timeout: LONG_MESSAGE_TIMEOUT })
export const messageWarning = messageOfType('warning', { timeout: LONG_MESSAGE_TIMEOUT })

export function logCriticalError(reason?: string, error?: unknown): void {
  const report = new UnexpectedError(`Message critical notification: ${reason ?? ' without a reason.'}`)
  if (error) {
    report.withCause(error)
    console.error(error)
  }
  report.captureInSentry()
}

/** For what should never fail. The reason reads on from "something went wrong while": "updating settings". */
export function messageCritical(reason?: string, error?: unknown): RemoveToast | undefined {
  const during = reason ? ` while ${reason}` : ''
  // No fault of the application's, and support can't help.
  if (isConnectionFailure(error)) {
    console.warn(error)
    return messageError(`There was no connection${during}. Try again when you are online.`)
  }
  const unreadable = unreadableCanvasReason(error)
  if (unreadable) return messageError(unreadable)
  logCriticalError(reason, error)
  return messageError(`Oops, something went wrong${during}, try again later or contact support`)
}

/** For what the server may refuse with a reason that helps: then in its own words */
export function messageRefusal(during: string, failure: unknown): void {
  const reason = refusalOf(failure)
  if (reason) messageError(reason)
  else messageCritical(during, failure)
}

intentRegistry.handler('messagesRemove', removeMessage)
intentRegistry.pairs([
  ['messagesPush', pushMessage, addMessage],
  ['messagesUpdate', updateMessage, mergeMessage],
  ['messagesPushInfo', messageInfo],
  ['messagesPushSuccess', messageSuccess],
  ['messagesPushCustom', messageCustom],
  ['messagesPushError', messageError],
  ['messagesPushWarning', messageWarning],
  ['messagesPushCritical', messageCritical],
])

/** Takes back what was said about something that has worked since. */
export function forgetMessage(messageId: string): void {
  if (getMessage(getState(), messageId)) dispatch('messagesRemove', messageId)
}

// Also for those who stand below.
// What may be taken back holds until then: nobody may think that it was over.
setErrorDisplay(
  (message, about) => messageError(message, about ? { messageId: about, timeout: 'none' } : {}),
  forgetMessage,
)
