import { type ReactNode, Suspense, useSyncExternalStore } from 'react'
import { Listeners } from '@/core/messaging/listeners'

export interface ShownDialogProps {
  readonly open: boolean
  readonly onClose: () => void
}

interface Shown {
  readonly key: number
  readonly open: boolean
  readonly draw: (props: ShownDialogProps) => ReactNode
}

let shown: Shown | undefined
const listeners = new Listeners()

function setShown(next: Shown): void {
  shown = next
  listeners.trigger()
}

/** Opens a dialog for whoever has no place to draw it: a key, or a menu that closes. It replaces an earlier one. */
export function showDialog(draw: Shown['draw']): void {
  setShown({ key: (shown?.key ?? 0) + 1, open: true, draw })
}

/** Stands once around all screens. */
export function ShownDialog() {
  const current = useSyncExternalStore(listeners.add, () => shown)
  if (!current) return null
  // It stays while it fades away.
  const onClose = () => setShown({ ...current, open: false })
  return <Suspense key={current.key}>{current.draw({ open: current.open, onClose })}</Suspense>
}
