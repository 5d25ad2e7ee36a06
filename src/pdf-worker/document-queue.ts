import { loadPdfEngine } from '@/engine/loader'

const tails = new Map<number, Promise<unknown>>()

/**
 * Runs a request when all earlier ones of the same documents are done, whether they failed or not: a drawing that
 * changes something for its own time can't be seen by a save that arrives meanwhile.
 */
export function inDocumentQueue<T>(documents: readonly number[], work: () => T | Promise<T>): Promise<T> {
  const before = Promise.allSettled(documents.map((number) => tails.get(number)))
  const result = before.then(work).catch(async (error) => {
    // After a crash the next request finds a running engine, and a retry can succeed.
    await loadPdfEngine()
    throw error
  })
  for (const number of documents) {
    tails.set(number, result)
    const forget = () => {
      if (tails.get(number) === result) tails.delete(number)
    }
    result.then(forget, forget)
  }
  return result
}
