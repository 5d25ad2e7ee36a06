import { getCalloutLineWidth } from '@/annotations/appearance'
import { DEFAULT_CAPTION_OPACITY } from '@/annotations/measurement/caption-defaults'
import { getCaptionColor, getCaptionFontSize } from '@/annotations/measurement/captions'
import { getDefaultToolColor } from '@/annotations/palettes'
import { isSameColor, isVisibleColor } from '@/core/values/colors'
import { deepEqual } from '@/core/values/deep-equal'
import { isPlainObject } from '@/core/values/records'
import type { EditedProperties, EditGroup } from '@/documents/annotations/collection'
import { editedField, type PropertyName, type Styled } from './edit-properties'

// Edits are told in the names of the plainest markup. Here they become those of one record, tool or markup, so that each
// gets what was meant, and what was chosen for it is seen.

/** What makes a part of a markup seen */
export interface ColoredPart {
  readonly color: PropertyName
  readonly opacity: PropertyName
  readonly width?: PropertyName
}

export const COLORED_PARTS = {
  outline: { color: 'stroke', opacity: 'strokeOpacity', width: 'strokeWidth' },
  fill: { color: 'fill', opacity: 'fillOpacity' },
  text: { color: 'stroke', opacity: 'strokeOpacity' },
  link: { color: 'stroke', opacity: 'strokeOpacity' },
  caption: { color: 'captionBackground', opacity: 'captionBackgroundOpacity' },
} as const satisfies Partial<Record<EditGroup, ColoredPart>>

const coloredPart = (group: EditGroup): ColoredPart | undefined =>
  (COLORED_PARTS as Partial<Record<EditGroup, ColoredPart>>)[group]

/** Narrower lines are hard to see, fainter ones to find again. */
const MIN_LINE_WIDTH = 0.5
export const MIN_OPACITY = 0.05

/** How a border looks whose record doesn't say so */
const BORDER_FALLBACKS: Readonly<Record<string, (record: Styled) => EditedProperties>> = {
  text: ({ tertiaryColor }) => ({
    stroke: 'none',
    strokeOpacity: isVisibleColor(tertiaryColor) ? 1 : 0,
    strokeWidth: 0,
  }),
  callout: ({ stroke = null, strokeOpacity = 1, strokeWidth = 0 }) => ({
    stroke,
    strokeOpacity,
    strokeWidth: getCalloutLineWidth(strokeWidth, undefined),
  }),
}

const captionFallbacks = (record: Styled): EditedProperties => ({
  captionFontSize: getCaptionFontSize(record),
  captionColor: getCaptionColor(record),
  captionBackgroundOpacity: isVisibleColor(record.captionBackground) ? DEFAULT_CAPTION_OPACITY : 0,
})

/** Some records say so, and others leave it out. */
const PLAIN: EditedProperties = {
  fill: 'none',
  strokeStyle: 0,
  borderStyle: 0,
  startStyle: 'none',
  endStyle: 'none',
  captionBackground: 'none',
  captionDisplay: 'Visible',
  captionPlacement: 'Above',
  segmentCaptionDisplay: 'Visible',
  segmentCaptionPlacement: 'Inline',
}

/** How something looks whose record doesn't say so */
function fallbackOf(record: Styled, group: EditGroup): EditedProperties {
  const own = group === 'caption' ? captionFallbacks(record) : undefined
  return { ...PLAIN, ...own, ...(group === 'outline' && BORDER_FALLBACKS[record.type ?? '']?.(record)) }
}

/** What a property is now, whichever field holds it: the same for markups that look alike, whoever has drawn them */
export function editedValue<Name extends PropertyName>(
  record: Styled,
  group: EditGroup,
  name: Name,
): EditedProperties[Name] {
  const field = editedField(record, group, name)
  if (!field) return undefined
  const value = Reflect.get(record, field) ?? fallbackOf(record, group)[name]
  const part = coloredPart(group)
  // The server tells opacities in 255 steps, and no colour as a black that isn't seen.
  if (name === part?.opacity && typeof value === 'number') return (Math.round(value * 100) / 100) as never
  const isUnseen = name === part?.color && value === '#000000' && editedValue(record, group, part.opacity) === 0
  return isUnseen ? ('none' as never) : value
}

