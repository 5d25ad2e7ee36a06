import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { makePageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import type { UploadFileOptions } from '@/services/upload-requests'
import { ONE_PAGE, share } from '../../server/testing/documents'
import { type Caller, startTestServer } from '../../server/testing/test-server'
import { SimulatedBrowser, SimulatedTab, simulateTabs } from './simulated-tabs'

const FILE = new File([ONE_PAGE], 'plan.pdf', { type: 'application/pdf' })

// There is no page around: the file is made and sent by other means.
vi.mock(import('@/documents/files/document-export'), async (load) => ({
  ...(await load()),
  getPreparedDocumentFile: async () => FILE,
}))
vi.mock(import('@/services/upload-requests'), async (load) => ({
  ...(await load()),
  uploadFile(route, params, file, { onSuccess, onFail, onLoad }: UploadFileOptions = {}) {
    const form = new FormData()
    form.set('file', file)
    const init = { method: 'POST', body: form, headers: { Authorization: `Bearer ${sender.token}` } }
    fetch(route(params), init)
      .then(({ ok, status }) => {
        if (!ok) throw new TypeError(`Failed to fetch: ${status}`)
        onSuccess?.({ target: {} } as ProgressEvent)
      })
      .catch((failure) => onFail?.(failure))
      .finally(() => onLoad?.())
    return () => {}
  },
}))

let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Caller
/** Of files */
let sender: Caller

beforeAll(async () => {
  server = await startTestServer()
  ann = await server.register('ann')
  Object.assign(globalThis, { customEnv: { apiUrl: `${server.url}/api/v1` } })
  simulateTabs()
})
afterAll(() => server.stop())
beforeEach(() => {
  sender = ann
})

/** Does something while the first request of this kind is on its way, or answers in the server's place. */
function during(request: RegExp, act: () => unknown): void {
  const { fetch } = globalThis
  let isDone = false
  vi.stubGlobal('fetch', async (...[address, init]: Parameters<typeof fetch>) => {
    if (isDone || !request.test(`${init?.method ?? 'GET'} ${address}`)) return fetch(address, init)
    isDone = true
    const answer = await act()
    return answer instanceof Response ? answer : fetch(address, init)
  })
}

const userId = (person: Caller) => JSON.parse(atob(person.token?.split('.')[1] ?? '')).sub

/** A window, mostly of Ann's. Loaded again, it begins with the state that was saved. */
async function openWindow(browser = new SimulatedBrowser(), saved?: object, person = ann) {
  const tab = new SimulatedTab(browser)
  vi.resetModules()
  const app = await tab.run(async () => {
    const { setAuthHooks } = await import('@/services/http-client')
    setAuthHooks({ getAuthToken: async () => person.token })
    const { setWholeState } = await import('@/core/store/store')
    const { setCurrentUser } = await import('@/core/user/current-user')
    const modules = {
      ...(await import('@/documents/store/documents-slice')),
      ...(await import('@/documents/store/pages-slice')),
      ...(await import('@/documents/store/page-records')),
      ...(await import('@/documents/store/bookmarks')),
      ...(await import('@/documents/store/layers')),
      ...(await import('@/documents/storage/browser-storage')),
      ...(await import('@/documents/annotations/collection')),
      ...(await import('@/documents/operations/document-fetching')),
      ...(await import('@/documents/operations/trash')),
      ...(await import('@/documents/operations/bookmark-operations')),
      ...(await import('@/documents/operations/layer-requests')),
      ...(await import('@/documents/operations/set-back-server')),
      ...(await import('@/annotations/records')),
      ...(await import('@/core/storage/tell-user')),
      ...(await import('./annotation-intents/page-intents')),
      ...(await import('@/core/store/access')),
      ...(await import('@/documents/opening/document-offload')),
      ...(await import('@/services/uploads')),
      ...(await import('./whole-document')),
      ...(await import('./cloud-upload')),
      ...(await import('./local-documents')),
      ...(await import('./command-queue')),
      ...(await import('./uploads-elsewhere')),
    }
    if (saved) setWholeState({ ...modules.getState(), ...saved })
    else setCurrentUser({ id: userId(person), email: 'ann@test.example' })
    modules.watchServerStarts()
    return modules
  })
  return { tab, app, do: <T>(work: (own: typeof app) => T) => tab.run(() => work(app)) }
}

type Window = Awaited<ReturnType<typeof openWindow>>

const keyOf = (window: Window, documentId: string, index: number) =>
  makePageKey({
    pageId: window.app.getPageAtIndex(documentId, index)(window.app.getState())?.id ?? '',
    documentKey: { documentId },
  })

const draw = (window: Window, documentId: string, subject: string, page = 0) =>
  window.do((app) =>
    app.canvasPageAnnotationsCreate(
      keyOf(window, documentId, page),
      app.normalizeAnnotation({ type: 'line', subject }),
    ),
  )

const newPage = (index: number) => ({
  id: newId(),
  index,
  dimensions: { width: 600, height: 800, turns: 0 } as PageDimensions,
})

/** Three pages with a line on each, and all that a document can have besides */
async function makeDocument(window: Window): Promise<string> {
  const id = newId()
  await window.do(async (app) => {
    await app.putDocumentFile(id, FILE.type, FILE, id)
    app.addDocument({ id, title: 'Plan', role: 'owner', hasRetrievedDataFromDocument: true, isUploading: true })
    app.setDocumentPages(id, [0, 1, 2].map(newPage))
    const { pageId } = keyOf(window, id, 0)
    app.setDocumentBookmarks(id, {
      here: { id: 'here', documentId: id, pageId, title: 'Here', parent: null, index: 0 },
    })
    app.setDocumentLayers(id, { doors: { id: 'doors', label: 'Doors', isStatic: false, isPrivate: false } })
    for (const page of [0, 1, 2]) await draw(window, id, `line ${page}`, page)
  })
  return id
}

const WHOLE = {
  title: 'Plan',
  pages: [['line 0'], ['line 1'], ['line 2']],
  bookmarks: ['Here'],
  layers: ['Doors'],
}

function read({ app }: Window, id: string) {
  const state = app.getState()
  const markupsOf = ({ id: pageId }: { id: string }) =>
    Object.values(app.getPageAnnotationMap(state, { documentId: id, pageId }) ?? {})
      .map(({ subject }: AnnotationRecord) => subject)
      .toSorted()
  return {
    title: app.findDocument(id)?.title,
    pages: app.getDocumentPages(id)(state).map(markupsOf),
    bookmarks: app.selectDocumentBookmarks(state, id).map(({ title }) => title),
    layers: Object.values(app.getLayersOfDocument(id)(state) ?? {}).flatMap((layer) =>
      layer.isStatic ? [] : layer.label,
    ),
  }
}

/** What another device finds */
async function readElsewhere(id: string) {
  const other = await openWindow()
  await other.do(async (app) => {
    await app.fetchDocumentAction({ documentId: id })
    await app.fetchWholeDocument(id)
  })
  return read(other, id)
}

interface Case {
  readonly what: string
  readonly during: RegExp
  readonly act: (window: Window, id: string) => unknown
  readonly result?: Partial<typeof WHOLE>
}

const FILE_SENT = /POST .*\/resources\//
const CREATED = /POST .*\/v2\/documents$/
const SYNCED = /POST .*bulk-annotations/

const CASES: readonly Case[] = [
  { what: 'nothing else happens', during: /never/, act: () => {} },
  {
    what: 'the list is refreshed',
    during: SYNCED,
    act: (window) => window.do((app) => app.fetchDocumentsAction({ force: true })),
  },
  {
    what: 'it is opened anew',
    during: SYNCED,
    act: (window, id) =>
      window.do(async (app) => {
        await app.fetchDocumentAction({ documentId: id })
        await app.fetchWholeDocument(id)
      }),
  },
  {
    what: 'it is renamed',
    during: CREATED,
    act: (window, id) => window.do((app) => app.changeDocument(id, { title: 'Ground floor' })),
    result: { title: 'Ground floor' },
  },
  {
    what: 'a page comes before all others',
    during: FILE_SENT,
    act: (window, id) => window.do((app) => addFirstPage(app, id)),
    result: { pages: [[], ...WHOLE.pages] },
  },
  {
    what: 'a page comes, and goes again',
    during: FILE_SENT,
    act: (window, id) =>
      window.do(async (app) => {
        await addFirstPage(app, id)
        const { pageId } = keyOf(window, id, 0)
        during(SYNCED, () => window.do(() => app.deletePages(id, [pageId])))
      }),
  },
  {
    what: 'a page comes at last',
    during: SYNCED,
    act: (window, id) => window.do((app) => addFirstPage(app, id)),
    result: { pages: [[], ...WHOLE.pages] },
  },
  ...[FILE_SENT, SYNCED].map((during) => ({
    what: `the first page is deleted (${during})`,
    during,
    act: (window: Window, id: string) => window.do((app) => app.deletePages(id, [keyOf(window, id, 0).pageId])),
    result: { pages: WHOLE.pages.slice(1), bookmarks: WHOLE.bookmarks },
  })),
  {
    what: 'something is drawn, and something deleted',
    during: SYNCED,
    async act(window, id) {
      await draw(window, id, 'later')
      const pageKey = keyOf(window, id, 1)
      await window.do(async (app) => {
        for (const markup of Object.values(app.getPageAnnotationMap(app.getState(), pageKey) ?? {}))
          await app.canvasPageAnnotationsDelete(pageKey, markup)
      })
    },
    result: { pages: [['later', 'line 0'], [], ['line 2']] },
  },
  ...[FILE_SENT, CREATED, SYNCED].map((during) => ({
    what: `a proxy answers (${during})`,
    during,
    act: () => new Response('Bad Gateway', { status: 502 }),
  })),
]

async function addFirstPage(app: Window['app'], id: string): Promise<void> {
  const file = newId()
  await app.putDocumentFile(file, FILE.type, FILE, id)
  app.addPages(id, [{ ...newPage(0), order: -1024, resourceReference: { id: file, pageNumber: 1 } }])
}

test.each(CASES)('a document gets to the server whole while $what', async ({ during: request, act, result }) => {
  const window = await openWindow()
  const id = await makeDocument(window)
  during(request, () => act(window, id))
  await window.do((app) => app.uploadDocument(id))
  expect(window.app.findDocument(id)).toMatchObject({ isCloud: true, hasRemoteResources: true, apv: 3 })
  expect(window.app.findDocument(id)).not.toHaveProperty('sentPageIds')
  for (const found of [read(window, id), await readElsewhere(id)]) expect(found).toEqual({ ...WHOLE, ...result })
})

test.each([FILE_SENT, CREATED, SYNCED])('loaded again, the page goes on with an upload (%s)', async (request) => {
  const browser = new SimulatedBrowser()
  const first = await openWindow(browser)
  const id = await makeDocument(first)
  const saved = new Promise<object>((resolve) => {
    during(request, async () => {
      const state = first.app.getState()
      // The request itself may still arrive.
      setTimeout(() => first.tab.kill().then(() => resolve(state)))
    })
  })
  void first.do((app) => app.uploadDocument(id))
  const second = await openWindow(browser, await saved)
  await draw(second, id, 'later')
  await second.do((app) => app.uploadDocument(id))
  const whole = { ...WHOLE, pages: [['later', 'line 0'], ['line 1'], ['line 2']] }
  for (const found of [read(second, id), await readElsewhere(id)]) expect(found).toEqual(whole)
})

test('while this device is full, an upload waits, and it goes on by itself once there is room', async () => {
  const window = await openWindow()
  const id = await makeDocument(window)
  const fullDisk = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  const warn = vi.spyOn(console, 'warn')
  const upload = window.do((app) => app.uploadDocument(id))
  const countListed = () => Object.keys(window.app.getFileUploads(window.app.getState())).length
  await vi.waitFor(() => expect(countListed()).toBe(1))
  window.app.fileUploadsDeleteAction('cloudDocument', [id])
  await vi.waitFor(() => expect(warn).toHaveBeenCalledTimes(2))
  expect(countListed()).toBe(0)
  fullDisk.mockRestore()
  await upload
  expect(await readElsewhere(id)).toEqual(WHOLE)
})

/** Ends the page once the first request of this kind was answered, and gives the state that it leaves. */
function closeAfter({ app, tab }: Window, request: RegExp): Promise<object> {
  const { fetch } = globalThis
  return new Promise((resolve) => {
    vi.stubGlobal('fetch', async (...[address, init]: Parameters<typeof fetch>) => {
      const answer = await fetch(address, init)
      if (!request.test(`${init?.method ?? 'GET'} ${address}`)) return answer
      vi.stubGlobal('fetch', fetch)
      const state = app.getState()
      await tab.kill()
      resolve(state)
      return new Promise(() => {})
    })
  })
}

async function findOnServer(id: string, subject: string) {
  const { body } = await ann('POST', `/api/v1/documents/${id}/data/annotations/fetch-batch`, {})
  return body.annotations.find((markup: { annotation: AnnotationRecord }) => markup.annotation.subject === subject)
}

/** Renames a markup, as another device does, or deletes it. */
async function changeOnServer(id: string, subject: string, name?: string) {
  const { pageId, annotationId, annotation } = await findOnServer(id, subject)
  const change = name
    ? { commandType: 'UpdateAnnot', annotation: { ...annotation, subject: name, lastEdited: new Date().toISOString() } }
    : { commandType: 'DeleteAnnot' }
  const command = { id: newId(), page: 1, userId: '', annotId: annotationId, ...change }
  await ann('POST', `/api/v2/documents/${id}/data/bulk-annotations`, { [pageId]: { commands: [command] } })
}

test('what another device does while an upload rests is not taken back', async () => {
  const browser = new SimulatedBrowser()
  const first = await openWindow(browser)
  const id = await makeDocument(first)
  const saved = closeAfter(first, /POST .*\/bookmarks/)
  void first.do((app) => app.uploadDocument(id))
  const state = await saved

  await changeOnServer(id, 'line 0')
  await changeOnServer(id, 'line 1', 'changed')
  await ann('PATCH', `/api/v1/documents/${id}`, { title: 'Ground floor' })
  const other = await openElsewhere(id)
  await other.do(async (app) => {
    const there = {
      id: 'there',
      documentId: id,
      pageId: keyOf(other, id, 1).pageId,
      title: 'There',
      parent: null,
      index: 1,
    }
    await app.dispatch(app.addBookmarkAction(there))
    await app.createLayerOnServer(
      { documentId: id },
      { id: 'walls', label: 'Walls', isStatic: false, isPrivate: false },
    )
  })

  const second = await openWindow(browser, state)
  await second.do((app) => app.dispatch(app.restoreDocumentData({ documentId: id })))
  second.app.removeBookmarks(id, ['here'])
  await draw(second, id, 'later', 2)
  await second.do((app) => app.uploadDocument(id))
  await second.do((app) => app.fetchWholeDocument(id))
  const whole = {
    title: 'Ground floor',
    pages: [[], ['changed'], ['later', 'line 2']],
    bookmarks: ['There'],
    layers: ['Doors', 'Walls'],
  }
  for (const found of [read(second, id), await readElsewhere(id)]) expect(found).toEqual(whole)
})

test('an upload that an earlier version began goes on with the pages as they are now', async () => {
  const window = await openWindow()
  const id = await makeDocument(window)
  const older = new FormData()
  older.set('file', new File([ONE_PAGE, '%'], 'plan.pdf', { type: FILE.type }))
  const headers = { Authorization: `Bearer ${ann.token}` }
  await fetch(`${server.url}/api/v1/resources/${id}`, { method: 'POST', body: older, headers })
  const pages = window.app
    .getDocumentPages(id)(window.app.getState())
    .map((page) => window.app.pageToApi(page, id))
  expect(await ann('POST', '/api/v2/documents', { id, name: 'Plan', resourceId: id, pages })).toMatchObject({
    status: 200,
  })
  await window.do((app) => addFirstPage(app, id))
  window.app.changeDocument(id, { uploadedHash: 'older' })
  await window.do((app) => app.uploadDocument(id))
  expect(await readElsewhere(id)).toEqual({ ...WHOLE, pages: [[], ...WHOLE.pages] })
  const { body } = await ann('GET', `/api/v1/documents/${id}`)
  const files = body.document.pages.map(({ resourceId }: { resourceId: string }) => resourceId)
  expect(files).not.toContain(id)
})

test('what is drawn here at the last moment, as another window sends the document, is sent by this one', async () => {
  const window = await openWindow()
  const id = await makeDocument(window)
  window.do((app) => app.followUpload(id))
  await draw(window, id, 'later')
  window.do((app) => {
    const document = { id, isCloud: true, version: 1 }
    app.handDocumentOver({ document, pages: app.getDocumentPages(id)(app.getState()) })
  })
  const unsent = window.do((app) => app.findUnsentMarkups(keyOf(window, id, 0)))
  expect([...unsent.values()].map(({ subject }) => subject)).toEqual(['later'])
})

test('a window that followed an upload that was refused takes nothing for deleted when a later one succeeds', async () => {
  const window = await openWindow()
  const id = await makeDocument(window)
  window.do((app) => app.followUpload(id))
  window.app.changeDocument(id, { isUploading: undefined })
  await window.do((app) => app.dispatch(app.offloadDocumentData({ documentId: id })))
  expect(read(window, id).pages).toEqual([[], [], []])
  window.do((app) => {
    const document = { id, isCloud: true, version: 1 }
    app.handDocumentOver({ document, pages: app.getDocumentPages(id)(app.getState()) })
  })
  const unsent = [0, 1, 2].map((page) => window.do((app) => app.findUnsentDeletions(keyOf(window, id, page)).size))
  expect(unsent).toEqual([0, 0, 0])
})

test('a document that is deleted on its way stays so, here and there', async () => {
  const window = await openWindow()
  const id = await makeDocument(window)
  during(SYNCED, () => window.do((app) => app.deleteDocumentsAction([id])))
  await window.do((app) => app.uploadDocument(id))
  await window.do((app) => app.fetchDocumentsAction({ force: true }))
  expect(window.app.findDocument(id)).toBeNull()
  const { body } = await ann('GET', '/api/v1/documents')
  expect(body.documents.map((document: { id: string }) => document.id)).not.toContain(id)
})

test('a markup that the server can’t take is named, and all others get there', async () => {
  const window = await openWindow()
  const id = await makeDocument(window)
  const told = vi.fn()
  window.app.setErrorDisplay(told)
  await draw(window, id, 'x'.repeat(2 ** 21), 1)
  await window.do((app) => app.uploadDocument(id))
  expect(await readElsewhere(id)).toEqual(WHOLE)
  expect(told.mock.calls).toEqual([[expect.stringContaining('page 2'), expect.anything()]])
})

/** What has gone up once, and goes on from there as if it were this device's alone */
async function changeAndUpload({ do: inWindow }: Window, id: string, change: () => Promise<unknown>) {
  const sentPageIds = await inWindow((app) => app.getDocumentPageIds(id)(app.getState()))
  inWindow((app) => app.changeDocument(id, { isCloud: false, isUploading: true, sentPageIds }))
  await change()
  await inWindow((app) => app.uploadDocument(id))
}

/** As the application does: asks for the list, and sends what it finds to be sent */
const comeBack = ({ do: inWindow }: Window) =>
  inWindow(async (app) => {
    await app.fetchDocumentsAction({ force: true })
    const wanted = Object.values(app.getDocumentEntries(app.getState())).filter(({ isUploading }) => isUploading)
    await Promise.allSettled(wanted.map(({ id }) => app.uploadDocument(id)))
    await app.fetchDocumentsAction({ force: true })
  })

/** Another device, which has had all of the document on its screen */
async function openElsewhere(id: string, person = ann) {
  const window = await openWindow(undefined, undefined, person)
  await window.do(async (app) => {
    await app.fetchDocumentAction({ documentId: id })
    await app.fetchWholeDocument(id)
    await app.putDocumentFile(id, FILE.type, FILE, id)
    await app.dispatch(app.restoreDocumentData({ documentId: id }))
  })
  return window
}

test('a server that was set back to a backup gets what it has lost from whoever has it', async () => {
  const window = await openWindow()
  const id = await makeDocument(window)
  await window.do((app) => app.dispatch(app.restoreDocumentData({ documentId: id })))
  await draw(window, id, 'deleted elsewhere', 1)
  await window.do((app) => app.uploadDocument(id))
  const other = await openElsewhere(id)
  await changeAndUpload(other, id, async () => {
    const pageKey = keyOf(other, id, 1)
    const markups = Object.values(other.app.getPageAnnotationMap(other.app.getState(), pageKey) ?? {})
    const deleted = markups.filter(({ subject }) => subject === 'deleted elsewhere')
    await other.do((app) => app.canvasPageAnnotationsDelete(pageKey, deleted))
  })
  const setBack = await server.backUp()

  const lostId = await makeDocument(window)
  await window.do((app) => app.uploadDocument(lostId))
  await changeAndUpload(other, id, async () => {
    await other.do((app) => addFirstPage(app, id))
    await draw(other, id, 'later', 1)
    other.app.setDocumentLayers(id, {
      ...other.app.getLayersOfDocument(id)(other.app.getState()),
      walls: { id: 'walls', label: 'Walls', isStatic: false, isPrivate: false },
    })
  })
  await comeBack(window)
  await setBack()
  // The first one was closed, and has only heard that there was something new.
  for (const device of [window, other]) await comeBack(device)
  expect(await readElsewhere(lostId)).toEqual(WHOLE)
  const whole = { ...WHOLE, pages: [[], ['later', 'line 0'], ['line 1'], ['line 2']], layers: ['Doors', 'Walls'] }
  expect(await readElsewhere(id)).toEqual(whole)
  for (const device of [window, other]) {
    expect(device.app.findDocument(id)).toMatchObject({ isCloud: true })
    await device.do((app) => app.fetchDocumentAction({ documentId: id }))
    await device.do((app) => app.fetchWholeDocument(id))
    expect(read(device, id)).toEqual(whole)
  }
})

test('what others bring back to a server has its maker’s name; deleted then, it stays so when more devices wake', async () => {
  const window = await openWindow()
  const id = await makeDocument(window)
  await window.do((app) => app.dispatch(app.restoreDocumentData({ documentId: id })))
  await window.do((app) => app.uploadDocument(id))
  const bill = await server.register('bill')
  await bill('GET', `/api/v1/documents/links/${await share(ann, id, 'Collaborator')}`)
  const setBack = await server.backUp()
  await changeAndUpload(window, id, () => draw(window, id, 'later'))
  const [others, sleeping] = [await openElsewhere(id, bill), await openElsewhere(id)]
  // There, its file has made room for others.
  await others.do((app) => app.deleteStoredFiles(id))
  await setBack()
  await comeBack(others)
  expect(await findOnServer(id, 'later')).toMatchObject({ annotation: { author: 'ann Test' } })
  await changeOnServer(id, 'later')
  for (const device of [sleeping, window]) await comeBack(device)
  expect(await readElsewhere(id)).toEqual(WHOLE)
})

/** Ben has made a document and shared it with Ann, and the server has lost it. */
async function loseSharedDocument(name: string) {
  const ben = await server.register(name)
  sender = ben
  const setBack = await server.backUp()
  const bens = await openWindow(undefined, undefined, ben)
  const id = await makeDocument(bens)
  await bens.do((app) => app.dispatch(app.restoreDocumentData({ documentId: id })))
  await bens.do((app) => app.uploadDocument(id))
  const invite = async () => ann('GET', `/api/v1/documents/links/${await share(ben, id, 'Collaborator')}`)
  await invite()
  const anns = await openElsewhere(id)
  const told = vi.fn()
  anns.app.setErrorDisplay(told)
  await draw(anns, id, 'by Ann')
  await setBack()
  await comeBack(anns)
  expect(told.mock.calls).toEqual([[expect.stringContaining('has lost “Plan”'), expect.anything()]])
  return { id, invite, bens, anns }
}

const WITH_HERS = { ...WHOLE, pages: [['by Ann', 'line 0'], ['line 1'], ['line 2']] }

test('a document of somebody else that the server has lost stays here until its owner brings it back', async () => {
  const { id, invite, bens, anns } = await loseSharedDocument('ben')
  expect(read(anns, id)).toEqual(WITH_HERS)
  await comeBack(bens)
  await invite()
  for (const _time of ['hears of it', 'sends it']) await comeBack(anns)
  expect(anns.app.findDocument(id)).toMatchObject({ isCloud: true, role: 'collaborator' })
  await bens.do((app) => app.fetchWholeDocument(id))
  expect([read(anns, id), read(bens, id)]).toEqual([WITH_HERS, WITH_HERS])
})

test('whoever uploads what the server has lost of somebody else makes it their own', async () => {
  const { id, anns } = await loseSharedDocument('bob')
  sender = ann
  await anns.do((app) => app.uploadDocumentsToCloud([id]))
  expect(anns.app.findDocument(id)).toMatchObject({ isCloud: true, role: 'owner' })
  expect(await readElsewhere(id)).toEqual(WITH_HERS)
})
