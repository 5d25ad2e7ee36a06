import { CancelledError } from '@/core/errors'
import { getState } from '@/core/store/access'
import { getPageById } from '../store/pages-slice'

/**
 * The pages of files that are being changed, as they lie there from now on. The list on the screen follows once the file
 * is safe: until then, whoever reads a page by its place in the list would get its neighbour.
 */
const orders = new Map<string, readonly string[]>()

export const setFileOrder = (documentId: string, pageIds: readonly string[]) => void orders.set(documentId, pageIds)
export const forgetFileOrder = (documentId: string) => void orders.delete(documentId)

/** Where a page lies in the document's own file, if it is still there */
export function findPlaceInFile(documentId: string, pageId: string): number {
  const place = orders.get(documentId)?.indexOf(pageId) ?? getPageById(pageId)(getState())?.index ?? -1
  if (place < 0) throw new CancelledError('CANCELLED_PAGE_IS_GONE', 'The page is being deleted.').withData({ pageId })
  return place
}
