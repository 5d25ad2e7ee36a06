import { trackEvent } from '@/account/usage-events'
import { computePageDimensions, samePageDimensions, toPageDimensions } from '@/annotations/page-dimensions'
import { PreconditionError, UnexpectedError } from '@/core/errors'
import { normalizeDegrees, type QuarterTurns } from '@/core/geometry/angles'
import { dispatch, getState, type Thunk } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import { deletePageThumbnails } from '../storage/page-thumbnails'
import { type DocumentRecord, isCloudDocument, isCloudOrVirtual } from '../store/document-records'
import {
  getPageOrder,
  orderBeside,
  PAGE_ORDER_STEP,
  type PageApiRecord,
  type PageRecord,
  pageFromApi,
  pageGeometryFields,
} from '../store/page-records'
import {
  addPage,
  deletePage,
  exchangePages,
  getDocumentPageIds,
  getDocumentPages,
  getPageAtIndex,
  getPageById,
  type SizedPage,
  setDocumentPages,
  setPage,
  setPageDimensions,
  setPagesDimensions,
  updatePageIndex,
} from '../store/pages-slice'
import { pdfSdkClient } from '../worker/pdf-sdk-client'
import {
  type AnyDocument,
  sdkDeletePageAndSave,
  sdkExchangePagesAndSave,
  sdkGetPageDimensions,
  sdkMovePageAndSave,
  storeDocumentFile,
} from '../worker/pdf-worker-client'
import { requirePage } from './new-pages'
import { deletePageCommand, postPageCommands, updatePageCommand } from './page-commands'
import { changeOwnFile, changePages, freePageResource } from './page-files'

const nextRevision = ({ revision = 1 }: PageRecord) => revision + 1

/** Somebody else's change arrived while ours was on its way to the server: theirs stands. */
const hasChanged = ({ id, revision }: PageRecord): boolean => getPageById(id)(getState())?.revision !== revision

function requirePages(documentId: string): readonly PageRecord[] {
  const pages = getDocumentPages(documentId)(getState())
  if (pages.length === 0) throw new UnexpectedError('pages not found').withData({ documentId })
  return pages
}

// ---- deleting ----

/** Whether other pages, here or in another document, lie in the same file. */
function isPageResourceShared(documentId: string, page: PageRecord): boolean {
  const fileOf = ({ resourceReference }: PageRecord) => resourceReference?.id ?? documentId
  if (page.resourceReference?.ownerDocumentId) return true
  return requirePages(documentId).some((other) => other.id !== page.id && fileOf(other) === fileOf(page))
}

async function removePage(pageKey: PageKey, file: AnyDocument): Promise<void> {
  const { page, document } = requirePage(pageKey)
  let unusedFile: string | undefined
  if (isCloudOrVirtual(document)) {
    if (isCloudDocument(document)) await postPageCommands(document.id, [deletePageCommand(page)])
    if (!isPageResourceShared(document.id, page)) unusedFile = page.resourceReference?.id ?? document.id
  } else {
    const others = getDocumentPageIds(document.id)(getState()).filter((id) => id !== page.id)
    if (others.length === 0) {
      throw new PreconditionError('PRECONDITION_LAST_PAGE', 'A document needs at least one page.')
    }
    await changeOwnFile(document, others, () => sdkDeletePageAndSave(file, page.index))
  }
  deletePage(document.id, page)
  if (unusedFile) await freePageResource(unusedFile)
  await deletePageThumbnails(document.id, page.id)
}

export const deletePageAction =
  (pageKey: PageKey, document: AnyDocument): Thunk<Promise<void>> =>
  () => {
    trackEvent('QuilloryPDF.PageDelete')
    return changePages(pageKey.documentId, () => removePage(pageKey, document))
  }

// ---- moving ----

/** Takes ids out of the list and puts them where the target is: behind it when they come from further up. */
function movePageIds(ids: readonly string[], movingIds: readonly string[], targetId: string): readonly string[] {
  const [first] = movingIds
  if (!first) throw new UnexpectedError('first page to move not found').withData({ targetId })
  if (first === targetId) return ids
  if (ids.length === 0) throw new UnexpectedError('pages not found').withData({ movingIds, targetId })
  const target = ids.indexOf(targetId)
  if (target < 0) return ids
  const moving = new Set(movingIds)
  const isBehind = target > ids.indexOf(first)
  const before = ids.slice(0, isBehind ? target + 1 : target).filter((id) => !moving.has(id))
  const after = ids.slice(isBehind ? target + 1 : target).filter((id) => !moving.has(id))
  return [...before, ...ids.filter((id) => moving.has(id)), ...after]
}

