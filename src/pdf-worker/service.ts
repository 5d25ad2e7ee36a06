import { delayResolve } from '@/core/async/calls'
import { MemoryError, serializeError } from '@/core/errors'
import { encodeImage } from '@/core/images/encode'
import type { MethodWithOptions, RpcMethods } from '@/core/messaging/worker-rpc'
import type { EngineDocument } from '@/engine/document'
import { setFallbackFonts } from '@/engine/fallback-fonts'
import { pdfium } from '@/engine/loader'
import { dependencies } from '../../package.json'
import { getPageDrawings, setPageViewport } from './annotations/drawing-scales'
import { prepareTexts } from './annotations/text-drawing'
import { applyBookmarksToDocument, getDocumentBookmarks } from './bookmarks'
import type {
  BlankDocumentOptions,
  EngineDocumentRef,
  EngineMemoryReport,
  FallbackFont,
  PdfSdkService,
  Served,
} from './contract'
import { inDocumentQueue } from './document-queue'
import * as documents from './documents'
import { applyLayersToDocument, getDocumentLayers, hasLayersContent } from './file-layers'
import { fontOnDemand } from './font-on-demand'
import * as generators from './generators'
import { searchPage } from './page-search'
import { packPageText } from './page-text'
import * as pages from './pages'
import { setPainterFonts } from './painters'
import * as rasters from './rasterising'
import { dropSnapCache, findPageCorners, snapToPagePoints } from './snapping'
import { createDocumentWithHeaderFooter, createDocumentWithPageNumbers, createDocumentWithWatermark } from './stamping'

type Work<Args extends unknown[], R> = (document: EngineDocument, ...args: Args) => R | Promise<R>

/** A method of one document: it waits for its turn, then gets the document that the reference names. */
const onDocument =
  <Args extends unknown[], R>(work: Work<Args, R>) =>
  (ref: EngineDocumentRef, ...args: Args): Promise<R> =>
    inDocumentQueue([ref.doc.ptr], () => work(documents.toEngineDocument(ref), ...args))

/** The next request of the document needn't wait for the result. */
const ahead =
  <Args extends unknown[], R>(work: (...args: Args) => Promise<{ readonly result: Promise<R> }>) =>
  async (...args: Args): Promise<R> =>
    (await work(...args)).result

function loadFallbackFonts(fonts: readonly FallbackFont[]): boolean {
  setFallbackFonts(fonts.map(fontOnDemand))
  setPainterFonts(fonts)
  return true
}

function reportMemory(): EngineMemoryReport {
  return { heapSizeBytes: pdfium().bytes.length, documents: documents.listDocuments() }
}

async function disposeDocument(ref: EngineDocumentRef): Promise<void> {
  await inDocumentQueue([ref.doc.ptr], async () => {
    const document = documents.toEngineDocument(ref)
    rasters.dropPreparedScenes(document)
    dropSnapCache(document)
    await documents.disposeDocument(ref, pdfium().bytes.length)
  })
}

/** A document that serves as a template may still be changing. */
const afterTemplate =
  <Options extends BlankDocumentOptions, R>(make: (options: Options) => Promise<R>) =>
  (options: Options): Promise<R> =>
    inDocumentQueue(options.templateDocument ? [options.templateDocument.doc.ptr] : [], () => make(options))

const rasterizePage = onDocument(rasters.rasterizePage)

async function encodePage(ref: EngineDocumentRef, pageIndex: number, type: string): Promise<Blob> {
  const raster = await rasterizePage(ref, pageIndex, null, { scale: 1 })
  return raster.type === type ? raster : encodeImage(raster, type)
}

