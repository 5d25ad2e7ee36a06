/*
 * Deletes, exchanges, moves and rotates pages for the user, and brings page changes reported by
 * the server into the store. The user's actions hand their work to changePagesInTurn under the
 * document's id and then follow one of three paths. A cloud document sends commands to the server,
 * a document without page files has its own file rewritten through changeOwnFile, and a local
 * document with page files changes only in its records. The store is updated after the server or
 * the file has taken the change, so a failure before that leaves the records as they were.
 */
import { trackEvent } from '@/account/usage-events'
import {
  computePageDimensions,
  type PageDimensions,
  samePageDimensions,
  toPageDimensions,
} from '@/annotations/page-dimensions'
import { UnexpectedError } from '@/core/errors'
import { normalizeDegrees, type QuarterTurns } from '@/core/geometry/angles'
import { getState, type Thunk } from '@/core/store/access'
import { deletePageThumbnails } from '../storage/page-thumbnails'
import { type DocumentRecord, hasPageFiles, isCloudDocument } from '../store/document-records'
import {
  getPageOrder,
  ordersBetween,
  type PageApiRecord,
  type PageRecord,
  pageFromApi,
  pageGeometryFields,
} from '../store/page-records'
import {
  addPages,
  changePages,
  deletePages,
  getDocumentPageIds,
  getDocumentPages,
  getPageAtIndex,
  getPageById,
  orderPages,
  type PageChanges,
} from '../store/pages-slice'
import { changePagesInTurn } from '../worker/page-turns'
import {
  type AnyDocument,
  sdkDeletePage,
  sdkExchangePages,
  sdkGetPageDimensions,
  sdkMovePage,
  sdkRotatePage,
} from '../worker/pdf-worker-client'
import { type PagePlace, requirePage } from './new-pages'
import { deletePageCommand, lastPageError, postPageCommands, updatePageCommand } from './page-commands'
import { changeOwnFile, freePageResource } from './page-files'

/** Fields of a page that are to change, and the page as it was when that was decided */
interface PageChange {
  /**
   * A snapshot: its revision goes out with the command and is later compared with the store to
   * detect a newer change.
   */
  readonly page: PageRecord
  readonly fields: PageChanges[string]
}

/** Somebody else's change arrived while ours was on its way to the server: theirs stands. */
const hasChanged = ({ id, revision }: PageRecord): boolean => getPageById(id)(getState())?.revision !== revision

/** Shows what the server has taken, unless it has told of something newer by now. */
function showTaken(documentId: string, changes: readonly PageChange[]): void {
  // The store is read again here, after the server's answer. If a page was sent at revision 4 and
  // the store already holds 5, its fields are left out, while the other pages of the batch are
  // still shown.
  const taken = changes.filter(({ page }) => !hasChanged(page))
  // The new revision is counted here rather than read from the answer: 4 becomes 5, and a page
  // without one counts as 1, as in its command, and becomes 2. Without this, the next command for
  // the page would carry an outdated revision.
  const revised = taken.map(({ page, fields }) => [page.id, { ...fields, revision: (page.revision ?? 1) + 1 }] as const)
  if (revised.length > 0) changePages(documentId, Object.fromEntries(revised))
}

async function changeOnServer(documentId: string, changes: readonly PageChange[]): Promise<void> {
  // The new fields override the snapshot, but the revision stays that of the snapshot.
  const commands = changes.map(({ page, fields }) => updatePageCommand({ ...page, ...fields }, documentId))
  await postPageCommands(documentId, commands)
  showTaken(documentId, changes)
}

// ---- deleting ----

/** Whether other pages, here or in another document, lie in the same file. */
function isPageResourceShared(documentId: string, page: PageRecord): boolean {
  // A page without a resource reference lies in the document's own file, which goes by the
  // document's id.
  const fileOf = ({ resourceReference }: PageRecord) => resourceReference?.id ?? documentId
  // Pages of another document are not searched here, so a file that names an owner document counts
  // as shared at once.
  if (page.resourceReference?.ownerDocumentId) return true
  return getDocumentPages(documentId)(getState()).some(
    (other) => other.id !== page.id && fileOf(other) === fileOf(page),
  )
}