/** The records of the pages in this order; false when each page is where it was. */
function renumberPages(ids: readonly string[]): PageRecord[] | false {
  let hasMoved = false
  const pages = ids.map((id, index) => {
    const page = getPageById(id)(getState())
    if (!page) throw new UnexpectedError('page not found').withData({ id })
    hasMoved ||= page.index !== index
    return { ...page, index, order: index * PAGE_ORDER_STEP }
  })
  return hasMoved && pages
}

/** Changes the order on the screen alone; tells whether there was something to change. */
export const reorderPagesAction =
  (documentId: string, movingIds: readonly string[], targetId: string): Thunk<boolean> =>
  () => {
    const ids = getDocumentPageIds(documentId)(getState())
    if (ids.length === 0) throw new UnexpectedError('pages not found').withData({ documentId })
    const pages = renumberPages(movePageIds(ids, movingIds, targetId))
    if (pages) setDocumentPages(documentId, pages)
    return pages !== false
  }

async function exchangeAtOffset(pageKey: PageKey, offset: number, file: AnyDocument): Promise<void> {
  const { page, document } = requirePage(pageKey)
  const target = getPageAtIndex(document.id, page.index + offset)(getState())
  if (!target) throw new UnexpectedError('target page not found').withData({ pageKey, offset })

  if (!isCloudOrVirtual(document)) {
    const ids = getDocumentPageIds(document.id)(getState()).with(page.index, target.id).with(target.index, page.id)
    await changeOwnFile(document, ids, () => sdkExchangePagesAndSave(file, page.index, target.index))
    exchangePages(document.id, page, target)
    return
  }
  if (isCloudDocument(document)) {
    // Pages that several people had added at once may still share a place.
    if (getPageOrder(page) === getPageOrder(target)) return movePage(pageKey, target.index, file)
    await postPageCommands(document.id, [
      updatePageCommand({ ...page, order: getPageOrder(target) }, document.id),
      updatePageCommand({ ...target, order: getPageOrder(page) }, document.id),
    ])
    if (hasChanged(page)) return
  }
  exchangePages(document.id, { ...page, revision: nextRevision(page) }, { ...target, revision: nextRevision(target) })
}

/** The page and the one at the offset change places. */
export const exchangePagesAction =
  (pageKey: PageKey, offset: number, document: AnyDocument): Thunk<Promise<void>> =>
  () => {
    trackEvent('QuilloryPDF.PageRearrange')
    return changePages(pageKey.documentId, () => exchangeAtOffset(pageKey, offset, document))
  }

async function movePage(pageKey: PageKey, index: number, file: AnyDocument): Promise<void> {
  const { page, document } = requirePage(pageKey)
  const target = getPageAtIndex(document.id, index)(getState())
  if (!target || target.id === page.id) return

  if (isCloudDocument(document)) {
    const isAfter = index > page.index
    const neighbour = getPageAtIndex(document.id, index + (isAfter ? 1 : -1))(getState())
    const placed = { ...page, order: orderBeside(target, neighbour, isAfter) }
    await postPageCommands(document.id, [updatePageCommand(placed, document.id)])
    if (!hasChanged(page)) updatePageIndex(document.id, { ...placed, revision: nextRevision(page) })
    return
  }
  if (!isCloudOrVirtual(document)) {
    const ids = movePageIds(getDocumentPageIds(document.id)(getState()), [page.id], target.id)
    await changeOwnFile(document, ids, () => sdkMovePageAndSave(file, page.index, index))
  }
  dispatch(reorderPagesAction(document.id, [page.id], target.id))
}

/** The page goes to the index, and those in between make room. */
export const movePageAction =
  (pageKey: PageKey, index: number, document: AnyDocument): Thunk<Promise<void>> =>
  () => {
    trackEvent('QuilloryPDF.PageRearrange')
    return changePages(pageKey.documentId, () => movePage(pageKey, index, document))
  }

// ---- rotating ----

/** The record alone says how a page lies that has a file of its own: the file may be shared. */
function turnRecord(page: PageRecord, quarterTurns: QuarterTurns, documentId: string): SizedPage {
  if (!page.dimensions) throw new UnexpectedError('page dimensions not found').withData({ id: page.id })
  const { rotation: ownRotation, cropBounds: ownBounds } = pageGeometryFields(page.dimensions)
  const rotation = normalizeDegrees((page.rotation ?? ownRotation) + quarterTurns * 90)
  const cropBounds = page.cropBounds ?? ownBounds
  const { extendedCropBounds, resourceReference = { id: documentId, pageNumber: page.index + 1 } } = page
  const dimensions = computePageDimensions({ rotation, cropBounds, extendedCropBounds })
  return { page: { ...page, rotation, cropBounds, resourceReference, revision: nextRevision(page) }, dimensions }
}

