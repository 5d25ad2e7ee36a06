import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { createDeferred } from '@/core/async/calls'
import { getPersistor, getState } from '@/core/store/access'
import { intents } from '@/core/store/intents'
import { setWholeState, store } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { samplePdf } from '@/engine/sample-pdf'
import { answerRequests, refusal } from '@/services/fake-server'
import { getPageAnnotationMap, setPageAnnotations } from '../annotations/collection'
import { uploadResource } from '../annotations/resources'
import { type DocumentHandle, getDocumentHandle } from '../opening/document-handle'
import { catchUpWithFile } from '../opening/interrupted-changes'
import { documentStore, hasStoredDocument, putDocumentFile } from '../storage/browser-storage'
import {
  addDocument,
  dropDocumentState,
  getDocumentById,
  removeDocument,
  setDocumentFromFetch,
} from '../store/documents-slice'
import { type PageApiRecord, pageFromApi, pageToApi } from '../store/page-records'
import { getPageScale, setPageScales } from '../store/page-scales'
import { changePages, getDocumentPages, getPageById, getPagedDocumentIds } from '../store/pages-slice'
import { pdfDataCache } from '../worker/open-documents'
import { openStoredDocument, sdkDrawPage, sdkGetPageCount, sdkGetPageDimensions } from '../worker/pdf-worker-client'
import { insertFilesAsPagesAction, SOURCE_COLORS } from './imported-pages'
import { duplicatePageAction, duplicatePagesAction, insertBlankPageAction } from './new-pages'
import {
  deletePageAction,
  exchangePagesAction,
  movePageAction,
  pageAddedAction,
  pageUpdatedAction,
  rotatePagesAction,
} from './page-operations'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))
vi.mock('../annotations/resources', async (importOriginal) => ({
  ...(await importOriginal<typeof import('../annotations/resources')>()),
  uploadResource: vi.fn(async () => undefined),
}))

const { dispatch } = store
const commands = vi.fn()
const server = vi.fn<(request: string, body: unknown) => unknown>()
let documentId = ''
let document: DocumentHandle

const LETTERS = 'abcdefgh'

/** A file whose pages have a colour for each letter; those of upper-case letters are turned. */
const pdf = (letters: string) =>
  samplePdf(
    Array.from(letters, (letter) => ({
      content: `${LETTERS.indexOf(letter.toLowerCase()) / 10} 0 0 rg 0 0 200 300 re f`,
      entries: letter === letter.toLowerCase() ? '' : '/Rotate 90',
    })),
  )
const pdfFile = (letters: string) => new File([pdf(letters)], `${letters}.pdf`, { type: 'application/pdf' })

const pages = () => getDocumentPages(documentId)(getState())
const keyAt = (index: number) => makePageKey({ pageId: pages()[index]?.id ?? '', index, documentKey: { documentId } })

const idsAt = (...indexes: number[]) => indexes.map((index) => keyAt(index).pageId)

async function letterOf(file: Parameters<typeof sdkDrawPage>[0], index: number): Promise<string> {
  const picture = await sdkDrawPage(file, index, null, { scale: 0.1 })
  const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
  canvas?.drawImage(picture, 0, 0)
  const [red = 255] = canvas?.getImageData(9, 9, 1, 1).data ?? []
  return LETTERS[Math.round((red / 255) * 10)] ?? '-'
}

/** The letters of all pages as the screen shows them. */
const shown = async () => (await Promise.all(pages().map((_, index) => letterOf(document, index)))).join('')

beforeEach(() => {
  documentId = newId()
  server.mockReset()
  commands.mockReset()
  vi.mocked(uploadResource).mockClear()
  answerRequests(server)
  Object.assign(intents, { canvasAnnotationsCommands: commands, canvasAnnotationsPagesCommands: commands })
})
afterEach(() => {
  expect(pages().map(({ index }) => index)).toEqual(pages().map((_, index) => index))
})

