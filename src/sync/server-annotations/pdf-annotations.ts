import { getDepthUnit } from '@/account/settings'
import { getCalloutLineWidth } from '@/annotations/appearance'
import { isMeasurementType, isTextType, type TextType } from '@/annotations/kinds'
import { type CaptionStyle, captionFieldsFromApi, toCaptionStyle } from '@/annotations/measurement/caption-records'
import type { MeasurementScale } from '@/annotations/measurement/scales'
import { depthOrZero, pdfUnitFromApi, pdfUnitToApi } from '@/annotations/measurement/units'
import {
  type AnnotationColor,
  type AnnotationDraft,
  type AnnotationRecord,
  normalizeAnnotation,
  type ReferenceAnnotation,
  type ResourceReference,
} from '@/annotations/records'
import {
  ANNOTATION_TYPES,
  BLEND_MODES,
  BORDER_STYLES,
  isBorderStyleName,
  isLinkStyleName,
  isReferenceType,
  LINE_END_STYLES,
  LINK_STYLE_NAMES,
  type LineEndSetting,
  STROKE_STYLE_MAPPING,
} from '@/annotations/vocabulary'
import { UnexpectedError } from '@/core/errors'
import { type EngineMatrix, IDENTITY_MATRIX, matrixFromEngine, matrixToEngine } from '@/core/geometry/matrices'
import { store } from '@/core/store/store'
import { isOneOf } from '@/core/values/checks'
import { argbToColor, argbToOpacity, colorToArgb } from '@/core/values/colors'
import type { ReadOptions, WriteOptions } from './conversion-options'
import { apiLayerId, type CommandType } from './layer-ids'
import { type ApiVertices, VERTEX_CODECS } from './vertices'

type ApiResourceReference = string | { readonly id: string; readonly uri?: string }

/** A markup of a cloud document as the server keeps it. What is undefined is left out. */
export interface PdfApiAnnotation extends ApiVertices {
  readonly type: string
  readonly userId?: string
  readonly matrix?: EngineMatrix
  readonly created?: string
  readonly lastEdited?: string
  readonly annotationId: string
  readonly zOrder?: number
  readonly content?: string | null
  readonly fillColor?: string | null
  readonly blendMode?: string | null
  readonly strokeColor?: string | null
  readonly strokeThickness?: number
  readonly childAnnotations?: readonly PdfApiAnnotation[] | null
  readonly pageId?: string
  readonly revision?: number
  readonly groupId?: string | null
  readonly layerId?: string | null
  /** The border of a cloud, or how a link is marked. */
  readonly borderStyle?: string | null
  readonly strokeEndStyle?: string | null
  readonly strokeStartStyle?: string | null
  readonly resourceReferences?: readonly ApiResourceReference[] | null
  readonly lineStyle?: readonly number[] | null
  readonly uri?: string | null
  readonly page?: number
  readonly version?: number
  readonly opacity?: number
  readonly referenceId?: string
  /** A tape that was peeled off. */
  readonly isOn?: boolean
  readonly tertiaryColor?: string | null
  readonly tertiarySize?: number | null
  readonly isHidden?: boolean
  readonly isLocked?: boolean
  readonly subject?: string | null
  readonly captionStyle?: CaptionStyle | null
  readonly leaderLength?: number | null
  readonly depth?: number | null
  readonly depthUnit?: string | null
  readonly markupId?: string
  /** "signature" for ink that was placed as one; others see plain ink */
  readonly subtype?: string
  /** Quarter turns of the page when the markup was made: its words stay as they were laid out. */
  readonly turns?: number
  /** Whom the file names as its author, for a markup that came with the file and was changed since. */
  readonly author?: string | null
  /** With which such a markup was measured. */
  readonly scale?: MeasurementScale
  readonly replacedWords?: readonly string[]
}

