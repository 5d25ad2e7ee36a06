import { useSyncExternalStore } from 'react'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { ProgressBar } from '@/ui/kit/progress'
import type { RunningOutput } from '../use-output'

/** Covers the pages while they are written: nothing may change under the hands of whoever reads them. */
export function ProgressDialog({ running: { cancel, onChange, getPercent } }: { readonly running: RunningOutput }) {
  const percent = useSyncExternalStore(onChange, getPercent)
  return (
    <Dialog.Root open onOpenChange={(isOpen) => isOpen || cancel()}>
      <Dialog.Content focusTrap={false} aria-describedby={undefined} className="w-80 gap-4 p-5">
        <Dialog.Title className="text-base tabular-nums">Building… {percent}%</Dialog.Title>
        <ProgressBar progress={percent} className="bg-back-300 dark:bg-back-300" />
        <Button cta size="sm" className="self-end text-sm" onClick={cancel}>
          Cancel
        </Button>
      </Dialog.Content>
    </Dialog.Root>
  )
}
