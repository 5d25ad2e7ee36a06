import type { ComponentType } from 'react'
import { type AnnotationRecord, unwrapReference } from '@/annotations/records'
import type { EditGroup } from '@/documents/annotations/collection'
import { ICON_DEFINITIONS, type IconDefinition, STATE_ICONS } from '@/ui/icons/icon-definitions'
import { translate } from '@/ui/messages/lookup'
import { ColorControl } from '../tool-properties/color-controls'
import {
  CaptionAppearance,
  FillProperties,
  FontSizeControl,
  LineStyleProperties,
  TextColorProperties,
} from '../tool-properties/property-sections'
import type { PropertyName, PropertySource } from '../tool-properties/property-source'
import { OpacityControl, ThicknessControl } from '../tool-properties/thickness-opacity'
import { LinkProperties } from './link-section'
import { MeasureProperties } from './measure-properties'
import { colorsOfSelection, SelectedColors } from './selected-colors'
import type { SelectionData } from './selection-data'
import { canTransformSelection, TransformFields } from './transform-section'

interface SelectionSection {
  readonly key: string
  readonly label: string
  readonly isShown: (properties: PropertySource, data: SelectionData) => boolean
  readonly Content: ComponentType
}

const text = translate
const having =
  (group: EditGroup, ...names: readonly PropertyName[]): SelectionSection['isShown'] =>
  ({ has }) =>
    names.length > 0 ? names.some((name) => has(group, name)) : has(group)

/** Until it has a depth, a volume is none. */
function isFlatVolume(annotation: AnnotationRecord): boolean {
  const { captionSectionVisibility, depth } = unwrapReference(annotation) ?? annotation
  return Boolean(captionSectionVisibility?.volume && !depth)
}

const StrokeContent = () => (
  <>
    <ColorControl group="outline" />
    <OpacityControl group="outline" />
    <ThicknessControl />
  </>
)
const ColorContent = () => <ColorControl group="color" />
const TextContent = () => (
  <>
    <TextColorProperties />
    <FontSizeControl />
  </>
)

const STROKE = {
  key: 'stroke',
  label: text('canvas.toolProp.stroke'),
  isShown: having('outline'),
  Content: StrokeContent,
}
const LINE_STYLE = {
  key: 'lineStyle',
  label: text('canvas.toolProp.lineStyle'),
  isShown: having('outline', 'strokeStyle', 'endStyle', 'borderStyle'),
  Content: LineStyleProperties,
}
const FILL = { key: 'fill', label: text('canvas.toolProp.fill'), isShown: having('fill'), Content: FillProperties }
const COLOR = { key: 'color', label: text('canvas.toolProp.color'), isShown: having('color'), Content: ColorContent }
const MEASURE = {
  key: 'measure',
  label: text('selectionMenu.section.measurement'),
  isShown: having('measure'),
  Content: MeasureProperties,
}
const CAPTION = {
  key: 'caption',
  label: text('canvas.toolProp.caption'),
  isShown: having('caption'),
  Content: CaptionAppearance,
}
const LINK = {
  key: 'link',
  label: text('selectionMenu.section.link'),
  isShown: having('link'),
  Content: LinkProperties,
}

/** In the panel, from top to bottom */
export const PANEL_SECTIONS: readonly SelectionSection[] = [
  {
    key: 'transform',
    label: text('selectionMenu.section.transform'),
    isShown: (_properties, data) => canTransformSelection(data),
    Content: TransformFields,
  },
  {
    key: 'selectedColors',
    label: text('selectionMenu.section.selectedColors'),
    isShown: (_properties, data) => data.canEditAll && colorsOfSelection(data).length > 0,
    Content: SelectedColors,
  },
  STROKE,
  { ...LINE_STYLE, label: text('selectionMenu.section.borderStyles') },
  FILL,
  COLOR,
  { key: 'text', label: text('selectionMenu.section.text'), isShown: having('text'), Content: TextContent },
  MEASURE,
  CAPTION,
  LINK,
]

export interface BarSection extends SelectionSection {
  readonly icon: IconDefinition
  /** Its icon shows this colour. */
  readonly color?: readonly [group: EditGroup, name: PropertyName]
  /** Where colours differ */
  readonly mixedLabel?: string
  /** Without which the selection isn't finished. Its name stands in the bar. */
  readonly missing?: (data: SelectionData) => string | undefined
}

/** In the bar, from left to right, each in a window of its own */
export const BAR_SECTIONS: readonly BarSection[] = [
  {
    ...STROKE,
    icon: ICON_DEFINITIONS.stroke,
    color: ['outline', 'stroke'],
    mixedLabel: text('selectionMenu.stroke.mixed'),
  },
  { ...FILL, icon: ICON_DEFINITIONS.fill, color: ['fill', 'fill'], mixedLabel: text('selectionMenu.fill.mixed') },
  { ...COLOR, icon: ICON_DEFINITIONS.fill, color: ['color', 'color'], mixedLabel: text('selectionMenu.color.mixed') },
  {
    key: 'textColor',
    label: text('canvas.toolProp.textColor'),
    isShown: having('text'),
    Content: TextColorProperties,
    icon: ICON_DEFINITIONS.text,
    color: ['text', 'stroke'],
  },
  {
    key: 'fontSize',
    label: text('canvas.toolProp.fontSize'),
    isShown: having('text'),
    Content: FontSizeControl,
    icon: ICON_DEFINITIONS.fontSize,
  },
  { ...LINE_STYLE, icon: ICON_DEFINITIONS.lineStyle },
  {
    ...MEASURE,
    icon: ICON_DEFINITIONS.measurement,
    missing: ({ annotations }) => (annotations.some(isFlatVolume) ? text('canvas.toolProp.depth') : undefined),
  },
  { ...CAPTION, icon: ICON_DEFINITIONS.comment, color: ['caption', 'captionColor'] },
  { ...LINK, icon: STATE_ICONS.link },
]
