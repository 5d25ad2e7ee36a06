import { createWorkerPool, JobFailure, type Worker } from '../../files/worker-pool'
import { ApiFailure } from '../../http/failures'

export interface PlotJob {
  readonly path: string
}

/** A PDF, or why there can be none, for whoever sent the drawing */
export type PlotResult = Uint8Array | { readonly refusal: string }

const MOST = 2
/** In milliseconds. Drawings of a few megabytes take a fifth of it; some damaged ones would go on for ever. */
const PATIENCE = 90_000

/** Makes PDFs of drawings, in processes of their own. */
export function createPlotter(start: () => Worker) {
  const ask = createWorkerPool<PlotJob, PlotResult>(start, { most: MOST, patience: PATIENCE })
  return {
    async plot(path: string, listening: AbortSignal): Promise<Uint8Array> {
      const limit = AbortSignal.timeout(PATIENCE)
      // Node.js 20 forgets a limit that only "any" has heard of, and it never comes.
      limit.addEventListener('abort', () => undefined)
      const result = await ask({ path }, '', AbortSignal.any([listening, limit])).catch((failure: unknown) => {
        if (failure instanceof JobFailure) throw new ApiFailure(422, { errorMessage: TOO_LARGE })
        throw failure
      })
      if ('refusal' in result) throw new ApiFailure(422, { errorMessage: result.refusal })
      return result
    },
  }
}

/** Its process broke, for want of memory. */
const TOO_LARGE = 'The drawing is too large to be converted here. Save parts of it as drawings of their own.'

export type Plotter = ReturnType<typeof createPlotter>
