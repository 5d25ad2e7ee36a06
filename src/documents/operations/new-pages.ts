import { trackEvent } from '@/account/usage-events'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { copyAnnotationForPage, isOnlyInFile } from '@/annotations/records'
import { UnexpectedError } from '@/core/errors'
import { getState, type Thunk } from '@/core/store/access'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { groupedBy } from '@/core/values/lists'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import type { MarkupCommand, PageCommands } from '../annotations/change-intents'
import { canvasAnnotationsCommands, canvasAnnotationsPagesCommands } from '../annotations/change-intents'
import { getPageAnnotationMap } from '../annotations/collection'
import { type DocumentRecord, hasPageFiles, isCloudDocument } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'
import {
  copyPageRecord,
  isRoomBetween,
  ordersBetween,
  type PageRecord,
  pageGeometryFields,
} from '../store/page-records'
import { getPageScale, type PageScale, setPageScales } from '../store/page-scales'
import { addPages, getDocumentPageIds, getPageAtIndex, getPageById, orderPages } from '../store/pages-slice'
import { isCloudDocumentKey } from '../worker/open-documents'
import { changePagesInTurn } from '../worker/page-turns'
import {
  type AnyDocument,
  createEmptyDocument,
  sdkAddNewPage,
  sdkCreateDocumentFromPage,
  sdkDuplicateDocumentPage,
  sdkDuplicatePage,
} from '../worker/pdf-worker-client'
import { fetchWholeIfCloud } from './cloud-documents'
import {
  addPageFile,
  announcePage,
  changeOwnFile,
  findLostPage,
  freePageResource,
  keepPageFile,
  withNewFile,
} from './page-files'
import { putPageCalibration } from './page-scale-requests'

interface PageInDocument {
  readonly page: PageRecord
  readonly document: DocumentRecord
}

/** Numbers of pages change while something waits for its turn. */
export type PagePlace = Pick<PageKey, 'pageId' | 'documentId'>

export function requirePage({ pageId, documentId }: PagePlace): PageInDocument {
  const page = getPageById(pageId)(getState())
  if (!page) throw new UnexpectedError('page not found').withData({ pageId, documentId })
  const document = getDocumentById(documentId)(getState())
  if (!document) throw new UnexpectedError('document not found').withData({ documentId })
  return { page, document }
}

function requireDimensions({ id, dimensions }: PageRecord) {
  if (!dimensions) throw new UnexpectedError('page dimensions not found').withData({ id })
  return dimensions
}

const idsWith = ({ id }: DocumentRecord, pageId: string, index: number): string[] =>
  getDocumentPageIds(id)(getState()).toSpliced(index, 0, pageId)

/** The orders of new pages that are to begin at the index */
function ordersAt(document: DocumentRecord, index: number, count = 1): number[] {
  const gap = () => {
    const [previous, next] = [index - 1, index].map((at) => getPageAtIndex(document.id, at)(getState()))
    return { previous, next }
  }
  const orders = ordersBetween(gap(), count)
  // The server gives new places by itself.
  if (isCloudDocument(document) || isRoomBetween(gap(), orders)) return orders
  orderPages(document.id, getDocumentPageIds(document.id)(getState()))
  return ordersBetween(gap(), count)
}

// ---- blank pages ----

async function insertBlankPage(place: PagePlace, isAfter: boolean, file: AnyDocument): Promise<void> {
  const { page, document } = requirePage(place)
  const index = isAfter ? page.index + 1 : page.index
  const [order] = ordersAt(document, index)
  const { width, height, pointsPerUnit } = requireDimensions(page)
  const dimensions = pageDimensionsFromCrop([0, height, width, 0], 0, pointsPerUnit)
  const options = { pageSize: { width, height, pointsPerUnit } }

  if (!hasPageFiles(document)) {
    const newPage = copyPageRecord(page, { dimensions, scaledDrawings: undefined, index, order })
    const ids = idsWith(document, newPage.id, index)
    await changeOwnFile(document, ids, file, (own) => sdkAddNewPage(own, index - 1, options))
    addPages(document.id, [newPage])
    return
  }
  const request = `blank page ${isAfter ? 'after' : 'before'} ${page.id}`
  const lost = findLostPage(request)
  // Where it has come by itself since, another one is wanted now.
  if (lost && !getPageById(lost.id)(getState())) {
    await announcePage(document.id, lost, request)
    addPages(document.id, [lost])
    return
  }
  const pageFile = await createEmptyDocument(document.id)
  await withNewFile(pageFile, () => sdkAddNewPage(pageFile, -1, options))
  const resourceReference = { id: pageFile.id ?? '', pageNumber: 1 }
  const geometry = pageGeometryFields(dimensions)
  const newPage = copyPageRecord(page, { ...geometry, scaledDrawings: undefined, index, order, resourceReference })
  await addPageFile(document, pageFile, newPage, request)
  addPages(document.id, [newPage])
}

/** A blank page as large as the given one: before it at offset 0, behind it at 1. */
export const insertBlankPageAction =
  (place: PagePlace, offset: number, document: AnyDocument): Thunk<Promise<void>> =>
  () => {
    trackEvent('QuilloryPDF.PageInsert')
    return changePagesInTurn(place.documentId, () => insertBlankPage(place, offset > 0, document))
  }

// ---- copies ----

export interface PageCopy {
  readonly page: PageRecord
  readonly pageKey: PageKey
  /** They put the markups on the copy. */
  readonly commands: readonly MarkupCommand[]
  /** Without it, the measurements among them would show other lengths. */
  readonly scale: PageScale | undefined
}

