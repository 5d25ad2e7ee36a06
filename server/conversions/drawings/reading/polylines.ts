// Lines with a width of their own, which may grow from corner to corner: walls, tracks and arrowheads

import { pointsToPath } from '@/core/geometry/path-commands'
import { pointDistance } from '@/core/geometry/points'
import { type Vertex, vertexPath } from '../curves'
import type { Shape } from '../records'

export interface BroadVertex extends Vertex {
  readonly startWidth: number
  readonly endWidth: number
}

export function polylineShapes(vertices: readonly BroadVertex[], isClosed: boolean): Shape[] {
  const [first] = vertices
  if (!first) return []
  const breadth = first.startWidth
  const isEven = vertices.every(({ startWidth, endWidth }) => startWidth === breadth && endWidth === breadth)
  if (isEven) return [{ kind: 'stroke', path: vertexPath(vertices, isClosed), breadth }]
  return vertices.flatMap((from, index): Shape[] => {
    const to = vertices[index + 1] ?? (isClosed ? first : undefined)
    const length = to ? pointDistance(from, to) : 0
    if (!to || length === 0) return []
    const { startWidth, endWidth } = from
    if (from.bulge || startWidth === endWidth)
      return [{ kind: 'stroke', path: vertexPath([from, { ...to, bulge: 0 }]), breadth: (startWidth + endWidth) / 2 }]
    const across = { x: -(to.y - from.y) / length / 2, y: (to.x - from.x) / length / 2 }
    const beside = ({ x, y }: Vertex, width: number) => ({ x: x + across.x * width, y: y + across.y * width })
    const corners = [beside(from, startWidth), beside(to, endWidth), beside(to, -endWidth), beside(from, -startWidth)]
    return [{ kind: 'area', path: pointsToPath(corners, true) }]
  })
}
