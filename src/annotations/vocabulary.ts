import { BadInputError } from '@/core/errors'
import { enumMapper, numericEnumMapper } from '@/core/values/enum-mapper'

/** What the server calls a value: by name in the records of PDF documents, by number in those of projects. */
interface WireNames {
  readonly pdf: string
  readonly projects: number
}

/**
 * A new kind of markup begins here: the compiler then names each table that must know it. Those of people's hands also need
 * a tool, which begins in `TOOL_IDS`.
 */
export type AnnotationType =
  | 'ink'
  | 'ellipse'
  | 'rectangle'
  | 'line'
  | 'text'
  | 'cloud'
  | 'polygon'
  | 'polyLine'
  | 'stamp'
  | 'length'
  | 'area'
  | 'rectangleArea'
  | 'callout'
  | 'image'
  | 'documentReference'
  | 'textStrike'
  | 'textSquiggly'
  | 'textUnderline'
  | 'textHighlight'
  | 'note'
  | 'polyLength'
  | 'hyperlink'
  | 'documentDereference'
  | 'tape'
  | 'snapshot'

const ANNOTATION_TYPE_NAMES: Readonly<Record<AnnotationType, WireNames>> = {
  ink: { pdf: 'Ink', projects: 1 },
  ellipse: { pdf: 'Ellipse', projects: 2 },
  rectangle: { pdf: 'Rectangle', projects: 4 },
  line: { pdf: 'Line', projects: 5 },
  text: { pdf: 'TextInsert', projects: 16 },
  cloud: { pdf: 'Cloud', projects: 18 },
  polygon: { pdf: 'Polygon', projects: 20 },
  polyLine: { pdf: 'PolyLine', projects: 24 },
  stamp: { pdf: 'Stamp', projects: 29 },
  length: { pdf: 'Length', projects: 40 },
  area: { pdf: 'PolygonArea', projects: 41 },
  rectangleArea: { pdf: 'RectangleArea', projects: 42 },
  callout: { pdf: 'Callout', projects: 43 },
  image: { pdf: 'Image', projects: 44 },
  documentReference: { pdf: 'DocumentReference', projects: 666 },
  textStrike: { pdf: 'TextStrike', projects: 667 },
  textSquiggly: { pdf: 'TextSquiggly', projects: 668 },
  textUnderline: { pdf: 'TextUnderline', projects: 669 },
  textHighlight: { pdf: 'TextHighlight', projects: 670 },
  note: { pdf: 'Note', projects: 671 },
  polyLength: { pdf: 'PolyLength', projects: 672 },
  hyperlink: { pdf: 'Hyperlink', projects: 674 },
  // Projects have no number for the last three; -1 is read back as the last of them, so new ones stand above.
  documentDereference: { pdf: 'DocumentDereference', projects: -1 },
  tape: { pdf: 'Tape', projects: -1 },
  snapshot: { pdf: 'Snapshot', projects: -1 },
}

export const ANNOTATION_TYPES = enumMapper(ANNOTATION_TYPE_NAMES)

export function isAnnotationType(value: unknown): value is AnnotationType {
  return typeof value === 'string' && Object.hasOwn(ANNOTATION_TYPE_NAMES, value)
}

export type LineEndStyle =
  | 'none'
  | 'butt'
  | 'circle'
  | 'closedArrow'
  | 'diamond'
  | 'openArrow'
  | 'reversedClosedArrow'
  | 'reversedOpenArrow'
  | 'slash'
  | 'square'

const LINE_END_STYLE_NAMES: Readonly<Record<LineEndStyle, WireNames>> = {
  none: { pdf: 'None', projects: 0 },
  butt: { pdf: 'Butt', projects: 1 },
  circle: { pdf: 'Circle', projects: 2 },
  closedArrow: { pdf: 'ClosedArrow', projects: 3 },
  diamond: { pdf: 'Diamond', projects: 4 },
  openArrow: { pdf: 'OpenArrow', projects: 5 },
  reversedClosedArrow: { pdf: 'RClosedArrow', projects: 6 },
  reversedOpenArrow: { pdf: 'ROpenArrow', projects: 7 },
  slash: { pdf: 'Slash', projects: 8 },
  square: { pdf: 'Square', projects: 9 },
}

export const LINE_END_STYLES = enumMapper(LINE_END_STYLE_NAMES)

/** Tools write 0 for "no line end"; records leave the field out. */
export type LineEndSetting = LineEndStyle | 0 | '' | null | undefined

