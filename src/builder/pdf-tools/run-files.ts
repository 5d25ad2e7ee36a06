import { useEffect, useRef, useState } from 'react'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { CancelledError, UnexpectedError } from '@/core/errors'
import { unreadableCanvasReason } from '@/core/images/canvas-pixels'
import { tellSignatureEnd } from '@/document-actions/signature-end'
import { type OwnWorker, startOwnWorker } from '@/documents/worker/own-worker'
import { messageError, messageInfo } from '@/ui/toasts/toasts-slice'
import { trackQuickTool } from '../quick-tools'
import { reasonOf } from './file-failures'
import type { ToolFile } from './tool-files'
import { useTool } from './tool-page/tool-context'

export interface FileWork {
  readonly sdk: OwnWorker['sdk']
  readonly signal: AbortSignal
  /** How much of this file is done, from 0 to 1 */
  readonly onProgress: (part: number) => void
}

/** Makes of one file another, or several. */
export type FileJob = (input: ToolFile, work: FileWork) => Promise<readonly ToolFile[]>

interface Failure {
  readonly name: string
  readonly error: unknown
}

interface Run {
  readonly inputs: readonly ToolFile[]
  readonly job: FileJob
  readonly signal: AbortSignal
  /** Of all files, in percent */
  readonly onProgress: (percent: number) => void
  readonly onFailure: (input: ToolFile, error: unknown) => void
  readonly startWorker?: typeof startOwnWorker
}

const whenAborted = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    const stop = () => reject(new CancelledError('CANCELLED_PDF_TOOL', 'Operation cancelled'))
    if (signal.aborted) stop()
    else signal.addEventListener('abort', stop, { once: true })
  })

/** One file after the other; one that fails doesn't keep the next from its turn. Aborting stops in the middle of a file. */
export async function runFiles({ inputs, job, signal, onProgress, onFailure, startWorker = startOwnWorker }: Run) {
  const outputs: ToolFile[] = []
  const failures: Failure[] = []
  let report: FileWork['onProgress'] = () => undefined
  const unsigned = new Set<string>()
  const worker = startWorker(
    (part) => report(part),
    (title) => void unsigned.add(title),
  )
  const aborted = whenAborted(signal)
  // Nobody may be waiting when it comes.
  aborted.catch(() => undefined)
  try {
    for (const [index, input] of inputs.entries()) {
      report = (part) => !signal.aborted && onProgress(Math.round((100 * (index + part)) / inputs.length))
      try {
        outputs.push(...(await Promise.race([job(input, { sdk: worker.sdk, signal, onProgress: report }), aborted])))
      } catch (error) {
        if (signal.aborted) throw error
        failures.push({ name: input.file.name, error })
        onFailure(input, error)
      }
      report(1)
    }
    // Some jobs need such a file only on the way to another kind.
    const ended = outputs.flatMap(({ file }) => (unsigned.has(file.name) ? file.name : []))
    return { outputs, failures, ended }
  } finally {
    worker.end()
  }
}

const tellFailure = (failedFile: string) => (input: ToolFile, error: unknown) => {
  messageError(unreadableCanvasReason(error) ?? `${failedFile} ${input.file.name}${reasonOf(error)}`)
}

export interface RunWords {
  /** The name of the failed file follows. */
  readonly failedFile: string
  readonly cancelled: string
  /** For crash reports */
  readonly report: string
  /** Says more of a failure than its file's name. */
  readonly onFailure?: Run['onFailure']
}

/** Asked of whoever is about to leave a tool at work */
export const LEAVING_WORK = 'Your files are not finished yet. If you leave now, the work on them ends.'

/** The runs of the tool on the screen, one at a time. Only the current one has a say in what is shown. */
export function useFileRun(words: RunWords) {
  const { name, inputFiles, setOutputFiles } = useTool()
  const [progress, setProgress] = useState<number>()
  const current = useRef<AbortController>(undefined)
  useEffect(() => () => current.current?.abort(), [])

  async function run(job: FileJob): Promise<void> {
    if (inputFiles.length === 0) return
    current.current?.abort()
    const controller = new AbortController()
    current.current = controller
    const { signal } = controller
    const start = Date.now()
    setProgress(0)
    try {
      const onFailure = words.onFailure ?? tellFailure(words.failedFile)
      const { outputs, failures, ended } = await runFiles({
        inputs: inputFiles,
        job,
        signal,
        onProgress: setProgress,
        onFailure,
      })
      const status = outputs.length === 0 ? 'failed' : failures.length > 0 ? 'partially-failed' : 'success'
      trackQuickTool(name, 'ActionCompleted', { timeTaken: Date.now() - start, status })
      if (failures.length > 0) {
        reportError(new UnexpectedError(words.report).withData({ failedFiles: failures, tool: name }))
      }
      if (outputs.length > 0) setOutputFiles(outputs)
      if (ended.length > 0) tellSignatureEnd(ended)
    } catch (error) {
      if (signal.aborted) return
      messageError(words.failedFile)
      reportError(new UnexpectedError(words.report).withData({ tool: name }).withCause(error))
    } finally {
      if (current.current === controller) {
        current.current = undefined
        setProgress(undefined)
      }
    }
  }

  function cancel(): void {
    current.current?.abort()
    current.current = undefined
    setProgress(undefined)
    messageInfo(words.cancelled)
  }
  return { run, cancel, isProcessing: progress !== undefined, progress: progress ?? 0 }
}

export type FileRun = ReturnType<typeof useFileRun>
