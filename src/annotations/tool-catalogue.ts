import { enumMapper } from '@/core/values/enum-mapper'
import { capitalizeFirst } from '@/core/values/text'
import {
  AREA_SECTION_VISIBILITY,
  CAPTION_PLACEMENT_ABOVE,
  DEFAULT_CAPTION_OPACITY,
  DEFAULT_MEASURE_STROKE_WIDTH,
  DEFAULT_SEGMENT_CAPTION_DISPLAY,
  DEFAULT_SEGMENT_CAPTION_PLACEMENT,
  LENGTH_SECTION_VISIBILITY,
  VOLUME_SECTION_VISIBILITY,
} from './measurement/caption-defaults'
import { getFillPalette, getStrokePalette, PALETTES, type Palette, quickColors } from './palettes'
import type { AnnotationRecord } from './records'

/** Every tool, in the order in which tools are shown. A new one begins here: the compiler names what it lacks. */
export const TOOL_IDS = [
  'select',
  'lassoSelect',
  'textSelect',
  'eraserSelect',
  'ink',
  'highlighter',
  'tape',
  'laserPointer',
  'eraser',
  'line',
  'arrow',
  'polyLine',
  'rectangle',
  'ellipse',
  'polygon',
  'cloud',
  'text',
  'callout',
  'textHighlight',
  'textUnderline',
  'textSquiggly',
  'textStrike',
  'textCleaner',
  'calibration',
  'length',
  'perimeter',
  'polyLength',
  'area',
  'volume',
  'rectangleArea',
  'note',
  'image',
  'bookmark',
  'imgFromCamera',
  'hyperlink',
  'audio',
  'snapshot',
  'signature',
  'stamp',
  'snaplessLine',
  'snaplessBackwardsArrow',
  'redaction',
  'pan',
  'markupLibrary',
  'pin',
] as const

export type ToolId = (typeof TOOL_IDS)[number]

/** The other two draw with the settings of the line. */
export type CatalogueToolId = Exclude<ToolId, 'snaplessLine' | 'snaplessBackwardsArrow'>

export const TOOL_GROUP_LABELS = {
  select: 'Select',
  pen: 'Free-form',
  text: 'Review',
  shape: 'Shape',
  measure: 'Measure',
  insert: 'Insert',
} as const

export type ToolGroup = keyof typeof TOOL_GROUP_LABELS

export const TOOL_GROUPS: readonly ToolGroup[] = ['select', 'pen', 'text', 'shape', 'measure', 'insert']

/** What a tool puts on the markups that it makes. */
export const STYLE_KEYS = [
  'fill',
  'stroke',
  'endStyle',
  'blendMode',
  'linkStyle',
  'startStyle',
  'strokeWidth',
  'strokeStyle',
  'fillOpacity',
  'borderStyle',
  'strokeOpacity',
  'tertiaryColor',
  'tertiaryOpacity',
  'tertiarySize',
  'captionColor',
  'captionOpacity',
  'captionBackground',
  'captionBackgroundOpacity',
  'captionLabel',
  'captionFontSize',
  'captionDisplay',
  'captionPlacement',
  'segmentCaptionDisplay',
  'segmentCaptionPlacement',
  'captionSectionVisibility',
] as const satisfies readonly (keyof AnnotationRecord)[]

type ToolStyle = Partial<Pick<AnnotationRecord, (typeof STYLE_KEYS)[number] | 'depth' | 'depthUnit'>>

export interface ToolDefinition extends ToolStyle {
  /** Copies of a tool on a toolbar have an id of their own; `name` stays that of the catalogue's tool. */
  readonly id: string
  readonly name: CatalogueToolId
  /** The kind of markup that the tool makes, or the tool's own name where it makes none. */
  readonly type?: string
  readonly visibleName: string
  readonly shortVisibleName: string
  readonly group?: ToolGroup
  readonly canInReadOnly: boolean
  readonly isForAnnotation?: boolean
  /** Can't be put on a toolbar of the user's own. */
  readonly noFavorite?: boolean
  /** Choosing it opens its description. */
  readonly displayOnly?: boolean
  /** No longer offered; its markups are edited with another tool. */
  readonly legacyTool?: boolean
  /** The eraser takes parts of strokes instead of whole markups. */
  readonly isPartialEraser?: boolean
  /** False where new measurements start with their line on the measured points. */
  readonly hasDefaultLeaderLength?: boolean
  readonly penType?: 'fixed' | 'variable' | 'calligraphy' | null
  readonly stampId?: string
  readonly signatureId?: string
  /** Of the library */
  readonly markupId?: string
  /** For signatures; "none" leaves each its own. */
  readonly color?: string
  readonly subject?: string | null
  readonly strokeSet?: readonly number[]
  readonly strokes?: Palette
  readonly fills?: Palette
  readonly tertiaryColors?: Palette
}

