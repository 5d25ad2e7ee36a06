// Makes records of a drawing. Only in this folder is the library known that reads the file.

import * as acad from '@node-projects/acad-ts'
import {
  composeMatrices,
  invertMatrix,
  type Matrix2D,
  matrixTranslation,
  rotationMatrix,
  scaleMatrix,
  transformPoint,
  translationMatrix,
} from '@/core/geometry/matrices'
import { type PathCommand, pointsToPath, rectToPath, transformPathRaw } from '@/core/geometry/path-commands'
import { addPoints, pointDistance, scalePoint, subtractPoints } from '@/core/geometry/points'
import { rectFromCentre } from '@/core/geometry/rectangles'
import { inksOf } from '../colours'
import { FROM_ABOVE, planeMatrix, type Sight, type SpacePoint } from '../curves'
import { isShown } from '../reach'
import type { Block, Drawing, Insert, Layer, Layout, Look, Shape, Thing, Window } from '../records'
import { readEdges } from './bodies'
import { readHatches } from './hatches'
import { leaderShapes } from './leaders'
import {
  readCircle,
  readEllipse,
  readEndless,
  readLwPolyline,
  readMultiLine,
  readPolyline,
  readSpline,
  readWritten,
  strokes,
} from './lines'
import { INCH, isHelping, readColor, readDashes, readLayer, readOpacity, readWidth } from './looks'
import { hasPrinter, isFirstWindow, paperOf } from './named-papers'
import { nameOfFile, pictureOutline, readForeign, readUnderlay, rectToPoints } from './pictures'
import { readSavedPicture } from './saved-pictures'
import { readFace, readFaces, readMesh, readNet, readSolid } from './surfaces'
import { readAttribute, readDefinition, readLeaderText, readLine, readParagraphs, readTolerance, turned } from './texts'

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
