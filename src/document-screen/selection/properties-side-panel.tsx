import { selectCurrentTool, selectToolRecord } from '@/canvas/toolbox/current-tool'
import { selectTemporaryKeyTool } from '@/canvas/toolbox/toolbar-visibility'
import { useStoreSelector } from '@/core/store/access'
import type { SidePanelProps } from '../panels/side-panel-table'
import { ToolEditor } from '../tool-properties/tool-editor'
import { hasToolPanel } from '../tool-properties/tool-panel-table'
import { DocumentCard } from './document-card'
import { PropertiesPanel } from './properties-panel'

/** What is selected, or else the tool in hand. While a key lends another one, the panel stays as it is. */
export function PropertiesSidePanel({ documentKey }: SidePanelProps) {
  const toolId = useStoreSelector((state) => selectTemporaryKeyTool(state) ?? selectCurrentTool(state))
  const tool = useStoreSelector((state) => selectToolRecord(state, toolId))
  const isPlain = tool !== null && !hasToolPanel(tool)
  return (
    <PropertiesPanel>
      {tool && (
        <ToolEditor toolId={toolId} documentKey={documentKey} isExpanded className={isPlain ? '' : 'flex-auto'} />
      )}
      {isPlain && <DocumentCard documentKey={documentKey} />}
    </PropertiesPanel>
  )
}