/**
 * The smallest that some parts can become: there is no other way to see the markup, or to get at it again. Pens may be as
 * thin as they are offered.
 */
function withinLimits({ type }: Styled, group: EditGroup, changes: EditedProperties): EditedProperties {
  if (group !== 'outline' || (type !== 'callout' && type !== 'ink')) return changes
  const { strokeOpacity, strokeWidth } = changes
  return {
    ...changes,
    ...(strokeOpacity !== undefined && { strokeOpacity: Math.max(strokeOpacity, MIN_OPACITY) }),
    ...(strokeWidth !== undefined && type === 'callout' && { strokeWidth: Math.max(strokeWidth, MIN_LINE_WIDTH) }),
  }
}

/** Choosing a colour makes a part seen, and choosing none hides it. */
function completed(record: Styled, group: EditGroup, changes: EditedProperties): EditedProperties {
  const part = coloredPart(group)
  if (!part) return changes
  const { color, opacity, width } = part
  const isBorder = group === 'outline' && record.type === 'text'
  const next = (name: PropertyName) => (name in changes ? changes[name] : editedValue(record, group, name))
  const isCleared = changes[color] === 'none' || (isBorder && (changes[opacity] === 0 || changes.strokeWidth === 0))
  if (isCleared) return { ...changes, [color]: 'none', [opacity]: 0, ...(isBorder && { strokeWidth: 0 }) }
  if (!isVisibleColor(next(color) as string | null)) {
    const { [opacity]: _opacity, [width ?? opacity]: _width, ...others } = changes
    return others
  }
  const isShown = color in changes || (isBorder && 'strokeWidth' in changes)
  return {
    ...changes,
    ...(isShown && next(opacity) === 0 && { [opacity]: 1 }),
    ...(isShown && width && next(width) === 0 && { [width]: MIN_LINE_WIDTH }),
  }
}

export const isSameValue = (a: unknown, b: unknown): boolean =>
  typeof a === 'string' && typeof b === 'string' && a.startsWith('#') ? isSameColor(a, b) : deepEqual(a, b)

/** The fields of the record that an edit changes, with their new values. */
export function styleEdits(record: Styled, group: EditGroup, changes: EditedProperties): EditedProperties {
  const wanted = withinLimits(record, group, completed(record, group, changes))
  const edits = Object.entries(wanted).flatMap(([name, value]) => {
    const field = editedField(record, group, name as PropertyName)
    if (!field) return []
    const before = Reflect.get(record, field)
    // Of what consists of parts, such as the lines of a caption, only those that are given change.
    const after = isPlainObject(before) && isPlainObject(value) ? { ...before, ...value } : value
    return isSameValue(before, after) ? [] : [[field, after] as const]
  })
  return Object.fromEntries(edits)
}

/** Whether the markup has the part that these properties colour, such as its outline */
export function isColored(record: Styled, group: EditGroup): boolean {
  const part = coloredPart(group)
  return part !== undefined && isVisibleColor(editedValue(record, group, part.color) as string | null)
}

/**
 * Which markups an edit of this property would change: beside others that are seen, what has no colour stays unseen. Only
 * a fill is given to all of them: nobody fills shapes one by one.
 */
export function changedRecords<Record extends Styled>(
  records: readonly Record[],
  group: EditGroup,
  name: PropertyName,
): readonly Record[] {
  const part = coloredPart(group)
  const having = records.filter((record) => editedField(record, group, name))
  const ofSeen = part && [part.opacity, part.width, group === 'outline' && part.color]
  if (!ofSeen?.includes(name)) return having
  const seen = having.filter((record) => isColored(record, group))
  return seen.length > 0 ? seen : having
}

/** Whoever pulls at the opacity or width of what nobody sees wants to see it, so it gets a colour. */
export function withColor(records: readonly Styled[], group: EditGroup, changes: EditedProperties): EditedProperties {
  const part = coloredPart(group)
  if (!part || part.color in changes) return changes
  const { color, opacity, width } = part
  const isPulled = Boolean(changes[opacity]) || Boolean(width && changes[width])
  if (!isPulled || records.some((record) => isColored(record, group))) return changes
  return { ...changes, [color]: getDefaultToolColor(records[0]?.type ?? '', group === 'outline' ? 'stroke' : 'fill') }
}
