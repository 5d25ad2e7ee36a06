// Small drawings for tests and benchmarks, written as CAD programs do it

import * as acad from '@node-projects/acad-ts'
import { utils, write } from 'cfb'

export type Place = readonly [x: number, y: number]
/** Bulges are the tangents of a quarter of the arcs' angles. */
type Corner = readonly [...Place, bulge?: number]

export const space = ([x, y]: Place) => new acad.XYZ(x, y, 0)

export const line = (from: Place, to: Place): acad.Entity => new acad.Line(space(from), space(to))

/** A line that stands upright */
export const mast = ([x, y]: Place, height: number): acad.Entity =>
  new acad.Line(new acad.XYZ(x, y, 0), new acad.XYZ(x, y, height))

export const circle = (centre: Place, radius: number): acad.Entity => new acad.Circle(space(centre), radius)

/** "breadth" is that of all of it. */
export function polyline(corners: readonly Corner[], { isClosed = true, breadth = 0 } = {}): acad.Entity {
  const entity = new acad.LwPolyline(corners.map(([x, y]) => new acad.XY(x, y)))
  for (const [index, vertex] of entity.vertices.entries()) vertex.bulge = corners[index]?.[2] ?? 0
  return Object.assign(entity, { isClosed, constantWidth: breadth })
}

export const rectangle = (left: number, bottom: number, right: number, top: number): acad.Entity =>
  polyline([
    [left, bottom],
    [right, bottom],
    [right, top],
    [left, top],
  ])

/** With what is written on it */
export function dimension(from: Place, to: Place, words: string): acad.Entity {
  const entity = Object.assign(new acad.DimensionAligned(space(from), space(to)), { text: words })
  entity.updateBlock()
  return entity
}

export const text = (words: string, at: Place, height = 5): acad.Entity =>
  Object.assign(new acad.TextEntity(words), { insertPoint: space(at), height })

/** Hangs on its upper left corner. */
export const paragraphs = (words: string, at: Place, { height = 5, breadth = 0 } = {}): acad.Entity =>
  Object.assign(new acad.MText(words), { insertPoint: space(at), height, rectangleWidth: breadth })

/** Rings within others are holes. The first one is the outer one, and the second one lies right inside of it. */
export function filling(...rings: readonly (readonly Corner[])[]): acad.Entity {
  const hatch = Object.assign(new acad.Hatch(), { isSolid: true, pattern: acad.HatchPattern.solid })
  for (const [index, ring] of rings.entries()) {
    const vertices = ring.map(([x, y, bulge = 0]) => new acad.XYZ(x, y, bulge))
    const border = Object.assign(new acad.HatchBoundaryPathPolyline(), { vertices, isClosed: true })
    hatch.paths.push(Object.assign(new acad.HatchBoundaryPath([border]), { flags: [1, 16][index] ?? 0 }))
  }
  return hatch
}

/** Its parts stand behind "%%v" each. */
export const tolerance = (parts: string, at: Place): acad.Entity =>
  Object.assign(new acad.Tolerance(), { text: parts, insertionPoint: space(at), direction: acad.XYZ.axisX })

/** As programs embed a picture that somebody has pasted. Each row of it has its pixels from the left, in colours such as 0xff0000. */
export function picture([left, bottom]: Place, size: number, rows: readonly (readonly number[])[]): acad.Entity {
  const width = rows[0]?.length ?? 0
  const file = Buffer.alloc(54 + width * rows.length * 4)
  file.write('BM')
  file.writeUInt32LE(54, 10)
  file.writeUInt32LE(40, 14)
  file.writeInt32LE(width, 18)
  file.writeInt32LE(rows.length, 22)
  file.writeUInt16LE(32, 28)
  for (const [index, color] of rows.toReversed().flat().entries()) file.writeUInt32LE(color, 54 + index * 4)
  const object = utils.cfb_new()
  utils.cfb_add(object, 'CONTENTS', file)
  const header = Buffer.alloc(128)
  const [right, top] = [left + size, bottom + size]
  for (const [index, side] of [left, top, 0, right, top, 0, right, bottom, 0, left, bottom, 0].entries())
    header.writeDoubleLE(side, 2 + index * 8)
  const binaryData = Buffer.concat([header, write(object, { type: 'buffer' })])
  return Object.assign(new acad.Ole2Frame(), { binaryData })
}

export interface SampleLayer {
  readonly name: string
  /** Its number, or red, green and blue */
  readonly color?: number | readonly [number, number, number]
  readonly isOn?: boolean
  readonly isFrozen?: boolean
  readonly isPlotted?: boolean
}

/** A sheet of A4 on its side, with a window that shows the model so many times smaller */
export interface SampleSheet {
  readonly entities: readonly acad.Entity[]
  /** In the middle of the window, which is 200 mm wide and 150 mm high */
  readonly centre: Place
  readonly scale: number
  /** The window shows what is added next, and nothing else. */
  readonly isOfView?: boolean
  readonly isFromFront?: boolean
  /** The window stands before that of the sheet itself, as some programs write it. */
  readonly isFirst?: boolean
}

