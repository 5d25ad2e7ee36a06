import { isTextMarkupType, isTextType, type KindFeature, kindOf } from '@/annotations/kinds'
import { type AnnotationRecord, unwrapReference } from '@/annotations/records'
import type { STYLE_KEYS } from '@/annotations/tool-catalogue'
import { hasLineEnd } from '@/annotations/vocabulary'
import { isFeatureFlagOn } from '@/core/user/feature-flags'
import { uniqueValues } from '@/core/values/lists'
import type { EditGroup } from '@/documents/annotations/collection'

export type PropertyName = keyof AnnotationRecord
type Groups = readonly EditGroup[]

type StyleKey = (typeof STYLE_KEYS)[number]

/** A markup, or a tool: it has the fields of what it draws, and a name. */
export type Styled = Readonly<Partial<Pick<AnnotationRecord, StyleKey>>> & {
  readonly type?: string | undefined
  readonly name?: string
}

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

const isArrow = ({ type, startStyle, endStyle }: Styled) =>
  kindOf(type)?.has.includes('lineEnds') && (hasLineEnd(startStyle) || hasLineEnd(endStyle))

function isOffered(feature: KindFeature, record: Styled): boolean {
  if (feature === 'tint') return isFeatureFlagOn('snapshotColor')
  return feature !== 'dashes' || !isArrow(record)
}

/** What of a markup or of a tool's markups can be edited, in the order in which it is applied. */
export const getStyleGroups = (record: Styled): Groups =>
  kindOf(record.type)?.has.flatMap((feature) => (isOffered(feature, record) ? EDIT_PROPERTY_GROUPS[feature] : NONE)) ??
  NONE

export function getEditPropertyGroups(annotation: AnnotationRecord): Groups {
  const inner = unwrapReference(annotation)
  return inner ? getStyleGroups(inner) : NONE
}

type Fields = Readonly<Partial<Record<PropertyName, PropertyName | null>>>

const TEXT_BORDER: Fields = { stroke: 'tertiaryColor', strokeOpacity: 'tertiaryOpacity', strokeWidth: 'tertiarySize' }
const PLAIN_STROKE: Fields = { strokeWidth: null, strokeStyle: null }
const FINISHED_INK: Fields = { ...PLAIN_STROKE, stroke: 'fill', strokeOpacity: 'fillOpacity' }
const NO_REMAP: Fields = {}

/** The stroke of a text is its letters, and finished ink is a filled outline. */
function outlineFields({ type, fillOpacity }: Styled): Fields {
  if (isTextType(type)) return TEXT_BORDER
  if (type === 'ink') return fillOpacity ? FINISHED_INK : PLAIN_STROKE
  return isTextMarkupType(type) ? PLAIN_STROKE : NO_REMAP
}

/** What only some kinds of markups have */
const KINDS_WITH: Readonly<Partial<Record<PropertyName, readonly (string | undefined)[]>>> = {
  startStyle: ['line', 'length'],
  endStyle: ['line', 'length'],
  borderStyle: ['rectangle', 'polygon'],
  captionPlacement: ['length'],
  segmentCaptionDisplay: ['polyLength'],
  segmentCaptionPlacement: ['polyLength'],
}

/** The field that plays a property's part. Null: a markup of this kind has nothing like it. */
export function editedField(record: Styled, group: EditGroup, name: PropertyName): PropertyName | null {
  if (group === 'fill' && name === 'fillOpacity' && record.type === 'tape') return null
  if (KINDS_WITH[name]?.includes(record.type) === false) return null
  if (group !== 'outline') return name
  // Only before it draws, the width of a pen can be chosen.
  if (record.type === 'ink' && name === 'strokeWidth' && record.name) return name
  const field = outlineFields(record)[name]
  return field === undefined ? name : field
}

const RECOLORED_PROPERTIES: readonly (readonly [EditGroup, PropertyName])[] = [
  ['outline', 'stroke'],
  ['fill', 'fill'],
  ['text', 'stroke'],
  ['caption', 'captionColor'],
  ['caption', 'captionBackground'],
  ['color', 'color'],
]

/** Where a markup has colours that can be replaced. */
export function recolorProperties(annotation: AnnotationRecord): readonly PropertyName[] {
  const inner = unwrapReference(annotation) ?? annotation
  const groups = getEditPropertyGroups(annotation)
  return uniqueValues(
    RECOLORED_PROPERTIES.filter(([group]) => groups.includes(group)).flatMap(
      ([group, name]) => editedField(inner, group, name) ?? [],
    ),
  )
}
