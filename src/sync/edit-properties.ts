import { isTextType, type KindFeature, kindOf } from '@/annotations/kinds'
import { type AnnotationRecord, unwrapReference } from '@/annotations/records'
import { hasLineEnd } from '@/annotations/vocabulary'
import { isFeatureFlagOn } from '@/core/user/feature-flags'
import { uniqueValues } from '@/core/values/lists'
import type { EditGroup } from '@/documents/annotations/collection'

type PropertyName = keyof AnnotationRecord
type Groups = readonly EditGroup[]

const NONE: Groups = []
const MEASURED: Groups = ['measure', 'measureOffsets', 'caption']

/** In what groups the properties are edited that a kind of markup has */
const EDIT_PROPERTY_GROUPS: Readonly<Record<KindFeature, Groups>> = {
  text: ['text'],
  stroke: ['outline'],
  dashes: ['strokeStyle'],
  lineEnds: NONE,
  fill: ['fill'],
  length: MEASURED,
  area: MEASURED,
  markedText: NONE,
  link: ['link'],
  tint: ['color'],
  parts: ['stamp'],
}

/** Arrows are never dashed. */
const isArrow = ({ type, startStyle, endStyle }: AnnotationRecord) =>
  kindOf(type)?.has.includes('lineEnds') && (hasLineEnd(startStyle) || hasLineEnd(endStyle))

function isOffered(feature: KindFeature, annotation: AnnotationRecord): boolean {
  if (feature === 'tint') return isFeatureFlagOn('snapshotColor')
  return feature !== 'dashes' || !isArrow(annotation)
}

/** What of a markup can be edited, in the order in which it is applied. */
export function getEditPropertyGroups(annotation: AnnotationRecord): Groups {
  const inner = unwrapReference(annotation)
  const features = kindOf(inner?.type)?.has ?? []
  return features.flatMap((feature) => (inner && isOffered(feature, inner) ? EDIT_PROPERTY_GROUPS[feature] : NONE))
}

/** From the name of a property to the field that plays its part. */
export type PropertyRemap = Readonly<Partial<Record<PropertyName, PropertyName>>>

const INK_LINE: PropertyRemap = { stroke: 'stroke', strokeOpacity: 'strokeOpacity' }
const INK_FILL: PropertyRemap = { stroke: 'fill', strokeOpacity: 'fillOpacity' }
const TEXT_BORDER: PropertyRemap = {
  stroke: 'tertiaryColor',
  strokeOpacity: 'tertiaryOpacity',
  strokeWidth: 'tertiarySize',
}

/** The stroke of a text is its letters, and finished ink is a filled outline. */
export function outlinePropertyRemap(annotation: AnnotationRecord): PropertyRemap | undefined {
  const { type, fillOpacity } = unwrapReference(annotation) ?? annotation
  if (isTextType(type)) return TEXT_BORDER
  if (type === 'ink') return fillOpacity ? INK_FILL : INK_LINE
  return undefined
}

export function fillPropertyRemap(annotation: AnnotationRecord): PropertyRemap {
  const { type, strokeOpacity } = unwrapReference(annotation) ?? annotation
  if (type === 'tape') return { fill: 'fill' }
  if (type === 'ink' && strokeOpacity) return { fill: 'stroke', fillOpacity: 'strokeOpacity' }
  return { fill: 'fill', fillOpacity: 'fillOpacity' }
}

interface RecoloredProperty {
  readonly group: EditGroup
  readonly property: PropertyName
  readonly remap?: (annotation: AnnotationRecord) => PropertyRemap | undefined
}

const RECOLOR_PROPERTY_MAP: readonly RecoloredProperty[] = [
  { group: 'outline', property: 'stroke', remap: outlinePropertyRemap },
  { group: 'fill', property: 'fill', remap: fillPropertyRemap },
  { group: 'text', property: 'stroke' },
  { group: 'caption', property: 'captionColor' },
  { group: 'caption', property: 'captionBackground' },
  { group: 'color', property: 'color' },
]

/** Where a markup has colours that can be replaced. */
export function recolorProperties(annotation: AnnotationRecord): readonly PropertyName[] {
  const groups = getEditPropertyGroups(annotation)
  return uniqueValues(
    RECOLOR_PROPERTY_MAP.filter(({ group }) => groups.includes(group)).map(
      ({ property, remap }) => remap?.(annotation)?.[property] ?? property,
    ),
  )
}
