import { createDeferred, type Deferred, delayResolve } from '@/core/async/calls'
import { deepEqual } from '@/core/values/deep-equal'

export interface RasterWork<R = unknown> {
  /** Gives up without a result when the signal is aborted. */
  readonly run: (signal: AbortSignal) => Promise<R | undefined>
  /** All that the result depends on: work that runs with other parameters starts again. */
  readonly params?: readonly unknown[]
  /** The lowest comes first; null waits. Asked each time something is about to start, so that it is always up to date. */
  readonly priority: () => number | null
}

interface Task extends Deferred<unknown> {
  readonly key: string
  /** What each view that is interested in the result wants; the last one says how it is done. */
  readonly views: Map<object, RasterWork>
  readonly controller: AbortController
  /** What is being done */
  running?: RasterWork | undefined
}

/** Until work that waits is asked again whether it may start */
const WAITING_MS = 100

/** What takes longer is done apart by the PDF worker, which has time for other work then. */
const LONG_MS = 4000

/**
 * The work on pages that all views of the window share, one piece at a time. Several views may want the same piece: it
 * is given up only when none of them wants it any more.
 */
export function createTaskQueue() {
  const tasks = new Map<string, Task>()
  const keysOfViews = new Map<object, Set<string>>()
  let isBusy = false
  /** When work is looked for next */
  let next: { readonly timer: ReturnType<typeof setTimeout>; readonly isSoon: boolean } | undefined

  function priorityOf({ views }: Task): number {
    let lowest = Number.POSITIVE_INFINITY
    for (const { priority } of views.values()) lowest = Math.min(lowest, priority() ?? Number.POSITIVE_INFINITY)
    return lowest
  }

  function findNext(): Task | undefined {
    let first: Task | undefined
    let lowest = Number.POSITIVE_INFINITY
    for (const task of tasks.values()) {
      const priority = priorityOf(task)
      if (task.running || priority >= lowest) continue
      first = task
      lowest = priority
    }
    return first
  }

  /** Looks for work in a moment: a burst of calls starts one piece. */
  function start(delay = 0): void {
    if (next?.isSoon) return
    clearTimeout(next?.timer)
    const look = () => {
      next = undefined
      if (isBusy || tasks.size === 0) return
      const task = findNext()
      if (task) void run(task)
      else start(WAITING_MS)
    }
    next = { timer: setTimeout(look, delay), isSoon: delay === 0 }
  }

  async function run(task: Task): Promise<void> {
    isBusy = true
    await Promise.race([perform(task), delayResolve(undefined, LONG_MS)])
    isBusy = false
    start()
  }

  async function perform(task: Task): Promise<void> {
    task.running = [...task.views.values()].at(-1)
    try {
      task.resolve(await task.running?.run(task.controller.signal))
    } catch (failure) {
      task.reject(failure)
    }
    // It may have been replaced meanwhile.
    if (tasks.get(task.key) === task) remove(task)
  }

  function remove(task: Task): void {
    tasks.delete(task.key)
    for (const view of task.views.keys()) forget(view, task.key)
  }

  function forget(view: object, key: string): void {
    const keys = keysOfViews.get(view)
    keys?.delete(key)
    if (keys?.size === 0) keysOfViews.delete(view)
  }

  function add(key: string, views: Task['views']): Task {
    const deferred = createDeferred<unknown>()
    // Nobody is obliged to listen.
    deferred.promise.catch(() => undefined)
    const task: Task = { ...deferred, key, views, controller: new AbortController() }
    tasks.set(key, task)
    start()
    return task
  }

  return {
    /** Asks for work on behalf of a view. Work that waits is done as the last view wants it. */
    schedule<R>(view: object, key: string, work: RasterWork<R>): Promise<R | undefined> {
      let task = tasks.get(key)
      if (task?.running && !deepEqual(task.running.params, work.params)) {
        task.controller.abort()
        task = add(key, task.views)
      }
      task ??= add(key, new Map())
      // Taken out first, so that it becomes the last one.
      if (!task.running) task.views.delete(view)
      if (!task.views.has(view)) task.views.set(view, work)
      const keys = keysOfViews.get(view) ?? new Set()
      keysOfViews.set(view, keys.add(key))
      return task.promise as Promise<R | undefined>
    },

    /** The view wants the work of this key, or all that it asked for, no longer. */
    cancel(view: object, key?: string): void {
      const keys = key === undefined ? [...(keysOfViews.get(view) ?? [])] : [key]
      for (const each of keys) {
        const task = tasks.get(each)
        if (!task?.views.delete(view)) continue
        forget(view, each)
        if (task.views.size > 0) continue
        task.controller.abort()
        tasks.delete(each)
        // Whoever waits for it needn't wait for ever.
        task.resolve(undefined)
      }
    },

    has: (key: string): boolean => tasks.has(key),

    /** For looking into it: what waits, in its order */
    debug: () =>
      [...tasks.values()]
        .map((task) => ({ key: task.key, priority: priorityOf(task), isRunning: task.running !== undefined }))
        .sort((a, b) => a.priority - b.priority),
  }
}
