/** Milliseconds after which the page has its turn */
const SLICE = 20

/** Awaited between the steps of long work, so that the page goes on answering. */
export function createBreather() {
  let since = performance.now()
  return async () => {
    if (performance.now() - since < SLICE) return
    await new Promise((resolve) => setTimeout(resolve))
    since = performance.now()
  }
}
