import { Toolbar } from 'radix-ui'
import { PAN_TOOL } from '@/annotations/tool-catalogue'
import { TOOL_COMMANDS } from '@/canvas/tools/tool-commands'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { SharedActive } from '@/ui/kit/radio-group/shared-active'
import { cx } from '@/ui/style/class-names'
import { GROUP_TOOL_COMMANDS, selectSelectionTool } from '../tool-selection'
import { ToolButton } from './tool-button'
import { ToolMenuButton } from './tool-menu-button'

/** Its key also lends it, as long as it is held: the canvas listens to that itself. */
const PAN = { ...TOOL_COMMANDS[PAN_TOOL], shortcuts: [keyboardShortcuts.panToolSwitchWithPrevious] }

interface BasicToolsProps {
  readonly documentKey: DocumentKey
  /** Where the pages are */
  readonly side?: 'left' | 'right' | 'bottom' | 'top'
  readonly className?: string
}

/** The hand, and the tools that select */
export function BasicTools({ documentKey, side, className }: BasicToolsProps) {
  const selectionTool = useStoreSelector((state) => selectSelectionTool(state, documentKey))
  const shown = GROUP_TOOL_COMMANDS.select.find(({ id }) => id === `tool ${selectionTool}`)
  return (
    <SharedActive className={cx('flex gap-0.5', className)}>
      <Toolbar.Button asChild>
        <ToolButton command={PAN} documentKey={documentKey} side={side} />
      </Toolbar.Button>
      {shown && (
        <ToolMenuButton
          command={shown}
          choices={GROUP_TOOL_COMMANDS.select}
          documentKey={documentKey}
          side={side}
          takesFirst
        />
      )}
    </SharedActive>
  )
}