export function hasLineEnd(style: LineEndSetting): style is Exclude<LineEndStyle, 'none'> {
  return Boolean(style) && style !== 'none'
}

export type BorderStyle = 0 | 1 | 2

const BORDER_STYLE_NAMES = {
  0: { pdf: 'None' },
  1: { pdf: 'Cloud' },
  2: { pdf: 'InvertedCloud' },
} satisfies Record<BorderStyle, { pdf: string }>

export const BORDER_STYLES = numericEnumMapper(BORDER_STYLE_NAMES)

export const LINK_STYLES = { none: 0, stroke: 1, underline: 2 } as const

export type LinkStyle = (typeof LINK_STYLES)[keyof typeof LINK_STYLES]

const LINK_STYLE_WIRE_NAMES: Readonly<Record<LinkStyle, WireNames>> = {
  0: { pdf: 'None', projects: 0 },
  1: { pdf: 'Stroke', projects: 1 },
  2: { pdf: 'Underline', projects: 2 },
}

export const LINK_STYLE_NAMES = numericEnumMapper(LINK_STYLE_WIRE_NAMES)

// One field of the server carries either kind of border; the name tells them apart.
export const isBorderStyleName = (name: unknown): boolean =>
  Object.values(BORDER_STYLE_NAMES).some((s) => s.pdf === name)
export const isLinkStyleName = (name: unknown): boolean =>
  Object.values(LINK_STYLE_WIRE_NAMES).some((s) => s.pdf === name)

export type BlendMode = 'multiply'

const BLEND_MODE_NAMES: Readonly<Record<BlendMode, WireNames>> = { multiply: { pdf: 'Multiply', projects: 1 } }

export const BLEND_MODES = enumMapper(BLEND_MODE_NAMES)

export type DashPattern = 1 | 2 | 3 | 4

/** 0 or absent for a solid stroke, a pattern's number, or a dash array of the user's own. */
export type StrokeStyle = 0 | DashPattern | readonly number[]

export const DASH_PATTERNS: Readonly<Record<DashPattern, readonly number[]>> = {
  1: [1, 3],
  2: [4, 2],
  3: [14, 7],
  4: [9, 4, 1, 4],
}

const isDashPattern = (style: StrokeStyle): style is DashPattern => typeof style === 'number' && style !== 0

const sameDashes = (a: readonly number[], b: readonly number[]) =>
  a.length === b.length && a.every((length, index) => length === b[index])

const findDashPattern = (dashes: readonly number[]): DashPattern | undefined =>
  ([1, 2, 3, 4] as const).find((pattern) => sameDashes(DASH_PATTERNS[pattern], dashes))

/** Dashes in stroke widths; none for a solid stroke. */
function strokeDashes(style: StrokeStyle | null | undefined): readonly number[] {
  if (!style) return []
  return isDashPattern(style) ? (DASH_PATTERNS[style] ?? []) : style
}

/** The dash array as it is drawn, or null for a solid stroke: dashes grow with the width of the line. */
export const getStrokeDasharray = (style: StrokeStyle | null | undefined, strokeWidth: number): number[] | null =>
  style ? strokeDashes(style).map((length) => length * strokeWidth) : null

/** PDF documents carry dash arrays; projects know only the numbers of the patterns. */
export const STROKE_STYLE_MAPPING = {
  pdf: {
    toApi: (style: StrokeStyle | null | undefined): number[] => [...strokeDashes(style)],
    fromApi: (dashes: readonly number[] | null | undefined): StrokeStyle | undefined =>
      dashes ? (findDashPattern(dashes) ?? dashes) : undefined,
  },
  projects: {
    toApi(style: StrokeStyle | null | undefined): 0 | DashPattern {
      if (!style) return 0
      if (isDashPattern(style)) return style
      if (style.length === 0) return 0
      throw new BadInputError('BAD_INPUT_INVALID_STROKE_STYLE', 'Invalid stroke style').withData({ strokeStyle: style })
    },
    fromApi: (style: StrokeStyle | null | undefined): StrokeStyle | undefined => style || undefined,
  },
} as const

export type HyperlinkType = 'website' | 'page' | 'document' | 'drawing'

/** Radius of the bumps of a cloud border, in stroke widths. */
export const CLOUD_RADIUS_FACTOR = 5

const REFERENCE_TYPES = ['documentReference', 'documentDereference'] as const

export type ReferenceType = (typeof REFERENCE_TYPES)[number]

export const isReferenceType = (type: string | null | undefined): type is ReferenceType =>
  (REFERENCE_TYPES as readonly unknown[]).includes(type)
