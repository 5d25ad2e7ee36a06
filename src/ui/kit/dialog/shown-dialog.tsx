import { type ReactNode, Suspense, useSyncExternalStore } from 'react'
import { Listeners } from '@/core/messaging/listeners'
import { useWayBack } from '@/core/navigation/browser-history'

export interface ShownDialogProps {
  readonly open: boolean
  readonly onClose: () => void
}

interface Shown {
  readonly key: number
  readonly open: boolean
  readonly draw: (props: ShownDialogProps) => ReactNode
}

/** A dialog may ask a question in another one, above it. */
let shown: readonly Shown[] = []
let count = 0
const listeners = new Listeners()

function setShown(next: readonly Shown[]): void {
  shown = next
  listeners.trigger()
}

/** Opens a dialog for whoever has no place to draw it: a key, or a menu that closes. */
export const showDialog = (draw: Shown['draw']): void =>
  setShown([...shown.filter(({ open }) => open), { key: ++count, open: true, draw }])

export const forgetShownDialogs = (): void => setShown([])

/** It stays while it fades away. */
const close = (key: number): void =>
  setShown(shown.map((dialog) => (dialog.key === key ? { ...dialog, open: false } : dialog)))

/** Stands once around all screens. What was opened over one of them goes with it. */
export function ShownDialogs() {
  useWayBack(() => setShown(shown.map((dialog) => ({ ...dialog, open: false }))))
  return useSyncExternalStore(listeners.add, () => shown).map(({ key, open, draw }) => (
    <Suspense key={key}>{draw({ open, onClose: () => close(key) })}</Suspense>
  ))
}
