import { Toolbar } from 'radix-ui'
import { useRef, useState } from 'react'
import {
  closeToolMenu,
  isStandardToolMenuOpen,
  TOOL_MENU_ACTIONS,
  useToolMenuUpdates,
} from '@/canvas/toolbox/tool-menu'
import { TOOL_COMMANDS } from '@/canvas/tools/tool-commands'
import { useFetchedLater } from '@/core/async/load-part'
import { getState } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { runCommand } from '@/ui/commands/command'
import { SharedActive } from '@/ui/kit/radio-group/shared-active'
import { fetchMarkupLibrary } from '../../markup-library/library-parts'
import { useIsSelectionPanelPinned } from '../../selection/menu-state'
import { ToolButton } from '../tool-buttons/tool-button'
import { ToolEditorPopover } from '../tool-property-strip/tool-editor-popover'
import type { MenuSide } from '../toolbar-dock/tool-menu'

const LIBRARY = TOOL_COMMANDS.markupLibrary

interface LibraryButtonProps {
  readonly documentKey: DocumentKey
  /** Where the pages are */
  readonly side?: MenuSide
  /** The first press only takes the tool, as it does for those beside it. */
  readonly takesFirst?: boolean
}

/** Takes the tool that places saved markups, and shows them. While properties are pinned, they stand there. */
export function LibraryButton({ documentKey, side = 'bottom', takesFirst = false }: LibraryButtonProps) {
  const [isOpen, setIsOpen] = useState(false)
  const isPinned = useIsSelectionPanelPinned()
  const button = useRef<HTMLButtonElement>(null)
  useFetchedLater(fetchMarkupLibrary)
  useToolMenuUpdates((update) => {
    if (update.action === TOOL_MENU_ACTIONS.CLOSE) setIsOpen(false)
    else if (update.isStandaloneTool && isStandardToolMenuOpen(update)) setIsOpen(true)
  })
  function toggle() {
    closeToolMenu()
    const wasInHand = LIBRARY.isOn?.(getState(), { documentKey })
    void runCommand(LIBRARY, { documentKey })
    setIsOpen(!isOpen && !isPinned && (wasInHand || !takesFirst))
  }
  return (
    <SharedActive>
      <Toolbar.Button asChild>
        <ToolButton
          ref={button}
          aria-label="Open markup library menu"
          aria-expanded={isOpen}
          command={LIBRARY}
          documentKey={documentKey}
          side={side}
          hasMenu
          onClick={toggle}
        />
      </Toolbar.Button>
      <ToolEditorPopover
        toolId="markupLibrary"
        documentKey={documentKey}
        side={side}
        anchor={button}
        isOpen={isOpen && !isPinned}
        isHidden={false}
        setIsOpen={setIsOpen}
      />
    </SharedActive>
  )
}