export class SampleDrawing {
  private readonly document: acad.CadDocument

  constructor(version: keyof typeof acad.ACadVersion = 'AC1032') {
    this.document = new acad.CadDocument(acad.ACadVersion[version], true)
    this.document.updateCollections(true, true)
    for (const { layout } of [this.model, this.paper]) if (layout) this.document.layouts?.add(layout)
  }

  private get model(): acad.BlockRecord {
    return this.document.modelSpace as acad.BlockRecord
  }

  private get paper(): acad.BlockRecord {
    return this.document.paperSpace as acad.BlockRecord
  }

  add(entities: readonly acad.Entity[], on?: SampleLayer): this {
    if (on) {
      const layer = new acad.Layer(on.name)
      if (on.isFrozen) layer.layerFlags |= 1
      const { color = 7 } = on
      // The writer takes red for blue.
      layer.color = typeof color === 'number' ? new acad.Color(color) : new acad.Color(color[2], color[1], color[0])
      Object.assign(layer, { isOn: on.isOn ?? true, plotFlag: on.isPlotted ?? true })
      this.document.layers?.add(layer)
      for (const entity of entities) entity.layer = layer
    }
    for (const entity of entities) this.model.entities.add(entity)
    return this
  }

  /** A hatch without lines, but with a colour behind them, which programs note beside it */
  addGround(hatch: acad.Entity, color: number): this {
    this.add([Object.assign(hatch, { isSolid: false, pattern: new acad.HatchPattern('ANSI31') })])
    const note = new acad.ExtendedDataInteger32((0xc3000000 | color) >> 0)
    hatch.extendedData.addByName('HATCHBACKGROUNDCOLOR', new acad.ExtendedData([note]))
    return this
  }

  /** The same several times, each turned and made larger */
  insert(entities: readonly acad.Entity[], places: readonly { at: Place; turn?: number; scale?: number }[]): this {
    const block = new acad.BlockRecord('Block')
    this.document.blockRecords?.add(block)
    for (const entity of entities) block.entities.add(entity)
    for (const { at, turn = 0, scale = 1 } of places) {
      const insert = Object.assign(new acad.Insert(block), { insertPoint: space(at), rotation: turn })
      this.add([Object.assign(insert, { xScale: scale, yScale: scale })])
    }
    return this
  }

  layOut({ entities, centre, scale, isOfView = false, isFromFront = false, isFirst = false }: SampleSheet): this {
    const { layout } = this.paper
    if (!layout) return this
    for (const entity of entities) this.paper.entities.add(entity)
    Object.assign(layout, {
      ...{ paperWidth: 210, paperHeight: 297, paperRotation: 1, paperUnits: 1, plotType: 5 },
      ...{ scaledFit: 16, standardScale: 1, flags: 688 },
      // As programs write it that know no such setting: it mustn't cost the sheet.
      shadePlotDPI: 0,
    })
    // The writer asks twice for the first corner, and never for the second one.
    const corners = [new acad.XY(0, 0), new acad.XY(297, 210)]
    let asked = 0
    Object.defineProperty(layout, 'minLimits', { configurable: true, get: () => corners[asked++ % 2] })
    layout.updatePaperViewport()
    const window = Object.assign(new acad.Viewport(), {
      ...{ center: space([148, 105]), width: 200, height: 150 },
      ...{ viewCenter: new acad.XY(...centre), viewHeight: 150 * scale, isInvisible: isOfView },
      viewDirection: isFromFront ? new acad.XYZ(0, -1, 0) : acad.XYZ.axisZ,
    })
    layout.addViewport(window)
    const sheet = layout.paperViewport
    if (isFirst && sheet) {
      this.paper.entities.remove(sheet)
      const { x, y } = sheet.center
      this.paper.entities.add(Object.assign(sheet, { viewCenter: new acad.XY(x, y), viewHeight: sheet.height }))
    }
    for (const viewport of layout.viewports ?? []) viewport.ambientLightColor = new acad.Color(250)
    return this
  }

  /** From where the model was seen when it was saved */
  seeFrom([x, y, z]: readonly [x: number, y: number, z: number]): this {
    const view = this.document.vPorts?.tryGetValue(acad.VPort.defaultName)
    if (view) view.direction = new acad.XYZ(x, y, z)
    return this
  }

  /** Names the file with the pens for a plot of the model. */
  plotWith(penTable: string): this {
    if (this.model.layout) this.model.layout.styleSheet = penTable
    return this
  }

  toBytes(): Uint8Array {
    return new Uint8Array(acad.DwgWriter.writeToBuffer(this.document))
  }
}
