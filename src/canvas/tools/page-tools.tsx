import { TOOL_CATALOGUE, type ToolId } from '@/annotations/tool-catalogue'
import type { ToolSettings } from '@/annotations/tool-styles'
import { BookmarkTool } from './bookmark'
import { CalibrationTool } from './calibration'
import { CalloutTool } from './callout'
import { DragAndDropTool } from './creation'
import { drawEllipse } from './ellipse'
import { EraserTool } from './eraser'
import { HyperlinkTool } from './hyperlink'
import { ImageTool } from './image'
import { InkTool } from './ink/ink-tool'
import { withLeaderLength } from './length'
import { drawFreeLine, drawLine } from './lines'
import { MarkupLibraryTool } from './markup-library'
import { NoteTool } from './note'
import { PolygonTool } from './polygon'
import { drawRectangle } from './rectangle'
import { SelectTool } from './select'
import { SignatureTool } from './signature'
import { SnapshotTool } from './snapshot'
import { StampTool } from './stamp'
import { TextTool } from './text'
import { TextSelect } from './text-select'
import type { PageToolComponent } from './tool-base'

// Whoever changes between two tools with a component of their own gets a new one, with nothing half done.
const Highlighter: PageToolComponent = (page) => <InkTool {...page} />
const Tape: PageToolComponent = (page) => <InkTool {...page} inkType="tape" />
const LassoSelect: PageToolComponent = (page) => <SelectTool {...page} isLassoSelect />
const Line: PageToolComponent = (page) => <DragAndDropTool {...page} mapper={drawLine} />
// They have no settings of their own.
const { line } = TOOL_CATALOGUE
const backwardsArrow: ToolSettings = { ...line, startStyle: 'openArrow' }
const FreeLine: PageToolComponent = (page) => <DragAndDropTool actualTool={line} {...page} mapper={drawFreeLine} />
const BackwardsArrow: PageToolComponent = (page) => (
  <DragAndDropTool actualTool={backwardsArrow} {...page} mapper={drawFreeLine} />
)
const Length: PageToolComponent = (page) => <DragAndDropTool {...page} mapper={drawLine} complete={withLeaderLength} />
const Rectangle: PageToolComponent = (page) => <DragAndDropTool {...page} mapper={drawRectangle} />
const PolyLine: PageToolComponent = (page) => <PolygonTool {...page} type="polyLine" />
const Polygon: PageToolComponent = (page) => <PolygonTool {...page} type="polygon" />
const PolyLength: PageToolComponent = (page) => <PolygonTool {...page} type="polyLength" />
const Perimeter: PageToolComponent = (page) => <PolygonTool {...page} type="polyLength" />
const Area: PageToolComponent = (page) => <PolygonTool {...page} type="area" />
const Volume: PageToolComponent = (page) => <PolygonTool {...page} type="area" />
const RectangleArea: PageToolComponent = (page) => <PolygonTool {...page} type="rectangleArea" />
const Ellipse: PageToolComponent = (page) => <DragAndDropTool {...page} mapper={drawEllipse} />

/** The hand: drags are left to the viewport, which pans, unless they begin on text after a rest. */
const Pan: PageToolComponent = (page) => <TextSelect {...page} isPanTool />
const TextSelection: PageToolComponent = (page) => <TextSelect {...page} />
const TextHighlight: PageToolComponent = (page) => <TextSelect {...page} isMarkupTool />
const TextUnderline: PageToolComponent = (page) => <TextSelect {...page} isMarkupTool />
const TextSquiggly: PageToolComponent = (page) => <TextSelect {...page} isMarkupTool />
const TextStrike: PageToolComponent = (page) => <TextSelect {...page} isMarkupTool />

/** Has nothing to do on a page. */
const ELSEWHERE = null

/** What works on the pages while a tool is chosen */
export const PAGE_TOOL_COMPONENTS: Readonly<Record<ToolId, PageToolComponent | null>> = {
  pan: Pan,
  select: SelectTool,
  lassoSelect: LassoSelect,
  textSelect: TextSelection,
  ink: InkTool,
  highlighter: Highlighter,
  tape: Tape,
  eraser: EraserTool,
  eraserSelect: EraserTool,
  line: Line,
  arrow: Line,
  snaplessLine: FreeLine,
  snaplessBackwardsArrow: BackwardsArrow,
  rectangle: Rectangle,
  cloud: Rectangle,
  ellipse: Ellipse,
  polyLine: PolyLine,
  polygon: Polygon,
  text: TextTool,
  callout: CalloutTool,
  note: NoteTool,
  textHighlight: TextHighlight,
  textUnderline: TextUnderline,
  textSquiggly: TextSquiggly,
  textStrike: TextStrike,
  calibration: CalibrationTool,
  length: Length,
  polyLength: PolyLength,
  perimeter: Perimeter,
  area: Area,
  volume: Volume,
  rectangleArea: RectangleArea,
  image: ImageTool,
  stamp: StampTool,
  signature: SignatureTool,
  snapshot: SnapshotTool,
  hyperlink: HyperlinkTool,
  bookmark: BookmarkTool,
  markupLibrary: MarkupLibraryTool,
  laserPointer: ELSEWHERE,
  textCleaner: ELSEWHERE,
  imgFromCamera: ELSEWHERE,
  audio: ELSEWHERE,
  redaction: ELSEWHERE,
  pin: ELSEWHERE,
}
