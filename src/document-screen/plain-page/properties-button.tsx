/*
 * Draws a button whose popover edits stroke, fill and text looks, either of the selection or of
 * the current tool. PropertiesButton settles on one source, and that choice decides the label,
 * whether the button can be used and what PropertySourceProvider hands down. Properties reads the
 * source back from the context, so it has to be drawn inside that provider.
 */
import { selectCurrentTool, selectToolRecord } from '@/canvas/toolbox/current-tool'
import { useStoreSelector } from '@/core/store/access'
import type { EditGroup } from '@/documents/annotations/collection'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Popover } from '@/ui/kit/popover'
import { PropertyPanelBase, PropertySection } from '@/ui/kit/property-panel'
import { getEditorTranslation } from '@/ui/messages/lookup'
import { useSelectionData } from '../selection/selection-data'
import { ColorControl } from '../tool-properties/color-controls'
import { PropertySourceProvider, usePropertySource } from '../tool-properties/property-source'
import { OpacityControl, ThicknessControl } from '../tool-properties/thickness-opacity'
import { useToolProperties } from '../tool-properties/tool-source'

/**
 * The sections appear in this order. Their labels are looked up once, when the module loads.
 */
const SECTIONS = [
  { group: 'outline', label: getEditorTranslation('canvas.toolProp.stroke') },
  { group: 'fill', label: getEditorTranslation('canvas.toolProp.fill') },
  { group: 'text', label: getEditorTranslation('canvas.toolProp.textColor') },
] as const satisfies readonly { group: EditGroup; label: string }[]

function Properties() {
  // A source may lack a group, and its section is then left out. Thickness belongs to the outline
  // alone, while opacity goes with each section.
  const { has } = usePropertySource()
  return (
    <PropertyPanelBase className="w-65 p-3.5">
      {SECTIONS.filter(({ group }) => has(group)).map(({ group, label }) => (
        <PropertySection key={group} label={label}>
          <ColorControl group={group} />
          {group === 'outline' && <ThicknessControl />}
          <OpacityControl group={group} />
        </PropertySection>
      ))}
    </PropertyPanelBase>
  )
}

/** How the tool in hand draws or, when something is selected, how that looks */
export function PropertiesButton() {
  const { data, properties: ofSelection } = useSelectionData()
  const toolId = useStoreSelector(selectCurrentTool)
  const toolName = useStoreSelector((state) => selectToolRecord(state, toolId)?.visibleName)
  const ofTool = useToolProperties(toolId)
  // The selection wins as soon as some of it can be edited; otherwise the tool's properties are
  // used.
  const source = data.canEditSome ? ofSelection : ofTool
  // Asks the same question as the filter in Properties, so `whyNot` is given exactly when the
  // popover would have no section.
  const hasSome = SECTIONS.some(({ group }) => source.has(group))
  const label = data.canEditSome ? 'Look of the selection' : `Look of the tool ${toolName}`
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <IconButton
          label={label}
          icon={ICON_DEFINITIONS.lineStyle}
          whyNot={hasSome ? undefined : 'Choose a tool that draws, or select something'}
        />
      </Popover.Trigger>
      <Popover.Content aria-label={label}>
        <PropertySourceProvider value={source}>
          <Properties />
        </PropertySourceProvider>
      </Popover.Content>
    </Popover.Root>
  )
}
