import {
  type CatalogueToolId,
  TOOL_GROUP_LABELS,
  TOOL_GROUPS,
  TOOL_IDS,
  TOOL_LIST,
  type ToolDefinition,
} from '@/annotations/tool-catalogue'
import { PAGE_TOOL_COMPONENTS } from '@/canvas/tools/page-tools'
import { createNearMatcher } from '@/core/text/near-match'

/** What people call a tool besides its name */
const TOOL_SEARCH_KEYWORDS: Readonly<Record<CatalogueToolId, readonly string[]>> = {
  textSelect: ['select'],
  ink: ['draw', 'pen', 'marker', 'pencil'],
  highlighter: ['review', 'marker'],
  textStrike: ['strikethrough', 'strikeout', 'review'],
  textSquiggly: ['review'],
  textHighlight: ['review'],
  textUnderline: ['review'],
  line: ['straight'],
  arrow: ['point', 'line'],
  rectangle: ['square', 'shape', 'box'],
  ellipse: ['oval', 'shape', 'circle'],
  polygon: ['outline', 'shape', 'triangle', 'pentagon', 'hexagon', 'octagon'],
  polyLine: ['waypoint'],
  cloud: ['boarder'],
  note: ['annotate', 'comment'],
  text: ['write', 'type', 'word', 'box'],
  callout: ['write', 'type', 'word', 'box'],
  stamp: [],
  image: ['picture', 'asset'],
  calibration: ['configure', 'measure'],
  length: ['ruler', 'measure', 'distance', 'perimeter'],
  area: ['measure'],
  volume: ['measure', 'volume', 'depth'],
  rectangleArea: ['measure'],
  polyLength: ['measure', 'perimeter'],
  perimeter: ['measure', 'perimeter'],
  select: ['select'],
  pin: ['pin'],
  pan: ['pan'],
  signature: ['signature'],
  eraserSelect: ['eraser'],
  eraser: ['eraser'],
  markupLibrary: ['markup'],
  bookmark: ['bookmark'],
  textCleaner: ['clean', 'text', 'review'],
  imgFromCamera: ['camera', 'picture', 'image'],
  lassoSelect: ['lasso'],
  audio: ['audio'],
  laserPointer: ['laser'],
  snapshot: ['snapshot'],
  redaction: ['redaction', 'review'],
  hyperlink: ['hyperlink'],
  tape: ['review'],
}

function toolMatchesSearch(search: string) {
  const isMatch = createNearMatcher(search)
  return ({ name, visibleName }: ToolDefinition): boolean =>
    [...TOOL_SEARCH_KEYWORDS[name], name, visibleName].some(isMatch)
}

/** Those that only other devices have are shown, too. */
const canBeOffered = ({ name, displayOnly }: ToolDefinition) => displayOnly || PAGE_TOOL_COMPONENTS[name] !== null

const PICKER_TOOLS = TOOL_LIST.filter(
  (tool) => tool.group && !tool.legacyTool && !tool.noFavorite && canBeOffered(tool),
).toSorted(
  (a, b) =>
    Number(a.displayOnly ?? false) - Number(b.displayOnly ?? false) ||
    TOOL_IDS.indexOf(a.name) - TOOL_IDS.indexOf(b.name),
)

/** The tools that a toolbar can hold, by group; all of them without a search */
export function findPickerTools(search: string) {
  const found = search === '' ? PICKER_TOOLS : PICKER_TOOLS.filter(toolMatchesSearch(search))
  return TOOL_GROUPS.map((id) => ({
    id,
    name: TOOL_GROUP_LABELS[id],
    tools: found.filter(({ group }) => group === id),
  })).filter(({ tools }) => tools.length > 0)
}
