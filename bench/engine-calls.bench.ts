/*
 * Turns each benchmark of the engine's calls into a figure with a limit of its own. The host is
 * connected once, when the module loads and before the first benchmark runs.
 */
import { type BenchmarkName, ENGINE_BENCHMARKS, runBenchmark } from '@/dev/engine-benchmarks/benchmarks'
import { connectWorkerHost } from '@/documents/worker/pdf-worker-host'
import { figure } from './figure'

connectWorkerHost()

const REPETITIONS = 3

/** Milliseconds */
const LIMITS: Readonly<Record<BenchmarkName, number>> = {
  openAndClose: 15,
  flatten: 60,
  getPagesText: 1500,
  getDocumentAndPagesText: 1500,
  searchPagesText: 300,
  rasterizePages: 2000,
  getDocumentAndGetBookmarks: 15,
  getBookmarks: 5,
  retrievePagesAnnotations: 10,
  exportDocumentAsPdf: 20,
  duplicatePages2: 15,
  duplicatePages: 15,
  exportDocumentAsImage: 500,
  convertPdfToImage: 8000,
  exportBigSnapshot: 50,
  exportWithAllAnnotationTypes: 250,
  snapshot: 30,
}

// The type of `LIMITS` asks for an entry for each name, so a benchmark without a limit does not
// compile.
for (const name of Object.keys(ENGINE_BENCHMARKS) as BenchmarkName[]) {
  figure(`engine call on 20 pages: ${name}`, {
    unit: 'ms',
    limit: LIMITS[name],
    async measure() {
      // The first run is thrown away, as it also pays for what is done only once.
      await runBenchmark(name, 1)
      // The best of them: the worker may still be clearing up after a larger one.
      let best = Number.POSITIVE_INFINITY
      for (let i = 0; i < REPETITIONS; i++) best = Math.min(best, await runBenchmark(name, 1))
      return best
    },
  })
}