type ToolProperties = Partial<ToolDefinition>

const DEFAULT_STROKE_WIDTH = 2
export const PAN_TOOL = 'pan' satisfies ToolId
export const SELECT_TOOL = 'select' satisfies ToolId

function defineTool(id: CatalogueToolId, properties: ToolProperties): ToolDefinition {
  const visibleName = properties.visibleName ?? id
  return { canInReadOnly: false, visibleName, shortVisibleName: visibleName, ...properties, id, name: id }
}

const defineAnnotationTool = (id: CatalogueToolId, properties: ToolProperties): ToolDefinition =>
  defineTool(id, {
    type: id,
    startStyle: 0,
    endStyle: 0,
    strokeWidth: DEFAULT_STROKE_WIDTH,
    strokeStyle: 0,
    fillOpacity: 0,
    strokeOpacity: 1,
    fill: '#ff0000',
    stroke: '#ff0000',
    isForAnnotation: true,
    ...properties,
  })

/** Offered by tools that have no choices of their own. */
export const DEFAULT_QUICK_CHOICES = {
  strokeSet: [1, 2, 5],
  strokes: quickColors(PALETTES.defaultStroke),
  fills: quickColors(PALETTES.defaultFill),
  tertiaryColors: quickColors(PALETTES.defaultStroke),
} satisfies ToolProperties

const RED = '#E11D2E'
const strokesOf = (toolId: string) => ({ strokes: quickColors(getStrokePalette(toolId)) })
const fillsOf = (toolId: string) => ({ fills: quickColors(getFillPalette(toolId)) })

const MEASURE_STROKE = {
  stroke: RED,
  strokeWidth: DEFAULT_MEASURE_STROKE_WIDTH,
  strokeSet: [0.5, 1, 2],
} satisfies ToolProperties

const MEASUREMENT_CAPTION = {
  captionOpacity: DEFAULT_CAPTION_OPACITY,
  captionBackground: 'none',
} satisfies ToolProperties

