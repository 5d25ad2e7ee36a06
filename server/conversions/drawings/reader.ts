// The only place that knows the library which reads drawings: everything else sees the records that are made here.

import * as acad from '@node-projects/acad-ts'
import {
  composeMatrices,
  IDENTITY_MATRIX,
  invertMatrix,
  type Matrix2D,
  matrixTranslation,
  rotationMatrix,
  scaleMatrix,
  transformPoint,
  translationMatrix,
} from '@/core/geometry/matrices'
import {
  type PathCommand,
  pathCommands,
  pointsToPath,
  rectToPath,
  transformPathRaw,
} from '@/core/geometry/path-commands'
import { addPoints, type Point, pointDistance, scalePoint, subtractPoints } from '@/core/geometry/points'
import { rectCorners, rectFromCentre, rectFromPoints } from '@/core/geometry/rectangles'
import { clamp } from '@/core/values/numbers'
import { readEdges } from './bodies'
import { colorOf, inksOf } from './colours'
import {
  arcPath,
  circleArc,
  endAfter,
  FROM_ABOVE,
  planeMatrix,
  type Sight,
  type SpacePoint,
  seePlace,
  splinePath,
  vertexPath,
} from './curves'
import { readEmbeddedPicture } from './embedded-pictures'
import { leaderShapes } from './leaders'
import { hasPrinter, isFirstWindow, paperOf } from './papers'
import { type BroadVertex, polylineShapes } from './polylines'
import { isShown } from './reach'
import type {
  Block,
  Color,
  Dashes,
  Drawing,
  Hatching,
  Insert,
  Layer,
  Layout,
  Look,
  Paragraphs,
  Shape,
  TextFont,
  TextLine,
  Thing,
  Window,
  WrittenLength,
} from './records'
import { readSavedPicture } from './saved-pictures'
import { fontOf } from './typefaces'

// ---- looks ----

/** In millimetres, where a drawing leaves it open */
const USUAL_WIDTH = 0.25
const INCH = 25.4

const toColor = (color: acad.Color): Color => (color.isTrueColor ? colorOf(color.r, color.g, color.b) : color.index)

const toDashes = (type: acad.LineType | null): Dashes => type?.segments.map(({ length }) => length) ?? []

function readLayer(layer: acad.Layer, isOld: boolean, keepsAll: boolean): Layer {
  return {
    name: layer.name,
    color: toColor(layer.color),
    width: !isOld && layer.lineWeight >= 0 ? layer.lineWeight / 100 : USUAL_WIDTH,
    dashes: toDashes(layer.lineType),
    isFrozen: (layer.layerFlags & 1) !== 0,
    isPlotted: layer.isOn && (layer.plotFlag || keepsAll) && !isHelping(layer),
  }
}

/** The points that dimensions hold on to are on it, and never on paper. */
const isHelping = ({ name }: acad.Layer) => /^defpoints$/i.test(name)

function readColor({ bookColor, color: own }: acad.Entity): Look['color'] {
  const color = bookColor?.color ?? own
  if (color.isTrueColor) return toColor(color)
  return color.index === 256 ? 'layer' : color.index === 0 ? 'block' : toColor(color)
}

function readWidth(weight: number): Look['width'] {
  if (weight >= 0) return weight / 100
  return weight === -1 ? 'layer' : weight === -2 ? 'block' : USUAL_WIDTH
}

function readDashes(type: acad.LineType | null): Look['dashes'] {
  if (!type || /^bylayer$/i.test(type.name)) return 'layer'
  return /^byblock$/i.test(type.name) ? 'block' : toDashes(type)
}

/** Numbers above 90 stand for that of the layer or the insert, which nearly always have none. */
const readOpacity = ({ value }: acad.Transparency) => (value > 0 && value <= 90 ? 1 - value / 100 : 1)

// ---- lines ----

/** Through places in space */
function strokes(
  places: readonly SpacePoint[],
  draw: (points: readonly Point[]) => PathCommand[] = (points) => pointsToPath(points),
): Shape[] {
  const seenFrom = (sight: Sight) => draw(places.map((place) => seePlace(place, sight)))
  return [{ kind: 'stroke', path: draw(places), ...(places.some(({ z }) => z !== 0) && { seenFrom }) }]
}

const inPlane = (shapes: readonly Shape[], normal: SpacePoint, elevation: number): Shape[] => {
  const plane = planeMatrix(normal, elevation)
  const isFlat = plane.every((value, index) => value === IDENTITY_MATRIX[index])
  return shapes.map((shape) => {
    if ((isFlat && elevation === 0) || !('path' in shape)) return shape
    const placed = isFlat ? shape : { ...shape, path: transformPathRaw(shape.path, plane) }
    const seenFrom = (sight: Sight) => transformPathRaw(shape.path, planeMatrix(normal, elevation, sight))
    return placed.kind === 'stroke' ? { ...placed, seenFrom } : placed
  })
}

