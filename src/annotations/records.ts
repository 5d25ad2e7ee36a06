import { UnexpectedError } from '@/core/errors'
import type { QuarterTurns } from '@/core/geometry/angles'
import { IDENTITY_MATRIX, type Matrix2D, multiplyMatrices } from '@/core/geometry/matrices'
import type { Path } from '@/core/geometry/path-commands'
import type { EdgeRect } from '@/core/geometry/rectangles'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { omitByValue } from '@/core/values/records'
import { isMeasurementType } from './kinds'
import type { MeasurementScale } from './measurement/scales'
import type { UnitId } from './measurement/units'
import {
  type AnnotationType,
  type BlendMode,
  type BorderStyle,
  isReferenceType,
  type LineEndStyle,
  type LinkStyle,
  type ReferenceType,
  type StrokeStyle,
} from './vocabulary'

/** "#rrggbb", "none", or null where nothing was chosen. */
export type AnnotationColor = string | null

/** A file that a markup shows: a picture, or the small PDF of a snapshot. */
export interface ResourceReference {
  readonly key: string
  /** "store:/documents/" and the key name a PDF in the local document store. */
  readonly uri?: string
  readonly mimeType?: string
  /** The server has the file. */
  readonly isRemote?: boolean
  /** A copy of the file that was made for the clipboard alone. */
  readonly transientCopyKey?: string
}

/** Which values a measurement's caption shows. */
export interface CaptionSectionVisibility {
  readonly label?: boolean
  readonly length?: boolean
  readonly perimeter?: boolean
  readonly area?: boolean
  readonly wallArea?: boolean
  readonly depth?: boolean
  readonly volume?: boolean
}

export type CaptionDisplay = 'Visible' | 'Hide'
export type CaptionPlacement = 'Inline' | 'Above'
export type SegmentCaptionPlacement = CaptionPlacement | 'Upright'

export interface CaptionOffset {
  readonly x: number
  readonly y: number
}

/** Caption settings as a markup keeps them. What is absent follows the markup's own look. */
export interface CaptionFields {
  readonly captionColor?: AnnotationColor
  readonly captionOpacity?: number
  readonly captionBackground?: AnnotationColor
  readonly captionBackgroundOpacity?: number
  readonly captionFontSize?: number
  readonly captionDisplay?: CaptionDisplay
  readonly captionPlacement?: CaptionPlacement
  /** Older records keep a placement here; it means "Visible" with that placement. */
  readonly segmentCaptionDisplay?: CaptionDisplay | SegmentCaptionPlacement
  readonly segmentCaptionPlacement?: SegmentCaptionPlacement
  readonly captionLabel?: string | null
  readonly captionSectionVisibility?: CaptionSectionVisibility
  readonly captionOffset?: CaptionOffset | null
  readonly captionAngle?: number | null
  readonly segmentCaptionOffsets?: Readonly<Record<number, CaptionOffset>> | null
}

/**
 * One markup on one page. Records never change in place: an edit makes a new one.
 * Lengths are PDF points in the markup's own space, which `matrix` maps onto the page.
 */
export interface AnnotationRecord extends CaptionFields {
  readonly id: string
  readonly type: AnnotationType
  /** Ink made by the signature tool. */
  readonly subtype?: string

  readonly page: number
  readonly pageId?: string
  readonly pageKey?: PageKey
  /** Absent for the layer "general". */
  readonly layerId?: string | null
  readonly groupId?: string | null
  readonly childAnnotations: readonly AnnotationRecord[]
  readonly zOrder: number

  readonly matrix: Matrix2D
  readonly geometry?: Path
  readonly bounds?: EdgeRect
  /** Quarter turns of the page when the markup was made; text stays upright by them. */
  readonly turns: QuarterTurns

  readonly revision: number
  /** Counts the changes made here since the server's revision. */
  readonly localRevision?: number
  readonly created: string
  readonly lastEdited?: string
  readonly userId: string
  /** Who made a markup of a PDF file, in that file's words. */
  readonly author?: string | null
  /** Names a markup in the PDF file, also once another one has taken its place: answers to it go on with that. */
  readonly referenceId?: string
  readonly version?: number

