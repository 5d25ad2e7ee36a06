import { throttle } from '@/core/async/calls'
import type { ClientPoint } from '@/core/geometry/points'
import { simplifyPolyline } from '@/core/geometry/polylines'
import type { Upstream } from '@/sync/live-hub'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { clientToScene, toPagePlace } from '../page-places'
import type { CursorEntry, CursorMessage } from './cursor-messages'

/** Messages a second are few, however fast somebody moves: others replay the way between them. */
const SEND_EVERY = 200
/** Pixels that the way may differ */
const MAX_ERROR = 10

/** Tells the others where the pointer is. Events only add to a list; all else is done when that is sent. */
export function sampleCursor(documentId: string, viewport: ViewportInstance, stream: Upstream) {
  let [points, start, end]: [ClientPoint[], number, number] = [[], 0, 0]
  let last: CursorEntry | undefined
  let position: ClientPoint | undefined

  const send = throttle(() => {
    if (points.length === 0) return
    const entries: { pageIndex: number; points: number[] }[] = []
    for (const point of simplifyPolyline(points, MAX_ERROR)) {
      const place = toPagePlace(documentId, viewport, clientToScene(viewport, point))
      if (!place) continue
      if (entries.at(-1)?.pageIndex !== place.pageIndex) entries.push({ pageIndex: place.pageIndex, points: [] })
      entries.at(-1)?.points.push(place.x, place.y)
    }
    const message: CursorMessage = { time: Math.round(end - start) || 100, entries, sentMessageTimestamp: end }
    points = []
    last = entries.at(-1)
    if (entries.length > 0) stream.next(JSON.stringify(message))
  }, SEND_EVERY)

  const add = (point: ClientPoint, time: number) => {
    if (points.length === 0) start = time
    end = time
    points.push(point)
    send()
  }
  const onMove = (event: PointerEvent) => {
    position = { x: event.clientX, y: event.clientY }
    add(position, event.timeStamp)
  }
  const onLeave = () => {
    position = undefined
  }
  const container = viewport.getContainer()
  container?.addEventListener('pointermove', onMove)
  container?.addEventListener('pointerdown', onMove)
  container?.addEventListener('pointerleave', onLeave)
  // Whoever scrolls moves the pages under a pointer that rests.
  const stopScrolling = viewport.onTransform(() => position && add(position, performance.now()))
  return {
    /** For somebody who has just come */
    repeat(): void {
      const place = last?.points.slice(-2)
      if (last && place) stream.next(JSON.stringify({ time: 1, entries: [{ ...last, points: place }] }))
    },
    stop(): void {
      container?.removeEventListener('pointermove', onMove)
      container?.removeEventListener('pointerdown', onMove)
      container?.removeEventListener('pointerleave', onLeave)
      stopScrolling()
    },
  }
}
