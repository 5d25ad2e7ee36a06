import { getDepthUnit } from '@/account/settings'
import { isMeasurementType } from '@/annotations/kinds'
import { type CaptionStyle, captionFieldsFromApi, toCaptionStyle } from '@/annotations/measurement/caption-records'
import { depthOrZero, pdfUnitFromApi, pdfUnitToApi } from '@/annotations/measurement/units'
import { ANNOTATION_CHECKS } from '@/annotations/parse-record'
import type { AnnotationColor } from '@/annotations/records'
import { getTool, isPenLikeTool, TOOL_ENGINE_NAMES, type ToolDefinition } from '@/annotations/tool-catalogue'
import {
  type AnnotationType,
  BLEND_MODES,
  BORDER_STYLES,
  isBorderStyleName,
  isLinkStyleName,
  LINE_END_STYLES,
  LINK_STYLE_NAMES,
  STROKE_STYLE_MAPPING,
} from '@/annotations/vocabulary'
import { getState } from '@/core/store/access'
import { type Check, isFlag, isGiven, isListOf, isNumber, isOneOf, isText } from '@/core/values/checks'
import { argbToColor, argbToOpacity, colorToArgb, isArgbHex } from '@/core/values/colors'
import { filterMap } from '@/core/values/lists'
import { isPlainObject, omitByValue, ownValue } from '@/core/values/records'
import type { ServerToolbar } from '@/services/toolbars'
import { normalizeToolbarIcon, type ToolbarIconId } from './toolbar-icons'

/** A tool with the user's own settings, on a toolbar of the user's own. */
export interface ToolbarTool extends ToolDefinition {
  readonly order?: number
}

/** A toolbar as the server has it */
export interface SavedToolbar {
  readonly name: string
  readonly icon: ToolbarIconId
  readonly tools: readonly ToolbarTool[]
  readonly eTag?: string | undefined
}

export interface FavoriteToolbarRecord {
  readonly id: string
  readonly name: string
  readonly icon: ToolbarIconId
  /** In the order in which they are shown */
  readonly toolIds: readonly string[]
  /** As the server had it when it was last heard of. All that differs from it hasn't been sent. */
  readonly saved?: SavedToolbar | undefined
  /** The server has never heard of it. */
  readonly isNew?: boolean | undefined
  /** A guest's work, which goes along when the guest signs in */
  readonly isModifiedByAnonymous?: boolean
  /** How others still have those of its tools whose new colours or widths haven't been sent yet */
  readonly sentTools?: Readonly<Record<string, ToolbarTool>>
}

/** A tool as the server and toolbar files keep it. Colours hold their opacity, alpha first. */
export interface ApiToolbarTool {
  readonly Id: string
  readonly Type: string
  readonly Order?: number
  readonly StrokeThickness?: number
  readonly StrokeColor?: string | null
  readonly FillColor?: string | null
  readonly BlendMode?: string | undefined
  readonly StrokeStartStyle?: string | undefined
  readonly StrokeEndStyle?: string | undefined
  /** The border of a cloud, or how a link is marked */
  readonly BorderStyle?: string | undefined
  readonly LineStyle?: readonly number[] | undefined
  readonly TertiaryColor?: string | undefined
  readonly TertiarySize?: number | undefined
  readonly Subject?: string | undefined
  readonly CaptionStyle?: CaptionStyle | null
  readonly Depth?: number | undefined
  readonly DepthUnit?: string | undefined
  readonly HasDefaultLeaderLength?: boolean | undefined
  readonly StampId?: string | undefined
  readonly SignatureId?: string | undefined
  readonly SignatureColor?: string | undefined
  readonly PenType?: string | undefined
  readonly IsPartialEraser?: boolean | undefined
}

export type ApiToolbar = ServerToolbar<ApiToolbarTool>

// ---- writing ----

const lineEndToApi = (style: ToolDefinition['startStyle']) => LINE_END_STYLES.pdf.toApi(style || 'none') ?? 'None'

function colorsToApi({ name, stroke, strokeOpacity, fill, fillOpacity }: ToolbarTool) {
  const StrokeColor = colorToArgb(stroke, strokeOpacity)
  const FillColor = colorToArgb(fill, fillOpacity)
  if (!isPenLikeTool(name)) return { StrokeColor, FillColor }
  // Pens have one colour, and some readers look for it in the line, others in the fill.
  const color = (fillOpacity ?? 0) > 0 ? FillColor : StrokeColor
  return { StrokeColor: color, FillColor: color }
}

function borderToApi({ name, borderStyle, linkStyle }: ToolbarTool) {
  if (borderStyle) return BORDER_STYLES.pdf.toApi(borderStyle)
  return name === 'hyperlink' && linkStyle ? LINK_STYLE_NAMES.pdf.toApi(linkStyle) : undefined
}

function tertiaryToApi({ tertiaryColor, tertiaryOpacity, tertiarySize }: ToolbarTool) {
  if (!isGiven(tertiaryColor)) return {}
  return { TertiaryColor: colorToArgb(tertiaryColor, tertiaryOpacity) ?? undefined, TertiarySize: tertiarySize }
}

