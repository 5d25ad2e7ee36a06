import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { ProgressBar } from '@/ui/kit/progress'
import type { RunningOutput } from '../use-output'

/** Covers the pages while they are written: nothing may change under the hands of whoever reads them. */
export const ProgressDialog = ({ running: { progress, cancel } }: { readonly running: RunningOutput }) => (
  <Dialog.Root open onOpenChange={(isOpen) => isOpen || cancel()}>
    <Dialog.Content focusTrap={false} aria-describedby={undefined} className="w-80 gap-4 p-5">
      <Dialog.Title className="text-base tabular-nums">Building… {Math.floor(progress * 100)}%</Dialog.Title>
      <ProgressBar progress={progress * 100} className="bg-back-300 dark:bg-back-300" />
      <Button cta size="sm" className="self-end text-sm" onClick={cancel}>
        Cancel
      </Button>
    </Dialog.Content>
  </Dialog.Root>
)
