import { isNonEmpty } from '@/core/values/lists'

/** A part of the way on one page: x and y in turns, in the page's own points */
export interface CursorEntry {
  readonly pageIndex: number
  readonly points: readonly number[]
}

/** Where somebody's pointer went in so many milliseconds */
export interface CursorMessage {
  readonly time: number
  readonly entries: readonly CursorEntry[]
  /** By the sender's own clock */
  readonly sentMessageTimestamp?: number
}

const MOST_WAITING = 1
/** Replaying never lags further behind. */
const LONGEST_REPLAY = 1000

/** What has come while the last way was still shown */
export class CursorQueue {
  #waiting: CursorMessage[] = []
  #newest = 0

  add(message: CursorMessage): void {
    const { sentMessageTimestamp: sent } = message
    if (sent && sent < this.#newest) return
    if (sent) this.#newest = sent
    this.#waiting = [...this.#waiting.slice(-MOST_WAITING), message]
  }

  /** All of it as one way, which is gone faster the longer it has waited */
  take(): CursorMessage | undefined {
    const waiting = this.#waiting
    this.#waiting = []
    if (!isNonEmpty(waiting)) return undefined
    const time = waiting.reduce((sum, message) => sum + message.time, 0)
    return { time: Math.min(time, LONGEST_REPLAY), entries: waiting.flatMap(({ entries }) => entries) }
  }
}
