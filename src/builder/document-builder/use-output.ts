import { useEffect, useRef, useSyncExternalStore } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { Listeners } from '@/core/messaging/listeners'
import { setUnsaved } from '@/core/storage/unsaved-work'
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
type Receive = ((files: File[], usedPages: readonly string[]) => void) | undefined

const KINDS = { merge: 'merge', split: 'split', extract: 'extract', rotate: 'build', delete: 'build' } as const

interface Output {
  /** Of which pages it is made */
  readonly documentId: string
  readonly running: RunningOutput | null
  readonly completed: CompletedOutput | null
}

/** It is made, and waits to be seen, also while the builder isn't on the screen. */
let output: Output = { documentId: '', running: null, completed: null }
const listeners = new Listeners()

function setOutput(next: Output): void {
  output = next
  setUnsaved('documents that are being built', next.running !== null)
  listeners.trigger()
}

const close = () => setOutput({ ...output, completed: null })

export function useOutput(builder: Builder, onBuildExternal: Receive): BuilderOutput {
  const { documentId, mode, pageIds, splits, selection } = builder
  const known = useSyncExternalStore(listeners.add, () => output)
  const [running, completed] = known.documentId === documentId ? [known.running, known.completed] : [null, null]
  // Whoever leaves has seen it.
  useEffect(() => close, [])
  // Nobody would get what is made for a page that has gone.
  const forPage = useRef<RunningOutput>(undefined)
  useEffect(() => () => forPage.current?.cancel(), [])

  async function run(kind: OutputKind, parts: readonly (readonly string[])[], usedPages: readonly string[]) {
    if (output.running) return
    const current = new RunningOutput()
    if (onBuildExternal) forPage.current = current
    const { signal, setProgress: onProgress } = current
    const startedAt = performance.now()
    const track = (status: string, extra = {}) =>
      trackQuickTool(mode, 'ActionCompleted', { status, timeTaken: performance.now() - startedAt, ...extra })
    let made: CompletedOutput | null = null
    setOutput({ documentId, running: current, completed: null })
    try {
      const blobs = await buildFiles(documentId, parts, { signal, onProgress })
      if (onBuildExternal) onBuildExternal(toNamedFiles(documentId, mode, kind, blobs), usedPages)
      else made = { ...(await toDocuments(documentId, mode, kind, blobs)), usedPages }
      track('success')
    } catch (error) {
      if (signal.aborted) return
      track('failed', { error })
      messageCritical('building documents', error)
    } finally {
      setOutput({ documentId, running: null, completed: made })
    }
  }

  const build = useStableCallback(() => {
    const kind = KINDS[mode]
    if (kind === 'split') return run(kind, partsBetween(pageIds, splits), pageIds)
    if (kind === 'extract') return run(kind, [pageIds.filter((id) => selection.ids.has(id))], pageIds)
    return run(kind, [pageIds], pageIds)
  })
  const extract = useStableCallback((ids: readonly string[]) => run('extract', [ids], []))
  return { running, completed, close, build, extract }
}