/** The tools as they come. The user's changes lie in the state, never here. */
export const TOOL_CATALOGUE: Readonly<Record<CatalogueToolId, ToolDefinition>> = {
  select: defineTool('select', { visibleName: 'Select', group: 'select', canInReadOnly: true, noFavorite: true }),
  lassoSelect: defineTool('lassoSelect', { visibleName: 'Lasso Select', group: 'select', canInReadOnly: true }),
  pan: defineTool('pan', { visibleName: 'Pan', canInReadOnly: true, noFavorite: true }),
  pin: defineTool('pin', { visibleName: 'Comment / Task Pin', noFavorite: true }),
  hyperlink: defineAnnotationTool('hyperlink', {
    visibleName: 'Hyperlink',
    group: 'insert',
    stroke: '#0066D4',
    strokeWidth: 3,
    linkStyle: 1,
    ...strokesOf('hyperlink'),
  }),
  eraser: defineTool('eraser', { visibleName: 'Eraser', group: 'pen', isPartialEraser: false }),
  eraserSelect: defineTool('eraserSelect', { visibleName: 'Eraser', group: 'select', noFavorite: true }),
  line: defineAnnotationTool('line', { visibleName: 'Line', group: 'shape', stroke: RED }),
  arrow: defineAnnotationTool('arrow', {
    type: 'line',
    visibleName: 'Arrow',
    group: 'shape',
    stroke: RED,
    endStyle: 'openArrow',
  }),
  rectangle: defineAnnotationTool('rectangle', {
    visibleName: 'Rectangle',
    group: 'shape',
    stroke: RED,
    fill: 'none',
  }),
  ellipse: defineAnnotationTool('ellipse', { visibleName: 'Ellipse', group: 'shape', stroke: RED, fill: 'none' }),
  polyLine: defineAnnotationTool('polyLine', { visibleName: 'Polyline', group: 'shape', stroke: RED }),
  polygon: defineAnnotationTool('polygon', { visibleName: 'Polygon', group: 'shape', stroke: RED, fill: 'none' }),
  polyLength: defineAnnotationTool('polyLength', {
    visibleName: 'Polylength',
    group: 'measure',
    ...MEASURE_STROKE,
    ...strokesOf('polyLength'),
    ...MEASUREMENT_CAPTION,
    segmentCaptionDisplay: DEFAULT_SEGMENT_CAPTION_DISPLAY,
    segmentCaptionPlacement: DEFAULT_SEGMENT_CAPTION_PLACEMENT,
    captionSectionVisibility: LENGTH_SECTION_VISIBILITY,
  }),
  perimeter: defineAnnotationTool('perimeter', {
    type: 'polyLength',
    visibleName: 'Perimeter',
    group: 'measure',
    ...MEASURE_STROKE,
    ...strokesOf('polyLength'),
    ...MEASUREMENT_CAPTION,
    captionDisplay: 'Visible',
    segmentCaptionDisplay: 'Hide',
    segmentCaptionPlacement: DEFAULT_SEGMENT_CAPTION_PLACEMENT,
    captionSectionVisibility: LENGTH_SECTION_VISIBILITY,
  }),
  cloud: defineAnnotationTool('cloud', { visibleName: 'Cloud', group: 'shape', stroke: RED, fill: 'none' }),
  text: defineAnnotationTool('text', {
    visibleName: 'Text',
    group: 'text',
    stroke: RED,
    fill: 'none',
    strokeWidth: 16,
    tertiaryColor: 'none',
    tertiaryOpacity: 0,
    tertiarySize: 0,
    ...strokesOf('text'),
  }),
  callout: defineAnnotationTool('callout', {
    visibleName: 'Callout',
    group: 'text',
    stroke: RED,
    fill: 'none',
    strokeWidth: 16,
    startStyle: 'openArrow',
    tertiaryColor: RED,
    tertiaryOpacity: 1,
    tertiarySize: 2,
    ...strokesOf('callout'),
    ...fillsOf('callout'),
  }),
  image: defineAnnotationTool('image', { visibleName: 'Image', group: 'insert', strokeOpacity: 0 }),
  calibration: defineAnnotationTool('calibration', {
    type: 'line',
    visibleName: 'Calibrate',
    group: 'measure',
    stroke: '#000000',
    strokeWidth: 1,
    startStyle: 'butt',
    endStyle: 'butt',
    isForAnnotation: false,
  }),
  length: defineAnnotationTool('length', {
    visibleName: 'Length',
    group: 'measure',
    ...MEASURE_STROKE,
    ...strokesOf('length'),
    startStyle: 'openArrow',
    endStyle: 'openArrow',
    captionBackground: 'none',
    captionPlacement: CAPTION_PLACEMENT_ABOVE,
    captionSectionVisibility: LENGTH_SECTION_VISIBILITY,
    hasDefaultLeaderLength: false,
  }),
  area: defineAnnotationTool('area', {
    visibleName: 'Area',
    group: 'measure',
    fill: RED,
    ...MEASURE_STROKE,
    ...strokesOf('area'),
    ...fillsOf('area'),
    ...MEASUREMENT_CAPTION,
    captionSectionVisibility: AREA_SECTION_VISIBILITY,
  }),
  volume: defineAnnotationTool('volume', {
    type: 'area',
    visibleName: 'Volume',
    group: 'measure',
    fill: RED,
    ...MEASURE_STROKE,
    ...strokesOf('area'),
    ...fillsOf('area'),
    ...MEASUREMENT_CAPTION,
    captionSectionVisibility: VOLUME_SECTION_VISIBILITY,
  }),
  markupLibrary: defineAnnotationTool('markupLibrary', { visibleName: 'Markup Library', strokeWidth: 0 }),
  ink: defineAnnotationTool('ink', {
    visibleName: 'Pen',
    group: 'pen',
    stroke: RED,
    fill: RED,
    strokeSet: [1, 5, 10],
    fillOpacity: 1,
    strokeOpacity: 0,
    ...fillsOf('ink'),
  }),
  textSelect: defineAnnotationTool('textSelect', {
    type: 'textHighlight',
    visibleName: 'Text Select',
    group: 'select',
    stroke: '#78ffd7',
    fill: '#578EFF',
    strokeWidth: 0,
    fillOpacity: 1,
    strokeOpacity: 0,
    blendMode: 'multiply',
    canInReadOnly: true,
    noFavorite: true,
    isForAnnotation: false,
  }),
  highlighter: defineAnnotationTool('highlighter', {
    type: 'ink',
    visibleName: 'Highlighter',
    group: 'pen',
    fill: '#FFFF00',
    strokeWidth: 5,
    strokeSet: [5, 10, 15],
    fillOpacity: 0.75,
    strokeOpacity: 0,
    blendMode: 'multiply',
    ...fillsOf('highlighter'),
  }),
  signature: defineTool('signature', {
    visibleName: 'Signature',
    group: 'insert',
    stroke: '#1A1A1A',
    ...strokesOf('signature'),
  }),
  // Its parts bring their own looks.
  stamp: defineTool('stamp', { type: 'stamp', visibleName: 'Stamp', group: 'insert', isForAnnotation: true }),
  textStrike: defineAnnotationTool('textStrike', {
    visibleName: 'Strike-through',
    group: 'text',
    stroke: RED,
    strokeWidth: 1,
    ...strokesOf('textStrike'),
  }),
  textSquiggly: defineAnnotationTool('textSquiggly', {
    visibleName: 'Squiggle',
    group: 'text',
    stroke: RED,
    strokeWidth: 1,
    ...strokesOf('textSquiggly'),
  }),
  textHighlight: defineAnnotationTool('textHighlight', {
    visibleName: 'Text Highlight',
    group: 'text',
    fill: '#FFFF00',
    strokeWidth: 0,
    fillOpacity: 1,
    strokeOpacity: 0,
    blendMode: 'multiply',
    ...fillsOf('textHighlight'),
  }),
  textUnderline: defineAnnotationTool('textUnderline', {
    visibleName: 'Underline',
    group: 'text',
    stroke: RED,
    strokeWidth: 1,
    ...strokesOf('textUnderline'),
  }),
  note: defineAnnotationTool('note', {
    visibleName: 'Note',
    group: 'insert',
    fill: '#e7e7e7',
    strokeWidth: 0,
    fillOpacity: 1,
    strokeOpacity: 0,
    displayOnly: true,
  }),
  bookmark: defineTool('bookmark', { visibleName: 'Bookmark', group: 'insert' }),
  textCleaner: defineAnnotationTool('textCleaner', {
    visibleName: 'Text Cleaner',
    group: 'text',
    stroke: '#FF4D5C',
    displayOnly: true,
  }),
  imgFromCamera: defineAnnotationTool('imgFromCamera', {
    visibleName: 'Camera Image',
    group: 'insert',
    displayOnly: true,
  }),
  audio: defineAnnotationTool('audio', { visibleName: 'Audio', group: 'insert', displayOnly: true }),
  laserPointer: defineAnnotationTool('laserPointer', {
    visibleName: 'Laser Pointer',
    group: 'select',
    stroke: '#FF4D5C',
    displayOnly: true,
  }),
  snapshot: defineAnnotationTool('snapshot', {
    visibleName: 'Snapshot',
    group: 'insert',
    stroke: null,
    fill: null,
    strokeOpacity: 0,
  }),
  redaction: defineAnnotationTool('redaction', { visibleName: 'Redaction', group: 'text', displayOnly: true }),
  tape: defineAnnotationTool('tape', {
    visibleName: 'Tape',
    group: 'pen',
    stroke: '#DDC3FF',
    fill: '#DDC3FF',
    strokeWidth: 20,
    strokeSet: [10, 20, 30],
    fillOpacity: 1,
    strokeOpacity: 0,
    ...fillsOf('tape'),
  }),
  rectangleArea: defineAnnotationTool('rectangleArea', {
    visibleName: 'Rectangular Area',
    group: 'measure',
    fill: 'none',
    ...MEASURE_STROKE,
    ...strokesOf('rectangleArea'),
    ...fillsOf('rectangleArea'),
    ...MEASUREMENT_CAPTION,
    captionSectionVisibility: AREA_SECTION_VISIBILITY,
    legacyTool: true,
  }),
}

