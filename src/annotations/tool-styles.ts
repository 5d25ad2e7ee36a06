import { omitByValue } from '@/core/values/records'
import { isAreaType, isMeasurementType } from './kinds'
import { depthOrZero, type UnitId } from './measurement/units'
import { getFillPalette, getStrokePalette, PALETTES, type Palette, type PaletteKind } from './palettes'
import { type AnnotationRecord, unwrapReference } from './records'
import { getTool, isListedToolId, STYLE_KEYS, type ToolDefinition, type ToolId } from './tool-catalogue'
import { hasLineEnd, isAnnotationType } from './vocabulary'

/** The tool whose settings an existing markup follows. */
export function getAnnotationToolId(annotation: AnnotationRecord | null | undefined): ToolId {
  const inner = annotation && unwrapReference(annotation)
  if (!inner?.type) return 'ink'
  const { type } = inner
  if (isAreaType(type)) return inner.captionSectionVisibility?.volume ? 'volume' : 'area'
  if (type === 'polyLength') return inner.segmentCaptionDisplay === 'Hide' ? 'perimeter' : 'polyLength'
  if (type === 'line') return hasLineEnd(inner.startStyle) || hasLineEnd(inner.endStyle) ? 'arrow' : 'line'
  if (type !== 'ink') return isListedToolId(type) ? type : 'ink'
  if (inner.subtype === 'signature') return 'signature'
  return inner.blendMode === 'multiply' ? 'highlighter' : 'ink'
}

/** A tool as it stands in the state or on a toolbar: what it leaves out is the catalogue's. */
export type ToolSettings = Partial<ToolDefinition> & Pick<ToolDefinition, 'name'>

/** The style of a new markup. Depths are in the user's unit unless the tool has one. */
export function getToolAnnotationStyle(tool: ToolSettings, userUnit: UnitId): Partial<AnnotationRecord> {
  const settings: Partial<ToolDefinition> = { ...getTool(tool.name), ...tool }
  const style: Partial<AnnotationRecord> = Object.fromEntries(STYLE_KEYS.map((key) => [key, settings[key]]))
  return omitByValue(
    {
      ...style,
      type: isAnnotationType(settings.type) ? settings.type : undefined,
      lengthOffset: settings.hasDefaultLeaderLength === false ? 0 : undefined,
      ...(isMeasurementType(settings.type) && {
        depth: depthOrZero(settings.depth),
        depthUnit: settings.depthUnit ?? userUnit,
      }),
      subject: settings.subject || settings.visibleName,
    },
    undefined,
  )
}

/** Signatures keep the look that they were drawn with. */
export const mergeToolStyle = <R extends AnnotationRecord>(tool: ToolSettings, annotation: R, userUnit: UnitId): R =>
  tool.name === 'signature' ? annotation : { ...annotation, ...getToolAnnotationStyle(tool, userUnit) }

/** The palette of the tool that all selected markups belong to, else one that suits any. */
export function getSelectionPalette(kind: PaletteKind = 'stroke') {
  const [fallback, paletteOf] =
    kind === 'fill' ? [PALETTES.defaultFill, getFillPalette] : [PALETTES.defaultStroke, getStrokePalette]
  return ({ annotations }: { readonly annotations: readonly AnnotationRecord[] }): Palette => {
    const [first, ...others] = annotations
    if (!first) return fallback
    const toolId = getAnnotationToolId(first)
    return others.every((annotation) => getAnnotationToolId(annotation) === toolId) ? paletteOf(toolId) : fallback
  }
}
