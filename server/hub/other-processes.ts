/** A process that says nothing for so long has ended, and its viewers with it. */
const SILENCE = 16_000

export interface Viewer {
  readonly userId: string
  readonly connectionId: string
}

interface ViewerElsewhere extends Viewer {
  readonly documentId: string
}

interface Process {
  heard: number
  readonly viewers: Map<string, ViewerElsewhere>
}

const keyOf = ({ documentId, connectionId }: ViewerElsewhere): string => `${documentId} ${connectionId}`

/** Who has which document open on the other processes of this server, by what these tell */
export class OtherProcesses {
  readonly #processes = new Map<string, Process>()

  /** Whether it is new. */
  hear(id: string): boolean {
    const known = this.#processes.get(id)
    if (known) known.heard = Date.now()
    else this.#processes.set(id, { heard: Date.now(), viewers: new Map() })
    return !known
  }

  viewersOf(documentId: string): readonly ViewerElsewhere[] {
    return [...this.#processes.values()].flatMap(({ viewers }) =>
      [...viewers.values()].filter((viewer) => viewer.documentId === documentId),
    )
  }

  /** Whether this is news: a process tells a new one of all its viewers, and the others hear it again. */
  join(id: string, viewer: ViewerElsewhere): boolean {
    const viewers = this.#processes.get(id)?.viewers
    const isKnown = viewers?.has(keyOf(viewer)) ?? false
    viewers?.set(keyOf(viewer), viewer)
    return !isKnown
  }

  leave(id: string, viewer: ViewerElsewhere): void {
    this.#processes.get(id)?.viewers.delete(keyOf(viewer))
  }

  /** Forgets processes that have ended, and gives the viewers that went with them. */
  takeLost(): readonly ViewerElsewhere[] {
    const lost = [...this.#processes].filter(([, { heard }]) => Date.now() - heard >= SILENCE)
    for (const [id] of lost) this.#processes.delete(id)
    return lost.flatMap(([, { viewers }]) => [...viewers.values()])
  }
}
