import type { BrushShape } from '@/annotations/geometry/ink-brush'
import { onceResettable } from '@/core/async/calls'
import { reportErrorOnce } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { createWorkerClient, withRpcOverrides } from '@/core/messaging/worker-rpc'
import { newUuid } from '@/core/values/ids'
import type { InkOutlineMessages } from './outline-service'

const SERVICE_NAME = 'ink.outline'

/** One worker for all strokes; after a failure the next stroke gets a new one. */
export const outlineWorkerFactory = onceResettable(() => {
  const worker = new Worker(new URL('./outline-worker.ts', import.meta.url), { type: 'module', name: SERVICE_NAME })
  worker.addEventListener('error', ({ error }) => {
    outlineWorkerFactory.reset()
    reportErrorOnce(SERVICE_NAME, error ?? new UnexpectedError('ink.outline worker failed to load'))
  })
  return worker
})

/** For a worker that has stopped answering. Others that have waited for it must not end the next one as well. */
export function replaceOutlineWorker(worker: Worker): void {
  worker.terminate()
  if (outlineWorkerFactory() === worker) outlineWorkerFactory.reset()
}

const service = createWorkerClient<InkOutlineMessages>(outlineWorkerFactory, SERVICE_NAME)

export const inkOutlineService = withRpcOverrides(service, {
  /** The id of the new outline, at once: whatever is sent next arrives after it. */
  init(shape: BrushShape, quality = 1): string {
    const id = newUuid()
    // A failure shows with the next call, which doesn't know the id then.
    service.init(id, shape, quality).catch(() => undefined)
    return id
  },
})

/** Starts the worker before the first stroke needs it. */
export function warmUpInkServices(): void {
  Promise.resolve(service.load()).catch(() => undefined)
}