async function removePage(place: PagePlace, file: AnyDocument): Promise<void> {
  // Somebody else may have been faster.
  if (!getPageById(place.pageId)(getState())) return
  const { page, document } = requirePage(place)
  // Serves twice: to refuse deleting the last page before anything is sent or written, and as the
  // page order that the file has after the deletion.
  const others = getDocumentPageIds(document.id)(getState()).filter((id) => id !== page.id)
  if (others.length === 0) throw lastPageError()
  if (isCloudDocument(document)) await postPageCommands(document.id, [deletePageCommand(page)])
  else if (!hasPageFiles(document)) {
    // The index is the one from before the deletion, because the file still holds the page at this
    // point.
    await changeOwnFile(document, others, file, (own) => sdkDeletePage(own, page.index))
  }
  const { id: fileId = document.id } = page.resourceReference ?? {}
  // A document that is only on this device keeps its own file.
  const isFileFree = fileId !== document.id || isCloudDocument(document)
  // A file is freed only with its last page. If two pages refer to the same file, deleting the
  // first leaves it alone and deleting the second frees it.
  const isUnused = hasPageFiles(document) && isFileFree && !isPageResourceShared(document.id, page)
  // The record goes before the file is closed, so the store no longer lists a page whose file is
  // gone.
  deletePages(document.id, [page.id])
  if (isUnused) await freePageResource(fileId)
  await deletePageThumbnails(document.id, page.id)
}

export const deletePageAction =
  (place: PagePlace, document: AnyDocument): Thunk<Promise<void>> =>
  () => {
    trackEvent('QuilloryPDF.PageDelete')
    // The page is looked up when removePage runs, not when the action is created, so its index
    // fits the store at that moment.
    return changePagesInTurn(place.documentId, () => removePage(place, document))
  }

// ---- moving ----

async function exchangeAtOffset(place: PagePlace, offset: number, file: AnyDocument): Promise<void> {
  const { page, document } = requirePage(place)
  const target = getPageAtIndex(document.id, page.index + offset)(getState())
  // There may be no neighbour in that direction, as beyond the first or last page; then nothing
  // happens.
  if (!target) return
  if (isCloudDocument(document)) {
    // Both orders come from the snapshots, so neither change sees the other: orders 2 and 3 become
    // 3 and 2. They travel in one request, and a refusal of either keeps both out of the store.
    await changeOnServer(document.id, [
      { page, fields: { order: getPageOrder(target) } },
      { page: target, fields: { order: getPageOrder(page) } },
    ])
    return
  }
  // Both replacements work on copies: exchanging a and b in [a, b, c] gives [b, a, c]. The store's
  // own list is not touched before the file is written.
  const ids = getDocumentPageIds(document.id)(getState()).with(page.index, target.id).with(target.index, page.id)
  if (!hasPageFiles(document)) {
    await changeOwnFile(document, ids, file, (own) => sdkExchangePages(own, page.index, target.index))
  }
  orderPages(document.id, ids)
}

/** The page and the one at the offset change places. */
export const exchangePagesAction =
  (place: PagePlace, offset: number, document: AnyDocument): Thunk<Promise<void>> =>
  () => {
    trackEvent('QuilloryPDF.PageRearrange')
    return changePagesInTurn(place.documentId, () => exchangeAtOffset(place, offset, document))
  }

