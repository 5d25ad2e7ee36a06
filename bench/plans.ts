// Plans to be clicked on and measured: an A1 sheet at 1:100, in points.
import type { Point } from '@/core/geometry/points'

export const [WIDTH, HEIGHT] = [2384, 1684]
/**
 * A millimetre on paper is 2.83 points. At 1:100 a metre takes 10 of them, so METER is about 28.35
 * points.
 */
export const MM = 72 / 25.4
/** On the sheet */
const METER = 10 * MM

export type Line = readonly [x1: number, y1: number, x2: number, y2: number]

export interface Drawing {
  readonly lines: readonly Line[]
  /** What people measure to */
  readonly corners: readonly Point[]
}

type Length = readonly [from: Point, to: Point]

/**
 * The functions in lengths share one random generator with the drawing, so a place depends on the
 * calls made before it: the same calls in the same order give the same places.
 */
export interface MeasuredDrawing {
  readonly lines: readonly Line[]
  /** What people measure there; each call chooses another place. */
  readonly lengths: Readonly<Record<string, () => Length>>
}

/** The same numbers in each run */
export function createRandom(seed: number) {
  // The seed must not be 0 or a multiple of the modulus, or the state would stay 0. Otherwise
  // results lie strictly between 0 and 1, and the products stay small enough to be exact. Small
  // seeds start near 0: seed 7 gives 117,649 / 2,147,483,647, about 0.00005.
  let state = seed
  return () => {
    state = (state * 16_807) % 2_147_483_647
    return state / 2_147_483_647
  }
}

const boxLines = (left: number, bottom: number, right: number, top: number): Line[] => [
  [left, bottom, right, bottom],
  [right, bottom, right, top],
  [right, top, left, top],
  [left, top, left, bottom],
]

/** Lines at 45 degrees, as walls are filled */
function hatchLines(left: number, bottom: number, right: number, top: number, distance: number): Line[] {
  const lines: Line[] = []
  // Each line would start on the bottom edge at x = start. Beginning one box height further left
  // catches those that enter through the left side, and the root of 2 turns the distance between
  // lines into a step along the edge. The distance must be above 0, or the loop would not end.
  for (let start = left - (top - bottom); start < right; start += distance * Math.SQRT2) {
    // Cuts the line to the box; y follows from x, as the slope is 1. In a box from (0, 0) to (10,
    // 4), start -2 gives (0, 2) to (2, 4), while start -4 only touches a corner and is dropped.
    const [from, to] = [Math.max(start, left), Math.min(start + top - bottom, right)]
    if (to > from) lines.push([from, bottom + from - start, to, bottom + to - start])
  }
  return lines
}

/** Rooms with walls of 24 cm, hatched or with furniture */
export function rooms(hatchDistance: number): Drawing {
  const random = createRandom(7)
  const wall = 0.24 * METER
  const lines: Line[] = []
  const corners: Point[] = []
  // Each column has one random width and is filled with rooms of random height from bottom to top.
  // The steps are at the ends of the loops, since they depend on the sizes drawn.
  for (let x = 200.3; x < 2000; ) {
    const width = (3 + random() * 4) * METER
    for (let y = 200.7; y < 1400; ) {
      const height = (2.5 + random() * 4) * METER
      // Width and height include the wall on the left and below: a step of 3 m leaves a room of
      // 2.76 m. The right and top sides are where the neighbours' walls begin.
      const [left, bottom, right, top] = [x + wall, y + wall, x + width, y + height]
      lines.push(...boxLines(left, bottom, right, top))
      for (const cornerX of [left, right]) corners.push({ x: cornerX, y: bottom }, { x: cornerX, y: top })
      if (hatchDistance) {
        // One band covers the left wall over the full height, the other the wall below from the
        // room's left side on, so the corner is not hatched twice.
        lines.push(...hatchLines(x, y, left, top, hatchDistance), ...hatchLines(left, y, right, bottom, hatchDistance))
      } else {
        for (let piece = 0; piece < 6; piece++) {
          // Pieces start in the first 80% of the room and are 0.4 to 1.4 m long, so some may reach
          // through a wall. They take 24 random numbers per room, which is why a furnished plan
          // has other room sizes than a hatched one from its second room on.
          const [pieceX, pieceY] = [left + random() * (right - left) * 0.8, bottom + random() * (top - bottom) * 0.8]
          lines.push(...boxLines(pieceX, pieceY, pieceX + (0.4 + random()) * METER, pieceY + (0.4 + random()) * METER))
        }
      }
      y += height
    }
    x += width
  }
  return { lines, corners }
}

