import { expect, it } from 'vitest'
import { FROM_ABOVE } from '../curves'
import { readEdges } from './bodies'

/** A hole of 10 in a plate, and one of the plate's edges, which lies 5 higher; all of it moved by 100 */
const PLATE = `700 0 1 0
body $-1 $-1 $-1 $1 #
transform $-1 1 0 0 0 1 0 0 0 1 100 0 0 1 no_rotate #
edge $-1 $3 $3 $-1 $4 forward #
vertex $-1 $2 $5 #
ellipse-curve $-1 0 0 0 0 0 1 5 0 0 1 I I #
point $-1 5 0 0 #
edge $-1 $7 $8 $-1 $9 forward #
vertex $-1 $6 $10 #
vertex $-1 $6 $11 #
straight-curve $-1 -20 10 5 1 0 0 I I #
point $-1 -20 10 5 #
point $-1 20 10 5 #`

const bytes = new TextEncoder().encode(PLATE)

it.each([
  ['above', { matrix: [1, 0, 0, 1, 0, 0], lift: { x: 0, y: 0 } }, 5, 10],
  ['the front, where heights are seen and depths are not', { matrix: [1, 0, 0, 0, 0, 0], lift: { x: 0, y: 1 } }, 0, 5],
] as const)('shows the edges of a body from %s', (_, sight, radius, height) => {
  const path = readEdges(bytes, sight)
  const places = path.flatMap((command) => (command.type === 'Z' ? [] : [[command.x, command.y]]))
  const expected = [
    [105, 0],
    [100, radius],
    [95, 0],
    [100, -radius],
    [105, 0],
    [80, height],
    [120, height],
  ]
  expect(places.map((place) => place.map((side) => Math.round(side) + 0))).toEqual(
    expected.map((place) => place.map((side) => side + 0)),
  )
})

it.each([
  ['where they meet others, also on curves that run on', '0.25', '0.75', [10, 30]],
  ['behind the place where a closed curve begins', '0.75', '1.25', [30, 40, 0, 10]],
])('ends edges %s', (_, from, to, expected) => {
  const edge = `edge $-1 $1 ${from} $2 ${to} $-1 $3 forward #
vertex $-1 $0 $4 #
vertex $-1 $0 $5 #
intcurve-curve $-1 forward nubs 1 0 2 0 1 1 1 0 0 0 40 0 0 #
point $-1 10 0 0 #
point $-1 30 0 0 #`
  const path = readEdges(new TextEncoder().encode(edge), FROM_ABOVE)
  expect(path.map((command) => command.type !== 'Z' && command.x)).toEqual(expected)
})