async function turnOnServer(page: PageRecord, quarterTurns: QuarterTurns, documentId: string) {
  const turned = turnRecord(page, quarterTurns, documentId)
  try {
    await postPageCommands(documentId, [updatePageCommand(turned.page, documentId, page.revision)])
  } catch (failure) {
    if (!hasChanged(page)) throw failure
  }
  return hasChanged(page) ? undefined : turned
}

/** Turns pages of the document's own file and writes it once. */
async function turnInFile(
  pages: readonly PageRecord[],
  quarterTurns: QuarterTurns,
  record: DocumentRecord,
  document: AnyDocument,
): Promise<SizedPage[]> {
  const { id } = record
  const turn = async (file: EngineDocumentRef) => {
    const turned: SizedPage[] = []
    for (const page of pages) {
      await pdfSdkClient.rotatePage(file, page.index, quarterTurns)
      turned.push({ page, dimensions: toPageDimensions(await sdkGetPageDimensions(file, page.index)) })
    }
    await storeDocumentFile(file)
    return turned
  }
  const turned = await changeOwnFile(record, getDocumentPageIds(id)(getState()), () =>
    'withResourceKey' in document ? document.withResourceKey(id, turn) : turn(document),
  )
  for (const page of pages) await deletePageThumbnails(id, page.id)
  return turned
}

async function rotatePages(
  documentId: string,
  pageKeys: readonly PageKey[],
  quarterTurns: QuarterTurns,
  file: AnyDocument,
): Promise<SizedPage[]> {
  const found = pageKeys.map((pageKey) => requirePage({ ...pageKey, documentId }))
  const pages = found.map(({ page }) => page)
  const document = found[0]?.document
  if (!document) return []
  if (!isCloudOrVirtual(document)) {
    const turned = await turnInFile(pages, quarterTurns, document, file)
    setPagesDimensions(documentId, turned)
    return turned
  }
  if (!isCloudDocument(document)) {
    const turned = pages.map((page) => turnRecord(page, quarterTurns, documentId))
    setPagesDimensions(documentId, turned)
    return turned
  }
  const answers = await Promise.allSettled(pages.map((page) => turnOnServer(page, quarterTurns, documentId)))
  const turned = answers.flatMap((answer) => (answer.status === 'fulfilled' && answer.value ? [answer.value] : []))
  // Those that the server has turned must show it, whatever became of the others.
  if (turned.length > 0) setPagesDimensions(documentId, turned)
  const failed = answers.find((answer) => answer.status === 'rejected')
  if (failed) throw failed.reason
  return turned
}

export const rotatePagesAction =
  (
    documentId: string,
    pageKeys: readonly PageKey[],
    quarterTurns: QuarterTurns,
    document: AnyDocument,
  ): Thunk<Promise<SizedPage[]>> =>
  () =>
    changePages(documentId, () => rotatePages(documentId, pageKeys, quarterTurns, document))

/** Resolves to nothing when somebody else has changed the page meanwhile. */
export const rotatePageAction =
  (pageKey: PageKey, quarterTurns: QuarterTurns, document: AnyDocument): Thunk<Promise<SizedPage | undefined>> =>
  async (dispatch) =>
    (await dispatch(rotatePagesAction(pageKey.documentId, [pageKey], quarterTurns, document)))[0]

// ---- what other people do ----

export const pageAddedAction =
  (documentId: string, apiPage: PageApiRecord): Thunk =>
  () => {
    const pages = requirePages(documentId)
    const known = pages.find(({ id }) => id === apiPage.id)
    if (known) {
      // It was added here, where somebody else has put a page at the same moment: the server gave it another place.
      const order = apiPage.index ?? getPageOrder(known)
      if (known.revision === apiPage.revision && order !== getPageOrder(known))
        updatePageIndex(documentId, { ...known, order })
      return
    }
    const page = pageFromApi({ documentId })(apiPage, pages.length)
    const index = pages.filter((other) => getPageOrder(other) <= getPageOrder(page)).length
    addPage(documentId, { ...page, index })
  }

export const pageDeletedAction =
  (documentId: string, pageId: string): Thunk<Promise<void>> =>
  async () => {
    if (!getPageById(pageId)(getState())) return
    deletePage(documentId, { id: pageId })
    await deletePageThumbnails(documentId, pageId)
  }

export const pageUpdatedAction =
  (documentId: string, apiPage: PageApiRecord): Thunk =>
  () => {
    const known = getPageById(apiPage.id)(getState())
    if (!known) return
    const page = { ...known, ...pageFromApi({ documentId })(apiPage, known.index) }
    if (getPageOrder(page) !== getPageOrder(known)) updatePageIndex(documentId, page)
    else if (page.dimensions && !samePageDimensions(page.dimensions, known.dimensions)) {
      setPageDimensions(documentId, page, page.dimensions)
    } else setPage(page)
  }