/** Many programs write each dash as a line of its own. */
function dashes([x1, y1, x2, y2]: Line): Line[] {
  const length = Math.hypot(x2 - x1, y2 - y1)
  const at = (distance: number) => {
    // Beyond the end of the line this stays at the end, which shortens the last dash.
    const part = Math.min(distance / length, 1)
    return [x1 + (x2 - x1) * part, y1 + (y2 - y1) * part] as const
  }
  const lines: Line[] = []
  for (let start = 0; start < length; ) {
    // Long and short dashes alternate with gaps of 1.5 mm, a pattern of 12 mm. A line of 10 mm
    // gets a dash from 0 to 8 and one from 9.5 to 10. The check inside is needed because the long
    // dash may already have used up the line.
    for (const dash of [8 * MM, 1 * MM]) {
      if (start < length) lines.push([...at(start), ...at(start + dash)])
      start += dash + 1.5 * MM
    }
  }
  return lines
}

const [COLUMNS, ROWS] = [9, 6]

/** Axes, with columns of so many metres on their crossings */
export function axes(column: number, isInPieces: boolean): Drawing {
  const across = Array.from({ length: COLUMNS }, (_, index) => 250.3 + index * 7.2 * METER)
  const up = Array.from({ length: ROWS }, (_, index) => 250.7 + index * 6 * METER)
  const drawn: Line[] = [...across.map((x): Line => [x, 150, x, 1400]), ...up.map((y): Line => [150, y, 2100, y])]
  // Goes up one axis before moving to the next, so the crossing of axis i and row j has index i *
  // ROWS + j. The function spans relies on this order.
  const corners = across.flatMap((x) => up.map((y) => ({ x, y })))
  const half = (column * METER) / 2
  // A size of 0 draws no boxes. Columns keep their whole lines even when the axes are in pieces.
  const columns = column ? corners.flatMap(({ x, y }) => boxLines(x - half, y - half, x + half, y + half)) : []
  return { lines: [...(isInPieces ? drawn.flatMap(dashes) : drawn), ...columns], corners }
}

/** Two corners of each column, beside the crossing on which it stands */
export function columns(): Drawing {
  const { lines, corners } = axes(0.4, false)
  // Half of the 0.4 m passed to axes above; the two must change together, or the points leave the
  // columns' corners.
  const half = 0.2 * METER
  const ends = corners.flatMap(({ x, y }) => [
    { x: x - half, y: y - half },
    { x: x + half, y: y + half },
  ])
  return { lines, corners: ends }
}

/** Rooms with doors 12.5 cm beside a corner, as wide as their leaves */
export function doors(): Drawing {
  const [wall, width] = [0.24 * METER, 0.885 * METER]
  const lines: Line[] = []
  const corners: Point[] = []
  // The steps are the room's 5.13 by 4.17 m plus a wall of 0.24 m in both directions.
  for (let x = 200.3; x < 2000; x += 5.37 * METER) {
    for (let y = 200.7; y < 1400; y += 4.41 * METER) {
      const [right, top, door] = [x + 5.13 * METER, y + 4.17 * METER, x + 0.125 * METER]
      lines.push(
        [x, y, door, y],
        [door + width, y, right, y],
        [right, y, right, top],
        [right, top, x, top],
        [x, top, x, y],
      )
      // The jambs reach down through the wall to the top line of the room below.
      for (const jamb of [door, door + width]) lines.push([jamb, y - wall, jamb, y])
      // The leaf stands open at a right angle and is as long as the opening, so its tip is as far
      // from the hinge as the other jamb is.
      lines.push([door, y, door, y + width])
      corners.push({ x: door, y }, { x: door + width, y })
    }
  }
  return { lines, corners }
}

interface Walls {
  /** Metres, between rooms and corridor, and between rooms */
  readonly thickness: readonly [wall: number, partition: number]
  /** Points between the lines that fill them; 0 for none */
  readonly hatch: number
  readonly hasFurniture?: boolean
  /** The corridors are hatched, too: far beyond their walls, as programs do that let the page show only a part. */
  readonly hasHatchBeyond?: boolean
}

