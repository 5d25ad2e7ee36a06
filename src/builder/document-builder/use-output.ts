import { useState } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { Listeners } from '@/core/messaging/listeners'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { trackQuickTool } from '../quick-tools'
import type { Builder } from './builder-state'
import { buildFiles, type CompletedOutput, type OutputKind, partsBetween, toDocuments, toNamedFiles } from './outputs'

/** Tells itself how far it is: the pages around it needn't be drawn again for that. */
export class RunningOutput {
  readonly #life = new AbortController()
  readonly #listeners = new Listeners()
  #percent = 0

  readonly signal = this.#life.signal
  readonly onChange = this.#listeners.add
  readonly getPercent = () => this.#percent
  readonly cancel = () => this.#life.abort()
  readonly setProgress = (part: number) => {
    this.#percent = Math.floor(100 * part)
    this.#listeners.trigger()
  }
}

export interface BuilderOutput {
  /** While it is there, nothing else is built. */
  readonly running: RunningOutput | null
  readonly completed: CompletedOutput | null
  readonly close: () => void
  /** Makes what the mode is there for. */
  readonly build: () => Promise<void>
  /** Makes one document of these pages, in this order. */
  readonly extract: (pageIds: readonly string[]) => Promise<void>
}

/** The files go to whoever has set the builder into a page of their own; else they become documents here. */
type Receive = ((files: File[]) => void) | undefined

const KINDS = { merge: 'merge', split: 'split', extract: 'extract', rotate: 'build', delete: 'build' } as const

export function useOutput({ documentId, mode, pageIds, splits, selection }: Builder, onBuildExternal: Receive) {
  const [running, setRunning] = useState<RunningOutput | null>(null)
  const [completed, setCompleted] = useState<CompletedOutput | null>(null)

  async function run(kind: OutputKind, parts: readonly (readonly number[])[], isAllUsed: boolean): Promise<void> {
    if (running) return
    const current = new RunningOutput()
    const { signal, setProgress: onProgress } = current
    const startedAt = performance.now()
    const track = (status: string, extra = {}) =>
      trackQuickTool(mode, 'ActionCompleted', { status, timeTaken: performance.now() - startedAt, ...extra })
    setRunning(current)
    try {
      const blobs = await buildFiles(documentId, parts, { signal, onProgress })
      if (onBuildExternal) onBuildExternal(toNamedFiles(documentId, mode, kind, blobs))
      else setCompleted({ ...(await toDocuments(documentId, mode, kind, blobs)), isAllUsed })
      track('success')
    } catch (error) {
      if (signal.aborted) return
      track('failed', { error })
      messageCritical('building documents', error)
    } finally {
      setRunning(null)
    }
  }
  const indexesOf = (ids: Iterable<string>) => [...ids].map((id) => pageIds.indexOf(id)).filter((index) => index >= 0)

  const build = useStableCallback(() => {
    const kind = KINDS[mode]
    if (kind === 'split') return run(kind, partsBetween(pageIds, splits), true)
    if (kind === 'extract') return run(kind, [indexesOf(pageIds.filter((id) => selection.ids.has(id)))], true)
    return run(kind, [indexesOf(pageIds)], true)
  })
  const extract = useStableCallback((ids: readonly string[]) => run('extract', [indexesOf(ids)], false))
  const output: BuilderOutput = { running, completed, close: () => setCompleted(null), build, extract }
  return output
}
