import { Toolbar } from 'radix-ui'
import { type MouseEvent, useRef } from 'react'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { getBookSelection, isSelectionEmpty } from '@/documents/annotations/selection'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { ToolbarDivider } from '@/ui/kit/toolbar-divider'
import { cx } from '@/ui/style/class-names'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import { ToolEditorPopover, useToolEditor } from '../tool-property-strip/tool-editor-popover'
import { ToolPropertyStrip } from '../tool-property-strip/tool-property-strip'
import { selectIsGroupToolResting, takeTool } from '../tool-selection'
import { AddToFavorite } from '../toolbar-dock/add-to-favorite'

/** The panel with all properties opens below the tool's own button, or below the one for more. */
export function useEditorOfTool(tool: ToolDefinition | null) {
  const editor = useToolEditor(tool?.id)
  const anchor = useRef<HTMLElement>(null)
  function toggle({ currentTarget }: MouseEvent<HTMLElement>) {
    editor.setIsOpen(!editor.isOpen || anchor.current !== currentTarget)
    anchor.current = currentTarget
  }
  return { ...editor, anchor, toggle, hasProperties: Boolean(tool && TOOL_TRAITS[tool.name].panel) }
}

interface ChosenToolProps {
  readonly tool: ToolDefinition
  readonly documentKey: DocumentKey
  /** What there is room for: all that is at hand, without the widths, or only what opens the rest */
  readonly strip: 'full' | 'short' | 'none'
  readonly editor: ReturnType<typeof useEditorOfTool>
}

/** What the open group's tool draws with. While it rests, a press anywhere takes it in hand again. */
export function ChosenTool({ tool, documentKey, strip, editor }: ChosenToolProps) {
  const { isPinned, toggle, anchor, isOpen, isHidden, setIsOpen } = editor
  /** Pinned beside the pages, they stand only there. */
  const hasProperties = editor.hasProperties && !isPinned
  const isResting = useStoreSelector(selectIsGroupToolResting)
  const hasSelection = useStoreSelector((state) => !isSelectionEmpty(getBookSelection(state, documentKey)))
  // The eraser has nothing but its strip.
  const hasStrip = editor.hasProperties ? !isPinned && strip !== 'none' : true
  const canBeFavorite = !tool.noFavorite && (strip !== 'none' || editor.hasProperties)
  if (!hasStrip && !hasProperties && !canBeFavorite) return null
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the tool's own button does the same for the keyboard.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    <div
      data-toolbar-item
      className={cx('flex items-center gap-1', isResting && 'cursor-pointer')}
      onClick={isResting ? () => dispatch(takeTool(tool.id, documentKey)) : undefined}
    >
      <ToolbarDivider />
      <div inert={isResting} className={cx('flex items-center gap-1.5', (isResting || hasSelection) && 'opacity-50')}>
        {hasStrip && <ToolPropertyStrip key={tool.id} tool={tool} hasWidths={strip === 'full'} />}
        {hasProperties && (
          <Toolbar.Button asChild>
            <IconButton
              label="More properties"
              icon={ICON_DEFINITIONS.moreHoriz}
              aria-expanded={isOpen}
              onClickCapture={leaveFocusToPage}
              onClick={toggle}
            />
          </Toolbar.Button>
        )}
        {canBeFavorite && (
          <Toolbar.Button asChild>
            <AddToFavorite />
          </Toolbar.Button>
        )}
      </div>
      {hasProperties && (
        <ToolEditorPopover toolId={tool.id} {...{ documentKey, anchor, isOpen, isHidden, setIsOpen }} />
      )}
    </div>
  )
}
