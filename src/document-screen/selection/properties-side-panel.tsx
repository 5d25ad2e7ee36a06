import { selectCurrentTool, selectToolRecord } from '@/canvas/toolbox/current-tool'
import { selectTemporaryKeyTool } from '@/canvas/toolbox/toolbar-visibility'
import { useStoreSelector } from '@/core/store/access'
import type { SidePanelProps } from '../panels/side-panel-table'
import { ToolEditor } from '../tool-properties/tool-editor'
import { PropertiesPanel } from './properties-panel'

/** What is selected, or else the tool in hand: also the one that a key lends for a moment */
export function PropertiesSidePanel({ documentKey }: SidePanelProps) {
  const toolId = useStoreSelector((state) => selectTemporaryKeyTool(state) ?? selectCurrentTool(state))
  const isKnown = useStoreSelector((state) => selectToolRecord(state, toolId) !== undefined)
  return (
    <PropertiesPanel>
      {isKnown && <ToolEditor toolId={toolId} documentKey={documentKey} isExpanded className="flex-auto" />}
    </PropertiesPanel>
  )
}
