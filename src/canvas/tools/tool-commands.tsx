import { type CatalogueToolId, TOOL_CATALOGUE, TOOL_LIST } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { dispatch } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { clearSelection } from '@/documents/annotations/selection'
import { can } from '@/documents/store/role-permissions'
import { whyUnseen } from '@/documents/store/viewer-state'
import { getDocumentRole } from '@/documents/worker/open-documents'
import type { CommandPicture, KeyCommand } from '@/ui/commands/command'
import { ToolIcon } from '../interaction/tool-icons'
import { selectCurrentToolRecord, setCurrentTool } from '../toolbox/current-tool'

type ToolCommand = KeyCommand<{ readonly documentKey: DocumentKey }>

function commandOf(toolId: CatalogueToolId): ToolCommand {
  const { visibleName, canInReadOnly, group } = TOOL_CATALOGUE[toolId]
  const icon: CommandPicture = ({ isOn }) => <ToolIcon toolId={toolId} disabled={!isOn} />
  return {
    id: `tool ${toolId}`,
    label: `!${visibleName}`,
    icon,
    shortcuts: TOOL_TRAITS[toolId].shortcuts,
    isOn: (state) => selectCurrentToolRecord(state)?.id === toolId,
    whyNot(state, { documentKey }) {
      if (canInReadOnly) return undefined
      if (!can('document/markup', getDocumentRole(documentKey)(state))) return 'canvas.readOnly'
      return whyUnseen(documentKey)(state)
    },
    run({ documentKey }) {
      // A stroke that begins beside what was selected must draw, not pull at its handles.
      if (group !== 'select') clearSelection(documentKey)
      dispatch(setCurrentTool(toolId))
    },
  }
}

/** Taking each tool in hand */
export const TOOL_COMMANDS = Object.fromEntries(TOOL_LIST.map(({ name }) => [name, commandOf(name)])) as Readonly<
  Record<CatalogueToolId, ToolCommand>
>
