import type { Worker } from 'node:worker_threads'

type Answer<Result> = { readonly result: Result } | { readonly failure: string; readonly code?: string }

/** What a worker says of a job that it couldn't do */
export class JobFailure extends Error {
  constructor(
    message: string,
    /** By which others tell the reasons apart */
    readonly code?: string,
  ) {
    super(message)
  }
}

/** Does one job after the other; one that breaks it or takes too long costs only itself. */
function createHand<Job, Result>(startWorker: () => Worker, patience: number) {
  let worker: Worker | undefined
  let finish: ((answer: Answer<Result>) => void) | undefined

  function start(): Worker {
    const started = startWorker()
    // These stay: a worker that has lost its listeners once never answers again.
    started.on('message', (answer: Answer<Result>) => finish?.(answer))
    started.on('error', (failure) => {
      if (worker !== started) return
      worker = undefined
      finish?.({ failure: String(failure) })
    })
    return started
  }

  return async (job: Job): Promise<Result> => {
    worker ??= start()
    const current = worker
    const timer = setTimeout(() => {
      worker = undefined
      void current.terminate()
      finish?.({ failure: 'It takes too long.' })
    }, patience)
    const answer = await new Promise<Answer<Result>>((resolve) => {
      finish = resolve
      current.ref()
      current.postMessage(job)
    })
    clearTimeout(timer)
    finish = undefined
    current.unref()
    if ('result' in answer) return answer.result
    throw new JobFailure(answer.failure, answer.code)
  }
}

/** Workers that are started when there is work for them, and kept */
export function createWorkerPool<Job, Result>(
  start: () => Worker,
  { most, patience }: { readonly most: number; readonly patience: number },
): (job: Job) => Promise<Result> {
  type Hand = (job: Job) => Promise<Result>
  const free: Hand[] = Array.from({ length: most }, () => createHand<Job, Result>(start, patience))
  const waiting: ((hand: Hand) => void)[] = []

  return async (job) => {
    const hand = free.pop() ?? (await new Promise<Hand>((resolve) => waiting.push(resolve)))
    try {
      return await hand(job)
    } finally {
      const next = waiting.shift()
      if (next) next(hand)
      else free.push(hand)
    }
  }
}
