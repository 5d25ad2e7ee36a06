import { createContext, type ReactNode, type Ref, useEffect, useImperativeHandle, useMemo } from 'react'
import { createDeferred, onceResettable } from '@/core/async/calls'
import { CancelledError, UnexpectedError } from '@/core/errors'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { type DocumentKey, documentKeyString, isPersistentDocumentKey } from '@/core/values/document-keys'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import { hasPageFiles, isCloudDocument } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'
import type { PageRecord, PageResourceReference } from '../store/page-records'
import { getPageAtIndex } from '../store/pages-slice'
import { findPlaceInFile } from '../worker/file-order'
import { pdfDataCache } from '../worker/open-documents'
import { OpenFailure } from '../worker/open-failure'
import { connectWorkerHost } from '../worker/pdf-worker-host'
import { type DocumentData, getDocumentData, setDataFromDocumentAction } from './document-data'
import { restoreDocumentData, withDocumentData } from './document-offload'
import { catchUpWithFile } from './interrupted-changes'
import { PdfDocumentSearch } from './text-search'

connectWorkerHost()

/** Takes the file that holds a page, the page's index there and in the document, and the page's record, if there is one. */
export type UseResource<R> = (
  file: EngineDocumentRef,
  fileIndex: number,
  index: number,
  page: PageRecord | undefined,
) => R | Promise<R>

type ErrorHandler = (failure: unknown) => void

/** An open document. Its pages may lie in several files, each of which is held only while it is used. */
export interface DocumentHandle {
  readonly documentKey: DocumentKey
  /** The document's id, under which its own file is kept. */
  readonly id: string
  /** The pages are known. */
  readonly ready: boolean
  readonly readyPromise: Promise<unknown>
  /** Settles when what was offloaded is back in memory. */
  readonly restorePromise: Promise<unknown>
  /** Settles when the first `init` is through. */
  readonly initPromise: Promise<unknown>
  /** Brings back what was offloaded; may be called again whenever the document has changed. */
  init(): Promise<void>
  /** Receives what keeps a file from being opened; else whoever needs the file gets the failure. */
  onError(handler: ErrorHandler | null): void
  /** Whether the pages lie in files of their own. */
  isResource(): boolean
  /** What the document's own file says, read once. */
  data(): Promise<DocumentData>
  getPage(index: number): Promise<PageRecord | undefined>
  /** Holds the file of this key while the function runs. */
  withResourceKey<R>(
    key: string,
    use: (file: EngineDocumentRef) => R | Promise<R>,
    resourceReference?: PageResourceReference,
  ): Promise<R>
  /** Holds the file of a page while the function runs. */
  withResource<R>(index: number, use: UseResource<R>): Promise<R>
}

/** From this version on, the server knows the pages of a document. */
const APV_WITH_PAGES = 3

/** The documents whose pages are known to be those of their files. */
const caughtUp = new Set<string>()

/** Compares the pages with their file, once. Without an answer, they are shown as they were last seen. */
async function catchUp(handle: DocumentHandle): Promise<void> {
  const { documentKey, id } = handle
  const document = getDocumentById(id)(getState())
  const hasOwnFile = isPersistentDocumentKey(documentKey) && document !== null && !hasPageFiles(document)
  if (!hasOwnFile || caughtUp.has(id)) return
  caughtUp.add(id)
  await catchUpWithFile(handle).catch((failure) => {
    caughtUp.delete(id)
    console.error('Comparing pages with their file failed', failure)
  })
}

function arePagesKnown(documentKey: DocumentKey): boolean {
  if (!isPersistentDocumentKey(documentKey)) return true
  const document = getDocumentById(documentKey.documentId)(getState())
  return document !== null && (!isCloudDocument(document) || document.apv === APV_WITH_PAGES)
}

interface HandleOptions {
  readonly documentKey: DocumentKey
  /** The file to show instead of the document's own. */
  readonly resourceId?: string | null | undefined
}

interface CreationOptions extends HandleOptions {
  /** Somebody else keeps the document's data in memory. */
  readonly isDataHeld?: boolean
}