interface Room {
  readonly left: number
  readonly right: number
  readonly bottom: number
  readonly top: number
  /** From jamb to jamb */
  readonly door: readonly [from: number, to: number]
  /** The wall's other side, at the corridor */
  readonly face: number
}

const CORRIDOR = 1.385 * METER
const ROOM_DEPTH = 4.37 * METER
const [OFFICE_LEFT, OFFICE_RIGHT] = [200.3, 2100.4]

/** Rooms along one side of a corridor */
function roomsBeside(face: number, isAbove: boolean, walls: Walls, random: () => number) {
  const [wall, partition] = walls.thickness.map((meters) => meters * METER) as [number, number]
  // The wall at the corridor lies between face and near, the room between near and far. Below a
  // corridor these run downwards, so bottom and top are sorted afterwards.
  const near = isAbove ? face + wall : face - wall
  const far = isAbove ? near + ROOM_DEPTH : near - ROOM_DEPTH
  const [bottom, top] = isAbove ? [near, far] : [far, near]
  const lines: Line[] = []
  const row: Room[] = []
  // On the corridor side the wall runs on past the partitions, from one door to the next; this
  // remembers where the current stretch began.
  let faceFrom = OFFICE_LEFT
  for (let left = OFFICE_LEFT + wall; left < OFFICE_RIGHT - 3 * METER; ) {
    // The last room is cut short so that the outer wall still fits. A door ends at most 1.985 m
    // from the left wall, which leaves it inside even a room of 2.6 m.
    const right = Math.min(left + (2.6 + random() * 3.5) * METER, OFFICE_RIGHT - wall)
    const jamb = left + (0.3 + random() * 0.8) * METER
    const door = [jamb, jamb + 0.885 * METER] as const
    lines.push([left, bottom, left, top], [right, bottom, right, top], [left, far, right, far])
    lines.push([left, near, door[0], near], [door[1], near, right, near], [faceFrom, face, door[0], face])
    lines.push(...door.map((x): Line => [x, near, x, face]))
    faceFrom = door[1]
    if (walls.hatch) {
      // hatchLines needs the lower value first; with the two swapped it would draw nothing.
      const [low, high] = isAbove ? [face, near] : [near, face]
      // Three bands: the wall before the door, the wall behind it up to the next room, and the
      // partition. The opening stays empty.
      lines.push(
        ...hatchLines(left, low, door[0], high, walls.hatch),
        ...hatchLines(door[1], low, right + partition, high, walls.hatch),
        ...hatchLines(right, bottom, right + partition, top, walls.hatch),
      )
    }
    for (let piece = 0; walls.hasFurniture && piece < 5; piece++) {
      const [x, y] = [left + random() * (right - left) * 0.7, bottom + random() * ROOM_DEPTH * 0.7]
      lines.push(...boxLines(x, y, x + random() * METER, y + random() * METER))
    }
    row.push({ left, right, bottom, top, door, face })
    left = right + partition
  }
  // Closes the face from the last door to the end of the building.
  lines.push([faceFrom, face, OFFICE_RIGHT, face])
  return { lines, row }
}

