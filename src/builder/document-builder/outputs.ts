import { PDF_MIME_TYPE, stripKnownExtension } from '@/core/files/file-types'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { groupedBy, isNonEmpty } from '@/core/values/lists'
import { escapeRegExp } from '@/core/values/text'
import { withExportOptions } from '@/document-actions/export'
import { tellSignatureEnd } from '@/document-actions/signature-end'
import { exportDocumentAs } from '@/documents/files/document-export'
import type { DocumentRecord } from '@/documents/store/document-records'
import { addDocuments, getDocumentById, getDocumentEntries } from '@/documents/store/documents-slice'
import type { PageRecord } from '@/documents/store/page-records'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { sdkGetDocumentBookmarks } from '@/documents/worker/pdf-worker-client'
import type { EngineBookmark, EngineBookmarkInput, EngineDocumentRef } from '@/pdf-worker/contract'
import { createLocalDocument } from '@/sync/local-documents'
import type { QuickTool } from '../quick-tools'
import { groupPagesIntoRanges } from './page-ranges'

// ---- names ----

const twoDigits = (number: number) => `${number}`.padStart(2, '0')

/** "Plans-03": one more than the highest number that documents with this name have */
function nextCombinedTitle(title: string, suffix: string): string {
  const pattern = new RegExp(`^${escapeRegExp(title)}-(\\d+)(?:-.*)?$`)
  const numbers = Object.values(getDocumentEntries(getState())).map((document) =>
    Number(pattern.exec(document.title ?? '')?.[1] ?? 0),
  )
  return [title, twoDigits(Math.max(0, ...numbers) + 1), suffix].filter(Boolean).join('-')
}

/** Who splits a single file expects the parts to be called after it. A title that the user has given stays as it is. */
export const getBuilderTitle =
  (documentId: string, mode: QuickTool) =>
  (state: RootState): string => {
    const { title = '', isRenamed = false } = getDocumentById(documentId)(state) ?? {}
    if (isRenamed || mode !== 'split') return title
    const pages = getDocumentPages(documentId)(state)
    const source = pages[0]?.documentBuilderData?.title
    return source && groupPagesIntoRanges(pages).length === 1 ? stripKnownExtension(source) : title
  }

function titleOfOutput(documentId: string, mode: QuickTool, suffix: string): string {
  const title = getBuilderTitle(documentId, mode)(getState())
  const { isRenamed = false } = getDocumentById(documentId)(getState()) ?? {}
  return isRenamed ? [title, suffix].filter(Boolean).join('-') : nextCombinedTitle(title, suffix)
}

// ---- files ----

type BookmarksByFile = ReadonlyMap<string, readonly EngineBookmark[]>

/** What the source files say of their pages. The combined document has no bookmarks of its own. */
function joinBookmarks(
  documentId: string,
  records: readonly PageRecord[],
  byFile: BookmarksByFile,
): EngineBookmarkInput {
  const pages = groupedBy(records, (page) => page.resourceReference?.id ?? documentId)
  const all = [...byFile].flatMap(([fileId, found]) => {
    const idOf = (id: string | null) => (id === null ? 'null' : `${fileId} ${id}`)
    const indexes = new Map(pages.get(fileId)?.map((page) => [page.resourceReference?.pageNumber, page.index]))
    return found
      .toSorted((a, b) => a.index - b.index)
      .map(({ id, parent, index: _index, pageNumber, ...bookmark }) => {
        // Those of missing pages leave their place to what stands below them.
        const pageIndex = indexes.get(pageNumber) ?? -1
        return { ...bookmark, id: idOf(id), parent: idOf(parent), pageIndex }
      })
  })
  return Object.fromEntries(groupedBy(all, ({ parent }) => parent))
}

interface OutputProgress {
  readonly signal?: AbortSignal | undefined
  /** Called with the part that is done, from 0 to 1. */
  readonly onProgress?: ((part: number) => void) | undefined
}

