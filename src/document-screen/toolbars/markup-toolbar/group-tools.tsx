import { Toolbar } from 'radix-ui'
import { Fragment, type MouseEvent, useRef } from 'react'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { selectToolRecord } from '@/canvas/toolbox/current-tool'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { clearSelection, getBookSelection, isSelectionEmpty } from '@/documents/annotations/selection'
import type { Command } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { SharedActive } from '@/ui/kit/radio-group/shared-active'
import { ToolbarDivider } from '@/ui/kit/toolbar-divider'
import { cx } from '@/ui/style/class-names'
import { BarButton, leaveFocusToPage, ToolButton } from '../tool-buttons/tool-button'
import { ToolMenuButton } from '../tool-buttons/tool-menu-button'
import { ToolEditorPopover, useToolEditor } from '../tool-property-strip/tool-editor-popover'
import { ToolPropertyStrip } from '../tool-property-strip/tool-property-strip'
import {
  GROUP_TOOL_COMMANDS,
  putToolAway,
  selectGroupTool,
  selectIsGroupToolResting,
  selectOpenGroup,
  takeTool,
} from '../tool-selection'
import { AddToFavorite } from '../toolbar-dock/add-to-favorite'

/** Stands where a tool will stand once one is chosen. */
const CHOOSE: Command<{ readonly documentKey: DocumentKey }> = {
  id: 'choose a tool',
  label: '!Choose a tool',
  run: () => undefined,
}

/** How much there is room for */
export interface ToolsForm {
  readonly isNamed?: boolean
  /** The chosen tool stands for all. */
  readonly toolsInMenu?: boolean
  /** What the tool draws with: all that is at hand, without the widths, or only what opens the rest */
  readonly strip: 'full' | 'short' | 'none'
}

interface GroupToolsProps extends ToolsForm {
  readonly documentKey: DocumentKey
  readonly hasDivider?: boolean
}

/** The tools of the open group, and what the chosen one draws with */
export function GroupTools({ documentKey, isNamed = false, toolsInMenu, strip, hasDivider }: GroupToolsProps) {
  const group = useStoreSelector(selectOpenGroup)
  const toolId = useStoreSelector((state) => group && selectGroupTool(state, group)) ?? undefined
  const tool = useStoreSelector((state) => selectToolRecord(state, toolId))
  const isResting = useStoreSelector(selectIsGroupToolResting)
  const hasSelection = useStoreSelector((state) => !isSelectionEmpty(getBookSelection(state, documentKey)))
  const isMuted = isResting || hasSelection
  const editor = useToolEditor(toolId)
  const anchor = useRef<HTMLElement>(null)
  if (!group) return null
  const commands = GROUP_TOOL_COMMANDS[group]
  const chosen = commands.find(({ id }) => id === `tool ${toolId}`)
  const hasProperties = Boolean(tool && TOOL_TRAITS[tool.name].panel)
  // The eraser has nothing that would open the rest.
  const hasStrip = strip !== 'none' || !hasProperties
  function toggleEditor({ currentTarget }: MouseEvent<HTMLElement>) {
    editor.setIsOpen(!editor.isOpen || anchor.current !== currentTarget)
    anchor.current = currentTarget
  }
  return (
    <div
      className="flex items-center"
      // What is selected has its own properties. Whoever turns to the tools goes on drawing.
      onClickCapture={() => hasSelection && dispatch(clearSelection(documentKey))}
    >
      {hasDivider && <ToolbarDivider />}
      <SharedActive key={group} className="flex items-center gap-0.5">
        {toolsInMenu ? (
          <ToolMenuButton
            command={chosen ?? CHOOSE}
            choices={commands}
            documentKey={documentKey}
            isNamed={!chosen}
            button={chosen ? ToolButton : BarButton}
            isMuted={isResting}
            takesFirst={isResting}
          />
        ) : (
          commands.map((command) => (
            <Fragment key={command.id}>
              <Toolbar.Button asChild>
                <ToolButton
                  command={command}
                  documentKey={documentKey}
                  isMuted={isResting}
                  isNamed={isNamed && !chosen}
                  {...(command === chosen && hasProperties && !isResting && { onClick: toggleEditor })}
                />
              </Toolbar.Button>
              {/* Setting the scale comes before measuring. */}
              {command.id === 'tool calibration' && <ToolbarDivider />}
            </Fragment>
          ))
        )}
      </SharedActive>
      {chosen && tool && !editor.isPinned && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the tool's own button does the same for the keyboard.
        // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
        <div
          data-toolbar-item
          className={cx('flex items-center gap-1', isResting && 'cursor-pointer')}
          onClick={isResting ? () => dispatch(takeTool(tool.id, documentKey)) : undefined}
        >
          <ToolbarDivider />
          <div inert={isResting} className={cx('flex items-center gap-1.5', isMuted && 'opacity-50')}>
            {hasStrip && <ToolPropertyStrip key={tool.id} tool={tool} hasWidths={strip === 'full'} />}
            {hasProperties && (
              <Toolbar.Button asChild>
                <IconButton
                  label="More properties"
                  icon={ICON_DEFINITIONS.moreHoriz}
                  aria-expanded={editor.isOpen}
                  onClickCapture={leaveFocusToPage}
                  onClick={toggleEditor}
                />
              </Toolbar.Button>
            )}
            {!tool.noFavorite && (strip !== 'none' || hasProperties) && (
              <Toolbar.Button asChild>
                <AddToFavorite />
              </Toolbar.Button>
            )}
          </div>
          {hasProperties && (
            <ToolEditorPopover toolId={tool.id} documentKey={documentKey} anchor={anchor} {...editor} />
          )}
        </div>
      )}
      {chosen && <ToolbarDivider />}
      <Toolbar.Button asChild>
        <IconButton
          label={chosen ? 'Deselect tool' : 'Close category'}
          icon={ICON_DEFINITIONS.close}
          onClickCapture={leaveFocusToPage}
          onClick={() => dispatch(putToolAway(documentKey))}
        />
      </Toolbar.Button>
    </div>
  )
}
