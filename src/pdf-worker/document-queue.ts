import { loadPdfEngine } from '@/engine/loader'

const tails = new Map<number, Promise<unknown>>()

/**
 * Runs a request when all earlier ones of the same documents are done, whether they failed or not: a drawing that
 * changes something for its own time can't be seen by a save that arrives meanwhile.
 */
export function inDocumentQueue<T>(documents: readonly number[], work: () => T | Promise<T>): Promise<T> {
  const before = Promise.allSettled(documents.map((number) => tails.get(number)))
  // An engine that gave up during an earlier request is started anew.
  const result = before.then(() => loadPdfEngine()).then(work)
  for (const number of documents) {
    tails.set(number, result)
    const forget = () => {
      if (tails.get(number) === result) tails.delete(number)
    }
    result.then(forget, forget)
  }
  return result
}
