import { useEffect, useState } from 'react'
import { messageInfo } from '@/ui/toasts/toasts-slice'
import type { ToolFile } from '../tool-files'
import { StoredInputs } from './stored-inputs'

const MOST_NAMES = 3
const REMOVAL_NOTICE_MS = 10_000

function tellUnusable(names: readonly string[]): void {
  if (names.length === 0) return
  const shown = names.slice(0, MOST_NAMES).join(', ') + (names.length > MOST_NAMES ? '...' : '')
  const which = names.length === 1 ? shown : `${names.length} files (${shown})`
  messageInfo(`Removed incompatible ${which} due to file type restrictions.`, { timeout: REMOVAL_NOTICE_MS })
}

interface InputFilesOptions {
  /** Of the stored ones, those that are wanted; absent, none is */
  readonly accept: string | undefined
  /** They are there again after a reload. */
  readonly isKept: boolean
}

/** The files that a tool works on */
export function useInputFiles({ accept, isKept }: InputFilesOptions) {
  const [stored] = useState(() => new StoredInputs())
  const [inputs, setInputs] = useState<readonly ToolFile[]>([])
  const [isRestored, setIsRestored] = useState(false)
  const [firstAccept] = useState(accept)
  useEffect(() => {
    if (!isKept) return
    const restore = async () => {
      const { files, unusable } = await stored.restore(firstAccept)
      // Others may have been picked meanwhile.
      setInputs((current) => [...files, ...current])
      tellUnusable(unusable)
    }
    restore()
      .catch((failure) => console.error('The files of the last visit are lost', failure))
      .finally(() => setIsRestored(true))
  }, [stored, firstAccept, isKept])
  useEffect(() => {
    if (isRestored) stored.save(inputs).catch((failure) => console.error('A reload will lose files', failure))
  }, [stored, isRestored, inputs])
  return [inputs, setInputs] as const
}
