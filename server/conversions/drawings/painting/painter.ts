// Draws things as they are plotted: each in the colour, width and pattern that it has by itself, or takes from its layer or
// from the insert of its block.

import {
  composeMatrices,
  IDENTITY_MATRIX,
  type Matrix2D,
  matrixScale,
  transformPoint,
  transformXY,
} from '@/core/geometry/matrices'
import { type Path, pointsToPath, rectToPath } from '@/core/geometry/path-commands'
import { type Point, pointDistance, scalePoint } from '@/core/geometry/points'
import { pathToPoints, pointInPolygons } from '@/core/geometry/polygons'
import {
  type EdgeRect,
  inflateRect,
  intersectRects,
  makeRect,
  rectCenter,
  rectHeight,
  rectsOverlap,
  rectWidth,
  squareAroundPoint,
  transformRect,
} from '@/core/geometry/rectangles'
import { parseHexColor, perceivedBrightness } from '@/core/values/colors'
import { colorOf, greyOf, INDEX_COLORS } from '../colours'
import { circleArc } from '../curves'
import type { Letters } from '../lettering/letters'
import type { LaidText } from '../lettering/texts'
import { fontOf } from '../lettering/typefaces'
import { isShown, isSomething, LAYER_OF_INSERT, type Reaches, reachOfPath } from '../reach'
import type { Color, Dashes, Drawing, Inks, Layer, Look, Thing, Window } from '../records'
import { hatchStrokes, ringsOf } from './hatches'
import { type Pen, POINTS_PER_MM, type Stroke } from './pen'

type ThingOf<Kind extends Thing['kind']> = Extract<Thing, { kind: Kind }>

/** What a thing may take from around it */
interface Surroundings {
  readonly layer?: Layer
  readonly color: Color
  readonly width: number
  readonly dashes: Dashes
  readonly frozen: ReadonlySet<Layer>
  /** On the page: nothing else is written. */
  readonly seen: EdgeRect
  /** How long a drawing's unit is in patterns of lines, in points */
  readonly dashScale: number
  readonly inks: Inks
  readonly depth: number
  /** Where a unit of height leads to on the page */
  readonly lift: Point
}

interface ResolvedLook {
  readonly layer: Layer
  readonly color: Color
  readonly width: number
  readonly dashes: Dashes
}

const NOWHERE: Point = { x: 0, y: 0 }

/** Of blocks that are seen from the side, many edges lie on each other. */
const isOnEdge = ([a, b, c, d]: Matrix2D): boolean => Math.abs(a * d - b * c) < 1e-6 * (a * a + b * b + c * c + d * d)

const liftedBy = (lift: Point, matrix: Matrix2D): Point =>
  lift.x === 0 && lift.y === 0 ? NOWHERE : scalePoint(lift, matrixScale(matrix))

function resolveLook(look: Look, around: Surroundings): ResolvedLook {
  const layer = look.layer.name === LAYER_OF_INSERT && around.layer ? around.layer : look.layer
  const resolve = <T>(own: T | 'layer' | 'block', ofLayer: T, ofInsert: T): T =>
    own === 'layer' ? ofLayer : own === 'block' ? ofInsert : own
  return {
    layer,
    color: resolve(look.color, layer.color, around.color),
    width: resolve(look.width, layer.width, around.width),
    dashes: resolve(look.dashes, layer.dashes, around.dashes),
  }
}

/** In millimetres: thinner lines vanish on screens. */
const THINNEST = 0.09
/** In points: shorter patterns look like lines without gaps. */
const SHORTEST_PATTERN = 0.7
/** Blocks in blocks: more are damage. */
const DEEPEST = 24

/** Drawings are made on dark screens: on paper, white becomes black, and yellow as dark as reading needs. */
function onPaper(color: string): string {
  const channels = parseHexColor(color)
  if (Math.min(...channels) > 0.83) return '#000000'
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => channel * 255 * 0.8)
  return perceivedBrightness(channels) > 0.85 ? colorOf(red, green, blue) : color
}

