import {
  type CatalogueToolId,
  getTool,
  TOOL_GROUPS,
  TOOL_IDS,
  type ToolDefinition,
  type ToolGroup,
} from '@/annotations/tool-catalogue'
import { PAGE_TOOL_COMPONENTS } from '@/canvas/tools/page-tools'

/** A tool with nothing behind it yet isn't offered. */
const isOffered = ({ name, displayOnly, legacyTool }: ToolDefinition) =>
  !displayOnly && !legacyTool && PAGE_TOOL_COMPONENTS[name] !== null

const groupOf = (group: ToolGroup): readonly CatalogueToolId[] =>
  TOOL_IDS.flatMap((id) => {
    const tool = getTool(id)
    return tool?.group === group && isOffered(tool) ? [tool.name] : []
  })

/** The tools that toolbars and menus offer, in their order */
export const TOOLS_BY_GROUP = Object.fromEntries(TOOL_GROUPS.map((group) => [group, groupOf(group)])) as Readonly<
  Record<ToolGroup, readonly CatalogueToolId[]>
>

export const SELECTION_TOOLS = TOOLS_BY_GROUP.select

/** The groups of the markup toolbar, from left to right */
export const MARKUP_GROUPS = (['pen', 'shape', 'text', 'measure', 'insert'] as const).filter(
  (group) => TOOLS_BY_GROUP[group].length > 0,
)
export type MarkupGroup = (typeof MARKUP_GROUPS)[number]

export const isMarkupGroup = (group: unknown): group is MarkupGroup =>
  (MARKUP_GROUPS as readonly unknown[]).includes(group)

export const toolGroupOf = (toolId: string): ToolGroup | null =>
  TOOL_GROUPS.find((group) => (TOOLS_BY_GROUP[group] as readonly string[]).includes(toolId)) ?? null
