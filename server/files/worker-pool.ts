import { createFairQueue } from './fair-queue'

/** A process, or a thread */
export interface Worker {
  on(event: 'message' | 'error' | 'exit', listener: (what: unknown, signal?: unknown) => void): unknown
  postMessage(job: unknown): unknown
  terminate(): unknown
}

/** Perhaps the machine was busy: the next try may have more luck. */
export class MachineBusy extends Error {}

export class TookTooLong extends MachineBusy {
  override readonly message = 'It took too long.'
}

/** The system has ended it: it does so to whoever takes most when all memory is used up. */
export class OutOfMemory extends MachineBusy {
  override readonly message = 'The server had too little memory.'
}

type Answer<Result> = { readonly result: Result } | { readonly failure: string; readonly code?: string } | MachineBusy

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
    started.on('message', (answer) => finish?.(answer as Answer<Result>))
    const end = (answer: Answer<Result>) => {
      if (worker !== started) return
      worker = undefined
      finish?.(answer)
    }
    started.on('error', (failure) => end({ failure: String(failure) }))
    started.on('exit', (_code, signal) =>
      end(signal === 'SIGKILL' ? new OutOfMemory() : { failure: 'It was too much.' }),
    )
    return started
  }

  return async (job: Job, end = AbortSignal.timeout(patience)): Promise<Result> => {
    if (end.aborted) throw new TookTooLong()
    worker ??= start()
    const current = worker
    const stop = () => {
      worker = undefined
      void current.terminate()
      finish?.(new TookTooLong())
    }
    end.addEventListener('abort', stop)
    const answer = await new Promise<Answer<Result>>((resolve) => {
      finish = resolve
      current.postMessage(job)
    })
    end.removeEventListener('abort', stop)
    finish = undefined
    if (answer instanceof MachineBusy) throw answer
    if ('result' in answer) return answer.result
    throw new JobFailure(answer.failure, answer.code)
  }
}

interface PoolOptions {
  readonly most: number
  /** How many of them work for one person at a time; else for anybody */
  readonly share?: number
  /** In milliseconds, unless a job comes with an end of its own */
  readonly patience: number
}

/** Workers that are started when there is work for them, and kept */
export function createWorkerPool<Job, Result>(
  start: () => Worker,
  { most, share = most, patience }: PoolOptions,
): (job: Job, person?: string, end?: AbortSignal) => Promise<Result> {
  const free: ReturnType<typeof createHand<Job, Result>>[] = []
  const inTurn = createFairQueue({ most, share })
  return (job, person = '', end) =>
    inTurn(person, async () => {
      const hand = free.pop() ?? createHand<Job, Result>(start, patience)
      try {
        return await hand(job, end)
      } finally {
        free.push(hand)
      }
    })
}
