import { Toolbar } from 'radix-ui'
import { Fragment } from 'react'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import type { Command } from '@/ui/commands/command'
import { ToolbarDivider } from '@/ui/commands/toolbar'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { SharedActive } from '@/ui/kit/radio-group/shared-active'
import { leaveFocusToPage, ToolButton } from '../tool-buttons/tool-button'
import { ToolMenuButton } from '../tool-buttons/tool-menu-button'
import {
  GROUP_TOOL_COMMANDS,
  putToolAway,
  selectGroupTool,
  selectIsGroupToolResting,
  selectOpenGroup,
} from '../tool-selection'

/** Stands where a tool will stand once one is chosen. */
const CHOOSE: Command<{ readonly documentKey: DocumentKey }> = {
  id: 'choose a tool',
  label: '!Choose a tool',
  run: () => undefined,
}

interface GroupToolsProps {
  readonly documentKey: DocumentKey
  /** Without room, the chosen tool stands for all. */
  readonly isMenu: boolean
  readonly isNamed: boolean
  readonly hasDivider?: boolean
}

/** The tools of the open group, and what the chosen one draws with */
export function GroupTools({ documentKey, isMenu, isNamed, hasDivider }: GroupToolsProps) {
  const group = useStoreSelector(selectOpenGroup)
  const toolId = useStoreSelector((state) => group && selectGroupTool(state, group))
  const isResting = useStoreSelector(selectIsGroupToolResting)
  if (!group) return null
  const commands = GROUP_TOOL_COMMANDS[group]
  const chosen = commands.find(({ id }) => id === `tool ${toolId}`)
  return (
    <>
      {hasDivider && <ToolbarDivider />}
      <SharedActive key={group} className="flex items-center gap-0.5">
        {isMenu ? (
          <ToolMenuButton
            command={chosen ?? CHOOSE}
            isNamed={!chosen}
            choices={commands}
            documentKey={documentKey}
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
                />
              </Toolbar.Button>
              {/* Setting the scale comes before measuring. */}
              {command.id === 'tool calibration' && <ToolbarDivider />}
            </Fragment>
          ))
        )}
      </SharedActive>
      {chosen && <ToolbarDivider />}
      <Toolbar.Button asChild>
        <IconButton
          label={chosen ? 'Deselect tool' : 'Close category'}
          icon={ICON_DEFINITIONS.close}
          onClickCapture={leaveFocusToPage}
          onClick={() => dispatch(putToolAway(documentKey))}
        />
      </Toolbar.Button>
    </>
  )
}
