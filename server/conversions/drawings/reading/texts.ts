// Texts, and how their letters stand

import * as acad from '@node-projects/acad-ts'
import {
  composeMatrices,
  invertMatrix,
  rotationMatrix,
  scaleMatrix,
  transformPoint,
  translationMatrix,
} from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import { clamp } from '@/core/values/numbers'
import { planeMatrix } from '../curves'
import { fontOf } from '../lettering/typefaces'
import type { Paragraphs, Shape, TextFont, TextLine } from '../records'
import { toColor } from './looks'

/** Styles without the file of a font tell its name beside them. */
function nameOfFont({ filename, extendedData }: acad.TextStyle): string {
  const { value } = extendedData.tryGetByName('ACAD')
  const name = value?.records.find((record) => record instanceof acad.ExtendedDataString)
  return filename || name?.value || ''
}

const readFont = (style: acad.TextStyle | null): TextFont =>
  fontOf(style ? nameOfFont(style) : '', (Number(style?.trueType) & 2) !== 0, (Number(style?.trueType) & 1) !== 0)

export const turned = ({ x, y }: Point, angle: number) =>
  composeMatrices(rotationMatrix(angle), translationMatrix(x, y))

const isHidden = ({ flags }: acad.AttributeBase) => (flags & 1) !== 0
const isConstant = ({ flags }: acad.AttributeBase) => (flags & 2) !== 0

/** Which part of a line lies before its anchor: left, centre, right, aligned, middle, fitted */
const BEFORE = [0, 0.5, 1, 1, 0.5, 1]
/** How many of its heights lie below it: baseline, bottom, middle, top */
const BELOW = [0, -0.2, 0.5, 1]

/** With the name of its sheet, where a title block tells that: files keep the one that was open last. */
function readSheetName({ owner, xDictionary }: acad.TextEntity): string | undefined {
  const fields = xDictionary?.getEntry('ACAD_FIELD')
  const field = fields instanceof acad.CadDictionary ? fields.getEntry('TEXT') : undefined
  const sheet = owner instanceof acad.Insert ? owner.owner : owner
  if (!(field instanceof acad.Field && sheet instanceof acad.BlockRecord && sheet.layout)) return undefined
  const [variable, ...others] = field.children
  if (others.length > 0 || !/^\\AcVar ctab\b/i.test(variable?.fieldCode ?? '')) return undefined
  return field.fieldCode.split('%<\\_FldIdx 0>%').join(sheet.layout.name)
}

export function readLine(entity: acad.TextEntity, text = readSheetName(entity) ?? entity.value): TextLine {
  const { insertPoint: start, alignmentPoint, horizontalAlignment: across, verticalAlignment: up } = entity
  const anchor = across || up ? alignmentPoint : start
  const isFitted = across === 3 || across === 5
  const angle = isFitted ? Math.atan2(anchor.y - start.y, anchor.x - start.x) : entity.rotation
  const own = turned(anchor, angle)
  const before = BEFORE[across] ?? 0
  const from = transformPoint(start, invertMatrix(own))
  return {
    kind: 'line',
    text,
    place: composeMatrices(own, planeMatrix(entity.normal, start.z)),
    start: from,
    // Where it begins is written beside its anchor: so it is known how long it was.
    length: before > 0 ? -from.x / before : 0,
    before,
    below: across === 4 ? 0.5 : (BELOW[up] ?? 0),
    font: readFont(entity.style),
    height: entity.height,
    width: (entity.widthFactor || 1) * (entity.mirror & 2 ? -1 : 1),
    slant: entity.obliqueAngle,
  }
}

function readColumns({ columnData, rectangleWidth, rectangleHeight }: acad.MText): Paragraphs['columns'] {
  const { columnType = 0, width = 0, gutter: gap = 0, heights = [] } = columnData ?? {}
  const count = Math.round((rectangleWidth + gap) / (width + gap))
  if (!columnType || !(count > 1 && count < 50)) return undefined
  return { count, gap, heights: heights.length > 0 ? heights.map(Math.abs) : Array(count - 1).fill(rectangleHeight) }
}

