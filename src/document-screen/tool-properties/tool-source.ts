import { useEffect, useMemo } from 'react'
import { incrementAnalyticsCounter } from '@/account/usage-events'
import { getFillPalette, getStrokePalette, type Palette } from '@/annotations/palettes'
import { DEFAULT_QUICK_CHOICES, type ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate, selectToolRecord } from '@/canvas/toolbox/current-tool'
import { getState } from '@/core/store/access'
import { mergeDeep } from '@/core/values/records'
import type { EditedProperties, EditGroup } from '@/documents/annotations/collection'
import { editedField, getStyleGroups } from '@/sync/edit-properties'
import { editedValue, styleEdits, withColor } from '@/sync/style-edits'
import type { PropertyName, PropertySource } from './property-source'

type ToolChanges = Partial<ToolDefinition>

/** The lists of colours that a tool offers on its toolbar, by the field that takes them */
const QUICK_CHOICES = new Map<PropertyName | null, 'strokes' | 'fills' | 'tertiaryColors'>([
  ['stroke', 'strokes'],
  ['fill', 'fills'],
  ['tertiaryColor', 'tertiaryColors'],
])

/** The colours that a tool offers on its toolbar for a part of what it draws; nothing for what isn't a colour */
export function quickColorsOf(tool: ToolDefinition, group: EditGroup, name: PropertyName): Palette | undefined {
  const list = QUICK_CHOICES.get(editedField(tool, group, name))
  return list && (tool[list] ?? DEFAULT_QUICK_CHOICES[list])
}

/** Whoever replaces one of these colours also gives the tool the new one. */
function quickChoiceEdits(
  tool: ToolDefinition,
  group: EditGroup,
  changes: EditedProperties,
  index: number,
): ToolChanges {
  const lists = Object.entries(changes).flatMap(([name, color]) => {
    const list = QUICK_CHOICES.get(editedField(tool, group, name as PropertyName))
    const colors = quickColorsOf(tool, group, name as PropertyName)
    return list && colors ? [[list, Object.assign([...colors], { [index]: color })]] : []
  })
  return Object.fromEntries(lists)
}

function createToolSource(toolId: string, quickChoice: number | undefined): PropertySource {
  /** The tool as it was when the hand began to drag: what the hand passes on its way leaves no trace. */
  let start: ToolDefinition | null = null
  /** What isn't final yet */
  let pending: readonly (readonly [EditGroup, EditedProperties])[] = []
  let touched: ToolChanges = {}

  function editsOf(tool: ToolDefinition): ToolChanges {
    const edits = pending.map(([group, changes]) => ({
      ...(styleEdits(tool, group, withColor([tool], group, changes)) as ToolChanges),
      ...(quickChoice !== undefined && quickChoiceEdits(tool, group, changes, quickChoice)),
    }))
    return Object.assign({}, ...edits)
  }
  function update(edits: ToolChanges, isFinal: boolean) {
    canvasToolUpdate({ id: toolId }, { ...touched, ...edits })
    const before = Object.keys(edits).map((name) => [name, start && Reflect.get(start, name)])
    touched = isFinal ? {} : { ...touched, ...Object.fromEntries(before) }
    if (isFinal) {
      start = null
      pending = []
    }
  }

  return {
    of: 'tool',
    has(group, name) {
      const tool = selectToolRecord(getState(), toolId)
      return Boolean(tool && getStyleGroups(tool).includes(group) && (!name || editedField(tool, group, name)))
    },
    hasType: (type) => selectToolRecord(getState(), toolId)?.type === type,
    read(state, group, name) {
      const tool = selectToolRecord(state, toolId)
      if (!tool) return undefined
      const quickColor = quickChoice === undefined ? undefined : quickColorsOf(tool, group, name)?.[quickChoice]
      return (quickColor as never) ?? editedValue(tool, group, name)
    },
    palette(group) {
      const name = selectToolRecord(getState(), toolId)?.name ?? ''
      return group === 'fill' ? getFillPalette(name) : getStrokePalette(name)
    },
    change(group, changes, isFinal) {
      start ??= selectToolRecord(getState(), toolId)
      if (!start) return
      const before = pending.find(([other]) => other === group)?.[1]
      pending = [...pending.filter(([other]) => other !== group), [group, mergeDeep(before ?? {}, changes)]]
      const edits = editsOf(start)
      update(edits, isFinal)
      if (isFinal && Object.keys(edits).length > 0) incrementAnalyticsCounter('QuilloryPDF.webHasCustomizedTool')
    },
    cancel() {
      if (start) update({}, true)
    },
  }
}

/**
 * Reads and changes a tool, whether it is the user's own or one of a toolbar. With the place of one of its quick colours,
 * that is edited, too.
 */
export function useToolProperties(toolId: string, quickChoice?: number): PropertySource {
  const source = useMemo(() => createToolSource(toolId, quickChoice), [toolId, quickChoice])
  // A panel that closes under the hand leaves the tool as it was.
  useEffect(() => source.cancel, [source])
  return source
}
