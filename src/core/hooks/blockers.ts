import { useEffect } from 'react'

export interface BlockerSet {
  addBlock(key: string): void
  /** Takes effect on the next turn of the event loop. */
  removeBlock(key: string): void
  isBlocked(): boolean
  readonly mutableBlockObject: Set<string>
}

/** While any key is in the set, whoever asks holds still: no tool starts on the page under an open menu. */
export function createBlockerSet(): BlockerSet {
  const keys = new Set<string>()
  return {
    addBlock: (key) => void keys.add(key),
    // The press that closes a menu must not start a tool as well.
    removeBlock: (key) => void setTimeout(() => keys.delete(key)),
    isBlocked: () => keys.size > 0,
    mutableBlockObject: keys,
  }
}

export function useBlocker(key: string, isActive: boolean, blockers: BlockerSet): void {
  useEffect(() => {
    if (!isActive) return
    blockers.addBlock(key)
    return () => blockers.removeBlock(key)
  }, [key, isActive, blockers])
}