function createDocumentHandle({ documentKey, resourceId, isDataHeld }: CreationOptions): DocumentHandle {
  const { documentId: id } = documentKey
  const ready = createDeferred()
  const firstRestore = createDeferred<unknown>()
  const firstInit = createDeferred<unknown>()
  // Whoever needs a page hears of a failure; nobody else has to listen.
  for (const { promise } of [firstRestore, firstInit]) promise.catch(() => undefined)
  let isReady = false
  let restoring = firstRestore.promise
  let errorHandler: ErrorHandler | null = null
  const getDocument = () => getDocumentById(id)(getState())
  /** All that were asked for; one that could be opened stays, whatever becomes of it later. */
  const files = new Map<string, Promise<unknown>>()
  const openedFiles = new Set<string>()

  /**
   * Where others can be seen, only the pages of one file are missing. Somebody may have deleted them just after they came;
   * without a connection, it isn't on this device yet.
   */
  async function isOfPagesAlone(key: string, failure: unknown): Promise<boolean> {
    if (!(failure instanceof OpenFailure)) return false
    const others = [...files].flatMap(([other, opening]) =>
      other !== key || failure.type === 'noConnection' ? [opening] : [],
    )
    return Promise.any(others).then(
      () => true,
      () => false,
    )
  }

  async function open(key: string, resourceReference?: PageResourceReference): Promise<EngineDocumentRef> {
    const context = { documentKey, document: getDocument(), resourceId: resourceId ?? key, resourceReference }
    const opening = pdfDataCache.get(key, context)
    if (!openedFiles.has(key)) files.set(key, opening)
    try {
      const file = await opening
      openedFiles.add(key)
      return file
    } catch (failure) {
      if (!errorHandler || (await isOfPagesAlone(key, failure))) throw failure
      errorHandler(failure)
      if (failure instanceof OpenFailure && (failure.type === 'invalidPDF' || failure.type === 'unknownIssue')) {
        const message = `pdfDataManager: ${failure.type} ${failure.cause}`
        throw new UnexpectedError(message).withCause(failure.cause).withData(context)
      }
      throw new CancelledError('CANCELLED_pdfDataManager', 'error handled by documentHandle.errorHandler').withCause(
        failure,
      )
    }
  }

  async function restore(): Promise<void> {
    if (isDataHeld) return
    try {
      await dispatch(restoreDocumentData(documentKey))
    } catch (failure) {
      errorHandler?.(new OpenFailure('unknownIssue', failure))
      throw failure
    }
  }

  async function becomeReady(): Promise<void> {
    isReady = true
    ready.resolve()
    await restoring
    await dispatch(setDataFromDocumentAction(documentKey, handle.data))
  }

  const readData = onceResettable(() => getDocumentData(handle))

  const handle: DocumentHandle = {
    documentKey,
    id,
    get ready() {
      return isReady
    },
    readyPromise: ready.promise,
    get restorePromise() {
      return restoring
    },
    initPromise: firstInit.promise,

    async init() {
      restoring = restore().then(() => catchUp(handle))
      firstRestore.resolve(restoring)
      const done = Promise.all([restoring, arePagesKnown(documentKey) && becomeReady()])
      firstInit.resolve(done)
      await done
    },
    onError(handler) {
      errorHandler = handler
    },
    isResource: () => hasPageFiles(getDocument()),
    data() {
      const data = readData()
      data.catch(readData.reset)
      return data
    },

    async getPage(index) {
      await ready.promise
      await restoring
      return isPersistentDocumentKey(documentKey) ? (getPageAtIndex(id, index)(getState()) ?? undefined) : undefined
    },
    async withResourceKey(key, use, resourceReference) {
      try {
        return await use(await open(key, resourceReference))
      } finally {
        // Whoever is done needn't wait until another document is closed.
        pdfDataCache.release(key).catch((failure) => console.error('Closing a document failed', failure))
      }
    },
    async withResource(index, use) {
      const page = await handle.getPage(index)
      const reference = page?.resourceReference
      // Its own file may take long to open, and have other pages by then.
      const findPlace = () => (page ? findPlaceInFile(id, page.id) : index)
      return handle.withResourceKey(
        reference?.id ?? id,
        (file) => use(file, reference ? reference.pageNumber - 1 : findPlace(), index, page),
        reference,
      )
    },
  }
  return handle
}

/** For use outside of components. */
export function getDocumentHandle(documentKey: DocumentKey): DocumentHandle {
  const handle = createDocumentHandle({ documentKey })
  // Whoever waits for it, or for a page, hears of a failure.
  handle.init().catch(() => undefined)
  return handle
}

/** Opens a document that may not be on the screen, for as long as the function runs. */
export const withDocument = <T,>(documentKey: DocumentKey, use: (document: DocumentHandle) => Promise<T>): Promise<T> =>
  withDocumentData(documentKey, async () => {
    const handle = createDocumentHandle({ documentKey, isDataHeld: true })
    await handle.init()
    return use(handle)
  })

/** The open document around a component. */
export const DocumentHandleContext = createContext<DocumentHandle | null>(null)

interface PdfDocumentProps extends HandleOptions {
  readonly documentRef?: Ref<DocumentHandle>
  /** Without it, whoever needs a file gets the failure. */
  readonly onOpenDocumentError?: ErrorHandler | undefined
  readonly renderPages?: (handle: DocumentHandle) => ReactNode
  readonly children?: ReactNode
}

/** Opens a document for the components in it. */
export function PdfDocumentComponent(props: PdfDocumentProps) {
  const { documentKey, resourceId, documentRef, onOpenDocumentError, renderPages, children } = props
  const document = useStoreSelector(getDocumentById(documentKey.documentId))
  const keyText = documentKeyString(documentKey)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an equal key is the same document.
  const handle = useMemo(() => createDocumentHandle({ documentKey, resourceId }), [keyText, resourceId])
  useImperativeHandle(documentRef, () => handle, [handle])

  useEffect(() => {
    handle.onError((failure) => {
      if (!onOpenDocumentError) throw failure
      onOpenDocumentError(failure)
    })
  }, [handle, onOpenDocumentError])

  const isPresent = document !== null
  const { apv, offloaded } = document ?? {}
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them may let the document go on.
  useEffect(() => {
    handle.init().catch((failure) => {
      if (!CancelledError.is(failure)) console.error('Opening a document failed', failure)
    })
  }, [handle, apv, isPresent, offloaded])

  return (
    <DocumentHandleContext value={handle}>
      {/* A cut-out that lies on a page is no place to search, and would drop what was found. */}
      {isPersistentDocumentKey(documentKey) && (
        <PdfDocumentSearch documentHandle={handle} documentKey={documentKey} documentIsOffloaded={offloaded} />
      )}
      {renderPages?.(handle)}
      {children}
    </DocumentHandleContext>
  )
}
