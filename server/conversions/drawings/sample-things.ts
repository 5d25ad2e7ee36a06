// Things for sample drawings, each with something that plotters must know

import * as acad from '@node-projects/acad-ts'
import { type Place, space } from './sample-drawing'

// ---- looks ----

/** With a line of 2 mm */
export const broad = (entity: acad.Entity): acad.Entity => Object.assign(entity, { lineWeight: 200 })

/** With strokes and gaps of such a length */
export function dashed(entity: acad.Entity, length: number): acad.Entity {
  const lineType = new acad.LineType('Dashed')
  for (const part of [length, -length]) lineType.addSegment(Object.assign(new acad.LineTypeSegment(), { length: part }))
  return Object.assign(entity, { lineType })
}

/** In the colour of the insert through which it is seen */
export const ofInsert = (entity: acad.Entity): acad.Entity => Object.assign(entity, { color: new acad.Color(0) })

/** Seen from behind: what lies right is left. */
export const mirrored = (entity: acad.Entity): acad.Entity => Object.assign(entity, { normal: new acad.XYZ(0, 0, -1) })

// ---- shapes ----

export const ellipse = (centre: Place, width: number, height: number): acad.Entity =>
  Object.assign(new acad.Ellipse(), {
    ...{ center: space(centre), majorAxisEndPoint: space([width, 0]), radiusRatio: height / width },
    endParameter: 2 * Math.PI,
  })

/** From the first point to the last one */
export const spline = (...points: readonly [Place, Place, Place, Place]): acad.Entity =>
  Object.assign(new acad.Spline(), { degree: 3, knots: [0, 0, 0, 0, 1, 1, 1, 1], controlPoints: points.map(space) })

/** A square that hides what lies below it */
export const cover = ([left, bottom]: Place, side: number): acad.Entity =>
  Object.assign(new acad.Wipeout(), {
    ...{ insertPoint: space([left, bottom]), uVector: space([side, 0]), vVector: space([0, side]) },
    size: new acad.XY(1, 1),
    clipBoundaryVertices: [new acad.XY(-0.5, -0.5), new acad.XY(0.5, 0.5)],
  })

/** A square of lines along x, so far apart, each with strokes and gaps of such a length */
export function hatching([left, bottom]: Place, side: number, distance: number, dash: number): acad.Entity {
  const pattern = new acad.HatchPattern('Lines')
  const offset = new acad.XY(0, distance)
  pattern.lines.push(Object.assign(new acad.HatchPatternLine(), { offset, dashLengths: [dash, -dash] }))
  const [right, top] = [left + side, bottom + side]
  const corners = [
    [left, bottom],
    [right, bottom],
    [right, top],
    [left, top],
  ] as const
  const border = Object.assign(new acad.HatchBoundaryPathPolyline(), { vertices: corners.map(space), isClosed: true })
  const hatch = Object.assign(new acad.Hatch(), { isSolid: false, pattern })
  hatch.paths.push(new acad.HatchBoundaryPath([border]))
  return hatch
}

/** Of the usual style, by a program that doesn't tell the outer border from the others */
export function unsorted(hatch: acad.Entity): acad.Entity {
  if (hatch instanceof acad.Hatch) for (const path of hatch.paths) path.flags = 0
  return Object.assign(hatch, { style: 1 })
}

/** From the tip of its arrow on, which is so long */
export function leader(places: readonly Place[], arrowSize: number): acad.Entity {
  const style = Object.assign(new acad.DimensionStyle('Large'), { arrowSize })
  return Object.assign(new acad.Leader(), { vertices: places.map(space), arrowHeadEnabled: true, style })
}

/** What stands in a block of its own, turned about a point of it and in a colour */
export function inserted(
  entities: readonly acad.Entity[],
  at: Place,
  { base = [0, 0] as Place, turn = 0, color = 256 },
) {
  const block = new acad.BlockRecord('Things')
  for (const entity of entities) block.entities.add(entity)
  if (block.blockEntity) block.blockEntity.basePoint = space(base)
  const insert = Object.assign(new acad.Insert(block), { insertPoint: space(at), rotation: turn })
  return Object.assign(insert, { color: new acad.Color(color) })
}

// ---- texts ----

/** As wide as the way to its right end, on which it hangs */
export const textUpTo = (words: string, from: Place, to: Place): acad.Entity =>
  Object.assign(new acad.TextEntity(words), {
    ...{ insertPoint: space(from), alignmentPoint: space(to), horizontalAlignment: 2, height: 5 },
  })

/** Hangs on one of nine points, row by row from its upper left corner on. */
export const hangingOn = (point: number, entity: acad.Entity): acad.Entity =>
  Object.assign(entity, { attachmentPoint: point })

/** In two of them, side by side */
export const inColumns = (entity: acad.Entity, { width = 0, gap = 0, height = 0 }): acad.Entity =>
  Object.assign(entity, {
    columnData: Object.assign(new acad.TextColumnData(), { columnType: 1, columnCount: 2, width, gutter: gap }),
    ...{ rectangleWidth: 2 * width + gap, rectangleHeight: height },
  })

// ---- where things stand already ----

/** Over all others, whenever it was drawn */
export function bringToFront(entity: acad.Entity): void {
  entity.document?.modelSpace?.createSortEntitiesTable().add(entity, Number.MAX_SAFE_INTEGER)
}

/** How the sheet on which something lies shows the model: turned, and without a layer */
export function changeWindow({ document }: acad.Entity, { turn = 0, hidden = '' }): void {
  const window = [...(document?.paperSpace?.layout?.viewports ?? [])].at(-1)
  const frozenLayers = [...(document?.layers ?? [])].filter(({ name }) => name === hidden)
  Object.assign(window ?? {}, { twistAngle: turn, frozenLayers })
}
