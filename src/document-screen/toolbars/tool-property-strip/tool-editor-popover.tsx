import { type RefObject, useEffect, useState } from 'react'
import { useAnnotationBlock } from '@/canvas/interaction/gestures/annotation-blocks'
import { isStandardToolMenuOpen, TOOL_MENU_ACTIONS, useToolMenuUpdates } from '@/canvas/toolbox/tool-menu'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import type { DocumentKey } from '@/core/values/document-keys'
import { Popover } from '@/ui/kit/popover'
import { TOOL_MENU_WIDTH } from '../../chrome-metrics'
import { useIsSelectionPanelPinned } from '../../selection/menu-state'
import { ToolEditor } from '../../tool-properties/tool-editor'
import { BarPopover } from '../tool-buttons/bar-popover'

/** All properties of a tool, below one of its buttons. While they are pinned beside the pages, they stand only there. */
export function useToolEditor(toolId: string | undefined) {
  const isPinned = useIsSelectionPanelPinned()
  const [open, setOpen] = useState<{ readonly toolId: string; readonly isHidden: boolean }>()
  const isOpen = !isPinned && toolId !== undefined && open?.toolId === toolId
  const setIsOpen = (next: boolean) => setOpen(next && toolId ? { toolId, isHidden: false } : undefined)
  useToolMenuUpdates((update) => {
    if (update.action === TOOL_MENU_ACTIONS.CLOSE) return setIsOpen(false)
    if (!toolId || isPinned || update.isStandaloneTool || !isStandardToolMenuOpen(update)) return
    setOpen({ toolId, isHidden: update.action === TOOL_MENU_ACTIONS.HIDE })
  })
  useEffect(() => {
    if (isPinned) setOpen(undefined)
  }, [isPinned])
  useAnnotationBlock('standardToolProperty', isOpen && !open?.isHidden)
  return { isPinned, isOpen, isHidden: isOpen && open.isHidden, setIsOpen }
}

interface ToolEditorPopoverProps extends Pick<ReturnType<typeof useToolEditor>, 'isOpen' | 'isHidden' | 'setIsOpen'> {
  readonly toolId: string
  readonly documentKey: DocumentKey
  /** Where it opens */
  readonly anchor: RefObject<HTMLElement | null>
}

export function ToolEditorPopover({
  toolId,
  documentKey,
  anchor,
  isOpen,
  isHidden,
  setIsOpen,
}: ToolEditorPopoverProps) {
  const hasPanels = useBreakpoint('lg')
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Anchor virtualRef={anchor as RefObject<HTMLElement>} />
      <BarPopover
        style={{ width: TOOL_MENU_WIDTH, visibility: isHidden ? 'hidden' : undefined }}
        className="flex flex-col"
        // Its button closes it, and the colours beside it can be tried meanwhile.
        onInteractOutside={(event) => {
          if (event.target instanceof Element && event.target.closest('[data-toolbar]')) event.preventDefault()
        }}
      >
        <ToolEditor toolId={toolId} documentKey={documentKey} showPin={hasPanels} />
      </BarPopover>
    </Popover.Root>
  )
}