/** Every method that the page can call. What belongs to one document runs one after the other. */
const PDFSDK_SERVICE = {
  getVersions: () => ({
    sdk: dependencies['@embedpdf/pdfium'].replace('^', ''),
    objects: dependencies['@libpdf/core'].replace('^', ''),
  }),
  reportMemory,
  loadFallbackFonts,

  createDocument: documents.createDocument,
  getDocumentFromUrl: documents.getDocumentFromUrl,
  getDocumentFromFile: documents.getDocumentFromFile,
  getDocumentBuffer: onDocument(documents.saveDocumentToBuffer),
  getDocumentSize: onDocument(documents.getDocumentSize),
  getSignatures: onDocument((document) => document.signatures),
  isAsOpened: onDocument((document) => document.unchangedFile !== undefined),
  hasPages: onDocument(pages.hasPages),
  disposeDocument,

  getPageCount: onDocument(pages.getPageCount),
  getPageRotation: onDocument(pages.getPageRotation),
  rotatePage: onDocument(pages.rotatePage),
  exchangePages: onDocument(pages.exchangePages),
  movePage: onDocument(pages.movePage),
  deletePage: onDocument(pages.deletePage),
  duplicatePage: onDocument(pages.duplicatePage),
  addNewPage: onDocument(pages.addNewPage),
  duplicateDocumentPage: (ref, pageIndex, target, targetIndex) =>
    inDocumentQueue([ref.doc.ptr, target.doc.ptr], () =>
      pages.duplicateDocumentPage(
        documents.toEngineDocument(ref),
        pageIndex,
        documents.toEngineDocument(target),
        targetIndex,
      ),
    ),
  filterDocumentPages: onDocument(pages.filterDocumentPages),
  createDocumentFromPage: onDocument(pages.createDocumentFromPage),
  exportDocumentPage: (target, source, ...rest) =>
    inDocumentQueue([target.doc.ptr, source.doc.ptr], () =>
      pages.exportDocumentPage(documents.toEngineDocument(target), documents.toEngineDocument(source), ...rest),
    ),
  copyDocumentProperties: (target, source) =>
    inDocumentQueue([target.doc.ptr, source.doc.ptr], () =>
      documents.toEngineDocument(target).takeProperties(documents.toEngineDocument(source)),
    ),
  prepareDocument: onDocument(pages.prepareDocument),
  prepareDocumentForTemplate: onDocument(pages.prepareDocumentForTemplate),
  // Some pages have a hundred thousand: the page itself, asked for a moment later, needn't wait for them all.
  getPageAnnotations: (ref, pageIndex) =>
    pages.getPageAnnotations(documents.toEngineDocument(ref), pageIndex, async (work) => {
      await delayResolve(undefined, 0)
      return inDocumentQueue([ref.doc.ptr], work)
    }),
  getPageAnnotationCount: onDocument(pages.getPageAnnotationCount),
  applyAnnotationsToPage: onDocument(pages.applyAnnotationsToPage),
  prepareTexts,

  getPageDimensions: onDocument(rasters.getPageDimensions),
  getAllPagesDimensions: onDocument(rasters.getAllPagesDimensions),
  getAllPagesData: onDocument(rasters.getAllPagesData),
  getPageDrawings: onDocument(getPageDrawings),
  setPageViewport: onDocument(setPageViewport),
  rasterizePage,
  encodePage,
  drawPage: ahead(onDocument(rasters.drawPage)),
  snapshotPage: onDocument(rasters.snapshotPage),
  getPageText: onDocument(packPageText),
  searchPage: onDocument(searchPage),
  snapToPagePoints: onDocument(snapToPagePoints),
  findPageCorners: onDocument(findPageCorners),

  getDocumentBookmarks: onDocument(getDocumentBookmarks),
  applyBookmarksToDocument: onDocument(applyBookmarksToDocument),
  getDocumentLayers: onDocument(getDocumentLayers),
  applyLayersToDocument: onDocument(applyLayersToDocument),
  hasLayersContent: onDocument(hasLayersContent),

  convertImageToPdf: generators.imagesToPdf,
  createDocumentFromImageFile: generators.imagesToPdf,
  createBlankDocument: (options = {}) => afterTemplate(generators.createBlankDocument)(options),
  createBlankDocumentFile: afterTemplate(generators.createBlankDocumentFile),
  createDocumentFromMerge: generators.createDocumentFromMerge,
  createDocumentFromFlattening: generators.createDocumentFromFlattening,
  createDocumentCompressed: generators.createDocumentCompressed,
  createDocumentWithPageNumbers,
  createDocumentWithHeaderFooter,
  createDocumentWithWatermark,
} satisfies Omit<Served<PdfSdkService>, 'getDocumentFromData'>

/** Pictures and bytes are handed over rather than copied. */
const handOver = <Args extends unknown[], R extends ArrayBuffer | ImageBitmap>(
  method: (...args: Args) => Promise<R>,
): MethodWithOptions<Args, R> => ({
  withOptions: async (...args) => {
    const result = await method(...args)
    return [result, { transfer: [result] }]
  },
})

export const SERVED_METHODS: RpcMethods = {
  ...PDFSDK_SERVICE,
  getDocumentFromData: { withOptions: documents.getDocumentFromData },
  getDocumentBuffer: handOver(PDFSDK_SERVICE.getDocumentBuffer),
  drawPage: handOver(PDFSDK_SERVICE.drawPage),
}

/** Failures travel as plain records; an engine that gave up counts as out of memory, so that the page tries again. */
export function toWireError(error: unknown): unknown {
  if (!(error instanceof WebAssembly.RuntimeError)) return serializeError(error) ?? serializeError('Unknown error')
  return new MemoryError('MEMORY_OPERATION_OUT_OF_MEMORY', 'aborted operation').toJson()
}
