import { Toolbar } from 'radix-ui'
import { type ComponentProps, Fragment, useRef } from 'react'
import { selectToolRecord } from '@/canvas/toolbox/current-tool'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { clearSelection } from '@/documents/annotations/selection'
import type { Command } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { SharedActive } from '@/ui/kit/radio-group/shared-active'
import { ToolbarDivider } from '@/ui/kit/toolbar-divider'
import { cx } from '@/ui/style/class-names'
import { BarButton, leaveFocusToPage, ToolButton } from '../tool-buttons/tool-button'
import { ToolMenuButton } from '../tool-buttons/tool-menu-button'
import {
  GROUP_TOOL_COMMANDS,
  putToolAway,
  selectGroupTool,
  selectIsGroupToolResting,
  selectOpenGroup,
} from '../tool-selection'
import { ChosenTool, useEditorOfTool } from './chosen-tool'

/** Stands where a tool will stand once one is chosen. */
const CHOOSE: Command<{ readonly documentKey: DocumentKey }> = {
  id: 'choose a tool',
  label: '!Choose a tool',
  run: () => undefined,
}

/** How much there is room for */
export interface ToolsForm extends Pick<ComponentProps<typeof ChosenTool>, 'strip'> {
  readonly isNamed?: boolean
  /** The chosen tool stands for all. */
  readonly toolsInMenu?: boolean
}

/** What the widest properties take, with a mouse and with a finger: the tools stand still, whichever of them is chosen. */
const PROPERTIES_ROOM = {
  full: 'min-w-[462px] pointer-coarse:min-w-[510px]',
  short: 'min-w-[352px] pointer-coarse:min-w-[400px]',
  none: undefined,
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
  const editor = useEditorOfTool(tool)
  const pressed = useRef<Element>(null)
  if (!group) return null
  const commands = GROUP_TOOL_COMMANDS[group]
  const chosen = commands.find(({ id }) => id === `tool ${toolId}`)
  // In a row of their own, the tools are named until one is chosen.
  const hasRoomForProperties = !editor.isPinned && (hasDivider || chosen !== undefined)
  return (
    <div
      className="flex items-center"
      onClickCapture={(event) => {
        const button = (event.target as Element).closest('button')
        // A chosen tool makes room for its properties: the second half of a double click would hit one of them.
        if (event.detail > 1 && button !== pressed.current) return event.stopPropagation()
        pressed.current = button
        // What is selected has its own properties. Whoever turns to the tools goes on drawing.
        clearSelection(documentKey)
      }}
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
                  {...(command === chosen && editor.hasProperties && !isResting && { onClick: editor.toggle })}
                />
              </Toolbar.Button>
              {/* Setting the scale comes before measuring. */}
              {command.id === 'tool calibration' && <ToolbarDivider />}
            </Fragment>
          ))
        )}
      </SharedActive>
      <div className={cx('flex items-center', hasRoomForProperties && PROPERTIES_ROOM[strip])}>
        {chosen && tool && <ChosenTool tool={tool} documentKey={documentKey} strip={strip} editor={editor} />}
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
    </div>
  )
}