describe('a document in a file of its own', () => {
  beforeEach(async () => {
    await putDocumentFile(documentId, 'application/pdf', pdf('abc'), documentId)
    addDocument({ id: documentId })
    document = getDocumentHandle({ documentId })
    await document.initPromise
  })

  /** What is on the disk must be what is on the screen. */
  async function stored() {
    const file = await openStoredDocument(documentId)
    if (!file) return null
    const letters = Array.from({ length: await sdkGetPageCount(file) }, (_, index) => letterOf(file, index))
    return (await Promise.all(letters)).join('')
  }

  it('changes with its pages, however fast the changes follow each other', async () => {
    await Promise.all([
      dispatch(deletePageAction(keyAt(0), document)),
      dispatch(insertBlankPageAction(keyAt(1), 0, document)),
      dispatch(duplicatePageAction(keyAt(2), document)),
      dispatch(exchangePagesAction(keyAt(1), 1, document)),
      dispatch(movePageAction(keyAt(2), keyAt(1).pageId, document)),
    ])
    expect([await shown(), await stored()]).toEqual(['-bcc', '-bcc'])
    expect(getDocumentById(documentId)(getState())?.pageCount).toBe(4)
    expect(server).not.toHaveBeenCalled()
  })

  it('keeps its last page', async () => {
    for (let i = 0; i < 2; i++) await dispatch(deletePageAction(keyAt(0), document))
    await expect(dispatch(deletePageAction(keyAt(0), document))).rejects.toThrow('at least one page')
    expect(await stored()).toBe('c')
  })

  it('stays as it was when the disk is full', async () => {
    const full = new DOMException('full', 'QuotaExceededError')
    const read = vi.spyOn(documentStore, 'get')
    vi.spyOn(documentStore, 'set').mockImplementation(() => {
      // From then on, the browser can't even read.
      read.mockRejectedValue(full)
      return Promise.reject(full)
    })
    await expect(dispatch(deletePageAction(keyAt(0), document))).rejects.toThrow('full')
    expect(await shown()).toBe('abc')
    await expect(dispatch(rotatePagesAction(documentId, idsAt(1), 1, document))).rejects.toThrow('full')
    vi.restoreAllMocks()
    expect([await shown(), await stored(), pages()[1]?.dimensions?.width]).toEqual(['abc', 'abc', 200])
    // Whatever is written next isn't the change that failed.
    const ids = idsAt(0, 1, 2)
    await putDocumentFile(documentId, 'application/pdf', pdf('abc'), documentId)
    await catchUpWithFile(document)
    expect(idsAt(0, 1, 2)).toEqual(ids)
  })

  /** Begins to delete the first page; its file is written when the answer is called. */
  async function beginDeletion() {
    const writing = createDeferred()
    const set = vi.spyOn(documentStore, 'set')
    set.mockImplementationOnce(async () => writing.promise)
    const deleted = dispatch(deletePageAction(keyAt(0), document))
    await vi.waitFor(() => expect(set).toHaveBeenCalled())
    return () => {
      writing.resolve()
      return deleted
    }
  }

  it('stays away when it is deleted for good while a change is being written', async () => {
    const finish = await beginDeletion()
    removeDocument(documentId)
    dropDocumentState(documentId)
    await finish()
    await vi.waitFor(async () => expect(await hasStoredDocument(documentId)).toBe(false))
    expect(getPagedDocumentIds(getState())).not.toContain(documentId)
  })

  it('shows each page as it is while a change is being written', async () => {
    expect(await shown()).toBe('abc')
    const finish = await beginDeletion()
    expect([await letterOf(document, 1), await letterOf(document, 2)]).toEqual(['b', 'c'])
    await finish()
    expect(await shown()).toBe('bc')
  })

  it.each([
    ['deleted', () => deletePageAction(keyAt(0), document), 'bc'],
    ['moved', () => exchangePagesAction(keyAt(0), 1, document), 'bac'],
    ['put elsewhere', () => movePageAction(keyAt(0), keyAt(2).pageId, document), 'bca'],
    ['added', () => insertBlankPageAction(keyAt(0), 1, document), 'a-bc'],
  ])('has its pages in order when the application ends just after one was %s', async (_, change, letters) => {
    const markupOf = (index: number) => getPageAnnotationMap(getState(), keyAt(index)) ?? {}
    for (const index of [0, 1, 2]) {
      const markup = normalizeAnnotation({ type: 'ink', id: `on ${'abc'[index]}` })
      setWholeState(setPageAnnotations(getState(), keyAt(index), { [markup.id]: markup }))
    }
    // The file was written, the state was not.
    const before = getState()
    const persistor = getPersistor()
    if (persistor) vi.spyOn(persistor, 'flush').mockResolvedValueOnce().mockRejectedValue(new Error('The end'))
    const warning = vi.spyOn(console, 'warn').mockReturnValue()
    await dispatch<Promise<unknown>>(change())
    await vi.waitFor(() => expect(warning).toHaveBeenCalled())
    vi.restoreAllMocks()
    setWholeState(before)
    await pdfDataCache.forceFreeUnusedResources()

    await catchUpWithFile(document)
    expect(await shown()).toBe(letters)
    expect(pages().flatMap((_page, index) => Object.keys(markupOf(index)))).toEqual(
      Array.from(letters.replace('-', ''), (letter) => `on ${letter}`),
    )
    expect(getDocumentById(documentId)(getState())?.pageCount).toBe(letters.length)
  })

  it('is opened anew when another tab has changed its pages', async () => {
    expect(await shown()).toBe('abc')
    await putDocumentFile(documentId, 'application/pdf', pdf('cba'), documentId)
    new BroadcastChannel('documentFiles').postMessage({ type: 'changed', value: documentId, fromTab: 'other' })
    await expect.poll(shown).toBe('cba')
  })

  it('loses no page when two tabs change it at the same time', async () => {
    const [writing, drawing] = [createDeferred<void>(), createDeferred<void>()]
    void navigator.locks.request(`pages of ${documentId}`, () => writing.promise)
    const drawn = document.withResourceKey(documentId, () => drawing.promise)
    const deleted = dispatch(deletePageAction(keyAt(0), document))
    await putDocumentFile(documentId, 'application/pdf', pdf('cab'), documentId)
    const expire = vi.spyOn(pdfDataCache, 'expire')
    new BroadcastChannel('documentFiles').postMessage({ type: 'changed', value: documentId, fromTab: 'other' })
    await vi.waitFor(() => expect(expire).toHaveBeenCalled())
    writing.resolve()
    drawing.resolve()
    await Promise.all([drawn, deleted])
    expect(await stored()).toBe('ab')
  })

  it('turns pages in the file', async () => {
    await dispatch(rotatePagesAction(documentId, idsAt(0, 2), -1, document))
    expect(pages().map(({ dimensions }) => dimensions?.width)).toEqual([300, 200, 300])
    const file = await openStoredDocument(documentId)
    expect(file && (await sdkGetPageDimensions(file, 2)).width).toBe(300)
  })

  it('copies a page with its scale and markups, but leaves those of the file to the file', async () => {
    const markup = { ...normalizeAnnotation({ type: 'rectangle', id: '1' }), revision: 7 }
    const inFile = normalizeAnnotation({ type: 'documentReference', id: '2', referenceId: 'x' })
    setWholeState(setPageAnnotations(getState(), keyAt(1), { 1: markup, 2: inFile }))
    changePages(documentId, { [keyAt(1).pageId]: { documentAnnotationsStatus: 'done' } })
    const scale = { id: '', title: '', factor: 50, unit: 'm', precision: 2 } as const
    setPageScales([{ ...scale, documentId, pageId: keyAt(1).pageId }])
    const { page } = await dispatch(duplicatePageAction(keyAt(1), document))
    expect(page.documentAnnotationsStatus).toBeUndefined()
    expect(getPageScale(getState(), page.id)).toMatchObject(scale)
    expect(commands).toHaveBeenCalledOnce()
    const [pageKey, added] = commands.mock.lastCall ?? []
    expect([pageKey.pageId, pageKey.page]).toEqual([page.id, 3])
    expect(added).toMatchObject([{ type: 'add', annotation: { type: 'rectangle', revision: 0, pageId: page.id } }])
    expect(added[0].annotation.id).not.toBe('1')
  })
})