export function toPdfApiAnnotation(
  annotation: AnnotationRecord,
  options: WriteOptions = {},
  commandType: CommandType = 'add',
): PdfApiAnnotation {
  const type = ANNOTATION_TYPES.pdf.toApi(annotation.type)
  if (!type) throw new Error(`Unknown type ${annotation.type}`)
  const dashes = STROKE_STYLE_MAPPING.pdf.toApi(annotation.strokeStyle)
  const children = annotation.childAnnotations ?? []
  const isMeasurement = isMeasurementType(annotation.type)
  return {
    type,
    subtype: annotation.subtype,
    userId: annotation.userId,
    matrix: matrixToEngine(annotation.matrix ?? IDENTITY_MATRIX),
    created: annotation.created,
    lastEdited: annotation.lastEdited ?? annotation.created,
    annotationId: annotation.id,
    zOrder: annotation.zOrder ?? 0,
    content: annotation.content ?? null,
    fillColor: fillToApi(annotation),
    blendMode: annotation.blendMode ? BLEND_MODES.pdf.toApi(annotation.blendMode) : 'None',
    strokeColor: visibleColor(annotation.stroke, annotation.strokeOpacity),
    strokeThickness: annotation.strokeWidth ?? 0,
    childAnnotations: children.length
      ? children.map((child) => toPdfApiAnnotation(child, options, commandType))
      : undefined,
    pageId: options.pageKey?.pageId,
    revision: annotation.revision,
    groupId: annotation.groupId ?? null,
    layerId: apiLayerId(annotation.layerId, commandType),
    borderStyle: borderToApi(annotation),
    strokeEndStyle: lineEndToApi(annotation.endStyle),
    strokeStartStyle: lineEndToApi(annotation.startStyle),
    resourceReferences: (annotation.resourceReferences ?? []).map(({ key }) => key),
    lineStyle: dashes.length ? dashes : null,
    uri: annotation.uri,
    ...VERTEX_CODECS[annotation.type].write(annotation),
    page: options.pageKey?.page ?? 0,
    turns: annotation.turns,
    author: annotation.author,
    scale: annotation.scale,
    version: annotation.version ?? 1,
    opacity: annotation.opacity,
    referenceId: annotation.referenceId,
    isOn: annotation.isPeeled,
    ...(isTextType(annotation.type) && BORDER_WRITERS[annotation.type](annotation)),
    isHidden: annotation.isHidden,
    isLocked: annotation.isLocked,
    subject: annotation.subject,
    replacedWords: annotation.replacedWords,
    captionStyle: toCaptionStyle(annotation),
    leaderLength: annotation.lengthOffset,
    depth: isMeasurement ? depthOrZero(annotation.depth) : null,
    depthUnit: isMeasurement ? pdfUnitToApi(getDepthUnit(annotation.depthUnit, store.getState())) : null,
  }
}

/** No colour at all is left out, so that readers take their own default. */
const visibleColor = (color: AnnotationColor | undefined, opacity: number | undefined): string | undefined =>
  color === 'none' ? undefined : (colorToArgb(color, opacity) ?? undefined)

/** The default of these two is a white sheet, so "no fill" has to be said. */
const fillToApi = ({ type, fill, fillOpacity }: AnnotationRecord): string | undefined =>
  type === 'callout' || type === 'polygon'
    ? (colorToArgb(fill || 'none', fillOpacity) ?? undefined)
    : visibleColor(fill, fillOpacity)

function borderToApi({ borderStyle, linkStyle }: AnnotationRecord): string {
  const name = borderStyle ? BORDER_STYLES.pdf.toApi(borderStyle) : linkStyle && LINK_STYLE_NAMES.pdf.toApi(linkStyle)
  return name || 'None'
}

const lineEndToApi = (style: LineEndSetting): string => (style && LINE_END_STYLES.pdf.toApi(style)) || 'None'

type BorderFields = Pick<PdfApiAnnotation, 'tertiaryColor' | 'tertiarySize'>

const BORDER_WRITERS: Readonly<Record<TextType, (annotation: AnnotationRecord) => BorderFields>> = {
  text: ({ tertiaryColor, tertiaryOpacity, tertiarySize }) =>
    tertiaryColor && tertiaryOpacity && tertiarySize
      ? { tertiaryColor: visibleColor(tertiaryColor, tertiaryOpacity), tertiarySize }
      : {},
  callout: ({ tertiaryColor, tertiaryOpacity, tertiarySize, stroke, strokeOpacity, strokeWidth }) => ({
    tertiaryColor: visibleColor(tertiaryColor ?? stroke, tertiaryOpacity ?? strokeOpacity ?? 1),
    tertiarySize: tertiarySize ?? getCalloutLineWidth(strokeWidth ?? 0, undefined),
  }),
}