  readonly opacity: number
  /** Colour of the line; of the letters in text boxes and callouts. */
  readonly stroke: AnnotationColor
  readonly strokeOpacity: number
  /** Width of the line; size of the font in text boxes and callouts. */
  readonly strokeWidth?: number
  readonly strokeStyle?: StrokeStyle
  /** Ink drawn as filled outlines has its colour here and a stroke opacity of 0. */
  readonly fill: AnnotationColor
  readonly fillOpacity: number
  /** Tools write 0 for "no line end"; see `hasLineEnd`. */
  readonly startStyle?: LineEndStyle | 0
  readonly endStyle?: LineEndStyle | 0
  /** All that a snapshot shows is drawn in it. */
  readonly color?: AnnotationColor
  readonly blendMode?: BlendMode
  readonly linkStyle?: LinkStyle
  readonly borderStyle?: BorderStyle
  readonly strokeLinecap?: 'butt' | 'round' | 'square'
  readonly strokeLinejoin?: 'miter' | 'round' | 'bevel'
  readonly strokeMiterlimit?: number
  readonly fontFamily?: string
  /** The border of text boxes and callouts, and a callout's leader. */
  readonly tertiaryColor?: AnnotationColor
  readonly tertiaryOpacity?: number
  readonly tertiarySize?: number

  readonly content?: string | null
  /** "Center" or "Right" for the lines of a text box; they start at its left otherwise. */
  readonly horizontalAlignment?: string
  /** Stands in a new text box until something is typed. */
  readonly placeholder?: string
  readonly uri?: string
  readonly resourceReferences?: readonly ResourceReference[]
  readonly subject?: string
  /** What others had written where the latest words stand: whoever did so is told. */
  readonly replacedWords?: readonly string[]
  readonly markupId?: string

  readonly isHidden?: boolean
  readonly isLocked?: boolean
  /** Drawn into the page already; can't be selected any more. */
  readonly isFlattened?: boolean
  /** A hyperlink that the server found by itself. */
  readonly isAutoGenerated?: boolean
  /** A tape strip that was peeled off. */
  readonly isPeeled?: boolean

  readonly scaleId?: string
  /** Brought along where the page's scale can't be asked for, and by previews. */
  readonly scale?: MeasurementScale
  readonly depth?: number
  readonly depthUnit?: UnitId
  /** Distance of a measurement's drawn line from the measured points. */
  readonly lengthOffset?: number
}

/**
 * A markup that is stored in the PDF file itself: wrapped, so that it can be shown and edited like any other
 * ("documentReference"), or removed ("documentDereference").
 */
export interface ReferenceAnnotation extends AnnotationRecord {
  readonly type: ReferenceType
  /** Absent for a removal, and where the file's annotation has no counterpart here. */
  readonly annotation?: AnnotationRecord
  readonly referenceId: string
  /** The file's kind of markup, for when there is no inner annotation to ask. */
  readonly referenceType?: AnnotationType
  readonly referenceBounds?: EdgeRect
  /** The server has stored the wrapper. */
  readonly isPersistentReference?: boolean
}

/** What may be given to the normaliser: a kind and whatever else is known. */
export type AnnotationDraft<Record extends AnnotationRecord = AnnotationRecord> = Partial<Record> & Pick<Record, 'type'>

export const CAPTION_KEYS = [
  'captionColor',
  'captionOpacity',
  'captionBackground',
  'captionBackgroundOpacity',
  'captionFontSize',
  'captionDisplay',
  'captionPlacement',
  'segmentCaptionDisplay',
  'segmentCaptionPlacement',
  'captionLabel',
  'captionSectionVisibility',
  'captionOffset',
  'captionAngle',
  'segmentCaptionOffsets',
] as const satisfies readonly (keyof CaptionFields)[]

/** Text boxes break their lines alike everywhere only if all measure with these fonts. */
export const DEFAULT_FONT_FAMILY = '"Noto Sans Hebrew", "Noto Sans", "Noto Sans JP", "Noto Sans KR"'

/** How far corners may reach before they are cut. */
export const DEFAULT_MITER_LIMIT = 10

type StyleRule = (record: AnnotationRecord) => AnnotationRecord

const asGiven: StyleRule = (record) => record

const withMiterJoins: StyleRule = (record) => ({
  ...record,
  strokeLinejoin: 'miter',
  strokeMiterlimit: DEFAULT_MITER_LIMIT,
})

