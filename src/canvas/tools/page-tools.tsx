import type { ToolId } from '@/annotations/tool-catalogue'
import { useClickSelect } from '../interaction/gestures/use-page-interaction'
import { DragAndDropTool } from './creation'
import { drawEllipse } from './ellipse'
import { InkTool } from './ink/ink-tool'
import { drawLine } from './lines'
import { drawRectangle } from './rectangle'
import { SelectTool } from './select'
import { Base, type PageToolComponent, usePageTool } from './tool-base'

// Whoever changes between two tools with a component of their own gets a new one, with nothing half done.
const Highlighter: PageToolComponent = (page) => <InkTool {...page} />
const Tape: PageToolComponent = (page) => <InkTool {...page} inkType="tape" />
const LassoSelect: PageToolComponent = (page) => <SelectTool {...page} isLassoSelect />
const Line: PageToolComponent = (page) => <DragAndDropTool {...page} mapper={drawLine} />
const Rectangle: PageToolComponent = (page) => <DragAndDropTool {...page} mapper={drawRectangle} />
const Ellipse: PageToolComponent = (page) => <DragAndDropTool {...page} mapper={drawEllipse} />

/** The hand: drags are left to the viewport, which pans. */
const Pan: PageToolComponent = (page) => {
  const tool = usePageTool(page)
  useClickSelect(tool.interaction, { noSilence: true })
  return <Base tool={tool} noCustomCursor={tool.glyph === 'select' ? 'pointer' : 'grab'} />
}

/** What works on the pages while a tool is chosen. Tools that aren't here do nothing there. */
export const PAGE_TOOL_COMPONENTS: { readonly [Id in ToolId]?: PageToolComponent } = {
  pan: Pan,
  ink: InkTool,
  line: Line,
  arrow: Line,
  cloud: Rectangle,
  select: SelectTool,
  ellipse: Ellipse,
  rectangle: Rectangle,
  highlighter: Highlighter,
  lassoSelect: LassoSelect,
  tape: Tape,
}