describe('a document put together from several files', () => {
  beforeEach(async () => {
    addDocument({ id: documentId, isVirtual: true })
    document = getDocumentHandle({ documentId })
    await dispatch(insertFilesAsPagesAction({ documentId }, [pdfFile('ab')], null, { withSetUiProps: true }))
  })
  const insert = (letters: string[], index?: number) =>
    dispatch(insertFilesAsPagesAction({ documentId }, letters.map(pdfFile), index, { withSetUiProps: true }))

  it('takes pages in anywhere, in an order that lasts', async () => {
    const { coverPages } = await insert(['Cd', 'e'], 0)
    await insert(['f'], -1)
    await insert(['g'], -1)
    await insert(['h'])
    expect(await shown()).toBe('gfacdebh')
    expect(coverPages).toEqual([pages()[3]?.id, pages()[5]?.id])
    expect(pages()[3]).toMatchObject({ rotation: 90, dimensions: { width: 300 }, cropBounds: [0, 300, 200, 0] })
    expect(pages().map(({ documentBuilderData }) => documentBuilderData?.color)).toEqual(
      [0, 0, 0, 1, 1, 2, 0, 1].map((index) => SOURCE_COLORS[index]),
    )
    const orders = pages().map(({ order }) => order ?? 0)
    expect(orders).toEqual(orders.toSorted((a, b) => a - b))
  })

  it('copies, turns, moves and deletes pages of all of them', async () => {
    await insert(['Cd'])
    const copies = await dispatch(duplicatePagesAction(documentId, idsAt(0, 2, 1), document))
    expect(await shown()).toBe('abacbcd')
    expect(new Set(copies.map(({ resourceReference }) => resourceReference?.id)).size).toBe(2)
    const orders = pages().map(({ order }) => order ?? 0)
    expect(orders).toEqual(orders.toSorted((a, b) => a - b))

    await dispatch(rotatePagesAction(documentId, idsAt(3, 0), 1, document))
    expect(pages()[3]).toMatchObject({ rotation: 180, dimensions: { width: 200, turns: 2 } })
    expect(pages()[0]).toMatchObject({ rotation: 90, dimensions: { width: 300 } })

    await dispatch(movePageAction(keyAt(6), null, document))
    await dispatch(insertBlankPageAction(keyAt(1), 1, document))
    expect(pages()[2]).toMatchObject({ rotation: 0, dimensions: { width: 300, height: 200, turns: 0 } })
    await dispatch(deletePageAction(keyAt(3), document))
    expect(await shown()).toBe('da-acbc')
    expect(server).not.toHaveBeenCalled()
  })

  it('refuses files that are too large before it reads any', async () => {
    const large = Object.defineProperty(pdfFile('x'), 'size', { value: 2 ** 31 })
    const before = pages()
    await expect(dispatch(insertFilesAsPagesAction({ documentId }, [pdfFile('c'), large]))).rejects.toMatchObject({
      uniqueCode: 'BAD_INPUT_FILE_SIZE',
      data: { fileSize: 2 ** 31 },
    })
    expect(pages()).toEqual(before)
  })
})