/** This pale blue stands for white in drawings that were begun with a template for bodies. */
const WHITE_OF_TEMPLATE = '#c2ced6'

const isDark = (color: string) => perceivedBrightness(parseHexColor(color)) < 0.6

/** Of points, where the drawing leaves it open, in points */
const POINT_SIZE = 4

const MISSING_COLOR = '#808080'
const MISSING_FONT = fontOf('')
/** In points */
const LARGEST_NAME = 10
const NAME_MARGIN = 2

export class Painter {
  /** Pale letters are seen on them, and nowhere else on paper. */
  private readonly darkAreas: Point[][] = []

  constructor(
    private readonly pen: Pen,
    private readonly drawing: Drawing,
    private readonly reaches: Reaches,
    private readonly letters: Letters,
  ) {}

  /** Things that stand on the page itself. The matrix leads there. */
  draw(things: readonly Thing[], matrix: Matrix2D, seen: EdgeRect, inks: Inks): void {
    const dashScale = this.drawing.dashScale * matrixScale(matrix)
    this.drawAll(things, matrix, this.surroundings({ seen, dashScale, inks }))
  }

  drawWindow(
    { look, model, hasFrame, outline, view, lift, frozen }: Window,
    toPage: Matrix2D,
    page: EdgeRect,
    inks: Inks,
  ): void {
    const frame = transformRect(reachOfPath(outline), toPage)
    const seen = intersectRects(frame, page)
    const { dashScale, hasEqualDashes } = this.drawing
    const matrix = composeMatrices(view, toPage)
    const around = this.surroundings({
      ...{ frozen, inks },
      lift: liftedBy(lift, toPage),
      seen: seen ?? page,
      dashScale: dashScale * matrixScale(hasEqualDashes ? toPage : matrix),
    })
    if (seen) this.pen.clipped(outline, toPage, () => this.drawAll(model.things, matrix, around))
    if (!hasFrame) return
    const own = resolveLook(look, around)
    this.pen.lieOn(own.layer)
    this.pen.stroke(outline, toPage, this.strokeOf(own, look, around))
  }

  private surroundings(own: Pick<Surroundings, 'seen' | 'dashScale' | 'inks'> & Partial<Surroundings>): Surroundings {
    return { color: 7, width: 0.25, dashes: [], frozen: new Set(), depth: 0, lift: NOWHERE, ...own }
  }

  private drawAll(things: readonly Thing[], matrix: Matrix2D, around: Surroundings): void {
    for (const thing of things) {
      const reach = this.reaches.of(thing)
      // What is high is seen elsewhere than its ground.
      const isHigh = around.lift !== NOWHERE && (thing.kind === 'insert' || 'seenFrom' in thing || 'placeFrom' in thing)
      const isAnywhere = thing.kind === 'endless' || isHigh
      if (!isAnywhere && !(isSomething(reach) && rectsOverlap(transformRect(reach, matrix), around.seen))) continue
      const look = resolveLook(thing, around)
      const isHidden = look.layer.isFrozen || around.frozen.has(look.layer)
      // What an insert shows lies on layers of its own.
      if (isHidden || !(thing.kind === 'insert' || isShown(look.layer))) continue
      if (thing.kind !== 'insert') this.pen.lieOn(look.layer)
      this.drawThing(thing, matrix, look, around)
    }
  }