const readCircle = (
  { center, radius, normal }: Pick<acad.Circle, 'center' | 'radius' | 'normal'>,
  from?: number,
  to?: number,
) => inPlane([{ kind: 'stroke', path: circleArc(center, radius, from, to) }], normal, center.z)

function readEllipse(entity: acad.Ellipse): Shape[] {
  const { center, majorAxisEndPoint: u, normal, radiusRatio, startParameter: from, endParameter: to } = entity
  // The shorter axis lies across the longer one, in the ellipse's own plane.
  const v = acad.XYZ.cross(normal, u)
  const beside = ({ x, y, z }: SpacePoint, share = 1) => {
    return { x: center.x + x * share, y: center.y + y * share, z: center.z + z * share }
  }
  return strokes([center, beside(u), beside(v, radiusRatio)], ([middle = center, long = center, short = center]) =>
    arcPath(middle, subtractPoints(long, middle), subtractPoints(short, middle), from, endAfter(from, to)),
  )
}

function readSpline({ degree, knots, weights, controlPoints, fitPoints }: acad.Spline): Shape[] {
  const count = controlPoints.length
  return strokes([...controlPoints, ...fitPoints], (points) =>
    splinePath({ degree, knots, weights, controlPoints: points.slice(0, count), fitPoints: points.slice(count) }),
  )
}

const cornersOf = ({ vertices }: acad.Polyline) => [...vertices].filter((vertex) => vertex instanceof acad.Vertex)

/** Part of the frame around a curve, not of the curve */
const FRAME = 16

function readPolyline(entity: acad.Polyline2D | acad.Polyline3D): Shape[] {
  const corners = cornersOf(entity).filter(({ flags }) => !(flags & FRAME))
  if (entity instanceof acad.Polyline3D)
    return strokes(
      corners.map(({ location }) => location),
      (points) => pointsToPath(points, entity.isClosed),
    )
  const vertices = corners.map(
    ({ location: { x, y }, bulge, startWidth, endWidth }): BroadVertex => ({
      ...{ x, y, bulge },
      startWidth: startWidth || entity.startWidth,
      endWidth: endWidth || entity.endWidth,
    }),
  )
  return inPlane(polylineShapes(vertices, entity.isClosed), entity.normal, entity.elevation)
}

function readLwPolyline({ vertices, constantWidth, isClosed, normal, elevation }: acad.LwPolyline): Shape[] {
  const corners = vertices.map(
    ({ location: { x, y }, bulge, startWidth, endWidth }): BroadVertex => ({
      ...{ x, y, bulge },
      startWidth: constantWidth || startWidth,
      endWidth: constantWidth || endWidth,
    }),
  )
  return inPlane(polylineShapes(corners, isClosed), normal, elevation)
}

/** Walls and roads: several lines at fixed distances from one */
function readMultiLine({ vertices, flags, style }: acad.MLine): Shape[] {
  const count = style?.elements.length || (vertices[0]?.segments.length ?? 0)
  return Array.from({ length: count }, (_, index): Shape => {
    const points = vertices.map(({ position, miter, segments }) =>
      addPoints(position, scalePoint(miter, segments[index]?.parameters[0] ?? 0)),
    )
    return { kind: 'stroke', path: pointsToPath(points, (flags & 2) !== 0) }
  })
}

const LINEAR = [acad.DimensionAligned, acad.DimensionRadius, acad.DimensionDiameter]

/** What is written beside the lines of a dimension */
const readWritten = (dimension: acad.Dimension): WrittenLength[] =>
  [...(dimension.block?.entities ?? [])].flatMap((text) => {
    const isText = text instanceof acad.MText || text instanceof acad.TextEntity
    const isLinear = LINEAR.some((kind) => dimension instanceof kind)
    return isText && isLinear ? { text: text.value, length: dimension.measurement, height: text.height } : []
  })

function readEndless(entity: acad.XLine | acad.Ray): Shape {
  const isHalf = entity instanceof acad.Ray
  return { kind: 'endless', from: isHalf ? entity.startPoint : entity.firstPoint, direction: entity.direction, isHalf }
}

// ---- surfaces ----

/** Its corners don't stand in the order of its outline. */
const readSolid = ({ firstCorner: a, secondCorner: b, thirdCorner: c, fourthCorner: d, normal }: acad.Solid): Shape[] =>
  inPlane([{ kind: 'area', path: pointsToPath([a, b, d, c], true) }], normal, a.z)