function copyWithMarkups(source: PagePlace, { page, document }: PageInDocument, fields: Partial<PageRecord>): PageCopy {
  const copy = copyPageRecord(page, fields)
  const pageKey = pageKeyOf(page.documentKey ?? { documentId: document.id }, copy)
  const commands = Object.values(getPageAnnotationMap(getState(), source) ?? {})
    // Markups of the file come along in the copy of the file.
    .filter((annotation) => !isOnlyInFile(annotation))
    .map((annotation) => ({ type: 'add' as const, annotation: copyAnnotationForPage({ annotation, pageKey }) }))
  const scale = getPageScale(getState(), page.id)
  return { page: copy, pageKey, commands, scale: scale && { ...scale, pageId: copy.id, documentId: document.id } }
}

async function duplicatePage(source: PagePlace, file: AnyDocument): Promise<PageCopy> {
  const found = requirePage(source)
  const { page, document } = found
  requireDimensions(page)
  const index = page.index + 1
  const [order] = ordersAt(document, index)
  const place = { id: newId(), index, order }

  if (hasPageFiles(document)) {
    const request = `copy of ${page.id}`
    const lost = findLostPage(request)
    if (lost) {
      await announcePage(document.id, lost, request)
      return copyWithMarkups(source, found, lost)
    }
    const pageFile = await sdkCreateDocumentFromPage(file, page.index, { documentId: document.id })
    const resourceReference = { id: pageFile.id ?? '', pageNumber: 1 }
    const copy = copyWithMarkups(source, found, { ...place, resourceReference })
    await addPageFile(document, pageFile, copy.page, request)
    return copy
  }
  const ids = idsWith(document, place.id, index)
  await changeOwnFile(document, ids, file, (own) => sdkDuplicatePage(own, page.index))
  return copyWithMarkups(source, found, place)
}

/** A copy right behind the page, with its markups. */
export const duplicatePageAction =
  (source: PagePlace, document: AnyDocument): Thunk<Promise<PageCopy>> =>
  () => {
    trackEvent('QuilloryPDF.PageInsert')
    return changePagesInTurn(source.documentId, async () => {
      await fetchWholeIfCloud(source.documentId)
      const copy = await duplicatePage(source, document)
      addPages(source.documentId, [copy.page])
      if (copy.scale) setPageScales([copy.scale])
      if (copy.commands.length > 0) canvasAnnotationsCommands(copy.pageKey, copy.commands)
      if (copy.scale && isCloudDocumentKey(source)(getState())) await putPageCalibration(copy.scale, copy.scale)
      return copy
    })
  }

interface CopyPlace {
  readonly pageId: string
  readonly index: number
  readonly order: number
}

/** Copies pages of one file into a new one, which is kept. */
async function copyIntoNewFile(
  documentId: string,
  places: readonly CopyPlace[],
  file: AnyDocument,
): Promise<{ newFile: EngineDocumentRef; copies: PageCopy[] }> {
  const newFile = await createEmptyDocument(documentId)
  const copies = await withNewFile(newFile, async () => {
    const made: PageCopy[] = []
    for (const { pageId, ...place } of places) {
      const source = { pageId, documentId }
      const found = requirePage(source)
      requireDimensions(found.page)
      const copiedTo = await sdkDuplicateDocumentPage(file, found.page.index, newFile)
      const resourceReference = { id: newFile.id ?? '', pageNumber: copiedTo + 1 }
      made.push(copyWithMarkups(source, found, { ...place, resourceReference }))
    }
    return made
  })
  await keepPageFile(newFile)
  return { newFile, copies }
}

async function duplicatePages(documentId: string, pageIds: readonly string[], file: AnyDocument) {
  const { page: last, document } = requirePage({ pageId: pageIds.at(-1) ?? '', documentId })
  const orders = ordersAt(document, last.index + 1, pageIds.length)
  const places = pageIds.map((pageId, position) => ({
    pageId,
    index: last.index + 1 + position,
    order: orders[position] ?? 0,
  }))
  const byFile = groupedBy(places, ({ pageId }) => {
    const resourceId = requirePage({ pageId, documentId }).page.resourceReference?.id
    if (!resourceId) throw new UnexpectedError('resource id not found').withData({ pageId })
    return resourceId
  })

  const newFiles: EngineDocumentRef[] = []
  const copies: PageCopy[] = []
  try {
    for (const group of byFile.values()) {
      const made = await copyIntoNewFile(documentId, group, file)
      newFiles.push(made.newFile)
      copies.push(...made.copies)
    }
  } catch (failure) {
    for (const { id = '' } of newFiles) await freePageResource(id)
    throw failure
  }
  copies.sort((a, b) => a.page.index - b.page.index)
  const pages = copies.map(({ page }) => page)
  addPages(documentId, pages)
  setPageScales(copies.flatMap(({ scale }) => scale ?? []))
  const commands = copies.flatMap(({ pageKey, commands }): [string, PageCommands][] =>
    commands.length > 0 ? [[pageKey.pageId, { pageKey, commands }]] : [],
  )
  if (commands.length > 0) {
    canvasAnnotationsPagesCommands(Object.fromEntries(commands), { withPost: isCloudDocument(document) })
  }
  return pages
}

/** Copies of all pages behind the last of them, in a document that is put together from several files. */
export const duplicatePagesAction =
  (documentId: string, pageIds: readonly string[], document: AnyDocument): Thunk<Promise<PageRecord[]>> =>
  () =>
    changePagesInTurn(documentId, async () => {
      await fetchWholeIfCloud(documentId)
      return duplicatePages(documentId, pageIds, document)
    })
