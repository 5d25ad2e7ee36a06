import { expect, test, vi } from 'vitest'
import type { OwnWorker } from '@/documents/worker/own-worker'
import { type FileJob, runFiles } from './run-files'
import { toolInputFile } from './tool-files'

function setUp(job: FileJob) {
  const end = vi.fn()
  let tellPart: (part: number) => void = () => undefined
  const startWorker = (onFileProgress?: (part: number) => void): OwnWorker => {
    tellPart = onFileProgress ?? tellPart
    return { sdk: {} as OwnWorker['sdk'], end }
  }
  const controller = new AbortController()
  const onProgress = vi.fn()
  const onFailure = vi.fn()
  const inputs = ['a.pdf', 'b.pdf', 'c.pdf'].map((name) => toolInputFile(new File(['x'], name)))
  const result = runFiles({ inputs, job, signal: controller.signal, onProgress, onFailure, startWorker })
  return { result, controller, onProgress, onFailure, end, tellPart: (part: number) => tellPart(part) }
}

test('a file that fails is named, and the next one has its turn', async () => {
  const { result, onProgress, onFailure, end } = setUp(async (input) => {
    if (input.file.name === 'b.pdf') throw new Error('damaged')
    return [input]
  })
  const { outputs, failures } = await result
  expect(outputs.map(({ file }) => file.name)).toEqual(['a.pdf', 'c.pdf'])
  expect(failures.map(({ name }) => name)).toEqual(['b.pdf'])
  expect(onFailure.mock.calls.map(([{ file }]) => file.name)).toEqual(['b.pdf'])
  expect(onProgress.mock.calls.flat()).toEqual([33, 67, 100])
  expect(end).toHaveBeenCalledOnce()
})

test('cancelling ends the worker in the middle of a file', async () => {
  const job = vi.fn<FileJob>(() => new Promise(() => undefined))
  const { result, controller, onProgress, onFailure, end, tellPart } = setUp(job)
  await vi.waitFor(() => expect(job).toHaveBeenCalled())
  tellPart(0.5)
  controller.abort()
  tellPart(0.9)
  await expect(result).rejects.toMatchObject({ code: 'CANCELLED' })
  expect(onProgress.mock.calls.flat()).toEqual([17])
  expect([job.mock.calls.length, onFailure.mock.calls.length, end.mock.calls.length]).toEqual([1, 0, 1])
})