function readFace({ firstCorner, secondCorner, thirdCorner, fourthCorner, flags }: acad.Face3D): Shape[] {
  const corners = [firstCorner, secondCorner, thirdCorner, fourthCorner]
  return corners.flatMap((corner, index) =>
    flags & (2 ** index) ? [] : strokes([corner, corners[(index + 1) % 4] ?? corner]),
  )
}

/** Corners count from 1; below 0, the edge behind them isn't seen. */
function readFaces(entity: acad.PolyfaceMesh): Shape[] {
  const { faces } = entity
  const corners = cornersOf(entity).map(({ location }) => location)
  return faces.flatMap(({ index1, index2, index3, index4 }) => {
    const ring = [index1, index2, index3, index4].filter((index) => index !== 0)
    return ring.flatMap((from, at) => {
      const [start, end] = [from, ring[(at + 1) % ring.length] ?? 0].map((index) => corners[Math.abs(index) - 1])
      return from > 0 && start && end ? strokes([start, end]) : []
    })
  })
}

function readNet(entity: acad.PolygonMesh): Shape[] {
  const { mVertexCount: rows, nVertexCount: columns, flags } = entity
  const points = cornersOf(entity).map(({ location }) => location)
  const at = (row: number, column: number) => points.slice(row * columns + column, row * columns + column + 1)
  const along = Array.from({ length: rows }, (_, row) => points.slice(row * columns, (row + 1) * columns))
  const across = Array.from({ length: columns }, (_, column) => along.flatMap((_line, row) => at(row, column)))
  return [
    ...along.flatMap((line) => strokes(line, (points) => pointsToPath(points, (flags & 32) !== 0))),
    ...across.flatMap((line) => strokes(line, (points) => pointsToPath(points, (flags & 1) !== 0))),
  ]
}

const readMesh = ({ vertices, faces }: acad.Mesh): Shape[] =>
  faces.flatMap((face) =>
    strokes(
      face.flatMap((index) => vertices[index] ?? []),
      (points) => pointsToPath(points, true),
    ),
  )

// ---- texts ----

/** Styles without the file of a font tell its name beside them. */
function nameOfFont({ filename, extendedData }: acad.TextStyle): string {
  const { value } = extendedData.tryGetByName('ACAD')
  const name = value?.records.find((record) => record instanceof acad.ExtendedDataString)
  return filename || name?.value || ''
}

const readFont = (style: acad.TextStyle | null): TextFont =>
  fontOf(style ? nameOfFont(style) : '', (Number(style?.trueType) & 2) !== 0, (Number(style?.trueType) & 1) !== 0)

const turned = ({ x, y }: Point, angle: number) => composeMatrices(rotationMatrix(angle), translationMatrix(x, y))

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

