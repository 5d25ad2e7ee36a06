import { type RefObject, useEffect, useState } from 'react'
import {
  closeToolMenu,
  isStandardToolMenuOpen,
  TOOL_MENU_ACTIONS,
  useToolMenuUpdates,
} from '@/canvas/toolbox/tool-menu'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import type { DocumentKey } from '@/core/values/document-keys'
import { useIsSelectionPanelPinned } from '../../selection/menu-state'
import { ToolEditor } from '../../tool-properties/tool-editor'
import { type MenuSide, ToolMenuContainer } from '../toolbar-dock/tool-menu'

/** All properties of a tool, below one of its buttons. While they are pinned beside the pages, they stand only there. */
export function useToolEditor(toolId: string | undefined) {
  const isPinned = useIsSelectionPanelPinned()
  const [open, setOpen] = useState<{ readonly toolId: string; readonly isHidden: boolean }>()
  const isOpen = !isPinned && toolId !== undefined && open?.toolId === toolId
  function setIsOpen(next: boolean) {
    // The favorites may have their menu open.
    if (next) closeToolMenu()
    setOpen(next && toolId && !isPinned ? { toolId, isHidden: false } : undefined)
  }
  useToolMenuUpdates((update) => {
    if (update.action === TOOL_MENU_ACTIONS.CLOSE) return setIsOpen(false)
    if (!toolId || isPinned || update.isStandaloneTool || !isStandardToolMenuOpen(update)) return
    setOpen({ toolId, isHidden: update.action === TOOL_MENU_ACTIONS.HIDE })
  })
  useEffect(() => {
    if (isPinned) setOpen(undefined)
  }, [isPinned])
  return { isPinned, isOpen, isHidden: isOpen && open.isHidden, setIsOpen }
}

interface ToolEditorPopoverProps extends Pick<ReturnType<typeof useToolEditor>, 'isOpen' | 'isHidden' | 'setIsOpen'> {
  readonly toolId: string
  readonly documentKey: DocumentKey
  /** Where it opens */
  readonly anchor: RefObject<HTMLElement | null>
  readonly side?: MenuSide
}

export function ToolEditorPopover({
  toolId,
  documentKey,
  anchor,
  side = 'bottom',
  setIsOpen,
  ...state
}: ToolEditorPopoverProps) {
  return (
    <ToolMenuContainer
      {...state}
      onClose={() => setIsOpen(false)}
      side={side}
      anchor={anchor}
      className="flex flex-col lg:w-[260px]"
    >
      <ToolEditor toolId={toolId} documentKey={documentKey} showPin={useBreakpoint('lg')} />
    </ToolMenuContainer>
  )
}