/** Tools that make no markup have names of their own as their type. */
const markupType = ({ type }: ToolDefinition) => type as AnnotationType | undefined

function measurementToApi(tool: ToolbarTool) {
  const type = markupType(tool)
  if (!isMeasurementType(type)) return { CaptionStyle: null }
  return {
    CaptionStyle: toCaptionStyle({ ...tool, type, subject: undefined }) ?? null,
    Depth: depthOrZero(tool.depth),
    DepthUnit: pdfUnitToApi(getDepthUnit(tool.depthUnit, getState())),
  }
}

/** What the tool does, besides its look */
const choicesToApi = ({ stampId, signatureId, color, penType, isPartialEraser }: ToolbarTool) => ({
  StampId: stampId,
  SignatureId: signatureId,
  SignatureColor: color ? (colorToArgb(color, 1) ?? undefined) : undefined,
  PenType: penType ?? undefined,
  IsPartialEraser: isPartialEraser,
})

export const toApiToolbarTool = (tool: ToolbarTool): ApiToolbarTool => ({
  Id: tool.id,
  Type: TOOL_ENGINE_NAMES.pdf.toApi(tool.name) ?? '',
  Order: tool.order ?? 0,
  StrokeThickness: tool.strokeWidth ?? 0,
  ...colorsToApi(tool),
  BlendMode: tool.blendMode ? BLEND_MODES.pdf.toApi(tool.blendMode) : undefined,
  StrokeStartStyle: lineEndToApi(tool.startStyle),
  StrokeEndStyle: lineEndToApi(tool.endStyle),
  BorderStyle: borderToApi(tool),
  LineStyle: tool.strokeStyle ? STROKE_STYLE_MAPPING.pdf.toApi(tool.strokeStyle) : undefined,
  ...tertiaryToApi(tool),
  Subject: tool.subject ?? undefined,
  ...measurementToApi(tool),
  ...('hasDefaultLeaderLength' in tool && { HasDefaultLeaderLength: tool.hasDefaultLeaderLength ?? true }),
  ...choicesToApi(tool),
})

// ---- reading ----

/** What every object inherits can be nobody's id. */
const isRecordId = (id: unknown): id is string => typeof id === 'string' && id !== '' && !(id in {})

const isBetween =
  (min: number, max: number): Check =>
  (value) =>
    isNumber(value) && Number(value) >= min && Number(value) <= max

/** The widest line that a tool can be given, and the largest letters */
const MAX_SIZE = 100
const isSize = isBetween(0, MAX_SIZE)
const isArgb: Check = (value) => value === null || (isText(value) && isArgbHex(String(value)))
const isCaption: Check = (value) => value === null || isPlainObject(value)

const API_CHECKS: Readonly<Record<keyof ApiToolbarTool, Check>> = {
  Id: isText,
  Type: isText,
  Order: isNumber,
  StrokeThickness: isSize,
  StrokeColor: isArgb,
  FillColor: isArgb,
  BlendMode: isText,
  StrokeStartStyle: isText,
  StrokeEndStyle: isText,
  BorderStyle: isText,
  LineStyle: isListOf(isBetween(0, MAX_SIZE)),
  TertiaryColor: isArgb,
  TertiarySize: isSize,
  Subject: isText,
  CaptionStyle: isCaption,
  Depth: isBetween(0, Number.MAX_SAFE_INTEGER),
  DepthUnit: isText,
  HasDefaultLeaderLength: isFlag,
  StampId: isText,
  SignatureId: isText,
  SignatureColor: isArgb,
  PenType: isOneOf('fixed', 'variable', 'calligraphy'),
  IsPartialEraser: isFlag,
}

/** What makes no sense is what the tool has by default; what is missing stays missing. */
function soundFields(tool: Readonly<Record<string, unknown>>, definition: ToolDefinition): Partial<ApiToolbarTool> {
  const byDefault = toApiToolbarTool(definition)
  const sound = Object.entries(API_CHECKS).map(([name, check]) => {
    const value = tool[name]
    return [name, value === undefined || check(value) ? value : byDefault[name as keyof ApiToolbarTool]]
  })
  return omitByValue(Object.fromEntries(sound), undefined)
}

interface ColorFields {
  readonly color: AnnotationColor
  readonly opacity: number
}

const NO_COLOR = '00000000'

/** Nothing where the file says nothing that makes sense. */
function readColor(argb: string | null | undefined): ColorFields | undefined {
  if (argb === undefined) return undefined
  return { color: argb === NO_COLOR ? 'none' : argbToColor(argb), opacity: argbToOpacity(argb) }
}

function readColors({ name }: ToolDefinition, { StrokeColor, FillColor }: Partial<ApiToolbarTool>) {
  const stroke = readColor(StrokeColor)
  const fill = readColor(FillColor)
  if (isPenLikeTool(name)) {
    const ink = !fill?.opacity && stroke?.opacity ? stroke : fill
    return { strokeOpacity: 0, ...(ink && { fill: ink.color, fillOpacity: ink.opacity }) }
  }
  return {
    ...(stroke && { stroke: stroke.color, strokeOpacity: stroke.opacity }),
    ...(fill && { fill: fill.color, fillOpacity: fill.opacity }),
  }
}

