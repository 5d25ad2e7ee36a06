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

interface PoolOptions {
  readonly most: number
  /** How many of them work for one person at a time; else for anybody */
  readonly share?: number
  readonly patience: number
}

/** Workers that are started when there is work for them, and kept */
export function createWorkerPool<Job, Result>(
  start: () => Worker,
  { most, share = most, patience }: PoolOptions,
): (job: Job, person?: string) => Promise<Result> {
  type Hand = (job: Job) => Promise<Result>
  const free: Hand[] = Array.from({ length: most }, () => createHand<Job, Result>(start, patience))
  const waiting: { readonly person: string; readonly take: (hand: Hand) => void }[] = []
  const working = new Map<string, number>()

  /** Whoever came first, and doesn't have a share already */
  function goOn(): void {
    const place = waiting.findIndex(({ person }) => (working.get(person) ?? 0) < share)
    const hand = place < 0 ? undefined : free.pop()
    if (!hand) return
    const [next] = waiting.splice(place, 1)
    if (!next) return
    working.set(next.person, (working.get(next.person) ?? 0) + 1)
    next.take(hand)
  }

  return async (job, person = '') => {
    const hand = await new Promise<Hand>((take) => {
      waiting.push({ person, take })
      goOn()
    })
    try {
      return await hand(job)
    } finally {
      free.push(hand)
      const left = (working.get(person) ?? 1) - 1
      if (left > 0) working.set(person, left)
      else working.delete(person)
      goOn()
    }
  }
}