export const TOOL_LIST: readonly ToolDefinition[] = Object.values(TOOL_CATALOGUE)

type MaybeId = string | null | undefined

const isToolId = (id: MaybeId): id is CatalogueToolId => typeof id === 'string' && Object.hasOwn(TOOL_CATALOGUE, id)

export const getTool = (id: MaybeId): ToolDefinition | null => (isToolId(id) ? TOOL_CATALOGUE[id] : null)

export const isListedToolId = (id: MaybeId): id is ToolId => (TOOL_IDS as readonly unknown[]).includes(id)

export function canonicalToolId(id: MaybeId): ToolId | undefined {
  if (!isListedToolId(id)) return undefined
  return id === 'rectangleArea' ? 'area' : id
}

const PEN_LIKE_TOOLS: readonly CatalogueToolId[] = ['ink', 'highlighter', 'textHighlight']

export const isPenLikeTool = (id: MaybeId): boolean => isToolId(id) && PEN_LIKE_TOOLS.includes(id)

export function isDrawingTool(id: MaybeId): boolean {
  const group = getTool(id)?.group
  return group !== undefined && group !== 'select'
}

const ENGINE_NAME_EXCEPTIONS: Partial<Record<ToolId, string>> = { text: 'TextInsert', area: 'PolygonArea' }

/** Toolbar files name a tool's type so. */
export const TOOL_ENGINE_NAMES = enumMapper(
  Object.fromEntries(
    TOOL_IDS.map((id) => [id, { pdf: ENGINE_NAME_EXCEPTIONS[id] ?? capitalizeFirst(id), projects: id }]),
  ) as Record<ToolId, { pdf: string; projects: ToolId }>,
)
