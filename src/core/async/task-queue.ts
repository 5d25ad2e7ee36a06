import { createEventEmitter } from '../messaging/event-emitter'
import { createDeferred } from './calls'

export interface Task<Args extends unknown[], R> {
  execute: (signal: AbortSignal, ...args: Args) => R | Promise<R>
  args: Args
}

export interface TaskHandle<R = unknown> {
  /** Settles like the task. */
  result: Promise<R>
  /** Tells the task to stop. A task that waits still starts in its turn, with its signal aborted already. */
  abort: () => void
}

interface QueueEvents {
  taskWillStart: { handle: TaskHandle }
  taskFailed: { handle: TaskHandle; error: unknown }
  taskFinished: { handle: TaskHandle; result: Promise<unknown> }
}

/** Runs tasks in their order, at most so many at once. */
export function createConcurrentTaskQueue({
  maxConcurrent,
  paused = false,
}: {
  maxConcurrent: number
  paused?: boolean
}) {
  const emitter = createEventEmitter<QueueEvents>()
  const queue: TaskHandle[] = []
  const starts = new WeakMap<TaskHandle, () => Promise<unknown>>()
  let runningCount = 0
  let isPaused = paused

  /** Starts one task at most; every task that ends makes room for the next. */
  function startNext(): void {
    if (isPaused || runningCount >= maxConcurrent) return
    const handle = queue.shift()
    if (!handle) return
    runningCount++
    emitter.emit('taskWillStart', { handle })
    const result = starts.get(handle)?.() ?? Promise.resolve()
    const finish = () => {
      runningCount--
      emitter.emit('taskFinished', { handle, result })
      startNext()
    }
    result.then(finish, (error) => {
      emitter.emit('taskFailed', { handle, error })
      finish()
    })
  }

  function addTask<Args extends unknown[], R>(
    task: Task<Args, R> | Task<Args, R>['execute'],
    ...taskArgs: Args
  ): TaskHandle<R> {
    const { execute, args } = typeof task === 'function' ? { execute: task, args: taskArgs } : task
    const controller = new AbortController()
    const { promise, resolve, reject } = createDeferred<R>()
    const handle: TaskHandle<R> = { result: promise, abort: () => controller.abort() }
    starts.set(handle, async () => {
      try {
        resolve(await execute(controller.signal, ...args))
      } catch (error) {
        reject(error)
      }
      return promise
    })
    queue.push(handle)
    queueMicrotask(startNext)
    return handle
  }

  return {
    emitter,
    queue: queue as readonly TaskHandle[],
    maxConcurrent,
    get runningCount() {
      return runningCount
    },
    addTask,
    isPaused: () => isPaused,
    pause(): void {
      isPaused = true
    },
    resume(): void {
      isPaused = false
      startNext()
    },
  }
}