const withVisibleMarkupLine: StyleRule = (record) => ({ ...record, strokeWidth: record.strokeWidth || 1 })

/** What a type of markup insists on, whoever made the record. */
const ANNOTATION_STYLE_RULES: Readonly<Record<AnnotationType, StyleRule>> = {
  ink: (record) =>
    record.strokeOpacity === 0 ? record : { ...record, strokeLinecap: 'round', strokeLinejoin: 'round' },
  text: (record) => ({ ...record, fontFamily: record.fontFamily ?? DEFAULT_FONT_FAMILY }),
  line: (record) => ({ ...record, fill: 'none' }),
  length: (record) => ({ ...record, fill: 'none', captionPlacement: record.captionPlacement ?? 'Above' }),
  callout: (record) => ({
    ...record,
    startStyle: record.startStyle === 'none' ? 'openArrow' : record.startStyle,
    fontFamily: DEFAULT_FONT_FAMILY,
  }),
  cloud: (record) => ({ ...record, strokeLinecap: 'round' }),
  area: withMiterJoins,
  polygon: withMiterJoins,
  polyLine: withMiterJoins,
  rectangle: withMiterJoins,
  polyLength: withMiterJoins,
  rectangleArea: (record) => withMiterJoins({ ...record, version: record.version ?? 3 }),
  textHighlight: (record) => ({ ...record, blendMode: record.blendMode || 'multiply' }),
  textStrike: withVisibleMarkupLine,
  textSquiggly: withVisibleMarkupLine,
  textUnderline: withVisibleMarkupLine,
  ellipse: asGiven,
  stamp: asGiven,
  image: asGiven,
  documentReference: asGiven,
  documentDereference: asGiven,
  note: asGiven,
  hyperlink: asGiven,
  tape: asGiven,
  snapshot: asGiven,
}

/** Completes a new or read record; fields without a value are left out. */
export function normalizeAnnotation(draft: AnnotationDraft<ReferenceAnnotation>): ReferenceAnnotation
export function normalizeAnnotation(draft: AnnotationDraft): AnnotationRecord
export function normalizeAnnotation(draft: AnnotationDraft): AnnotationRecord {
  const record = fillAnnotationDefaults(draft)
  return omitByValue(ANNOTATION_STYLE_RULES[record.type](record), undefined) as AnnotationRecord
}

/** Zero counts as a value for opacities and the z-order; for the other fields it means that nobody chose any. */
function fillAnnotationDefaults(draft: AnnotationDraft): AnnotationRecord {
  return {
    ...draft,
    id: draft.id || newId(),
    page: draft.page || 1,
    zOrder: draft.zOrder ?? unixSeconds(),
    matrix: draft.matrix || IDENTITY_MATRIX,
    turns: draft.turns || 0,
    childAnnotations: draft.childAnnotations || [],
    revision: draft.revision || 1,
    created: draft.created || new Date().toISOString(),
    userId: draft.userId || '',
    opacity: draft.opacity ?? 1,
    stroke: draft.stroke || null,
    strokeOpacity: draft.strokeOpacity ?? 1,
    fill: draft.fill || null,
    fillOpacity: draft.fillOpacity ?? 0,
    startStyle: draft.startStyle || undefined,
    endStyle: draft.endStyle || undefined,
    layerId: draft.layerId || undefined,
    scaleId: draft.scaleId || undefined,
  }
}

const unixSeconds = (): number => Math.round(Date.now() / 1000)

type AnyRecord = Pick<AnnotationRecord, 'type'>

export const isReferenceAnnotation = (record: AnyRecord): record is ReferenceAnnotation => isReferenceType(record.type)

/** The markup itself; nothing where a reference only removes one. */
export const unwrapReference = (record: AnnotationRecord): AnnotationRecord | undefined =>
  isReferenceAnnotation(record) ? record.annotation : record

/** What kind of markup a person sees, whether it lies in the file or not. */
export const getAnnotationType = (record: AnnotationRecord): AnnotationType | undefined =>
  isReferenceAnnotation(record) ? (record.annotation?.type ?? record.referenceType) : record.type

export const isMeasurementAnnotation = (record: AnnotationRecord): boolean =>
  isMeasurementType(getAnnotationType(record))

export const hasMeasurementType = (record: AnyRecord): boolean => isMeasurementType(record.type)