describe('a document of the server', () => {
  const file = newId()
  const apiPage = (id: string, index: number, fields: Partial<PageApiRecord> = {}): PageApiRecord => ({
    id: documentId + id,
    index: index * 1024,
    resourceId: file,
    resourcePageNo: index + 1,
    cropBounds: [0, 300, 200, 0],
    rotation: 0,
    revision: 4,
    ...fields,
  })

  beforeEach(async () => {
    await putDocumentFile(file, 'application/pdf', pdf('abc'))
    const records = [apiPage('a', 0), apiPage('b', 1), apiPage('c', 2)].map(pageFromApi({ documentId }))
    const record = { id: documentId, isCloud: true, hasRemoteResources: true, apv: 3, pageCount: 3 }
    setDocumentFromFetch({ document: record, pages: records })
    document = getDocumentHandle({ documentId })
    server.mockReturnValue({ pages: [{ success: true }] })
  })
  const sent = () => (server.mock.lastCall?.[1] as { commands?: unknown } | undefined)?.commands

  it('hears of new pages and gets their files before the screen shows them', async () => {
    server.mockImplementation(() => {
      expect([pages().length, vi.mocked(uploadResource).mock.calls.length]).toEqual([3, 1])
      return { pages: [{ success: true }] }
    })
    await dispatch(duplicatePageAction(keyAt(0), document))
    expect(sent()).toMatchObject([{ CommandType: 'AddPage', Page: { index: 512, resourcePageNo: 1 } }])
    expect(await shown()).toBe('aabc')
  })

  it('shows nothing that the server refused, and closes the file of the page', async () => {
    for (const answer of [{ pages: [{ success: false }] }, refusal(500)]) {
      const open = pdfDataCache.retainedCount()
      server.mockReturnValue(answer)
      await expect(dispatch(insertBlankPageAction(keyAt(0), 1, document))).rejects.toThrow()
      expect([await shown(), pdfDataCache.retainedCount() <= open + 1]).toEqual(['abc', true])
    }
  })

  it('adds one page, or copies it with its markups, though the first answer was lost', async () => {
    const markup = normalizeAnnotation({ type: 'rectangle', id: '1' })
    setWholeState(setPageAnnotations(getState(), keyAt(1), { 1: markup }))
    const change = [
      () => dispatch(insertBlankPageAction(keyAt(0), 1, document)),
      () => dispatch<Promise<unknown>>(duplicatePageAction(keyAt(2), document)),
    ]
    for (const add of change) {
      server.mockRejectedValueOnce(new TypeError('Failed to fetch'))
      await expect(add()).rejects.toThrow()
      const [lost] = sent() as { PageId: string }[]
      await add()
      expect(sent()).toMatchObject([{ CommandType: 'AddPage', PageId: lost?.PageId }])
    }
    expect(await shown()).toBe('a-bbc')
    expect(commands).toHaveBeenCalledOnce()
    // Now another one is wanted.
    await change[0]?.()
    expect(await shown()).toBe('a--bbc')
  })

  it('exchanges the orders of two pages', async () => {
    await dispatch(exchangePagesAction(keyAt(1), 1, document))
    expect(sent()).toMatchObject([
      { PageId: `${documentId}b`, CurrentRevision: 4, Page: { index: 2048 } },
      { PageId: `${documentId}c`, CurrentRevision: 4, Page: { index: 1024 } },
    ])
    expect(await shown()).toBe('acb')
    expect(pages().map(({ revision }) => revision)).toEqual([4, 5, 5])
  })

  it('puts a page between two others, which keep their orders', async () => {
    await dispatch(movePageAction(keyAt(0), keyAt(1).pageId, document))
    expect(sent()).toMatchObject([{ PageId: `${documentId}a`, CurrentRevision: 4, Page: { index: 1536 } }])
    expect(await shown()).toBe('bac')
    await dispatch(movePageAction(keyAt(2), null, document))
    expect(await shown()).toBe('cba')
  })

  it.each([
    ['turned', () => rotatePagesAction(documentId, idsAt(1), 1, document), 'xabc', 'aabc'],
    ['moved down', () => exchangePagesAction(keyAt(1), 1, document), 'xacb', 'aacb'],
    ['put elsewhere', () => movePageAction(keyAt(0), keyAt(1).pageId, document), 'xbac', 'abac'],
  ])(
    'has each page once and with its own contents when one is %s while others add one',
    async (_, change, ids, letters) => {
      server.mockImplementationOnce(() => {
        dispatch(pageAddedAction(documentId, apiPage('x', 0, { index: -512, revision: 1 })))
        return { pages: [{ success: true }] }
      })
      await dispatch(change())
      expect([
        pages()
          .map(({ id }) => id.slice(-1))
          .join(''),
        await shown(),
      ]).toEqual([ids, letters])
    },
  )

  it('lets the change of somebody else stand', async () => {
    const theirs = apiPage('a', 0, { rotation: 180, revision: 5 })
    server.mockImplementation(() => {
      dispatch(pageUpdatedAction(documentId, theirs))
      return { pages: [{ success: false }] }
    })
    await dispatch(rotatePagesAction(documentId, idsAt(0), 1, document))
    expect(pages()[0]).toMatchObject({ rotation: 180, revision: 5, dimensions: { turns: 2 } })
  })

  it('keeps a file as long as a page needs it', async () => {
    await dispatch(deletePageAction(keyAt(0), document))
    expect(sent()).toEqual([{ PageId: `${documentId}a`, CommandType: 'DeletePage', CurrentRevision: 4 }])
    await dispatch(deletePageAction(keyAt(0), document))
    expect([await shown(), await hasStoredDocument(file)]).toEqual(['c', true])
    await expect(dispatch(deletePageAction(keyAt(0), document))).rejects.toThrow('at least one page')
  })

  it('gives new pages of other people their place', () => {
    const ids = () =>
      pages()
        .map(({ id }) => id.slice(-1))
        .join('')
    dispatch(pageAddedAction(documentId, apiPage('x', 0, { index: 1500 })))
    expect(ids()).toBe('abxc')
    // The page is known here already, but the server found its place taken.
    dispatch(pageAddedAction(documentId, apiPage('x', 0, { index: 9000 })))
    expect(ids()).toBe('abcx')
    const known = getPageById(`${documentId}x`)(getState())
    if (known) dispatch(pageUpdatedAction(documentId, { ...pageToApi(known, documentId), index: -1 }))
    expect(ids()).toBe('xabc')
  })
})
