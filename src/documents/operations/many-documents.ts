const MOST_REQUESTS = 8

/** Works on all documents, given by their ids or records, so many at a time. Answers with what failed, and why. */
export async function forEachDocument<T>(
  documents: readonly T[],
  work: (document: T) => Promise<unknown>,
): Promise<ReadonlyMap<T, unknown>> {
  const failures = new Map<T, unknown>()
  // All take from the same list.
  const waiting = documents.values()
  const run = async () => {
    for (const document of waiting) await work(document).catch((failure: unknown) => failures.set(document, failure))
  }
  await Promise.all(Array.from({ length: MOST_REQUESTS }, run))
  return failures
}
