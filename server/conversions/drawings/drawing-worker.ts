import { readFile } from 'node:fs/promises'
import { workerData } from 'node:worker_threads'
import { answerJobs } from '../../files/pdf-jobs'
import { plotDrawing } from './plot'
import type { PlotJob, PlotResult } from './plotter'
import { readDrawing } from './reader'

const { fonts } = workerData as { readonly fonts: readonly string[] }

answerJobs(async ({ path }: PlotJob): Promise<PlotResult> => plotDrawing(readDrawing(await readFile(path)), fonts))
