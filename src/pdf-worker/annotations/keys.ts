import type { AnnotationRecord } from '@/annotations/records'
import { getTool } from '@/annotations/tool-catalogue'
import {
  type AnnotationType,
  type BorderStyle,
  DASH_PATTERNS,
  LINK_STYLES,
  type LineEndSetting,
  type LineEndStyle,
  STROKE_STYLE_MAPPING,
  type StrokeStyle,
} from '@/annotations/vocabulary'
import { parseHexColor } from '@/core/values/colors'
import { roundTo } from '@/core/values/numbers'
import { capitalizeFirst } from '@/core/values/text'
import { componentsToColor } from '@/engine/content-reader'
import { name, type PdfDictionary } from '@/engine/objects/values'
import { ANNOTATION_FLAGS, type AnnotationFlag } from '@/engine/page'

/** What a kind of annotation in a file is to the reader, which may still find another type in its details. */
export const PDF_SUBTYPE_TO_TYPE = {
  Ink: 'ink',
  Line: 'line',
  FreeText: 'text',
  Text: 'note',
  Square: 'rectangle',
  Circle: 'ellipse',
  Polygon: 'polygon',
  PolyLine: 'polyLine',
  Highlight: 'textHighlight',
  Underline: 'textUnderline',
  Squiggly: 'textSquiggly',
  StrikeOut: 'textStrike',
  Link: 'hyperlink',
  Stamp: 'stamp',
} as const satisfies Readonly<Record<string, AnnotationType>>

export type PdfSubtype = keyof typeof PDF_SUBTYPE_TO_TYPE
export type ReadableType = (typeof PDF_SUBTYPE_TO_TYPE)[PdfSubtype]

export const isPdfSubtype = (subtype: string | undefined): subtype is PdfSubtype =>
  subtype !== undefined && Object.hasOwn(PDF_SUBTYPE_TO_TYPE, subtype)

/** What only this application understands; others keep it or drop it without harm. */
export const PRIVATE_KEYS = {
  tape: '__QLTapeIntent',
  tapePeeled: '__QLTapePeeled',
  snapshot: '__QLSnapshotType',
  /** Values of a markup's look that the common keys can't express. */
  style: '__QLStyle',
  /**
   * Of a slanted shape, as shares of its width: how much further right its upper side lies than the lower one, and how
   * wide it would be upright.
   */
  slant: '__QLSlant',
  /** Quarter turns of the page when the markup was made. */
  turns: '__QLTurns',
  stampParts: '__QLStampParts',
  measurement: '__QLMeasurement',
  scale: '__QLScale',
  /** Of a translucent link, whose own colour is what other programs are to draw. */
  linkColor: '__QLLinkColor',
} as const

// ---- colours ----

/** The colour under the key by the number of its components; undefined for none, also where an array is empty. */
export function readColor(
  dictionary: PdfDictionary,
  key: 'C' | 'IC' | typeof PRIVATE_KEYS.linkColor,
): string | undefined {
  const entries = dictionary.list(key) ?? []
  return componentsToColor(entries.filter((entry) => typeof entry === 'number'))
}

export function putStrokeColor(dictionary: PdfDictionary, color: string, opacity = 1) {
  dictionary.assign({ C: parseHexColor(color), CA: opacity })
}

export function putFillColor(dictionary: PdfDictionary, color: string, opacity = 1) {
  dictionary.assign({ IC: parseHexColor(color), FillOpacity: opacity, ca: opacity })
}

export interface FillStyle {
  readonly fill: string | null
  readonly fillOpacity: number
}

export function readFillStyle(dictionary: PdfDictionary): FillStyle {
  const interior = readColor(dictionary, 'IC')
  // Other programs have one opacity for everything, and leave it out when it is full.
  const unsaid = interior ? (dictionary.number('CA') ?? 1) : 0
  return {
    fill: interior ?? readColor(dictionary, 'C') ?? null,
    fillOpacity: dictionary.number('FillOpacity') ?? dictionary.number('ca') ?? unsaid,
  }
}

