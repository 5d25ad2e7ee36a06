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
  cloudBorder: NONE,
  fill: ['fill'],
  length: MEASURED,
  area: MEASURED,
  lineCaption: NONE,
  pieceCaptions: NONE,
  markedText: NONE,
  link: ['link'],
  tint: ['color'],
  parts: ['stamp'],
}

const isArrow = ({ startStyle, endStyle }: Styled) => hasLineEnd(startStyle) || hasLineEnd(endStyle)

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
const FIXED_WIDTH: Fields = { strokeWidth: null }
const FINISHED_INK: Fields = { ...FIXED_WIDTH, stroke: 'fill', strokeOpacity: 'fillOpacity' }
const NO_REMAP: Fields = {}

/** The stroke of a text is its letters, and finished ink is a filled outline. */
function outlineFields({ type, fillOpacity }: Styled): Fields {
  if (isTextType(type)) return TEXT_BORDER
  if (type === 'ink') return fillOpacity ? FINISHED_INK : FIXED_WIDTH
  return isTextMarkupType(type) ? FIXED_WIDTH : NO_REMAP
}

/** What a kind must have so that the property says something about it */
const NEEDED_FEATURES: Readonly<Partial<Record<PropertyName, KindFeature>>> = {
  strokeStyle: 'dashes',
  startStyle: 'lineEnds',
  endStyle: 'lineEnds',
  borderStyle: 'cloudBorder',
  captionPlacement: 'lineCaption',
  segmentCaptionDisplay: 'pieceCaptions',
  segmentCaptionPlacement: 'pieceCaptions',
}

/** The field that plays a property's part. Null: a markup of this kind has nothing like it. */
export function editedField(record: Styled, group: EditGroup, name: PropertyName): PropertyName | null {
  if (group === 'fill' && name === 'fillOpacity' && record.type === 'tape') return null
  const needed = NEEDED_FEATURES[name]
  if (needed && !kindOf(record.type)?.has.includes(needed)) return null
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
