import { type ReactNode, useState } from 'react'
import { FOR_GOOD, readCookie, setCookie } from '@/core/storage/cookies'
import { useStoreSelector } from '@/core/store/access'
import { DELETED_RETENTION_DAYS } from '@/documents/operations/trash'
import { getDeletedDocumentCount } from '@/documents/store/documents-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Popover } from '@/ui/kit/popover'

const SEEN = 'deleted_section_tip_seen'

/** Tells once where deleted documents are, as soon as there are any. */
export function DeletedSectionTip({ children }: { readonly children: ReactNode }) {
  const [isDismissed, setIsDismissed] = useState(() => readCookie(SEEN) !== undefined)
  const hasDeleted = useStoreSelector((state) => getDeletedDocumentCount(state) > 0)
  const acknowledge = () => {
    setCookie(SEEN, 'true', FOR_GOOD)
    setIsDismissed(true)
  }
  return (
    <Popover.Root open={hasDeleted && !isDismissed} onOpenChange={(isOpen) => !isOpen && setIsDismissed(true)}>
      <Popover.Anchor asChild>
        <div>{children}</div>
      </Popover.Anchor>
      <Popover.Content
        side="right"
        align="start"
        sideOffset={24}
        className="w-80 p-4"
        aria-label="Deleted documents live here"
        // Nobody has asked for it: whoever works on goes on.
        onOpenAutoFocus={(event) => event.preventDefault()}
      >
        <div className="flex gap-3">
          <span className="flex size-9 shrink-0 items-center justify-center rounded-full bg-back-300 text-cloud-100">
            <QlIcon icon={ICON_DEFINITIONS.trash} width={16} />
          </span>
          <div>
            <h3 className="text-sm font-semibold">Deleted documents live here</h3>
            <p className="mt-1 text-xs text-fore-200">
              Documents you delete show up in Recently deleted for {DELETED_RETENTION_DAYS} days, so you can restore
              them any time. After that they are removed permanently.
            </p>
          </div>
        </div>
        <div className="mt-3 flex justify-end">
          <Button cta plain primary size="sm" shape="pill" className="text-sm" onClick={acknowledge}>
            OK
          </Button>
        </div>
        <Popover.Arrow />
      </Popover.Content>
    </Popover.Root>
  )
}