  private drawThing(thing: Thing, matrix: Matrix2D, look: ResolvedLook, around: Surroundings): void {
    switch (thing.kind) {
      case 'stroke':
      case 'body': {
        const stroke = this.strokeOf(look, thing, around, this.inkAt(thing.path, matrix, look, around))
        const breadth = thing.kind === 'stroke' ? (thing.breadth ?? 0) * matrixScale(matrix) : 0
        const own = breadth > stroke.width ? { ...stroke, width: breadth, isCut: true } : stroke
        const isFromAbove = around.lift === NOWHERE && !isOnEdge(matrix)
        if (isFromAbove || !thing.seenFrom) this.pen.stroke(thing.path, matrix, own)
        else this.pen.stroke(thing.seenFrom({ matrix, lift: around.lift }), IDENTITY_MATRIX, own)
        return
      }
      case 'area':
        this.fill([thing.path], matrix, this.toFilling(look.color, around), thing.opacity)
        return
      case 'cover':
        this.pen.fill([thing.path], matrix, '#ffffff')
        return
      case 'picture':
        this.pen.paint(thing.picture, composeMatrices(thing.place, matrix))
        return
      case 'missing':
        this.drawMissing(thing, matrix)
        return
      case 'point':
        this.drawPoint(thing.at, matrix, this.strokeOf(look, thing, around))
        return
      case 'endless':
        this.drawEndless(thing, matrix, look, around)
        return
      case 'line':
      case 'paragraphs':
        this.drawText(thing, matrix, look, around)
        return
      case 'hatching':
        this.drawHatching(thing, matrix, look, around)
        return
      case 'insert':
        this.drawInsert(thing, matrix, look, around)
    }
  }

  // ---- colours and lines ----

  private toInk(color: Color, { inks }: Surroundings): string {
    if (typeof color === 'string') return color === WHITE_OF_TEMPLATE ? '#000000' : color
    return inks === 'own' ? (INDEX_COLORS[color] ?? '#000000') : '#000000'
  }

  private toFilling(color: Color, around: Surroundings): string {
    const ink = this.toInk(color, around)
    return around.inks === 'grey' && typeof color === 'number' ? greyOf(INDEX_COLORS[color] ?? ink) : ink
  }

  /** Of lines and letters: on the dark screens of these programs, pale ones are seen everywhere. */
  private inkAt(path: Path, matrix: Matrix2D, { color }: ResolvedLook, around: Surroundings): string {
    const ink = this.toInk(color, around)
    const [start] = path
    const seen = onPaper(ink)
    if (seen === ink || start?.type !== 'M') return ink
    return pointInPolygons(this.darkAreas, transformPoint(start, matrix)) ? ink : seen
  }

  private fill(paths: readonly Path[], matrix: Matrix2D, color: string, opacity: number): void {
    this.pen.fill(paths, matrix, color, opacity)
    if (!isDark(color) || opacity < 0.5) return
    for (const path of paths) this.darkAreas.push(pathToPoints(path).map((point) => transformPoint(point, matrix)))
  }

  private strokeOf(look: ResolvedLook, { dashScale, opacity }: Look, around: Surroundings, color?: string): Stroke {
    const dashes = look.dashes.map((dash) => dash * dashScale * around.dashScale)
    const period = dashes.reduce((sum, dash) => sum + Math.abs(dash), 0)
    return {
      color: color ?? this.toInk(look.color, around),
      opacity,
      width: Math.max(look.width, THINNEST) * POINTS_PER_MM,
      dashes: period > SHORTEST_PATTERN ? toPattern(dashes) : [],
    }
  }

  // ---- the kinds ----

  private drawPoint(at: Point, matrix: Matrix2D, stroke: Stroke): void {
    const { pointLook, pointSize } = this.drawing
    const centre = transformPoint(at, matrix)
    const half = pointSize > 0 ? (pointSize * matrixScale(matrix)) / 2 : POINT_SIZE / 2
    const line = (...points: Point[]) => this.pen.stroke(pointsToPath(points), IDENTITY_MATRIX, stroke)
    const corner = (x: number, y: number) => ({ x: centre.x + x * half, y: centre.y + y * half })
    const shape = pointLook & 7
    if (shape === 0) line(centre, centre)
    if (shape === 2) for (const side of [corner(1, 0), corner(0, 1)]) line(mirrored(side, centre), side)
    if (shape === 3) for (const side of [corner(1, 1), corner(1, -1)]) line(mirrored(side, centre), side)
    if (shape === 4) line(centre, corner(0, 1))
    if (pointLook & 32) this.pen.stroke(circleArc(centre, half), IDENTITY_MATRIX, stroke)
    if (pointLook & 64) this.pen.stroke(rectToPath(squareAroundPoint(centre, 2 * half)), IDENTITY_MATRIX, stroke)
  }

