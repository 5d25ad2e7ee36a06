import { useEffect, useState } from 'react'
import { pdfSdkClient } from '@/documents/worker/pdf-sdk-client'
import { stopPdfWorker } from '@/documents/worker/start-worker'
import type { EngineMemoryReport, EngineVersions } from '@/pdf-worker/contract'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'

/** Missing until the worker has answered */
export function useEngineVersions(): EngineVersions | undefined {
  const [versions, setVersions] = useState<EngineVersions>()
  useEffect(() => {
    pdfSdkClient.getVersions().then(setVersions, () => undefined)
  }, [])
  return versions
}

const inMb = (bytes: number) => (bytes / 1024 / 1024).toFixed(1)

/** The PDF worker: whether it runs, what it holds, and a way to begin anew */
export function EngineControls() {
  const [attempt, setAttempt] = useState(0)
  const [memory, setMemory] = useState<EngineMemoryReport>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useEffect(() => {
    let isOver = false
    setMemory(undefined)
    pdfSdkClient
      .load()
      .then(() => pdfSdkClient.reportMemory())
      .then(
        (report) => isOver || setMemory(report),
        () => undefined,
      )
    return () => {
      isOver = true
    }
  }, [attempt])
  const restart = () => {
    stopPdfWorker()
    setAttempt(attempt + 1)
  }
  return (
    <div className="flex flex-col gap-3 rounded-md border border-fore-500 p-3 text-sm">
      <p className="flex items-center gap-2">
        <QlIcon icon={memory ? ICON_DEFINITIONS.tickSymbol : ICON_DEFINITIONS.circleCross} width={16} />
        {memory ? 'Worker Initialized' : 'Not initialized yet'}
      </p>
      <div className="flex gap-2">
        <Button ghost outline size="sm" className="text-sm" onClick={() => setAttempt(attempt + 1)}>
          Refresh
        </Button>
        <Button ghost outline size="sm" className="text-sm" onClick={restart}>
          Dispose
        </Button>
      </div>
      <p>WASM Heap Size: {memory ? inMb(memory.heapSizeBytes) : 'Unknown...'} MB / 4096 MB</p>
      {memory && (
        <ul>
          {memory.documents.length === 0 && <li>No document is open.</li>}
          {memory.documents.map(({ ptr, id, sizeBytes }) => (
            <li key={ptr}>
              {id ?? ptr}: {inMb(sizeBytes)} MB
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