/** Stands for a markup that only the PDF file has; the server knows nothing of it. */
export const isOnlyInFile = (record: AnnotationRecord): record is ReferenceAnnotation =>
  isReferenceAnnotation(record) && record.type === 'documentReference' && !record.isPersistentReference

/** The record that hides such a markup. */
export const hideInFile = (place: Parameters<typeof copyAnnotationForPage>[0]): AnnotationRecord =>
  copyAnnotationForPage(place, { type: 'documentDereference' })

/** A measurement of the file that takes on the scale that somebody chooses for its page. */
export function followsPageScale(record: AnnotationRecord): record is ReferenceAnnotation {
  return record.type === 'documentReference' && isMeasurementType(unwrapReference(record)?.type)
}

/** The same as a markup that does so. On a page with several drawings, it still says in which one it was measured. */
export function asFollower(record: ReferenceAnnotation): AnnotationRecord {
  const { scale, ...measurement } = flattenReferenceAnnotation(record)
  return scale?.isOfDetail ? { ...measurement, scale } : measurement
}

/** Turns a markup of the file into a plain one that looks the same and can be changed freely. */
export function flattenReferenceAnnotation(reference: ReferenceAnnotation): AnnotationRecord {
  const { annotation, referenceBounds, referenceType, isPersistentReference, ...common } = reference
  if (!annotation) {
    throw new UnexpectedError('Annotation is not a reference annotation').withData({ annotation: reference })
  }
  return {
    ...common,
    ...annotation,
    revision: 1,
    matrix: multiplyMatrices(annotation.matrix ?? IDENTITY_MATRIX, reference.matrix ?? IDENTITY_MATRIX),
  }
}

export const flattenIfReference = (record: AnnotationRecord): AnnotationRecord =>
  isReferenceAnnotation(record) ? flattenReferenceAnnotation(record) : record

const withoutReferences = new WeakMap<AnnotationRecord, AnnotationRecord>()

/**
 * How a markup of the file is drawn while something is done to it. It keeps the name under which its page knows it. The
 * same one each time, so that its shapes are worked out once.
 */
export function withoutReference(record: AnnotationRecord): AnnotationRecord {
  // What hides a markup of the file still knows it: nothing is to be seen of it, or snapped to.
  if (record.type !== 'documentReference' || !isReferenceAnnotation(record) || !record.annotation) return record
  const known = withoutReferences.get(record)
  if (known) return known
  const plain = { ...flattenReferenceAnnotation(record), id: record.id }
  withoutReferences.set(record, plain)
  return plain
}

/** Applies the function to a markup and to all that it consists of. */
export function mapAnnotationTree(
  annotation: AnnotationRecord,
  fn: (annotation: AnnotationRecord) => AnnotationRecord,
): AnnotationRecord {
  const mapped = fn(annotation)
  if (!mapped.childAnnotations?.length) return mapped
  return { ...mapped, childAnnotations: mapped.childAnnotations.map((child) => mapAnnotationTree(child, fn)) }
}

type Flags = Pick<AnnotationRecord, 'isLocked' | 'isHidden'>

/** Locking and hiding are no edits: markups keep their time then. */
export const hasSameFlags = (a: Flags, b: Flags): boolean =>
  Boolean(a.isLocked) === Boolean(b.isLocked) && Boolean(a.isHidden) === Boolean(b.isHidden)

function creationTime(annotation: AnnotationRecord, previous: AnnotationRecord | undefined): string {
  const kept = previous ? !hasSameFlags(previous, annotation) && previous.created : annotation.created
  return kept || new Date().toISOString()
}

/** A new markup for a page that looks like another one. `previous` is the markup that the new one stands for. */
export function copyAnnotationForPage(
  { annotation, pageKey }: { readonly annotation: AnnotationRecord; readonly pageKey: PageKey },
  overrides: Partial<AnnotationRecord> = {},
  previous?: AnnotationRecord,
): AnnotationRecord {
  return {
    ...annotation,
    id: newId(),
    revision: 0,
    localRevision: 1,
    pageKey,
    pageId: pageKey.pageId,
    created: creationTime(annotation, previous),
    childAnnotations: (annotation.childAnnotations ?? []).map((child) =>
      copyAnnotationForPage({ annotation: child, pageKey }, {}, previous),
    ),
    ...overrides,
  }
}