// ---- lines and borders ----

/** The border dictionary, made where it is missing. */
function borderOf(dictionary: PdfDictionary): PdfDictionary | undefined {
  if (!dictionary.dictionary('BS')) dictionary.set('BS', {})
  return dictionary.dictionary('BS')
}

export const putBorderWidth = (dictionary: PdfDictionary, width: number) => borderOf(dictionary)?.set('W', width)

/** Undefined where the file leaves it to the viewer. */
export function readGivenBorderWidth(dictionary: PdfDictionary): number | undefined {
  const border = dictionary.dictionary('BS')
  if (border) return border.number('W')
  const width = dictionary.list('Border')?.[2]
  return typeof width === 'number' ? width : undefined
}

export const readBorderWidth = (dictionary: PdfDictionary): number => readGivenBorderWidth(dictionary) ?? 0

const isPattern = (style: StrokeStyle | undefined): style is keyof typeof DASH_PATTERNS =>
  typeof style === 'number' && style !== 0

export function putDashStyle(dictionary: PdfDictionary, style: StrokeStyle | undefined) {
  if (isPattern(style)) borderOf(dictionary)?.assign({ S: name('D'), D: DASH_PATTERNS[style] })
}

function readDashStyle(dictionary: PdfDictionary): StrokeStyle {
  const border = dictionary.dictionary('BS')
  if (border?.name('S') !== 'D') return 0
  const dashes = border.has('D') ? (border.numbers('D') ?? []) : [3, 3]
  return STROKE_STYLE_MAPPING.pdf.fromApi(dashes) ?? 0
}

/** Our dashes grow with the line, those of a file have their length. */
export function readDashesOf(dictionary: PdfDictionary, strokeWidth: number): StrokeStyle {
  const style = readDashStyle(dictionary)
  if (typeof style === 'number' || strokeWidth <= 0) return style
  return style.map((length) => roundTo(length / strokeWidth, 1000))
}

const BORDER_STYLE_NAMES: Readonly<Record<string, BorderStyle>> = { Cloud: 1, InvertedCloud: 2, None: 0, Undefined: 0 }

export function putBorderStyle(dictionary: PdfDictionary, style: BorderStyle | undefined) {
  if (style === 1) borderOf(dictionary)?.set('CustomBorderStyle', name('Cloud'))
}

export function readBorderStyle(dictionary: PdfDictionary): BorderStyle {
  const border = dictionary.dictionary('BS')
  const wordOf = (holder: PdfDictionary | undefined, key: string) => holder?.name(key) || holder?.text(key)
  const word =
    wordOf(border, 'CustomBorderStyle') || wordOf(dictionary, 'CustomBorderStyle') || wordOf(dictionary, 'BS')
  return BORDER_STYLE_NAMES[word ?? ''] ?? 0
}

/** Whether the border is drawn as a cloud, in the words that all programs share. */
export const hasCloudEffect = (dictionary: PdfDictionary): boolean => dictionary.dictionary('BE')?.name('S') === 'C'

export const putCloudEffect = (dictionary: PdfDictionary) => dictionary.set('BE', { S: name('C') })

export const BORDER_NAMES = { solid: 'S', underline: 'U' } as const

export const putBorderStyleName = (dictionary: PdfDictionary, style: keyof typeof BORDER_NAMES) =>
  borderOf(dictionary)?.set('S', name(BORDER_NAMES[style]))

// ---- line ends ----

const LINE_END_NAMES: Readonly<Record<LineEndStyle, string>> = {
  none: 'None',
  butt: 'Butt',
  circle: 'Circle',
  closedArrow: 'ClosedArrow',
  diamond: 'Diamond',
  openArrow: 'OpenArrow',
  reversedOpenArrow: 'ROpenArrow',
  reversedClosedArrow: 'None',
  slash: 'Slash',
  square: 'Square',
}

const LINE_ENDS = new Map<string, LineEndStyle>([
  ...(Object.entries(LINE_END_NAMES) as [LineEndStyle, string][]).map(([style, word]) => [word, style] as const),
  ['None', 'none'],
  ['RClosedArrow', 'none'],
])