/** The record without the defaults of its type; see `fromApiAnnotation`. */
export function fromPdfApiAnnotation(api: PdfApiAnnotation, options: ReadOptions = {}): AnnotationDraft {
  if (!api) throw new UnexpectedError('No api annotation').withData({ apiAnnotation: api })
  const type = ANNOTATION_TYPES.pdf.fromApi(api.type)
  if (!type) throw new UnexpectedError('Unknown annotation type').withData({ apiAnnotation: api, data: api.type })
  const { resources, pageId, ...fields } = options
  const stroke = argbToColor(api.strokeColor)
  const fill = type === 'note' && !api.fillColor ? DEFAULT_NOTE_FILL : readColor(api.fillColor)
  const strokeWidth = api.strokeThickness || 0
  const draft: AnnotationDraft<ReferenceAnnotation | AnnotationRecord> = {
    type,
    id: api.annotationId,
    userId: api.userId,
    matrix: api.matrix && matrixFromEngine(api.matrix),
    created: api.created,
    lastEdited: api.lastEdited,
    zOrder: api.zOrder || 0,
    content: api.content ?? '',
    fill: fill.color,
    fillOpacity: fill.opacity,
    blendMode: BLEND_MODES.pdf.fromApi(api.blendMode),
    stroke,
    strokeOpacity: argbToOpacity(api.strokeColor),
    strokeWidth,
    childAnnotations: (api.childAnnotations ?? []).map((child) => readChild(child, options)),
    revision: api.revision,
    groupId: api.groupId,
    layerId: api.layerId === 'general' ? null : api.layerId,
    ...(api.borderStyle && {
      borderStyle: isBorderStyleName(api.borderStyle) ? BORDER_STYLES.pdf.fromApi(api.borderStyle) : 0,
      linkStyle: isLinkStyleName(api.borderStyle) ? LINK_STYLE_NAMES.pdf.fromApi(api.borderStyle) : 0,
    }),
    startStyle: LINE_END_STYLES.pdf.fromApi(api.strokeStartStyle),
    endStyle: LINE_END_STYLES.pdf.fromApi(api.strokeEndStyle),
    resourceReferences: readResourceReferences(api.resourceReferences ?? [], resources),
    strokeStyle: api.lineStyle?.length ? STROKE_STYLE_MAPPING.pdf.fromApi(api.lineStyle) : undefined,
    uri: api.uri ?? undefined,
    ...VERTEX_CODECS[type].read(api, { isFilled: fill.opacity > 0 }),
    page: api.page || 0,
    version: api.version || 1,
    isPeeled: type === 'tape' ? (api.isOn ?? false) : undefined,
    ...(isTextType(type) && BORDER_READERS[type](api)),
    isHidden: api.isHidden,
    isLocked: api.isLocked,
    subject: api.subject ?? undefined,
    replacedWords: api.replacedWords,
    ...captionFieldsFromApi(api, { stroke, type }),
    lengthOffset: api.leaderLength ?? undefined,
    depth: api.depth ?? undefined,
    depthUnit: pdfUnitFromApi(api.depthUnit),
    markupId: api.markupId,
    author: api.author,
    scale: api.scale,
    subtype: api.subtype === 'signature' ? api.subtype : undefined,
    referenceId: api.referenceId,
    ...(isReferenceType(type) && { isPersistentReference: type === 'documentReference' }),
    ...fields,
    ...(isTurns(api.turns) && { turns: api.turns }),
    pageId: api.pageId || pageId,
  }
  return draft
}

const isTurns = isOneOf(0, 1, 2, 3)

const DEFAULT_NOTE_FILL = { color: '#568080', opacity: 1 }

const readColor = (argb: string | null | undefined) => ({ color: argbToColor(argb), opacity: argbToOpacity(argb) })

function readChild(api: PdfApiAnnotation, options: ReadOptions): AnnotationRecord {
  const child = fromPdfApiAnnotation(api, options)
  if (isReferenceType(child.type)) {
    throw new UnexpectedError('Document reference or dereference cannot be a child annotation').withData({
      apiAnnotation: api,
    })
  }
  return normalizeAnnotation(child)
}

const BORDER_READERS: Readonly<
  Record<
    TextType,
    (api: PdfApiAnnotation) => Pick<AnnotationRecord, 'tertiaryColor' | 'tertiaryOpacity' | 'tertiarySize'>
  >
> = {
  text: (api) => ({
    tertiaryColor: argbToColor(api.tertiaryColor) ?? 'none',
    tertiaryOpacity: argbToOpacity(api.tertiaryColor),
    tertiarySize: api.tertiarySize || 0,
  }),
  callout: (api) => ({
    tertiaryColor: argbToColor(api.tertiaryColor) ?? argbToColor(api.strokeColor),
    tertiaryOpacity: argbToOpacity(api.tertiaryColor) || argbToOpacity(api.strokeColor) || 1,
    tertiarySize: getCalloutLineWidth(api.strokeThickness || 0, api.tertiarySize ?? undefined),
  }),
}

function readResourceReferences(
  references: readonly ApiResourceReference[],
  resources: ReadOptions['resources'],
): ResourceReference[] {
  return references.flatMap((reference) => {
    const key = typeof reference === 'string' ? reference : reference.id
    if (resources) return { key, uri: resources[key]?.uri ?? '', isRemote: true }
    // A key alone names a file that nobody told where to find.
    return typeof reference === 'string' ? [] : { key, uri: reference.uri, isRemote: true }
  })
}
