import type { ComponentType } from 'react'
import type { ToolId } from '@/annotations/tool-catalogue'
import { InkTool } from './ink/ink-tool'
import { SelectTool } from './select'
import type { PageToolProps } from './tool-base'

type PageToolComponent = ComponentType<PageToolProps>

// A component of its own: whoever changes between two tools of the same kind gets a new one, with nothing half done.
const Highlighter: PageToolComponent = (page) => <InkTool {...page} />
const Tape: PageToolComponent = (page) => <InkTool {...page} inkType="tape" />
const LassoSelect: PageToolComponent = (page) => <SelectTool {...page} isLassoSelect />

/** What works on the pages while a tool is chosen. Tools that aren't here do nothing there. */
export const PAGE_TOOL_COMPONENTS: { readonly [Id in ToolId]?: PageToolComponent } = {
  ink: InkTool,
  select: SelectTool,
  highlighter: Highlighter,
  lassoSelect: LassoSelect,
  tape: Tape,
}
