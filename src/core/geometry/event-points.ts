import type { ClientPoint } from './points'

interface ClientPosition {
  readonly clientX: number
  readonly clientY: number
}

/** Native events and React's have the same members. */
interface TouchPositions {
  readonly touches: ArrayLike<ClientPosition>
  readonly changedTouches: ArrayLike<ClientPosition>
}

export const mouseClientPoint = (event: ClientPosition): ClientPoint => ({ x: event.clientX, y: event.clientY })

/** At the end of a touch no current touch remains, only the changed one. */
function touchClientPoint(event: TouchPositions): ClientPoint {
  const touch = event.touches[0] ?? event.changedTouches[0]
  return touch ? mouseClientPoint(touch) : { x: 0, y: 0 }
}

export const eventClientPoint = (event: ClientPosition | TouchPositions): ClientPoint =>
  'touches' in event ? touchClientPoint(event) : mouseClientPoint(event)
