import { readFile } from 'node:fs/promises'
import { workerData } from 'node:worker_threads'
import { answerJobs } from '../../files/pdf-jobs'
import { plotDrawing } from './plot'
import type { PlotJob, PlotResult } from './plotter'
import { readDrawing } from './reading/reader'
import { DrawingRefusal, refuseUnreadable } from './refusals'

const { fonts } = workerData as { readonly fonts: readonly string[] }

const DAMAGED = 'The drawing is damaged. Open it in the program that made it, and save it once more.'

answerJobs(async ({ path }: PlotJob): Promise<PlotResult> => {
  const bytes = await readFile(path)
  try {
    refuseUnreadable(bytes)
    return await plotDrawing(readDrawing(bytes), fonts)
  } catch (failure) {
    return { refusal: failure instanceof DrawingRefusal ? failure.message : DAMAGED }
  }
})
