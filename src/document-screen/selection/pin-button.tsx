import type { ComponentProps } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { cx } from '@/ui/style/class-names'
import { useIsSelectionPanelPinned } from './menu-state'

interface PinButtonProps extends Pick<ComponentProps<typeof IconButton>, 'side'> {
  readonly pinLabel: string
  readonly unpinLabel: string
  readonly onToggle: (isPinned: boolean) => void
}

/** Keeps the properties beside the pages, whether they are those of the tool or of the selection. */
export function PinButton({ pinLabel, unpinLabel, onToggle, ...rest }: PinButtonProps) {
  const isPinned = useIsSelectionPanelPinned()
  return (
    <IconButton label={isPinned ? unpinLabel : pinLabel} isOn={isPinned} onClick={() => onToggle(!isPinned)} {...rest}>
      <QlIcon icon={ICON_DEFINITIONS.pin} width={14} className={cx('transition-transform', !isPinned && 'rotate-45')} />
    </IconButton>
  )
}
