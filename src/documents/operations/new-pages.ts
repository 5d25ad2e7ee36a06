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
import { type DocumentRecord, isCloudDocument, isCloudOrVirtual } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'
import { copyPageRecord, orderBeside, type PageRecord, pageGeometryFields, spreadOrders } from '../store/page-records'
import { getPageScale, type PageScale, setPageScaleAction } from '../store/page-scales'
import { addPage, addPages, getDocumentPageIds, getPageAtIndex, getPageById } from '../store/pages-slice'
import { isCloudDocumentKey } from '../worker/open-documents'
import {
  type AnyDocument,
  createEmptyDocument,
  sdkAddNewPage,
  sdkAddNewPageAndSave,
  sdkCreateDocumentFromPage,
  sdkDuplicateDocumentPage,
  sdkDuplicatePageAndSave,
} from '../worker/pdf-worker-client'
import { fetchWholeIfCloud } from './cloud-documents'
import { addPageFile, changeOwnFile, changePages, freePageResource, keepPageFile, withNewFile } from './page-files'
import { putPageCalibration } from './page-scale-requests'

interface PageInDocument {
  readonly page: PageRecord
  readonly document: DocumentRecord
}

export function requirePage({ pageId, documentId }: Pick<PageKey, 'pageId' | 'documentId'>): PageInDocument {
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

const idsWith = ({ id }: DocumentRecord, page: Pick<PageRecord, 'id' | 'index'>): string[] =>
  getDocumentPageIds(id)(getState()).toSpliced(page.index, 0, page.id)

// ---- blank pages ----

async function insertBlankPage(pageKey: PageKey, isAfter: boolean, file: AnyDocument): Promise<void> {
  const { page, document } = requirePage(pageKey)
  const neighbour = getPageAtIndex(document.id, page.index + (isAfter ? 1 : -1))(getState())
  const index = isAfter ? page.index + 1 : page.index
  const order = orderBeside(page, neighbour, isAfter)
  const { width, height } = requireDimensions(page)
  const dimensions = pageDimensionsFromCrop([0, height, width, 0], 0)
  const options = { pageSize: { width, height } }

  if (!isCloudOrVirtual(document)) {
    const newPage = copyPageRecord(page, { dimensions, index, order })
    await changeOwnFile(document, idsWith(document, newPage), () => sdkAddNewPageAndSave(file, index - 1, options))
    addPage(document.id, newPage)
    return
  }
  const pageFile = await createEmptyDocument(document.id)
  await withNewFile(pageFile, () => sdkAddNewPage(pageFile, -1, options))
  const resourceReference = { id: pageFile.id ?? '', pageNumber: 1 }
  const newPage = copyPageRecord(page, { ...pageGeometryFields(dimensions), index, order, resourceReference })
  await addPageFile(document, pageFile, newPage)
  addPage(document.id, newPage)
}

/** A blank page as large as the given one: before it at offset 0, behind it at 1. */
export const insertBlankPageAction =
  (pageKey: PageKey, offset: number, document: AnyDocument): Thunk<Promise<void>> =>
  () => {
    trackEvent('QuilloryPDF.PageInsert')
    return changePages(pageKey.documentId, () => insertBlankPage(pageKey, offset > 0, document))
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

function copyWithMarkups(source: PageKey, { page, document }: PageInDocument, fields: Partial<PageRecord>): PageCopy {
  const copy = copyPageRecord(page, fields)
  const pageKey = pageKeyOf(page.documentKey ?? { documentId: document.id }, copy)
  const commands = Object.values(getPageAnnotationMap(getState(), source) ?? {})
    // Markups of the file come along in the copy of the file.
    .filter((annotation) => !isOnlyInFile(annotation))
    .map((annotation) => ({ type: 'add' as const, annotation: copyAnnotationForPage({ annotation, pageKey }) }))
  const scale = getPageScale(getState(), page.id)
  return { page: copy, pageKey, commands, scale: scale && { ...scale, pageId: copy.id, documentId: document.id } }
}

async function duplicatePage(pageKey: PageKey, file: AnyDocument): Promise<PageCopy> {
  const found = requirePage(pageKey)
  const { page, document } = found
  requireDimensions(page)
  const next = getPageAtIndex(document.id, page.index + 1)(getState())
  const place = { id: newId(), index: page.index + 1, order: orderBeside(page, next, true) }

  if (isCloudOrVirtual(document)) {
    const pageFile = await sdkCreateDocumentFromPage(file, page.index, { documentId: document.id })
    const resourceReference = { id: pageFile.id ?? '', pageNumber: 1 }
    const copy = copyWithMarkups(pageKey, found, { ...place, resourceReference })
    await addPageFile(document, pageFile, copy.page)
    return copy
  }
  const ids = idsWith(document, place)
  await changeOwnFile(document, ids, () => sdkDuplicatePageAndSave(file, page.index))
  return copyWithMarkups(pageKey, found, place)
}

/** A copy right behind the page, with its markups. */
export const duplicatePageAction =
  (pageKey: PageKey, document: AnyDocument): Thunk<Promise<PageCopy>> =>
  () => {
    trackEvent('QuilloryPDF.PageInsert')
    return changePages(pageKey.documentId, async () => {
      await fetchWholeIfCloud(pageKey.documentId)
      const copy = await duplicatePage(pageKey, document)
      addPage(pageKey.documentId, copy.page)
      if (copy.scale) setPageScaleAction(copy.scale)
      if (copy.commands.length > 0) canvasAnnotationsCommands(copy.pageKey, copy.commands)
      if (copy.scale && isCloudDocumentKey(pageKey)(getState())) await putPageCalibration(copy.scale, copy.scale)
      return copy
    })
  }

interface CopyPlace {
  readonly pageKey: PageKey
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
    for (const { pageKey, ...place } of places) {
      const found = requirePage(pageKey)
      requireDimensions(found.page)
      const copiedTo = await sdkDuplicateDocumentPage(file, found.page.index, newFile)
      const resourceReference = { id: newFile.id ?? '', pageNumber: copiedTo + 1 }
      made.push(copyWithMarkups(pageKey, found, { ...place, resourceReference }))
    }
    return made
  })
  await keepPageFile(newFile)
  return { newFile, copies }
}

async function duplicatePages(documentId: string, pageKeys: readonly PageKey[], file: AnyDocument) {
  const lastKey = pageKeys.at(-1)
  if (!lastKey) throw new UnexpectedError('page keys empty').withData({ documentId })
  const { page: last, document } = requirePage({ ...lastKey, documentId })
  const next = getPageAtIndex(documentId, last.index + 1)(getState())
  const orders = spreadOrders(pageKeys.length, last, next)
  const places = pageKeys.map((pageKey, position) => ({
    pageKey,
    index: last.index + 1 + position,
    order: orders[position] ?? 0,
  }))
  const byFile = groupedBy(places, ({ pageKey }) => {
    const resourceId = requirePage({ ...pageKey, documentId }).page.resourceReference?.id
    if (!resourceId) throw new UnexpectedError('resource id not found').withData({ pageKey })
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
  for (const { scale } of copies) if (scale) setPageScaleAction(scale)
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
  (documentId: string, pageKeys: readonly PageKey[], document: AnyDocument): Thunk<Promise<PageRecord[]>> =>
  () =>
    changePages(documentId, async () => {
      await fetchWholeIfCloud(documentId)
      return duplicatePages(documentId, pageKeys, document)
    })
