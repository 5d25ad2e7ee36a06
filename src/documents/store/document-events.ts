import { retry } from '@/core/async/calls'
import { UnexpectedError } from '@/core/errors'
import { createEventEmitter } from '@/core/messaging/event-emitter'
import { fetchDocument } from '@/services/document-requests'

/** What the server has finished: creating a document, bringing it to a newer version, deleting it. */
type DocumentEventType = 'ready' | 'apvReady' | 'deleted'
type DocumentId = { readonly documentId: string }

const documentEvents = createEventEmitter<Record<`${DocumentEventType}:${string}`, null>>()

/** Dispatched, the result tells everybody who waits for the document. */
const emitEvent =
  (type: DocumentEventType) =>
  ({ documentId }: DocumentId) =>
  (): void =>
    documentEvents.emit(`${type}:${documentId}`, null)

export const emitDocumentReady = emitEvent('ready')
export const emitDocumentApvReady = emitEvent('apvReady')
export const emitDocumentDeleted = emitEvent('deleted')

export const onDocumentDeleted = (documentId: string, listener: () => void): (() => void) =>
  documentEvents.on(`deleted:${documentId}`, listener)

interface Wait {
  readonly type: DocumentEventType
  readonly documentId: string
  /** Asks the server; fails while it isn't finished. */
  readonly probe: () => Promise<unknown>
  readonly onDone: () => void
  readonly onFail?: ((failure: unknown) => void) | undefined
  /** Before the server is asked for the first time, in milliseconds. */
  readonly delay?: number
}

const PROBING = { attempts: 10, timeout: 500, backoffMultiplier: 2 }

/**
 * Ends when the event comes or the server says so, whichever is first. One of the callbacks is called, once, unless the
 * returned function has cancelled the wait.
 */
export function waitForDocumentEvent({ type, documentId, probe, onDone, onFail, delay = 0 }: Wait): () => void {
  const controller = new AbortController()
  const cancel = () => {
    stopListening()
    clearTimeout(timer)
    controller.abort()
  }
  const finish = (callback: () => void) => {
    if (controller.signal.aborted) return
    cancel()
    callback()
  }
  const stopListening = documentEvents.on(`${type}:${documentId}`, () => finish(onDone))
  const timer = setTimeout(() => {
    retry(probe, { ...PROBING, signal: controller.signal }).then(
      () => finish(onDone),
      (failure) => finish(() => onFail?.(failure)),
    )
  }, delay)
  return cancel
}

/** New documents are mostly announced; the server is asked only when that takes long. */
const READY_PROBE_DELAY_MS = 5000

/** @public */
export const waitForDocumentReady = (documentId: string, onDone: () => void, onFail?: Wait['onFail']): (() => void) =>
  waitForDocumentEvent({
    type: 'ready',
    documentId,
    probe: () => fetchDocument({ documentId }),
    onDone,
    onFail,
    delay: READY_PROBE_DELAY_MS,
  })

/** Waits until the server has brought the document to a version of its protocol. */
export const waitForDocumentApv = (
  documentId: string,
  expected: number,
  onDone: () => void,
  onFail?: Wait['onFail'],
): (() => void) =>
  waitForDocumentEvent({
    type: 'apvReady',
    documentId,
    async probe() {
      const actual = (await fetchDocument({ documentId })).document?.apv
      if (actual === expected) return
      throw new UnexpectedError(`Document APV mismatch: Expected "${expected}" but found "${actual}".`)
    },
    onDone,
    onFail,
  })