  private drawEndless(
    { from, direction, isHalf, ...look }: ThingOf<'endless'>,
    matrix: Matrix2D,
    own: ResolvedLook,
    around: Surroundings,
  ) {
    const { seen } = around
    const start = transformPoint(from, matrix)
    const towards = transformXY(from.x + direction.x, from.y + direction.y, matrix)
    const length = pointDistance(start, towards)
    if (!(length > 0)) return
    // Farther than any corner of the page
    const reach = pointDistance(start, rectCenter(seen)) + rectWidth(seen) + rectHeight(seen)
    const end = (side: number) => ({
      x: start.x + ((towards.x - start.x) / length) * reach * side,
      y: start.y + ((towards.y - start.y) / length) * reach * side,
    })
    const path = pointsToPath([isHalf ? start : end(-1), end(1)])
    this.pen.clipped(rectToPath(seen), IDENTITY_MATRIX, () => {
      this.pen.lieOn(own.layer)
      this.pen.stroke(path, IDENTITY_MATRIX, this.strokeOf(own, look as Look, around))
    })
  }

  private drawText(thing: ThingOf<'line' | 'paragraphs'>, matrix: Matrix2D, look: ResolvedLook, around: Surroundings) {
    const laid = this.reaches.layOut(thing)
    const place = composeMatrices(thing.place, matrix)
    const { left, bottom, right, top } = laid
    if (thing.kind === 'paragraphs' && thing.ground) {
      const { color, margin } = thing.ground
      const box = makeRect(left - margin, bottom - margin, right + margin, top + margin)
      this.pen.fill([rectToPath(box)], place, this.toFilling(color, around))
    }
    if (thing.kind === 'paragraphs' && thing.frame) {
      const frame = inflateRect(makeRect(left, bottom, right, top), thing.frame)
      // A text's own width is that of its letters.
      this.pen.stroke(rectToPath(frame), place, this.strokeOf({ ...look, width: look.layer.width }, thing, around))
    }
    const middle = pointsToPath([{ x: (left + right) / 2, y: (bottom + top) / 2 }])
    this.writeText(laid, place, (color) => this.inkAt(middle, place, { ...look, color: color ?? look.color }, around))
  }

  private writeText({ letters, rules }: LaidText, place: Matrix2D, inkOf: (color?: Color) => string): void {
    for (const { run, x, y, size, stretch, slant, color } of letters) {
      if (!run.text.trim()) continue
      const own: Matrix2D = [size * stretch, 0, size * Math.tan(slant), size, x, y]
      this.pen.write(run, composeMatrices(own, place), inkOf(color))
    }
    for (const { x, y, length, size } of rules) {
      const line = pointsToPath([
        { x, y },
        { x: x + length, y },
      ])
      const width = (size * matrixScale(place)) / 15
      this.pen.stroke(line, place, { color: inkOf(), opacity: 1, width, dashes: [], isCut: true })
    }
  }

  private drawHatching(thing: ThingOf<'hatching'>, matrix: Matrix2D, look: ResolvedLook, around: Surroundings): void {
    const { lift } = around
    const place = lift === NOWHERE ? composeMatrices(thing.place, matrix) : thing.placeFrom({ matrix, lift })
    const paths = ringsOf(thing)
    const ink = this.toInk(look.color, around)
    if (thing.isFilled) {
      const colors = thing.colors.map((color) => this.toFilling(color, around))
      const filling = colors.length > 0 ? mixColors(colors) : this.toFilling(look.color, around)
      this.fill(paths, place, filling, thing.opacity)
      return
    }
    const rings = paths.map(pathToPoints)
    const stroke = { ...this.strokeOf({ ...look, dashes: [] }, thing, around), color: onPaper(ink) }
    const scale = matrixScale(place)
    for (const line of thing.lines) {
      const strokes = hatchStrokes(line, rings, place, around.seen)
      if (!strokes) {
        this.fill(paths, place, ink, thing.opacity)
        return
      }
      for (const { path, dashes, phase } of strokes) {
        const pattern = toPattern(dashes.map((dash) => dash * scale))
        this.pen.stroke(path, place, { ...stroke, dashes: pattern, phase: phase * scale })
      }
    }
  }

