import { toPageDimensions } from '@/annotations/page-dimensions'
import { BadInputError, UnexpectedError } from '@/core/errors'
import { getState, type Thunk } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { newUuid } from '@/core/values/ids'
import { convertFileToPdf } from '../files/file-conversion'
import { getDocumentById } from '../store/documents-slice'
import {
  copyPageRecord,
  type DocumentBuilderData,
  getPageOrder,
  ordersBetween,
  PAGE_ORDER_STEP,
  type PageRecord,
  pageGeometryFields,
} from '../store/page-records'
import { addPages, getDocumentPages } from '../store/pages-slice'
import { pdfDataCache } from '../worker/open-documents'
import { changePagesInTurn } from '../worker/page-turns'
import { sdkGetAllPagesDimensions } from '../worker/pdf-worker-client'
import { freePageResource } from './page-files'

/** They tell the pages of one file from those of the next, in the document builder. */
export const SOURCE_COLORS = ['lavender', 'aqua', 'orange', 'lime', 'carmine', 'yellow'] as const

const builderSourceData = (title: string, colorIndex: number): DocumentBuilderData => ({
  title,
  createdAt: Date.now(),
  color: SOURCE_COLORS[colorIndex] ?? SOURCE_COLORS[0],
})

const nextSourceColorIndex = (index: number): number => (index + 1) % SOURCE_COLORS.length

/** Files from cloud drives and tools carry a title beside their name. */
export type TitledSource = File & { readonly title?: string }

const MAX_FILE_SIZE = 1024 ** 3

function checkSize({ name: fileName, size: fileSize }: File): void {
  if (fileSize <= MAX_FILE_SIZE) return
  throw new BadInputError('BAD_INPUT_FILE_SIZE', 'File exceeds 1GB limit').withData({
    fileName,
    fileSize,
    maxFileSize: MAX_FILE_SIZE,
  })
}

/** The pages of a file, which is kept on this device. The records are still to be stored. */
async function importPagesFromFile(
  documentKey: DocumentKey,
  file: File,
  startIndex: number,
  baseOrder: number,
  documentBuilderData?: DocumentBuilderData,
): Promise<PageRecord[]> {
  const documentFile = await convertFileToPdf(file)
  const resourceId = newUuid()
  const document = getDocumentById(documentKey.documentId)(getState())
  try {
    const opened = await pdfDataCache.get(resourceId, { documentKey, document, resourceId, documentFile })
    const geometries = await sdkGetAllPagesDimensions(opened)
    return geometries.map((geometry, pageIndex) => {
      const index = startIndex + pageIndex
      const source = documentBuilderData && { ...documentBuilderData, pageNumber: pageIndex + 1 }
      return copyPageRecord(
        { index, documentKey, order: baseOrder + index * PAGE_ORDER_STEP, documentBuilderData: source },
        {
          ...pageGeometryFields(toPageDimensions(geometry)),
          resourceReference: { id: resourceId, pageNumber: pageIndex + 1 },
        },
      )
    })
  } finally {
    await pdfDataCache.release(resourceId)
  }
}

/** The page behind which others are inserted; none in front of the first and in an empty document. */
function findAnchor(pages: readonly PageRecord[], index: number | null | undefined): PageRecord | undefined {
  if (index === -1 || pages.length === 0) return undefined
  const anchor = typeof index === 'number' ? pages[index] : pages.at(-1)
  if (!anchor) throw new UnexpectedError('page id not found').withData({ index })
  return anchor
}

function colorIndexAfter(anchor: PageRecord | undefined): number {
  if (!anchor) return 0
  const { documentBuilderData } = anchor
  if (!documentBuilderData) throw new UnexpectedError('page document builder data not found').withData({ anchor })
  return nextSourceColorIndex((SOURCE_COLORS as readonly string[]).indexOf(documentBuilderData.color))
}

/** Puts the new pages between their neighbours; at the end they may stay as they are. */
function withOrders(pages: PageRecord[], anchor: PageRecord | undefined, next: PageRecord | undefined): PageRecord[] {
  if (!next) return pages
  const orders = ordersBetween({ previous: anchor, next }, pages.length)
  return pages.map((page, position) => ({ ...page, order: orders[position] }))
}

export interface InsertFilesOptions {
  /** Marks the pages of each file for the document builder. */
  readonly withSetUiProps?: boolean
  /** Makes the pages, but leaves it to the caller to add them. */
  readonly dryRun?: boolean
  /** Hears of files that can't be read, and lets the others go on; without it, the first one ends it all. */
  readonly onFileFailure?: ((file: File, failure: unknown) => void) | undefined
}

export interface InsertedPages {
  readonly pages: readonly PageRecord[]
  /** The id of each file's first page. */
  readonly coverPages: readonly string[]
}

/** Makes the pages, which nobody has yet. */
async function readFiles(
  documentKey: DocumentKey,
  files: readonly TitledSource[],
  position: number | null | undefined,
  { withSetUiProps, onFileFailure }: InsertFilesOptions,
): Promise<InsertedPages> {
  const existing = getDocumentPages(documentKey.documentId)(getState())
  const anchor = findAnchor(existing, position)
  const startIndex = anchor ? anchor.index + 1 : 0
  let colorIndex = withSetUiProps ? colorIndexAfter(anchor) : 0
  if (!onFileFailure) for (const file of files) checkSize(file)

  const imported: PageRecord[] = []
  const coverPages: string[] = []
  try {
    for (const file of files) {
      const builderData = withSetUiProps ? builderSourceData(file.title ?? file.name, colorIndex) : undefined
      const baseOrder = anchor ? getPageOrder(anchor) : 0
      const read = async () => {
        checkSize(file)
        return importPagesFromFile(documentKey, file, startIndex + imported.length, baseOrder, builderData)
      }
      const pages = await read().catch((failure) => {
        if (!onFileFailure) throw failure
        onFileFailure(file, failure)
      })
      if (!pages) continue
      colorIndex = nextSourceColorIndex(colorIndex)
      const [cover] = pages
      if (!cover) throw new UnexpectedError('cover page not found [impossible]').withData({ file: file.name })
      coverPages.push(cover.id)
      imported.push(...pages)
    }
  } catch (failure) {
    // Nobody will ever ask for the files that came before.
    const resourceIds = new Set(imported.map(({ resourceReference }) => resourceReference?.id ?? ''))
    for (const id of resourceIds) await freePageResource(id)
    throw failure
  }
  return { pages: withOrders(imported, anchor, existing[startIndex]), coverPages }
}

/**
 * Makes pages of files: behind the page at the index, in front of all at -1, without an index at the end. Neither server
 * nor any file hears of them here.
 */
export const insertFilesAsPagesAction =
  (
    documentKey: DocumentKey,
    files: readonly TitledSource[],
    index?: number | null,
    options: InsertFilesOptions = {},
  ): Thunk<Promise<InsertedPages>> =>
  () => {
    const { documentId } = documentKey
    const read = () => readFiles(documentKey, files, index, options)
    // Nothing changes yet, and reading many files takes long.
    if (options.dryRun) return read()
    return changePagesInTurn(documentId, async () => {
      const added = await read()
      addPages(documentId, added.pages)
      return added
    })
  }