/** Some programs only guess how large their texts come out, and call their styles so. */
const GUESSED = /^SLDTEXTSTYLE/i

export function readParagraphs(entity: acad.MText): Paragraphs {
  const columns = readColumns(entity)
  const { alignmentPoint: direction, insertPoint, normal, backgroundFillFlags: ground, backgroundColor } = entity
  const anchor = clamp(entity.attachmentPoint, 1, 9) - 1
  const angle = Math.atan2(direction.y, direction.x)
  return {
    kind: 'paragraphs',
    text: entity.value,
    // Seen from behind, it is mirrored.
    place: composeMatrices(scaleMatrix(1, normal.z < 0 ? -1 : 1), turned(insertPoint, angle)),
    anchor: { x: (anchor % 3) / 2, y: Math.floor(anchor / 3) / 2 },
    breadth: columns ? (entity.columnData?.width ?? 0) : entity.rectangleWidth,
    columns,
    spacing: entity.lineSpacing || 1,
    size: GUESSED.test(entity.style?.name ?? '')
      ? { x: 0, y: 0 }
      : { x: entity.horizontalWidth, y: entity.verticalHeight },
    font: readFont(entity.style),
    height: entity.height,
    width: entity.style?.width || 1,
    slant: entity.style?.obliqueAngle ?? 0,
    ground:
      (ground & 3) !== 0
        ? {
            color: ground & 2 || !backgroundColor ? '#ffffff' : toColor(backgroundColor),
            margin: (entity.backgroundScale - 1) * entity.height,
          }
        : undefined,
  }
}

export const readAttribute = (attribute: acad.AttributeEntity): Shape[] => {
  if (isHidden(attribute)) return []
  return [attribute.mText ? readParagraphs(attribute.mText) : readLine(attribute)]
}

/** Inserts bring texts of their own for those that aren't the same everywhere. Outside of blocks, all their names are seen. */
export function readDefinition(definition: acad.AttributeDefinition, isSheet: boolean): Shape[] {
  if (isSheet) return [readLine(definition, definition.tag)]
  return isConstant(definition) && !isHidden(definition) ? [readLine(definition, definition.value)] : []
}

/** The parts of a tolerance stand in a frame, with signs of a font that few have. Empty ones aren't shown. */
export function readTolerance({ insertionPoint, direction, normal, style, text }: acad.Tolerance): Paragraphs {
  const height = style.textHeight * (style.scaleFactor || 1)
  const rows = text.split(/\^J|\\P/).map((row) => row.split(/%%v+/i).filter((part) => part.trim()))
  return {
    ...{ kind: 'paragraphs', text: rows.map((parts) => parts.join(' | ')).join('\\P'), breadth: 0, spacing: 1 },
    place: composeMatrices(
      translationMatrix(height / 2, 0),
      scaleMatrix(1, normal.z < 0 ? -1 : 1),
      turned(insertionPoint, Math.atan2(direction.y, direction.x)),
    ),
    ...{ size: { x: 0, y: 0 }, anchor: { x: 0, y: 0.5 }, font: readFont(style.style), height, width: 1, slant: 0 },
    frame: height / 2,
  }
}

export function readLeaderText(context: acad.MultiLeaderObjectContextData): Paragraphs {
  const { textLabel: text, textLocation, textRotation, direction, textStyle, textHeight: height } = context
  const angle = direction.x || direction.y ? Math.atan2(direction.y, direction.x) : textRotation
  return {
    ...{ kind: 'paragraphs', text, height, slant: textStyle?.obliqueAngle ?? 0, width: textStyle?.width || 1 },
    place: turned(textLocation, angle),
    anchor: { x: (clamp(context.textAttachmentPoint, 1, 3) - 1) / 2, y: 0 },
    breadth: context.boundaryWidth,
    spacing: context.lineSpacingFactor || 1,
    size: { x: 0, y: 0 },
    font: readFont(textStyle),
    ground: undefined,
  }
}
