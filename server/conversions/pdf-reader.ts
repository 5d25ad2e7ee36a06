import { createWorkerPool, JobFailure, type Worker } from '../files/worker-pool'
import { ApiFailure } from '../http/failures'

export interface PdfQuestion {
  readonly path: string
  /** "opening" is refused for what can't be read; the others give what is written in the file, as such a document. */
  readonly wanted: 'opening' | 'summary' | 'archive' | 'txt' | 'html' | 'office'
  /** Of letters and gaps in an office document */
  readonly scale?: number
}

export type PdfSummary = readonly { readonly width: number; readonly height: number; readonly isBlank: boolean }[]

const MOST = 2

/** Reads PDFs with the application's own engine. */
export function createPdfReader(start: () => Worker, limits: { readonly share?: number; readonly patience: number }) {
  const ask = createWorkerPool<PdfQuestion, unknown>(start, { most: MOST, ...limits })
  return {
    /**
     * How many pages it has. Refuses what is locked or broken; what is only too large or too slow to be read here may be
     * fine elsewhere.
     */
    async checkOpening(path: string, person?: string): Promise<number | undefined> {
      try {
        return (await ask({ path, wanted: 'opening' }, person)) as number
      } catch (failure) {
        const code = failure instanceof JobFailure ? failure.code : undefined
        if (!code) return undefined
        const isLocked = code === 'passwordRequired'
        const errorMessage = isLocked ? 'It is locked with a password.' : 'It is damaged.'
        throw new ApiFailure(422, { errorMessage }, { type: isLocked ? 'passwordRequired' : 'invalidPDF' })
      }
    },
    summarize: (path: string, end?: AbortSignal) => ask({ path, wanted: 'summary' }, '', end) as Promise<PdfSummary>,
    /** Changes the file so that its archive copy has its bookmarks, and gives its summary. */
    prepareArchiving: (path: string, end: AbortSignal) =>
      ask({ path, wanted: 'archive' }, '', end) as Promise<PdfSummary>,
    write: (path: string, wanted: 'txt' | 'html', end: AbortSignal) =>
      ask({ path, wanted }, '', end) as Promise<string>,
    writeOffice: (path: string, scale: number, end: AbortSignal) =>
      ask({ path, wanted: 'office', scale }, '', end) as Promise<string>,
  }
}

export type PdfReader = ReturnType<typeof createPdfReader>