/** A PDF of each list of pages, as the grid shows them */
export function buildFiles(
  documentId: string,
  parts: readonly (readonly string[])[],
  { signal, onProgress }: OutputProgress = {},
): Promise<Blob[]> {
  const total = parts.flat().length
  let done = 0
  const onPage = () => onProgress?.(++done / total)
  return withExportOptions(documentId, async (document, changes) => {
    const found = new Map<string, readonly EngineBookmark[]>()
    const onFile = async (file: EngineDocumentRef) => {
      const { id = '' } = file
      if (!found.has(id)) found.set(id, await sdkGetDocumentBookmarks(file))
    }
    const { records = [] } = changes
    const bookmarks = () => joinBookmarks(documentId, records, found)
    const order = records.map(({ id }) => id)
    const files: Blob[] = []
    let wasSigned = false
    const onSignatureEnd = () => {
      wasSigned = true
    }
    for (const ids of parts) {
      const pages = ids.map((id) => order.indexOf(id)).filter((index) => index >= 0)
      const options = { ...changes, withGrouping: true, bookmarks, onFile, pages, signal, onPage, onSignatureEnd }
      files.push(await exportDocumentAs(document, PDF_MIME_TYPE, options))
    }
    if (wasSigned) tellSignatureEnd([getDocumentById(documentId)(getState())?.title ?? 'New Document'])
    return files
  })
}

/** The pages, cut behind those that are named */
export function partsBetween(pageIds: readonly string[], splits: ReadonlySet<string>): string[][] {
  const parts: string[][] = []
  let part: string[] = []
  for (const [index, id] of pageIds.entries()) {
    part.push(id)
    if (!splits.has(id) && index < pageIds.length - 1) continue
    parts.push(part)
    part = []
  }
  return parts
}

// ---- documents ----

const COMPLETED = {
  merge: 'Merge completed',
  build: 'Build completed',
  split: 'Split completed',
  extract: 'Extract completed',
}
export type OutputKind = keyof typeof COMPLETED

export interface CompletedOutput {
  readonly title: string
  readonly files: readonly File[]
  readonly documents: readonly DocumentRecord[]
  /** They have done their service: what is done with the documents next makes room for a new one. */
  readonly usedPages: readonly string[]
}

const suffixOf = (kind: OutputKind, index: number): string =>
  kind === 'split' ? `split-${index + 1}` : kind === 'extract' ? 'extract' : ''

/** Where the builder stands inside another page, that gets the files. */
export function toNamedFiles(documentId: string, mode: QuickTool, kind: OutputKind, blobs: readonly Blob[]): File[] {
  const title = getBuilderTitle(documentId, mode)(getState())
  const suffix = (index: number) => (kind === 'extract' ? 'extracted' : suffixOf(kind, index))
  return blobs.map((blob, index) => {
    const name = [stripKnownExtension(title), suffix(index)].filter(Boolean).join('-')
    return new File([blob], `${name}.pdf`, { type: PDF_MIME_TYPE })
  })
}

/** Keeps the files as documents of this device. All appear at once, or none when one can't be kept. */
export async function toDocuments(
  documentId: string,
  mode: QuickTool,
  kind: OutputKind,
  blobs: readonly Blob[],
): Promise<Omit<CompletedOutput, 'usedPages'>> {
  // Before any of them is there: the parts of one document share their number.
  const files = blobs.map((blob, index) => {
    return new File([blob], `${titleOfOutput(documentId, mode, suffixOf(kind, index))}.pdf`, { type: PDF_MIME_TYPE })
  })
  const createdAt = Date.now()
  const documents: DocumentRecord[] = []
  for (const file of files) {
    const options = { withoutAutoUpload: true, withoutNavigation: true, dryRun: true }
    documents.push(await createLocalDocument({ file, title: stripKnownExtension(file.name), createdAt }, options))
  }
  if (isNonEmpty(documents)) addDocuments(documents)
  return { title: COMPLETED[kind], files, documents }
}