  private drawInsert(thing: ThingOf<'insert'>, matrix: Matrix2D, look: ResolvedLook, around: Surroundings): void {
    if (around.depth > DEEPEST) return
    for (const place of thing.places) {
      const lift = liftedBy(around.lift, place)
      const inner = { ...around, ...look, lift, depth: around.depth + 1 }
      const toPage = composeMatrices(place, matrix)
      const { outline } = thing
      if (!outline) this.drawAll(thing.block.things, toPage, inner)
      else {
        const seen = intersectRects(around.seen, transformRect(reachOfPath(outline), toPage))
        if (seen) this.pen.clipped(outline, toPage, () => this.drawAll(thing.block.things, toPage, { ...inner, seen }))
      }
    }
    this.drawAll(thing.texts, matrix, { ...around, ...look })
  }

  /** A frame with its name, as large as it is, where that is known */
  private drawMissing({ path, name }: ThingOf<'missing'>, matrix: Matrix2D): void {
    const place = transformRect(reachOfPath(path), matrix)
    const isPoint = path.length < 3
    const runs = this.letters.runs(name, MISSING_FONT)
    const natural = runs.reduce((sum, { width }) => sum + width, 0)
    const room = (rectWidth(place) - 2 * NAME_MARGIN) / natural
    const size = isPoint ? LARGEST_NAME : Math.min(LARGEST_NAME, room, rectHeight(place) / 2)
    const { x, y } = rectCenter(place)
    const [width, height] = [natural * size + 2 * NAME_MARGIN, size + 2 * NAME_MARGIN]
    const frame = isPoint ? rectToPath(makeRect(x - width / 2, y - height / 2, x + width / 2, y + height / 2)) : path
    const stroke = { color: MISSING_COLOR, opacity: 1, width: 0.5, dashes: [] }
    this.pen.stroke(frame, isPoint ? IDENTITY_MATRIX : matrix, stroke)
    if (!(size > 0)) return
    let pen = x - (natural * size) / 2
    for (const run of runs) {
      this.pen.write(run, [size, 0, 0, size, pen, y - size / 3], MISSING_COLOR)
      pen += run.width * size
    }
  }
}

const mirrored = ({ x, y }: Point, centre: Point): Point => ({ x: 2 * centre.x - x, y: 2 * centre.y - y })

/** Strokes and gaps in turn, as PDF files have them, where drawings tell gaps by their sign */
function toPattern(dashes: Dashes): number[] {
  const pattern: number[] = []
  for (const dash of dashes) {
    const isGap = dash < 0
    if (pattern.length % 2 === (isGap ? 1 : 0)) pattern.push(Math.abs(dash))
    else if (pattern.length === 0) pattern.push(0, Math.abs(dash))
    else pattern[pattern.length - 1] = (pattern.at(-1) ?? 0) + Math.abs(dash)
  }
  if (pattern.length % 2) pattern.push(0)
  return pattern.some((length, index) => index % 2 === 1 && length > 0) ? pattern : []
}

function mixColors(colors: readonly string[]): string {
  const channels = colors.map(parseHexColor)
  const mean = (at: number) => channels.reduce((sum, color) => sum + (color[at] ?? 0), 0) / channels.length
  return colorOf(mean(0) * 255, mean(1) * 255, mean(2) * 255)
}