function readLine(entity: acad.TextEntity, text = readSheetName(entity) ?? entity.value): TextLine {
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

function readParagraphs(entity: acad.MText): Paragraphs {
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

const readAttribute = (attribute: acad.AttributeEntity): Shape[] => {
  if (isHidden(attribute)) return []
  return [attribute.mText ? readParagraphs(attribute.mText) : readLine(attribute)]
}

/** Inserts bring texts of their own for those that aren't the same everywhere. Outside of blocks, all their names are seen. */
function readDefinition(definition: acad.AttributeDefinition, isSheet: boolean): Shape[] {
  if (isSheet) return [readLine(definition, definition.tag)]
  return isConstant(definition) && !isHidden(definition) ? [readLine(definition, definition.value)] : []
}

/** The parts of a tolerance stand in a frame, with signs of a font that few have. Empty ones aren't shown. */
function readTolerance({ insertionPoint, direction, normal, style, text }: acad.Tolerance): Paragraphs {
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

function readLeaderText(context: acad.MultiLeaderObjectContextData): Paragraphs {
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

// ---- hatches ----

function readEdge(edge: acad.HatchBoundaryPathEdge): PathCommand[] {
  if (edge instanceof acad.HatchBoundaryPathLine) return pointsToPath([edge.start, edge.end])
  if (edge instanceof acad.HatchBoundaryPathPolyline) {
    // Their height is the bulge. Two half circles are a whole one, so the way back to the first counts, too.
    const corners = edge.vertices.map(({ x, y, z: bulge }) => ({ x, y, bulge }))
    return vertexPath([...corners, ...corners.slice(0, 1)])
  }
  if (edge instanceof acad.HatchBoundaryPathArc || edge instanceof acad.HatchBoundaryPathEllipse) {
    const { center, startAngle, endAngle, counterClockWise } = edge
    const side = counterClockWise ? 1 : -1
    const isCircle = edge instanceof acad.HatchBoundaryPathArc
    const u = isCircle ? { x: edge.radius, y: 0 } : edge.majorAxisEndPoint
    const ratio = (isCircle ? 1 : edge.minorToMajorRatio) * side
    return arcPath(center, u, { x: -u.y * ratio, y: u.x * ratio }, startAngle, endAfter(startAngle, endAngle))
  }
  if (edge instanceof acad.HatchBoundaryPathSpline) {
    const weights = edge.isRational ? edge.controlPoints.map(({ z }) => z) : []
    return splinePath({ ...edge, controlPoints: edge.controlPoints, weights })
  }
  return []
}

/** One ring of all edges, which follow one another */
function readRing({ edges }: acad.HatchBoundaryPath): PathCommand[] {
  const ring = edges.flatMap((edge, index) => {
    const [start, ...rest] = readEdge(edge)
    if (start?.type !== 'M') return []
    return [index === 0 ? start : pathCommands.LVec2(start), ...rest]
  })
  return ring.length > 0 ? [...ring, pathCommands.Z()] : ring
}

enum Boundary {
  Outer = 1,
  Text = 8,
  Next = 16,
  Open = 32,
}

/** Which borders count by the style of a hatch: all, the outer ones with their holes, or the outer ones alone */
const COUNTED = [undefined, Boundary.Outer | Boundary.Next | Boundary.Text, Boundary.Outer]

function readHatch({ paths, normal, elevation, style, isSolid, pattern, gradientColor }: acad.Hatch): Hatching {
  // Programs show nothing of those that aren't closed.
  const closed = paths.filter(({ flags }) => !(flags & Boundary.Open))
  const kinds = COUNTED[style]
  const named = closed.filter(({ flags }) => !kinds || flags & kinds)
  // Some programs don't tell them apart.
  const counted = named.length > 0 ? named : closed
  const isHole = ({ flags }: acad.HatchBoundaryPath) => (flags & Boundary.Text) !== 0
  const colors = gradientColor?.enabled ? gradientColor.colors.map(({ color }) => toColor(color)) : []
  return {
    kind: 'hatching',
    place: planeMatrix(normal, elevation),
    placeFrom: (sight) => planeMatrix(normal, elevation, sight),
    rings: counted.filter((path) => !isHole(path)).map(readRing),
    holes: counted.filter(isHole).map(readRing),
    lines:
      isSolid || colors.length > 0
        ? []
        : pattern.lines.map(({ angle, basePoint, offset, dashLengths }) => ({
            ...{ angle, offset },
            base: basePoint,
            dashes: dashLengths,
          })),
    isFilled: isSolid || colors.length > 0,
    colors,
  }
}

/** Behind the lines of its pattern, where its program has noted a colour: its first byte tells of what kind */
function readGround({ extendedData }: acad.Hatch): Color | undefined {
  const [note] = extendedData.tryGetByName('HATCHBACKGROUNDCOLOR').value?.records ?? []
  const value = note instanceof acad.ExtendedDataInteger32 ? note.value : 0
  const [kind = 0, red = 0, green = 0, blue = 0] = [24, 16, 8, 0].map((shift) => (value >>> shift) & 255)
  return kind === 0xc2 ? colorOf(red, green, blue) : kind === 0xc3 ? blue : undefined
}

function readHatches(hatch: acad.Hatch): Hatching[] {
  const own = readHatch(hatch)
  const ground = own.isFilled ? undefined : readGround(hatch)
  return ground === undefined ? [own] : [{ ...own, lines: [], isFilled: true, colors: [ground] }, own]
}

// ---- what lies elsewhere ----

const nameOfFile = (path: string) => path.split(/[\\/]/).at(-1) ?? ''

const rectToPoints = (a: Point, b: Point): Point[] => rectCorners(rectFromPoints(a, b))

/** The corners of a picture count in its pixels, from the middle of the first one. */
function pictureOutline({ insertPoint, uVector: u, vVector: v, size, clipBoundaryVertices }: acad.CadWipeoutBase) {
  const [first, second] = clipBoundaryVertices
  const ring: readonly Point[] =
    clipBoundaryVertices.length === 2 && first && second
      ? rectToPoints(first, second)
      : clipBoundaryVertices.length > 2
        ? clipBoundaryVertices
        : rectToPoints({ x: -0.5, y: -0.5 }, { x: size.x - 0.5, y: size.y - 0.5 })
  const corners = ring.map(({ x, y }) => {
    const [across, up] = [x + 0.5, size.y - y - 0.5]
    return { x: insertPoint.x + u.x * across + v.x * up, y: insertPoint.y + u.y * across + v.y * up }
  })
  return pointsToPath(corners, true)
}

function readUnderlay({
  insertPoint,
  clipBoundaryVertices,
  rotation,
  xScale,
  yScale,
  definition,
}: acad.UnderlayEntity): Shape {
  const [first, second, third] = clipBoundaryVertices
  const ring = first && second && !third ? rectToPoints(first, second) : clipBoundaryVertices
  const place = composeMatrices(scaleMatrix(xScale, yScale), turned(insertPoint, rotation))
  const path = ring.length > 0 ? transformPathRaw(pointsToPath(ring, true), place) : pointsToPath([insertPoint])
  return { kind: 'missing', path, name: nameOfFile(definition?.file ?? '') }
}

/** A table or picture of another program, which keeps it in the drawing */
function readForeign({
  upperLeftCorner: a,
  lowerRightCorner: b,
  sourceApplication,
  binaryData,
}: acad.Ole2Frame): Shape {
  const picture = readEmbeddedPicture(binaryData)
  if (picture) return { kind: 'picture', picture, place: [b.x - a.x, 0, 0, a.y - b.y, a.x, b.y] }
  const path = pointsToPath(rectToPoints(a, b), true)
  return { kind: 'missing', path, name: sourceApplication || 'Object of another program' }
}

// ---- the whole ----

/** More rows and columns are damage. */
const MOST_COPIES = 10_000

/** How its block is seen: once for each of its rows and columns */
function readPlaces(insert: acad.Insert, base: SpacePoint, sight?: Sight): Sight[] {
  const { insertPoint, normal, rotation, xScale, yScale, zScale, columnSpacing, rowSpacing } = insert
  const [columns, rows] = [insert.columnCount, insert.rowCount].map((count) => Math.max(1, count || 1)) as [
    number,
    number,
  ]
  const block = composeMatrices(translationMatrix(-base.x, -base.y), scaleMatrix(xScale, yScale))
  const elevation = insertPoint.z - base.z * zScale
  const plane = planeMatrix(normal, elevation, sight)
  const lift = subtractPoints(
    matrixTranslation(planeMatrix(normal, elevation + zScale, sight)),
    matrixTranslation(plane),
  )
  const sheet = composeMatrices(turned(insertPoint, rotation), plane)
  return Array.from({ length: columns * rows <= MOST_COPIES ? columns * rows : 1 }, (_, index) => {
    const offset = translationMatrix((index % columns) * columnSpacing, Math.floor(index / columns) * rowSpacing)
    return { matrix: composeMatrices(block, offset, sheet), lift }
  })
}

const toMatrix = ({ m00, m10, m01, m11, m03, m13 }: acad.Matrix4): Matrix2D => [m00, m10, m01, m11, m03, m13]

/** Some inserts show only a part of their block. */
function readOutline(insert: acad.Insert): PathCommand[] | undefined {
  const filters = insert.xDictionary?.getEntry('ACAD_FILTER')
  const filter = filters instanceof acad.CadDictionary ? filters.getEntry('SPATIAL') : undefined
  if (!(filter instanceof acad.SpatialFilter) || !filter.displayBoundary) return undefined
  const { boundaryPoints: points, insertTransform, inverseInsertTransform } = filter
  const [first, second] = points
  if (!first || !second) return undefined
  const ring = points.length === 2 ? rectToPoints(first, second) : points
  const toBlock = composeMatrices(invertMatrix(toMatrix(insertTransform)), toMatrix(inverseInsertTransform))
  return transformPathRaw(pointsToPath(ring, true), toBlock)
}

/** By so much, the number of a window's view is higher. */
const NEXT = 8

class DrawingReader {
  private readonly layers = new Map<acad.Layer, Layer>()
  private readonly blocks = new Map<acad.BlockRecord, Block>()
  readonly undrawn = new Set<string>()

  /** Such files don't say what is plotted, and how wide. */
  private readonly isOld: boolean
  /** Some people switch off the plotting of all layers that they use. */
  private readonly keepsAll: boolean

  constructor({ header, modelSpace, layers }: acad.CadDocument) {
    this.isOld = (header?.version ?? acad.ACadVersion.AC1032) < acad.ACadVersion.AC1015
    const used = new Set([...(modelSpace?.entities ?? [])].map(({ layer }) => layer))
    const plotted = [...(layers ?? [])].filter((layer) => layer.plotFlag && !isHelping(layer) && used.has(layer))
    this.keepsAll = this.isOld || plotted.length === 0
  }

  layerOf(layer: acad.Layer): Layer {
    const known = this.layers.get(layer) ?? readLayer(layer, this.isOld, this.keepsAll)
    this.layers.set(layer, known)
    return known
  }

  blockOf(record: acad.BlockRecord): Block {
    let things: readonly Thing[] | undefined
    const read = () => (things ??= this.readThings(record))
    const known = this.blocks.get(record) ?? {
      get things() {
        return read()
      },
    }
    this.blocks.set(record, known)
    return known
  }

  lookOf(entity: acad.Entity): Look {
    return {
      layer: this.layerOf(entity.layer),
      color: readColor(entity),
      width: readWidth(entity.lineWeight),
      dashes: readDashes(entity.lineType),
      dashScale: entity.lineTypeScale || 1,
      opacity: readOpacity(entity.transparency),
    }
  }

  private readThings(record: acad.BlockRecord): Thing[] {
    const isSheet = record.layout !== null
    const orders = new Map([...(record.sortEntitiesTable ?? [])].map(({ entity, sortHandle }) => [entity, sortHandle]))
    const orderOf = (entity: acad.Entity) => orders.get(entity) ?? entity.handle
    const entities = [...record.entities].filter(({ isInvisible }) => !isInvisible)
    if (orders.size > 0) entities.sort((a, b) => orderOf(a) - orderOf(b))
    return entities.flatMap((entity) => this.thingsOf(entity, isSheet))
  }

  private thingsOf(entity: acad.Entity, isSheet: boolean): Thing[] {
    const shapes = this.shapesOf(entity, isSheet)
    if (shapes.length === 0) return []
    const look = this.lookOf(entity)
    return shapes.map((shape) => ({ ...look, ...shape }))
  }

  private shapesOf(entity: acad.Entity, isSheet: boolean): Shape[] {
    try {
      return this.readShapes(entity, isSheet)
    } catch {
      // A damaged one costs only itself.
      return []
    }
  }

  private readShapes(entity: acad.Entity, isSheet: boolean): Shape[] {
    if (entity instanceof acad.Line) return strokes([entity.startPoint, entity.endPoint])
    if (entity instanceof acad.Arc) return readCircle(entity, entity.startAngle, entity.endAngle)
    if (entity instanceof acad.Circle) return readCircle(entity)
    if (entity instanceof acad.Ellipse) return readEllipse(entity)
    if (entity instanceof acad.LwPolyline) return readLwPolyline(entity)
    if (entity instanceof acad.PolyfaceMesh) return readFaces(entity)
    if (entity instanceof acad.PolygonMesh) return readNet(entity)
    if (entity instanceof acad.Polyline2D || entity instanceof acad.Polyline3D) return readPolyline(entity)
    if (entity instanceof acad.Spline) return readSpline(entity)
    if (entity instanceof acad.MLine) return readMultiLine(entity)
    if (entity instanceof acad.Solid) return readSolid(entity)
    if (entity instanceof acad.Face3D) return readFace(entity)
    if (entity instanceof acad.Mesh) return readMesh(entity)
    if (entity instanceof acad.Point) return [{ kind: 'point', at: entity.location }]
    if (entity instanceof acad.XLine || entity instanceof acad.Ray) return [readEndless(entity)]
    if (entity instanceof acad.AttributeDefinition) return readDefinition(entity, isSheet)
    if (entity instanceof acad.AttributeEntity) return readAttribute(entity)
    if (entity instanceof acad.TextEntity) return [readLine(entity)]
    if (entity instanceof acad.MText) return [readParagraphs(entity)]
    if (entity instanceof acad.Tolerance) return [readTolerance(entity)]
    if (entity instanceof acad.Hatch) return readHatches(entity)
    if (entity instanceof acad.Wipeout) return [{ kind: 'cover', path: pictureOutline(entity) }]
    if (entity instanceof acad.RasterImage)
      return [{ kind: 'missing', path: pictureOutline(entity), name: nameOfFile(entity.definition?.fileName ?? '') }]
    if (entity instanceof acad.UnderlayEntity) return [readUnderlay(entity)]
    if (entity instanceof acad.Ole2Frame) return [readForeign(entity)]
    if (entity instanceof acad.TableEntity) return this.readTable(entity)
    if (entity instanceof acad.Insert) return this.readInsert(entity)
    if (entity instanceof acad.Dimension) return this.readDimension(entity)
    if (entity instanceof acad.Leader) return this.readLeader(entity)
    if (entity instanceof acad.MultiLeader) return this.readMultiLeader(entity)
    if (entity instanceof acad.Viewport || entity instanceof acad.Seqend) return []
    if (entity instanceof acad.ModelerGeometry) {
      const seenFrom = (sight: Sight) => readEdges(entity.binaryData, sight)
      const path = seenFrom(FROM_ABOVE)
      if (path.length > 0) return [{ kind: 'body', path, seenFrom }]
    }
    const shapes = readSavedPicture(entity.proxyGeometries)
    if (shapes.length === 0) this.undrawn.add(entity.objectName)
    return shapes
  }

  private insertOf(record: acad.BlockRecord | null, places: Matrix2D[], more?: Partial<Insert>): Shape[] {
    return record ? [{ kind: 'insert', block: this.blockOf(record), places, texts: [], ...more }] : []
  }

  private readInsert(insert: acad.Insert): Shape[] {
    const { block, insertPoint, attributes } = insert
    // Some add-ons write a block's own name there.
    const file = block?.blockEntity.xRefPath
    if (file && file !== block.name && [...block.entities].length === 0)
      return [{ kind: 'missing', path: pointsToPath([insertPoint]), name: nameOfFile(file) }]
    const outline = readOutline(insert)
    const texts = [...attributes].flatMap((attribute) =>
      attribute.isInvisible ? [] : readAttribute(attribute).map((text) => ({ ...this.lookOf(attribute), ...text })),
    )
    const base = block?.blockEntity.basePoint ?? insertPoint
    const places = readPlaces(insert, base).map(({ matrix }) => matrix)
    return this.insertOf(block, places, {
      texts,
      seenFrom: (sight) => readPlaces(insert, base, sight),
      ...(outline && { outline }),
    })
  }

  private readTable({ block, insertPoint, horizontalDirection: { x, y } }: acad.TableEntity): Shape[] {
    const angle = Math.abs(Math.hypot(x, y) - 1) < 0.01 ? Math.atan2(y, x) : 0
    return this.insertOf(block, [turned(insertPoint, angle)])
  }

  private readDimension(dimension: acad.Dimension): Shape[] {
    if (!dimension.block) dimension.updateBlock()
    // Copies share the block of the first one, which lies elsewhere.
    const { x, y } = dimension.insertionPoint
    return this.insertOf(dimension.block, [translationMatrix(x, y)], { written: readWritten(dimension) })
  }

  private arrowOf(record: acad.BlockRecord | null | undefined): Block | undefined {
    return record && !/^_?(closed)?filled$/i.test(record.name) ? this.blockOf(record) : undefined
  }

  private readLeader({ vertices: points, pathType, arrowHeadEnabled, style }: acad.Leader): Shape[] {
    const size = arrowHeadEnabled ? style.arrowSize * (style.scaleFactor || 1) : 0
    return leaderShapes({ points, isSmooth: pathType === 1, size, arrow: this.arrowOf(style.leaderArrow) })
  }

  private readMultiLeader({ contextData: context, pathType, arrowhead, blockAttributes }: acad.MultiLeader): Shape[] {
    const lines = context.leaderRoots.flatMap(({ lines, connectionPoint: end, direction, landingDistance }) => {
      const landing = [end, ...(landingDistance ? [addPoints(end, scalePoint(direction, landingDistance))] : [])]
      const isSmooth = pathType === 2
      return lines.flatMap(({ points }) => {
        const arrow = this.arrowOf(arrowhead)
        const size = context.arrowheadSize
        return pathType === 0 ? [] : leaderShapes({ points: [...points, ...landing], isSmooth, size, arrow })
      })
    })
    if (context.hasTextContents) return [...lines, readLeaderText(context)]
    const { x, y } = context.blockContentScale
    const place = composeMatrices(scaleMatrix(x, y), turned(context.blockContentLocation, context.blockContentRotation))
    const texts = blockAttributes.flatMap(({ attributeDefinition: definition, text }): Thing[] => {
      if (!definition) return []
      const line = readLine(definition, text)
      return [{ ...this.lookOf(definition), ...line, place: composeMatrices(line.place, place) }]
    })
    return [...lines, ...this.insertOf(context.blockContent, [place], { texts })]
  }

  /**
   * Programs for machines lay the views of a part over each other in the model. Each has a window without a frame, which
   * was written just before it. Other windows without one show nothing.
   */
  private modelOf({ isInvisible, handle, document }: acad.Viewport): Block {
    const model = document?.modelSpace
    if (!model) return { things: [] }
    if (!isInvisible) return this.blockOf(model)
    const own = [...model.entities].find((view) => view.handle > handle && view.handle <= handle + NEXT)
    return { things: own ? this.thingsOf(own, true) : [] }
  }

  readWindow(viewport: acad.Viewport): Window {
    const { center, width, height, viewCenter, viewHeight, viewTarget, viewDirection, twistAngle, boundary } = viewport
    const [edge] = boundary ? this.shapesOf(boundary, true) : []
    const scale = height / viewHeight
    const look = this.lookOf(viewport)
    const sight = sightFrom(viewDirection, twistAngle)
    const lift = scalePoint(sight.lift, scale)
    return {
      look,
      lift,
      model: this.modelOf(viewport),
      hasFrame: isShown(look.layer) && !viewport.isInvisible,
      outline: edge && 'path' in edge ? edge.path : rectToPath(rectFromCentre(center, width, height)),
      view: composeMatrices(
        translationMatrix(-viewTarget.x, -viewTarget.y),
        sight.matrix,
        translationMatrix(-viewCenter.x, -viewCenter.y),
        scaleMatrix(scale),
        translationMatrix(center.x - viewTarget.z * lift.x, center.y - viewTarget.z * lift.y),
      ),
      frozen: new Set(viewport.frozenLayers.map((layer) => this.layerOf(layer))),
    }
  }
}

/** One of them, mostly the first, is the sheet itself: it shows what lies on it, in its own place and size. */
function windowsOf(record: acad.BlockRecord): acad.Viewport[] {
  const windows = [...record.entities].filter((entity) => entity instanceof acad.Viewport)
  const isSheet = ({ center, viewCenter, height, viewHeight }: acad.Viewport) =>
    pointDistance(center, viewCenter) < height / 1000 && Math.abs(viewHeight / height - 1) < 1e-3
  const sheet = windows.find(isSheet) ?? windows[0]
  return windows.filter((window) => window !== sheet)
}

/** What lies flat, seen from a direction, is foreshortened, or a mere line from the side. */
function sightFrom(direction: SpacePoint, twist: number): Sight {
  const { x, y, z } = direction
  const [a, b, c, d] = planeMatrix(direction)
  const turn = rotationMatrix(twist)
  const rise = Math.hypot(x, y) / Math.hypot(x, y, z)
  return {
    matrix: composeMatrices([a, c, b, d, 0, 0], turn),
    lift: transformPoint({ x: 0, y: rise > 0.02 ? rise : 0 }, turn),
  }
}

/** Along an axis, a part is seen as on its plan. */
const isAtAngle = ({ x, y, z }: SpacePoint) => Math.max(Math.abs(x), Math.abs(y), Math.abs(z)) < 0.99

const OFF = 0x20000

const isOpen = ({ height, viewHeight, status }: acad.Viewport) => height > 0 && viewHeight > 0 && !(status & OFF)

function readLayout(reader: DrawingReader, layout: acad.Layout, record: acad.BlockRecord): Layout {
  const block = reader.blockOf(record)
  const windows = windowsOf(record).filter(isOpen)
  const unit = ((layout.paperUnits === 0 ? INCH : 1) * layout.numeratorScale) / layout.denominatorScale || 1
  const isFirst = windows.every((window) => isFirstWindow(window, layout, unit))
  return {
    block,
    windows: windows.map((window) => reader.readWindow(window)),
    paper: paperOf(layout, unit),
    unit,
    inks: inksOf(layout.styleSheet),
    isAsMade: windows.length < 2 && isFirst && block.things.length === 0,
    hasPrinter: hasPrinter(layout.systemPrinterName),
  }
}

export function readDrawing(bytes: Uint8Array): Drawing {
  const settings = Object.assign(new acad.DwgReaderConfiguration(), {
    keepUnknownEntities: true,
    ignoreProxyGraphics: false,
  })
  const document = acad.DwgReader.readFromStreamWithConfig(bytes.slice().buffer, settings)
  const reader = new DrawingReader(document)
  const { header, modelSpace } = document
  const layouts = [...(document.layouts ?? [])].sort((a, b) => a.tabOrder - b.tabOrder)
  const view = document.vPorts?.tryGetValue(acad.VPort.defaultName)
  return {
    model: modelSpace ? reader.blockOf(modelSpace) : { things: [] },
    sight: view && isAtAngle(view.direction) ? sightFrom(view.direction, view.twistAngle) : undefined,
    inks: inksOf(layouts.find(({ associatedBlock }) => associatedBlock === modelSpace)?.styleSheet ?? ''),
    layouts: layouts.flatMap((layout) => {
      const record = layout.associatedBlock
      return record && record !== modelSpace ? readLayout(reader, layout, record) : []
    }),
    dashScale: header?.lineTypeScale || 1,
    hasEqualDashes: Number(header?.paperSpaceLineTypeScaling) !== 0,
    pointLook: header?.pointDisplayMode ?? 0,
    pointSize: header?.pointDisplaySize ?? 0,
    unit: header?.insUnits ?? 0,
    isMetric: header?.measurementUnits !== 0,
    undrawn: reader.undrawn,
  }
}
