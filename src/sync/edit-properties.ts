import { type AnnotationRecord, unwrapReference } from '@/annotations/records'
import { type AnnotationType, hasLineEnd } from '@/annotations/vocabulary'
import { isFeatureFlagOn } from '@/core/user/feature-flags'
import { uniqueValues } from '@/core/values/lists'
import type { EditGroup } from '@/documents/annotations/collection'

type PropertyName = keyof AnnotationRecord
type Groups = readonly EditGroup[]

const NONE: Groups = []
const OUTLINE: Groups = ['outline']
const SHAPE: Groups = ['outline', 'fill']
const TEXT_BOX: Groups = ['text', 'outline', 'fill']
const LENGTH: Groups = ['outline', 'measure', 'measureOffsets', 'caption']
const AREA: Groups = ['outline', 'fill', 'measure', 'measureOffsets', 'caption']
const DASHED: Groups = ['outline', 'strokeStyle']

/** What of a markup can be edited, in the order in which it is applied. */
const EDIT_PROPERTY_GROUPS: Readonly<Record<AnnotationType, Groups | ((annotation: AnnotationRecord) => Groups)>> = {
  ink: OUTLINE,
  text: TEXT_BOX,
  callout: TEXT_BOX,
  area: AREA,
  rectangleArea: AREA,
  cloud: SHAPE,
  ellipse: SHAPE,
  polygon: SHAPE,
  rectangle: SHAPE,
  stamp: ['stamp'],
  length: LENGTH,
  polyLength: LENGTH,
  polyLine: DASHED,
  line: ({ startStyle, endStyle }) => (hasLineEnd(startStyle) || hasLineEnd(endStyle) ? OUTLINE : DASHED),
  textStrike: OUTLINE,
  textSquiggly: OUTLINE,
  textUnderline: OUTLINE,
  textHighlight: ['fill'],
  tape: ['fill'],
  hyperlink: ['link'],
  snapshot: () => (isFeatureFlagOn('snapshotColor') ? ['color'] : NONE),
  documentReference: (annotation) => {
    const inner = unwrapReference(annotation)
    return inner ? getEditPropertyGroups(inner) : NONE
  },
  documentDereference: NONE,
  image: NONE,
  note: NONE,
}

export function getEditPropertyGroups(annotation: AnnotationRecord): Groups {
  const groups = EDIT_PROPERTY_GROUPS[annotation.type] ?? NONE
  return typeof groups === 'function' ? groups(annotation) : groups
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
  if (type === 'text' || type === 'callout') return TEXT_BORDER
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
