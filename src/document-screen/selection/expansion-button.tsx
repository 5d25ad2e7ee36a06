import { type ComponentProps, useEffect, useRef } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { getEditorTranslation } from '@/ui/messages/lookup'
import { collapseSelectionMenu, expandSelectionMenu } from './menu-state'

interface ExpansionButtonProps extends Pick<ComponentProps<typeof IconButton>, 'side'> {
  readonly isExpanded: boolean
}

let isPressedByKey = false

/** Stands in the bar or in the panel, whichever is open: pressed by a key, it goes, and the other one takes the focus. */
export function ExpansionButton({ isExpanded, ...rest }: ExpansionButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isPressedByKey) button.current?.focus({ preventScroll: true })
    isPressedByKey = false
  }, [])
  return (
    <IconButton
      ref={button}
      label={getEditorTranslation(isExpanded ? 'selectionMenu.collapse' : 'selectionMenu.expand')}
      icon={isExpanded ? ICON_DEFINITIONS.closeUtility : ICON_DEFINITIONS.openUtility}
      onClick={({ currentTarget }) => {
        isPressedByKey = currentTarget.matches(':focus-visible')
        if (isExpanded) collapseSelectionMenu()
        else expandSelectionMenu()
      }}
      {...rest}
    />
  )
}