async function movePage(place: PagePlace, previousId: string | null, file: AnyDocument): Promise<void> {
  const { page, document } = requirePage(place)
  const ids = getDocumentPageIds(document.id)(getState())
  const others = ids.filter((id) => id !== page.id)
  // The index counts in the list without the page, which is also its final position. Moving a
  // behind c in [a, b, c, d] searches [b, c, d], finds c at 1 and gives 2, hence [b, c, a, d]. An
  // unknown id gives -1 + 1 = 0, which only null may mean; the next check sorts that out.
  const index = previousId === null ? 0 : others.indexOf(previousId) + 1
  // Somebody else may have deleted the page behind which it was to go.
  if (index === page.index || (previousId !== null && index === 0)) return

  if (isCloudDocument(document)) {
    // The neighbours also come from the list without the page, so they are those between which it
    // will lie: c and d in the example above. Only the moved page gets a new order, so a single
    // command is enough.
    const [previous, next] = [others[index - 1], others[index]].map((id = '') => getPageById(id)(getState()))
    const [order] = ordersBetween({ previous, next })
    await changeOnServer(document.id, [{ page, fields: { order } }])
    return
  }
  const moved = others.toSpliced(index, 0, page.id)
  if (!hasPageFiles(document)) await changeOwnFile(document, moved, file, (own) => sdkMovePage(own, page.index, index))
  orderPages(document.id, moved)
}

/** The page goes right behind the other one; without one, to the front. */
export const movePageAction =
  (place: PagePlace, previousId: string | null, document: AnyDocument): Thunk<Promise<void>> =>
  () => {
    trackEvent('QuilloryPDF.PageRearrange')
    return changePagesInTurn(place.documentId, () => movePage(place, previousId, document))
  }

// ---- rotating ----

/** The record alone says how a page lies that has a file of its own: the file may be shared. */
function turnedFields(page: PageRecord, quarterTurns: QuarterTurns): PageChanges[string] {
  // The new size is computed from the known dimensions, without opening the file, so there is
  // nothing to start from if they are missing.
  if (!page.dimensions) throw new UnexpectedError('page dimensions not found').withData({ id: page.id })
  const { rotation: ownRotation, cropBounds: ownBounds } = pageGeometryFields(page.dimensions)
  // A rotation in the record takes precedence over the one from the dimensions. A page at 270
  // degrees turned by one quarter reaches 360, which is normalized to 0.
  const rotation = normalizeDegrees((page.rotation ?? ownRotation) + quarterTurns * 90)
  const cropBounds = page.cropBounds ?? ownBounds
  const { extendedCropBounds } = page
  const { pointsPerUnit } = page.dimensions
  const dimensions = computePageDimensions({ rotation, cropBounds, extendedCropBounds, pointsPerUnit })
  // The crop bounds are written along with the rotation even if the record had none before, so
  // both are explicit from the first turn on.
  return { rotation, cropBounds, dimensions }
}

async function turnOnServer(page: PageRecord, quarterTurns: QuarterTurns, documentId: string): Promise<void> {
  try {
    await changeOnServer(documentId, [{ page, fields: turnedFields(page, quarterTurns) }])
  } catch (failure) {
    // The failure is swallowed if the store holds another revision by now, since the newer change
    // wins; otherwise the caller gets it.
    if (!hasChanged(page)) throw failure
  }
}

/** Turns pages of the document's own file and writes it once. */
async function turnInFile(
  pages: readonly PageRecord[],
  quarterTurns: QuarterTurns,
  record: DocumentRecord,
  document: AnyDocument,
): Promise<void> {
  const { id } = record
  // Turning leaves the order alone, so the current ids are passed as they are, and each page's
  // index stays valid throughout the loop.
  const turned = await changeOwnFile(record, getDocumentPageIds(id)(getState()), document, async (file) => {
    const dimensions: Record<string, { readonly dimensions: PageDimensions }> = {}
    for (const page of pages) {
      await sdkRotatePage(file, page.index, quarterTurns)
      // Measured after the turn, in the file itself. Here the record gets only the dimensions, as
      // the rotation is kept in the file.
      dimensions[page.id] = { dimensions: toPageDimensions(await sdkGetPageDimensions(file, page.index)) }
    }
    return dimensions
  })
  changePages(id, turned)
  // The old thumbnails show the page as it lay before, so they go once the turn is stored.
  for (const page of pages) await deletePageThumbnails(id, page.id)
}

