import { type ReactNode, useEffect } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Popover } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'

const SHOWN_MS = 2500
const hide = () => uiSet('canvasShowLayoutInfo', false)

/** Around the controls by which the user gets their own layout back */
export function PageSettingsInfo({ children }: { readonly children: ReactNode }) {
  const isOpen = useStoreSelector(selectUiValue('canvasShowLayoutInfo')) ?? false
  useEffect(() => {
    if (!isOpen) return
    const timer = setTimeout(hide, SHOWN_MS)
    return () => clearTimeout(timer)
  }, [isOpen])
  return (
    // Nobody has opened it: whoever draws meanwhile has nothing to close.
    <Popover.Root isHidden open={isOpen} onOpenChange={(next) => next || hide()}>
      <Popover.Anchor asChild>
        <div className="flex h-full items-center">{children}</div>
      </Popover.Anchor>
      <Popover.Content
        side="top"
        className="flex max-w-75 items-center gap-3 p-3 text-xs"
        onOpenAutoFocus={(event) => event.preventDefault()}
      >
        {translate('collaboration.layoutChanged')}
        <QlIcon icon={ICON_DEFINITIONS.pageSettings} width={16} className="shrink-0 text-fore-200" />
      </Popover.Content>
    </Popover.Root>
  )
}