function readTertiary({ TertiaryColor, TertiarySize }: Partial<ApiToolbarTool>) {
  const color = readColor(TertiaryColor)
  return {
    tertiaryColor: color?.color ?? null,
    tertiaryOpacity: color?.opacity ?? 0,
    tertiarySize: TertiarySize,
  }
}

function readBorder({ BorderStyle: name }: Partial<ApiToolbarTool>) {
  return {
    ...(isBorderStyleName(name) && { borderStyle: BORDER_STYLES.pdf.fromApi(name) }),
    ...(isLinkStyleName(name) && { linkStyle: LINK_STYLE_NAMES.pdf.fromApi(name) }),
  }
}

/** Its numbers and words come from outside, too. */
function readCaption(definition: ToolDefinition, tool: Partial<ApiToolbarTool>) {
  const { CaptionStyle: captionStyle = null, StrokeThickness: strokeThickness = 0 } = tool
  const fields = captionFieldsFromApi(
    { captionStyle, strokeThickness },
    {
      stroke: argbToColor(tool.StrokeColor),
      type: markupType(definition),
    },
  )
  const isFontSize = isBetween(1, MAX_SIZE)
  const sound = Object.entries(fields ?? {}).filter(([name, value]) => {
    const check = name === 'captionFontSize' ? isFontSize : ownValue(ANNOTATION_CHECKS, name)
    return value === null || check?.(value)
  })
  return Object.fromEntries(sound)
}

function readChoices({ StampId, SignatureId, SignatureColor, PenType, IsPartialEraser }: Partial<ApiToolbarTool>) {
  const choices: Partial<Record<keyof ToolbarTool, unknown>> = {
    stampId: StampId,
    signatureId: SignatureId,
    color: readColor(SignatureColor)?.color,
    penType: PenType,
    isPartialEraser: IsPartialEraser,
  }
  return omitByValue(choices, undefined) as Partial<ToolbarTool>
}

function readSettings(definition: ToolDefinition, tool: Partial<ApiToolbarTool>): Partial<ToolbarTool> {
  const settings: Partial<Record<keyof ToolbarTool, unknown>> = {
    strokeWidth: tool.StrokeThickness,
    ...readColors(definition, tool),
    startStyle: LINE_END_STYLES.pdf.fromApi(tool.StrokeStartStyle),
    endStyle: LINE_END_STYLES.pdf.fromApi(tool.StrokeEndStyle),
    blendMode: BLEND_MODES.pdf.fromApi(tool.BlendMode),
    strokeStyle: STROKE_STYLE_MAPPING.pdf.fromApi(tool.LineStyle),
    ...readBorder(tool),
    depth: tool.Depth,
    depthUnit: pdfUnitFromApi(tool.DepthUnit),
    ...readCaption(definition, tool),
    hasDefaultLeaderLength: tool.HasDefaultLeaderLength,
  }
  // These two are the user's alone: a tool without them has none.
  return { ...omitByValue(settings, undefined), ...readTertiary(tool), subject: tool.Subject } as Partial<ToolbarTool>
}

/** Lengths of earlier versions stood above their line, without a distance. */
const isOldLength = ({ name }: ToolDefinition, { CaptionStyle, HasDefaultLeaderLength }: Partial<ApiToolbarTool>) =>
  name === 'length' && !CaptionStyle && HasDefaultLeaderLength === undefined

/** Null for what can't stand on a toolbar of the user's own. Fields that make no sense keep the tool's default. */
export function fromApiToolbarTool(api: unknown): ToolbarTool | null {
  if (!isPlainObject(api) || !isRecordId(api.Id)) return null
  const definition = getTool(TOOL_ENGINE_NAMES.pdf.fromApi(String(api.Type)))
  if (!definition || definition.noFavorite) return null
  const tool = soundFields(api, definition)
  const own = { ...definition, ...readChoices(tool), id: api.Id, order: tool.Order ?? 0 }
  // A stamp's parts bring their own looks.
  if (!definition.isForAnnotation || definition.name === 'stamp') return own
  const settings = readSettings(definition, tool)
  const old = isOldLength(definition, tool) && { captionPlacement: 'Above' as const, hasDefaultLeaderLength: false }
  return { ...own, ...settings, ...old }
}

export const fromApiToolbarTools = (tools: unknown): readonly ToolbarTool[] =>
  Array.isArray(tools) ? filterMap(tools.map(fromApiToolbarTool), Boolean, (tool) => tool as ToolbarTool) : []

export const toolbarFromApi = ({ name, icon, tools, eTag }: ServerToolbar): SavedToolbar => ({
  name,
  icon: normalizeToolbarIcon(icon),
  tools: fromApiToolbarTools(tools),
  eTag,
})