/** Three corridors of 1.385 m with rooms on both sides, each with a door */
export function office(walls: Walls): MeasuredDrawing {
  const random = createRandom(11)
  const wall = walls.thickness[0] * METER
  const bottoms = [250.37, 700.61, 1150.13]
  const sides = bottoms.flatMap((bottom) => {
    // The lower rooms come first, then their wall, then the corridor. With walls of 0.24 m the
    // first corridor runs from 381.04 to 420.30.
    const face = bottom + ROOM_DEPTH + wall
    return [roomsBeside(face, false, walls, random), roomsBeside(face + CORRIDOR, true, walls, random)]
  })
  const offices = sides.flatMap(({ row }) => row)
  const pickRoom = () => offices[Math.floor(random() * offices.length)] as Room
  /** On the face of a corridor, and which way leads into it */
  const besideDoors = (): Point & { readonly inward: number } => {
    for (;;) {
      const { face, bottom } = pickRoom()
      const x = OFFICE_LEFT + 2 * METER + random() * (OFFICE_RIGHT - OFFICE_LEFT - 4 * METER)
      // Looks at the doors of all rows, not only those at this corridor, and keeps 0.25 m from
      // each. That is stricter than needed, but it guarantees a wall on both sides of the
      // corridor; places that fail are drawn again.
      const isFree = offices.every(({ door: [from, to] }) => x < from - 0.25 * METER || x > to + 0.25 * METER)
      // A face below its room belongs to a row above the corridor, so the way into the corridor is
      // down.
      if (isFree) return { x, y: face, inward: face < bottom ? -1 : 1 }
    }
  }
  // The part lies between 0.15 and 0.85, which keeps a measured line away from the corners. The
  // measurement from corner to corner uses it as a coin instead: below 0.5 it stays on the bottom
  // side, otherwise it goes diagonally.
  const inRoom = (choose: (room: Room, part: number) => Length) => () => choose(pickRoom(), 0.15 + 0.7 * random())
  return {
    lines: [
      ...sides.flatMap((side) => side.lines),
      ...(walls.hasHatchBeyond
        ? bottoms.flatMap((bottom) => hatchLines(OFFICE_LEFT, bottom, OFFICE_RIGHT, bottom + 400, 2 * MM))
        : []),
    ],
    lengths: {
      'a corridor, anywhere': () => {
        const { x, y, inward } = besideDoors()
        return [
          { x, y },
          { x, y: y + inward * CORRIDOR },
        ]
      },
      'a wall, anywhere': () => {
        const { x, y, inward } = besideDoors()
        return [
          { x, y },
          { x, y: y - inward * wall },
        ]
      },
      'a room, anywhere': inRoom(({ left, right, bottom }, part) => {
        const y = bottom + part * ROOM_DEPTH
        return [
          { x: left, y },
          { x: right, y },
        ]
      }),
      'a room, corner to corner': inRoom(({ left, right, bottom, top }, part) => [
        { x: left, y: bottom },
        { x: right, y: part < 0.5 ? bottom : top },
      ]),
      'a door': () => {
        const { door, face: y } = pickRoom()
        return [
          { x: door[0], y },
          { x: door[1], y },
        ]
      },
    },
  }
}

/** What is measured between axes, and between the columns of so many metres on their crossings */
export function spans(column: number): MeasuredDrawing {
  const { lines, corners } = axes(column, false)
  const random = createRandom(13)
  const half = (column * METER) / 2
  const between = (inset: number, above: () => number) => (): Length => {
    // Picks 0 to 7 across and 0 to 4 up, so a neighbour to the right and a row above exist.
    const [across, up] = [COLUMNS, ROWS].map((count) => Math.floor(random() * (count - 1))) as [number, number]
    // Axis 2 and row 3 give the corners 15 and 21, which are 7.2 m apart; the inset then shortens
    // the length at both ends.
    const [left, right] = [across, across + 1].map((index) => corners[index * ROWS + up]) as [Point, Point]
    const y = left.y + above()
    return [
      { x: left.x + inset, y },
      { x: right.x - inset, y },
    ]
  }
  return {
    lines,
    lengths: {
      'between axes, at crossings': between(0, () => 0),
      'between axes, anywhere': between(0, () => (0.2 + 0.6 * random()) * 6 * METER),
      'between columns, on their axis': between(half, () => 0),
      'between columns, from their corners': between(half, () => half),
    },
  }
}

/** Plots along slanting roads: their boundaries end aslant on them. */
export function plots(): MeasuredDrawing {
  const random = createRandom(17)
  const lines: Line[] = []
  const fronts: Length[] = []
  // Three roads, starting at 150.4, 381.1 and 611.8 and rising 0.4 for each point to the right.
  for (let y = 150.4; y < 700; y += 230.7) {
    const onRoad = (x: number): Point => ({ x, y: y + 0.4 * (x - 150) })
    const to = onRoad(2200)
    lines.push([150, y, to.x, to.y])
    for (let x = 170.3; x < 2000; ) {
      const next = x + (6 + 14 * random()) * 0.5 * METER
      const from = onRoad(x)
      // Boundaries go straight up, not square to the road, and their 140 points end before the
      // next road, 230.7 higher.
      lines.push([from.x, from.y, from.x, from.y + 140])
      fronts.push([from, onRoad(next)])
      x = next
    }
    // The last front ends at a boundary that was never drawn, so nobody could measure to it.
    fronts.pop()
  }
  return { lines, lengths: { 'a plot, along the road': () => fronts[Math.floor(random() * fronts.length)] as Length } }
}
