/** Functions that hear of one event, in the order in which they came. */
export class Listeners<Args extends unknown[] = []> {
  readonly #all = new Set<(...args: Args) => void>()

  /** Returns what removes the listener again. */
  readonly add = (listener: (...args: Args) => void): (() => void) => {
    // Wrapped, so that whoever registers the same function twice removes only one of the two.
    const call = (...args: Args) => listener(...args)
    this.#all.add(call)
    return () => {
      this.#all.delete(call)
    }
  }

  /** One that fails keeps nobody else from hearing. */
  trigger(...args: Args): void {
    for (const listener of [...this.#all]) {
      try {
        listener(...args)
      } catch (error) {
        console.error(error)
      }
    }
  }
}
