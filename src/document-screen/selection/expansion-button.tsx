/*
 * Draws the button that switches the selection menu between its bar and its panel, with label and
 * icon chosen by isExpanded. Under the shared name 'expansion', the button that goes passes
 * keyboard focus to the one that takes its place.
 */
import type { ComponentProps } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { translate } from '@/ui/messages/lookup'
import { useHandedFocus } from './handed-focus'
import { collapseSelectionMenu, expandSelectionMenu } from './menu-state'

interface ExpansionButtonProps extends Pick<ComponentProps<typeof IconButton>, 'side'> {
  readonly isExpanded: boolean
}

/** Stands in the bar or in the panel, whichever is open. */
export function ExpansionButton({ isExpanded, ...rest }: ExpansionButtonProps) {
  const { ref, handOver } = useHandedFocus<HTMLButtonElement>('expansion')
  return (
    <IconButton
      ref={ref}
      label={translate(isExpanded ? 'selectionMenu.collapse' : 'selectionMenu.expand')}
      icon={isExpanded ? ICON_DEFINITIONS.closeInDocked : ICON_DEFINITIONS.openInDocked}
      onClick={({ currentTarget }) => {
        // Must precede the switch: it checks :focus-visible on the pressed button, which may be
        // gone afterwards.
        handOver(currentTarget)
        if (isExpanded) collapseSelectionMenu()
        else expandSelectionMenu()
      }}
      {...rest}
    />
  )
}
