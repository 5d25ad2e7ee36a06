import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { setErrorDisplay } from '@/core/storage/tell-user'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import { GUEST_USER, setCurrentUser } from '@/core/user/current-user'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import {
  documentStore,
  findStoredFile,
  hasStoredDocument,
  putDocumentFile,
  readStoredDocument,
} from '@/documents/storage/browser-storage'
import { changeDocument, getDocumentEntries } from '@/documents/store/documents-slice'
import { addTabs } from '@/documents/store/tabs'
import { pdfDataCache } from '@/documents/worker/open-documents'
import { sdkGetPageCount } from '@/documents/worker/pdf-worker-client'
import { samplePdf } from '@/engine/sample-pdf'
import { createLocalDocument, openLocalFile } from './local-documents'

const tellUser = vi.fn()
setErrorDisplay(tellUser)

const pdf = (name: string, pageCount = 1) =>
  new File([samplePdf(Array.from({ length: pageCount }, () => ({})))], name, { type: 'application/pdf' })
const countPages = ({ id }: { id: string }) => sdkGetPageCount(getDocumentHandle({ documentId: id }))
const options = { withoutNavigation: true }

const fillDisk = () =>
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })

beforeEach(() => setCurrentUser(null))
afterEach(async () => {
  vi.restoreAllMocks()
  tellUser.mockClear()
  await pdfDataCache.forceFreeUnusedResources()
})

it('keeps each of several new files before its document appears', async () => {
  const isKept: Promise<boolean>[] = []
  const known = new Set(Object.keys(getDocumentEntries(getState())))
  const stop = store.subscribe(() => {
    for (const id of Object.keys(getDocumentEntries(getState()))) {
      if (!known.has(id)) isKept.push(hasStoredDocument(id))
      known.add(id)
    }
  })
  const documents = await Promise.all([1, 2, 3].map((count) => createLocalDocument({ file: pdf('a', count) }, options)))
  stop()
  expect(await Promise.all(isKept)).toEqual([true, true, true])
  expect(await Promise.all(documents.map(countPages))).toEqual([1, 2, 3])

  // Also when the page was loaded again meanwhile.
  await pdfDataCache.forceFreeUnusedResources()
  expect(await Promise.all(documents.map(countPages))).toEqual([1, 2, 3])
})

it('names the owner, and takes title and size of the picked file', async () => {
  const file = pdf('plan.pdf')
  const fields = { isCloud: false, role: 'owner', owner: 'Guest', ownerId: GUEST_USER.id }
  expect(await createLocalDocument({ file }, options)).toMatchObject({
    ...fields,
    title: 'plan.pdf',
    fileSize: file.size,
  })
  expect(await createLocalDocument({ file, title: 'Mine' }, options)).toMatchObject({ title: 'Mine' })
  const empty = await createLocalDocument({}, { ...options, dryRun: true })
  expect(empty).toMatchObject({ ...fields, title: 'New Document' })
  expect(empty).not.toHaveProperty('fileSize')
  expect(getDocumentEntries(getState())).not.toHaveProperty(empty.id)
})

it('opens a file on a full disk as long as the page lives, and says so', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  fillDisk()
  const document = await createLocalDocument({ file: pdf('plan.pdf', 2) }, options)
  // Whatever else is saved meanwhile fails, too.
  const told = () => tellUser.mock.calls.filter(([, about]) => about === document.id)
  expect(told()).toEqual([[expect.stringContaining('"plan.pdf" could not be kept'), document.id]])
  for (const _ of ['first', 'again']) {
    expect(await countPages(document)).toBe(2)
    await pdfDataCache.forceFreeUnusedResources()
  }
  expect(told()).toHaveLength(1)

  const ids = () => Object.keys(getDocumentEntries(getState()))
  const before = ids()
  await expect(createLocalDocument({ file: pdf('b') }, { ...options, storeDocument: true })).rejects.toThrow('Full')
  expect(ids()).toEqual(before)
  expect(await documentStore.has(document.id)).toBe(false)
})

it('keeps the file as soon as there is room again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  try {
    const full = fillDisk()
    const { id } = await createLocalDocument({ file: pdf('plan.pdf') }, options)
    await vi.advanceTimersByTimeAsync(10_000)
    full.mockRestore()
    await vi.advanceTimersByTimeAsync(10_000)
    vi.useRealTimers()
    await vi.waitFor(async () => expect(await documentStore.has(id)).toBe(true))
  } finally {
    vi.useRealTimers()
  }
})

it('gives a document its file back that the browser has thrown away', async () => {
  const file = pdf('plan.pdf', 5)
  const lost = await createLocalDocument({ file }, options)
  await documentStore.del(lost.id)
  changeDocument(lost.id, { pageCount: 5 })
  expect(await openLocalFile(file)).toEqual({ ...lost, pageCount: 5 })
  expect(await hasStoredDocument(lost.id)).toBe(true)
})

it('opens the same file again as the same document, also once that was renamed and its pages have changed', async () => {
  const bytes = samplePdf([{ content: '0 0 9 9 re f' }])
  const open = async (name: string, content = bytes) => (await openLocalFile(new File([content], name))).id
  const [first, twice, copy] = await Promise.all([open('a.pdf'), open('a.pdf'), open('copy.pdf')])
  expect(twice).toBe(first)
  expect(copy).not.toBe(first)
  await vi.waitFor(() => expect(getDocumentEntries(getState())[first]?.fileHash).toBeDefined())
  changeDocument(first, { title: 'Mine' })
  await putDocumentFile(first, 'application/pdf', samplePdf([{}, {}]), first)
  expect([await open('a.pdf'), await open('copy.pdf')]).toEqual([first, copy])
  // As long, but with another content
  const other = samplePdf([{ content: '0 0 8 8 re f' }])
  expect(other.length).toBe(bytes.length)
  expect(await open('a.pdf', other)).not.toBe(first)
})

it('opens a file that another page hands over again anew, unless it is open in a tab', async () => {
  const open = async () => (await openLocalFile(pdf('form.pdf', 6), { newUnlessOpen: true })).id
  const yesterday = await open()
  const today = await open()
  expect(today).not.toBe(yesterday)
  addTabs([today])
  expect(await open()).toBe(today)
})

it('keeps a file that the user deletes once it is open, in a private window, as this one is, too', async () => {
  const folder = await navigator.storage.getDirectory()
  const picked = await folder.getFileHandle('plan.pdf', { create: true })
  const writer = await picked.createWritable()
  await writer.write(pdf('plan.pdf', 7))
  await writer.close()
  const { id } = await openLocalFile(await picked.getFile())
  await findStoredFile(id)
  await folder.removeEntry('plan.pdf')
  expect((await readStoredDocument(id))?.data.byteLength).toBeGreaterThan(0)
})