async function rotatePages(
  documentId: string,
  pageIds: readonly string[],
  quarterTurns: QuarterTurns,
  file: AnyDocument,
): Promise<void> {
  const found = pageIds.map((pageId) => requirePage({ pageId, documentId }))
  const pages = found.map(({ page }) => page)
  // All ids belong to the same document, so the first record stands for the rest; an empty list
  // ends here.
  const document = found[0]?.document
  if (!document) return
  if (!hasPageFiles(document)) return turnInFile(pages, quarterTurns, document, file)
  if (!isCloudDocument(document)) {
    const turned = pages.map((page) => [page.id, turnedFields(page, quarterTurns)] as const)
    changePages(documentId, Object.fromEntries(turned))
    return
  }
  // Each page travels in its own request, so a refusal of one does not undo or stop the others.
  // Pages that were taken stay turned even when the first failure is thrown afterwards.
  const answers = await Promise.allSettled(pages.map((page) => turnOnServer(page, quarterTurns, documentId)))
  const failed = answers.find((answer) => answer.status === 'rejected')
  if (failed) throw failed.reason
}

/** A page that somebody else has changed meanwhile stays as they left it. */
export const rotatePagesAction =
  (
    documentId: string,
    pageIds: readonly string[],
    quarterTurns: QuarterTurns,
    document: AnyDocument,
  ): Thunk<Promise<void>> =>
  () =>
    changePagesInTurn(documentId, () => rotatePages(documentId, pageIds, quarterTurns, document))

// ---- what other people do ----

export const pageAddedAction =
  (documentId: string, apiPage: PageApiRecord): Thunk =>
  () => {
    const known = getPageById(apiPage.id)(getState())
    if (!known) {
      // The number of known pages is the index right behind the last one, handed over as the
      // position of the new page.
      addPages(documentId, [pageFromApi({ documentId })(apiPage, getDocumentPageIds(documentId)(getState()).length)])
      return
    }
    // It was added here, where somebody else has put a page at the same moment: the server gave it another place.
    const order = apiPage.index ?? getPageOrder(known)
    // The order is adopted only while both sides hold the same revision; otherwise one of them
    // belongs to a different state of the page. Without an index from the server, the known order
    // is compared with itself and nothing changes.
    if (known.revision === apiPage.revision && order !== getPageOrder(known)) {
      changePages(documentId, { [known.id]: { order } })
    }
  }

export const pageDeletedAction =
  (documentId: string, pageId: string): Thunk<Promise<void>> =>
  async () => {
    // A page that is already gone, for instance because it was deleted here, needs no further
    // work.
    if (!getPageById(pageId)(getState())) return
    deletePages(documentId, [pageId])
    await deletePageThumbnails(documentId, pageId)
  }

export const pageUpdatedAction =
  (documentId: string, apiPage: PageApiRecord): Thunk =>
  () => {
    // Below, revision 4 is dropped if 5 is known, while an equal revision is applied again. A
    // message without a revision counts as the newest.
    const known = getPageById(apiPage.id)(getState())
    // The answer to a later change may have been faster.
    if (!known || (apiPage.revision ?? Infinity) < (known.revision ?? 0)) return
    // The id becomes the key and the index is left out. Order and dimensions are written only if
    // they differ from the known ones, and missing dimensions leave the known ones in place.
    const { id, index, order, dimensions, ...fields } = pageFromApi({ documentId })(apiPage, known.index)
    changePages(documentId, {
      [id]: {
        ...fields,
        ...(order !== known.order && { order }),
        ...(dimensions && !samePageDimensions(dimensions, known.dimensions) && { dimensions }),
      },
    })
  }