export const lineEndName = (style: LineEndSetting): string | undefined => LINE_END_NAMES[style || 'none']

export const lineEndFromName = (word: string | undefined): LineEndStyle | undefined => LINE_ENDS.get(word ?? 'None')

// ---- what the common keys can't say ----

/** Kept beside the common keys, so that a markup comes back as it was. */
export function putRestOfStyle(dictionary: PdfDictionary, record: AnnotationRecord) {
  const { startStyle, endStyle, borderStyle, strokeStyle, opacity, linkStyle } = record
  const lost = (style: LineEndSetting) =>
    style && lineEndFromName(lineEndName(style)) !== style ? name(style) : undefined
  const dashes = STROKE_STYLE_MAPPING.pdf.toApi(strokeStyle)
  // To other programs, a border is either dashed or an underline.
  const isLostDash = Array.isArray(strokeStyle) || linkStyle === LINK_STYLES.underline
  const rest = {
    Start: lost(startStyle),
    End: lost(endStyle),
    Border: borderStyle === 2 ? name('InvertedCloud') : undefined,
    Dash: isLostDash && dashes.length ? dashes : undefined,
    Opacity: opacity === 1 ? undefined : opacity,
    Kind: record.subtype,
    // The width of a link's border says whether it has one.
    Width: record.type === 'hyperlink' && !linkStyle ? record.strokeWidth : undefined,
  }
  if (Object.values(rest).some((value) => value !== undefined)) dictionary.set(PRIVATE_KEYS.style, rest)
}

type StyleFields = Partial<
  Pick<
    AnnotationRecord,
    'subtype' | 'startStyle' | 'endStyle' | 'borderStyle' | 'strokeStyle' | 'opacity' | 'strokeWidth'
  >
>

/** Completes what was read from the common keys. Whatever another program has set since then wins. */
export function readRestOfStyle(dictionary: PdfDictionary, read: StyleFields): StyleFields {
  const rest = dictionary.dictionary(PRIVATE_KEYS.style)
  if (!rest) return {}
  const dashes = rest.numbers('Dash')
  const subtype = rest.text('Kind')
  const isReversedArrow = (key: string) => rest.name(key) === 'reversedClosedArrow'
  return {
    ...(subtype && { subtype }),
    ...(read.startStyle === 'none' && isReversedArrow('Start') && { startStyle: 'reversedClosedArrow' }),
    ...(read.endStyle === 'none' && isReversedArrow('End') && { endStyle: 'reversedClosedArrow' }),
    ...(!read.borderStyle && rest.name('Border') === 'InvertedCloud' && { borderStyle: 2 }),
    ...(!read.strokeStyle && dashes && { strokeStyle: STROKE_STYLE_MAPPING.pdf.fromApi(dashes) }),
    ...(!read.strokeWidth && rest.has('Width') && { strokeWidth: rest.number('Width') ?? 0 }),
    ...(rest.has('Opacity') && { opacity: rest.number('Opacity') ?? 1 }),
  }
}

// ---- single keys ----

export function setAnnotationFlag(annotation: PdfDictionary, flag: AnnotationFlag, isSet: boolean) {
  const flags = annotation.number('F') ?? 0
  const next = isSet ? flags | ANNOTATION_FLAGS[flag] : flags & ~ANNOTATION_FLAGS[flag]
  if (next !== flags) annotation.set('F', next)
}

/** "D:20240506070809Z"; null for what is no time. */
export function pdfDateString(time: string | null | undefined): string | null {
  const date = new Date(time ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return null
  return `D:${date
    .toISOString()
    .replace(/\.\d+Z$/, '')
    .replace(/\D/g, '')}Z`
}

/** What lists of comments show: the subject, or what the tool is called. */
export function annotationSubject(subject: string | null | undefined, type: AnnotationType): string {
  if (typeof subject === 'string') return subject
  return capitalizeFirst(getTool(type === 'rectangleArea' ? 'area' : type)?.visibleName ?? type)
}
