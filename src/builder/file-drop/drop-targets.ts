import { useEffect, useState } from 'react'
import { useLatestRef } from '@/core/hooks/values'

interface DropTarget {
  /** Files hang over the window, or have gone. */
  readonly follow: (isOver: boolean) => void
  readonly take: (files: readonly File[]) => void
}

/** The screens and dialogs that wait for files, from the lowest to the one that lies over all others */
const targets: DropTarget[] = []

export const getDropTarget = (): DropTarget | undefined => targets.at(-1)

/** Files that are dropped anywhere in the window come here. Says whether some hang over it. */
export function useDropTarget(take: DropTarget['take']): boolean {
  const [isOver, setIsOver] = useState(false)
  const latest = useLatestRef(take)
  useEffect(() => {
    const target: DropTarget = { follow: setIsOver, take: (files) => latest.current(files) }
    targets.push(target)
    return () => void targets.splice(targets.indexOf(target), 1)
  }, [latest])
  return isOver
}
