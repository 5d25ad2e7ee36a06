/**
 * What the windows of this device are saving of one toolbar. The server tells every window of a saved toolbar, and lists
 * may have been answered before a save: neither may bring back what was there before it.
 */
export interface ToolbarSaves {
  /** Saves whose echo hasn't come yet, and until when it is expected */
  readonly awaited: readonly AwaitedSave[]
  /** When the last save was answered */
  readonly answeredAt: number
}

interface AwaitedSave {
  readonly id: string
  readonly isAnswered: boolean
  readonly until: number
}

/** A window that was closed in the middle never tells the others how its save ended. */
const LONGEST_SAVE_MS = 120_000
/** Without a connection no echo comes. The next change from elsewhere must not be taken for one. */
const ECHO_MS = 30_000

const NO_SAVES: ToolbarSaves = { awaited: [], answeredAt: 0 }

export const startSave = ({ awaited, answeredAt } = NO_SAVES, id: string, now: number): ToolbarSaves => ({
  awaited: [...awaited.filter(({ until }) => until > now), { id, isAnswered: false, until: now + LONGEST_SAVE_MS }],
  answeredAt,
})

export const answerSave = ({ awaited } = NO_SAVES, id: string, now: number): ToolbarSaves => ({
  awaited: awaited.map((save) => (save.id === id ? { id, isAnswered: true, until: now + ECHO_MS } : save)),
  answeredAt: now,
})

export const forgetSave = ({ awaited, answeredAt } = NO_SAVES, id: string): ToolbarSaves => ({
  awaited: awaited.filter((save) => save.id !== id),
  answeredAt,
})

/** Connected anew, a window gets no echo of what was answered before. */
export const forgetAnswered = ({ awaited, answeredAt }: ToolbarSaves): ToolbarSaves => ({
  awaited: awaited.filter(({ isAnswered }) => !isAnswered),
  answeredAt,
})

export const nextAwaited = (saves: ToolbarSaves | undefined, now: number): string | undefined =>
  saves?.awaited.find(({ until }) => until > now)?.id

/** Whether something that the server was asked for at that time may lack a save */
export const isOlderThanSaves = ({ awaited, answeredAt } = NO_SAVES, askedAt: number, now: number): boolean =>
  askedAt <= answeredAt || awaited.some(({ isAnswered, until }) => !isAnswered && until > now)
