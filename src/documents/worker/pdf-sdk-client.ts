import type { AnnotationRecord } from '@/annotations/records'
import { isMemoryError } from '@/core/errors'
import { createWorkerClient, withRpcOverrides } from '@/core/messaging/worker-rpc'
import { newUuid } from '@/core/values/ids'
import {
  type ApplyAnnotationsOptions,
  type EngineDocumentRef,
  type LayerRenderOptions,
  type PageExportOptions,
  PDF_SERVICE_NAME,
  type PdfSdkHost,
  type PdfSdkService,
  type RasterizeOptions,
  type Served,
} from '@/pdf-worker/contract'
import { unpackPageText } from '@/pdf-worker/packed-text'
import { CLIENT_OPTIONS, hostMethods, startPdfWorker, stopPdfWorker } from './start-worker'
import { createWorkerWatch, SIGN_OF_LIFE } from './worker-watch'
import { toWriterAnnotation } from './writer-annotations'

const onCall = createWorkerWatch({
  askForSign: () => service[SIGN_OF_LIFE](),
  replaceWorker() {
    stopPdfWorker()
    host?.forgetDocuments().catch((failure) => console.error('[pdfsdk] documents of a lost worker remain', failure))
  },
})

const service = createWorkerClient<PdfSdkService>(startPdfWorker, PDF_SERVICE_NAME, {
  ...CLIENT_OPTIONS,
  onCall,
})

/** Markups go in as the application keeps them. */
type WithMarkups<Options> = Omit<Options, 'annotations'> & {
  readonly annotations?: readonly AnnotationRecord[] | null | undefined
}
export type PageDrawingOptions = WithMarkups<Omit<RasterizeOptions, 'partsId'>> & {
  readonly aborter?: unknown
  /** Gets what stands so far while a drawing takes long. The bitmaps are to be closed. */
  readonly onPart?: (part: ImageBitmap) => void
}

/** Undefined, where there is no list: the worker tells an empty one from none. */
const toWriterInput = ({ documentId }: EngineDocumentRef, records: readonly AnnotationRecord[] | null | undefined) =>
  records?.map(toWriterAnnotation(documentId))

function toDrawingInput(document: EngineDocumentRef, options: PageDrawingOptions): RasterizeOptions {
  const { aborter: _aborter, onPart: _onPart, annotations, ...rest } = options
  return annotations ? { ...rest, annotations: toWriterInput(document, annotations) ?? null } : rest
}

export type Rotation = number | null | undefined

const partListeners = new Map<string, (part: ImageBitmap) => void>()

export function emitPagePart(partsId: string, part: ImageBitmap): void {
  const listener = partListeners.get(partsId)
  if (listener) listener(part)
  else part.close()
}

const drawingCall =
  <R>(draw: (document: EngineDocumentRef, page: number, rotation: Rotation, options: RasterizeOptions) => Promise<R>) =>
  async (document: EngineDocumentRef, pageIndex: number, rotation: Rotation, options: PageDrawingOptions) => {
    const input = toDrawingInput(document, options)
    if (!options.onPart) return draw(document, pageIndex, rotation, input)
    const partsId = newUuid()
    partListeners.set(partsId, options.onPart)
    try {
      return await draw(document, pageIndex, rotation, { ...input, partsId })
    } finally {
      partListeners.delete(partsId)
    }
  }

/** Every method of the worker by its name; some take what the application has at hand. */
export const pdfSdkClient = withRpcOverrides(service, {
  rasterizePage: drawingCall(service.rasterizePage),
  drawPage: drawingCall(service.drawPage),
  getPageText: async (document: EngineDocumentRef, pageIndex: number, layers?: LayerRenderOptions | null) =>
    unpackPageText(await service.getPageText(document, pageIndex, layers)),
  applyAnnotationsToPage: (
    document: EngineDocumentRef,
    pageIndex: number,
    annotations: readonly AnnotationRecord[],
    layers?: LayerRenderOptions | null,
    options?: ApplyAnnotationsOptions,
  ) => service.applyAnnotationsToPage(document, pageIndex, toWriterInput(document, annotations) ?? [], layers, options),
  exportDocumentPage: (
    target: EngineDocumentRef,
    source: EngineDocumentRef,
    pageIndex: number,
    rotation: Rotation,
    { annotations, ...options }: WithMarkups<PageExportOptions>,
  ) => {
    const input = toWriterInput(source, annotations)
    return service.exportDocumentPage(target, source, pageIndex, rotation, {
      ...options,
      ...(input && { annotations: input }),
    })
  },
})

const PROGRESS_EVENT = 'pdfsdk-download-progress'
type DownloadProgress = Parameters<PdfSdkHost['onDownloadProgress']>[0]

export function emitDownloadProgress(detail: DownloadProgress): void {
  dispatchEvent(new CustomEvent(PROGRESS_EVENT, { detail }))
}

/** Calls back with the percentage of each file that is being downloaded; returns the function that stops it. */
export function onDownloadProgressEvent(listener: (progress: DownloadProgress) => void): () => void {
  const onEvent = (event: Event) => listener((event as CustomEvent<DownloadProgress>).detail)
  addEventListener(PROGRESS_EVENT, onEvent)
  return () => removeEventListener(PROGRESS_EVENT, onEvent)
}

// ---- memory ----

interface WorkerHost {
  readonly methods: Served<PdfSdkHost>
  /** Closes all documents that nobody uses; tells whether there were any. */
  readonly closeUnusedDocuments: () => Promise<boolean>
  /** The worker is gone, and with it what it had open: whoever needs a document opens it anew. */
  readonly forgetDocuments: () => Promise<void>
}

let host: WorkerHost | undefined

export const closeUnusedDocuments = async (): Promise<boolean> => (await host?.closeUnusedDocuments()) ?? false

/** The modules that know the open documents stand above this one. */
export function setWorkerHost(installed: WorkerHost): void {
  Object.assign(hostMethods, installed.methods)
  host = installed
}

/** Makes room and calls once more when the worker is out of memory. */
export const withMemoryRetry =
  <Args extends unknown[], R>(call: (...args: Args) => Promise<R>, secondCall = call) =>
  async (...args: Args): Promise<R> => {
    try {
      return await call(...args)
    } catch (failure) {
      if (!isMemoryError(failure) || !(await closeUnusedDocuments())) throw failure
      return secondCall(...args)
    }
  }
