/*
 * Runs the test's own window and several iframes as tabs that share one document, and checks that
 * no tab loses what another did to it. Each tab has its own modules and memory; they meet in the
 * saved state, in the document's record and in the messages between them. tabOf wraps a tab's
 * modules into the few actions a user can take, so the tests read as a sequence of such actions.
 * The document is created once and keeps its markups from test to test, so the order of the tests
 * matters.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import * as access from '@/core/store/access'
import * as wholeStore from '@/core/store/store'
import * as collection from '../annotations/collection'
import { addDocument } from '../store/documents-slice'
import type { PageRecord } from '../store/page-records'
import * as pages from '../store/pages-slice'
import * as offloading from './document-offload'
import * as otherTabs from './other-tabs'

const key = { documentId: 'shared' }
const pageKey = { ...key, pageId: 'page', page: 1 }

/** What a tab does with the document. */
interface Tab {
  open: () => Promise<unknown>
  leave: () => Promise<string | false | null>
  draw: (id: string) => Promise<void>
  erase: (id: string) => Promise<void>
  markups: () => string[]
  addPage: (page: PageRecord) => void
  pages: () => readonly string[]
  /** The tabs tell each other what they open, which takes a moment. */
  hearOfOthers: () => Promise<void>
  /** What happens by itself after a moment. */
  save: () => Promise<void> | undefined
}

/**
 * Everything must come from the modules passed in. The imports at the top belong to the test's own
 * window, and using them here would act on the wrong tab.
 */
function tabOf({ dispatch, getState, getPersistor }: typeof access, modules: Modules): Tab {
  const { setWholeState } = modules.store
  const { getPageAnnotationMap, setPageAnnotations } = modules.collection
  const markupsNow = () => getPageAnnotationMap(getState(), pageKey) ?? {}
  const change = async (markups: collection.AnnotationMap) => {
    setWholeState(setPageAnnotations(getState(), pageKey, markups))
    // Other tabs read what was drawn from the saved state. Without this flush they might read a
    // state that lacks the change.
    await getPersistor()?.flush()
  }
  return {
    open: () => dispatch(modules.offloading.restoreDocumentData(key)),
    leave: () => dispatch(modules.offloading.offloadDocumentData(key)),
    draw: (id) => change({ ...markupsNow(), [id]: normalizeAnnotation({ id, type: 'ink' }) }),
    erase(id) {
      const { [id]: _erased, ...rest } = markupsNow()
      return change(rest)
    },
    markups: () => Object.keys(markupsNow()).toSorted(),
    addPage: (page) => modules.pages.addPages(key.documentId, [page]),
    pages: () => modules.pages.getDocumentPageIds(key)(getState()),
    hearOfOthers: () => vi.waitFor(() => expect(modules.otherTabs.isOpenedElsewhere(key.documentId)).toBe(true)),
    save: () => getPersistor()?.flush(),
  }
}

interface Modules {
  store: typeof wholeStore
  collection: typeof collection
  offloading: typeof offloading
  otherTabs: typeof otherTabs
  pages: typeof pages
}

const here = tabOf(access, { store: wholeStore, collection, offloading, otherTabs, pages })
const frames: HTMLIFrameElement[] = []

/** A frame loads all modules anew, as a second tab does. */
async function openTab(): Promise<Tab> {
  const frame = document.body.appendChild(document.createElement('iframe'))
  frames.push(frame)
  const load = (path: string) =>
    (frame.contentWindow as unknown as typeof globalThis).eval(`import('/src/${path}.ts')`) as Promise<never>
  const tabAccess: typeof access = await load('core/store/access')
  const modules: Modules = {
    store: await load('core/store/store'),
    collection: await load('documents/annotations/collection'),
    offloading: await load('documents/opening/document-offload'),
    otherTabs: await load('documents/opening/other-tabs'),
    pages: await load('documents/store/pages-slice'),
  }
  await tabAccess.getPersistor()?.start()
  return tabOf(tabAccess, modules)
}

beforeAll(async () => {
  await access.getPersistor()?.start()
  addDocument({ id: 'shared', title: 'Plan', hasRetrievedDataFromDocument: true })
  // Five pages, because putting the document away leaves only the first three ids in memory. The
  // last test relies on the other two being missing.
  pages.setDocumentPages(
    'shared',
    ['page', 'b', 'c', 'd', 'e'].map((id, index) => ({ id, index })),
  )
  await here.draw('start')
})
afterAll(async () => {
  for (const frame of frames) frame.remove()
  await access.getPersistor()?.purge()
})

it('two tabs keep and find what each of them did to one document', async () => {
  const other = await openTab()
  await here.open()
  await here.draw('here')
  expect(await here.leave()).toBe('shared')
  await here.save()
  await other.hearOfOthers()
  await other.open()
  expect(other.markups()).toEqual(['here', 'start'])

  await other.draw('there')
  await other.erase('start')
  await here.hearOfOthers()
  await here.open()
  expect(here.markups()).toEqual(['here', 'there'])
  // While both have it open, neither puts away a copy that lacks the other's changes.
  await here.hearOfOthers()
  expect(await here.leave()).toBe(false)
  await here.open()
  // The other one answers only as long as it has not left.
  await here.hearOfOthers()
  await other.hearOfOthers()
  expect(await other.leave()).toBe(false)

  await other.draw('last')
  await here.hearOfOthers()
  // This tab is closed without leaving the document, so "last" exists only in the saved state.
  // Once it is gone, nobody else has the document open, and the tab that remains can put it away.
  frames[0]?.remove()
  await here.open()
  expect(await here.leave()).toBe('shared')
  await here.save()
  // A new tab has nothing in memory, so whatever it shows was read from this device. That "start"
  // is missing shows that the erasure was kept, too.
  const third = await openTab()
  await third.open()
  expect(third.markups()).toEqual(['here', 'last', 'there'])
})

it('a window that stays open shows what was drawn in the one that the user leaves', async () => {
  const other = await openTab()
  await other.open()
  await here.open()
  await here.hearOfOthers()
  await here.draw('for both')
  // The same function that runs when a window loses the focus, called directly because a test
  // cannot rely on real focus changes.
  await offloading.shareChanges()
  await vi.waitFor(() => expect(other.markups()).toContain('for both'))
})

it('keeps what is drawn while the changes of another tab are read', async () => {
  const other = await openTab()
  await other.open()
  await here.open()
  await here.hearOfOthers()
  await other.draw('by the other')
  const opened = here.open()
  const drawn = [0, 1, 2, 3].map(async (delay) => {
    // The strokes come after about 0, 4, 8 and 12 ms, to spread them over the time in which the
    // saved state is read. Those made after takeData took its starting state must survive the
    // merge.
    await new Promise((resolve) => setTimeout(resolve, 4 * delay))
    await here.draw(`meanwhile ${delay}`)
  })
  await Promise.all([opened, ...drawn])
  expect(here.markups()).toEqual(
    expect.arrayContaining(['by the other', 'meanwhile 0', 'meanwhile 1', 'meanwhile 2', 'meanwhile 3']),
  )
})

it.each([0, 5])('a tab that is closed %i ms after it began to put a document away loses nothing', async (delay) => {
  const closing = await openTab()
  await closing.open()
  await closing.draw(`before the end ${delay}`)
  void closing.leave()
  // The record is written first, then the state drops the data, then that state is saved. Wherever
  // the closing cuts in, either the saved state still has the markups or the record does.
  await new Promise((resolve) => setTimeout(resolve, delay))
  frames.at(-1)?.remove()
  const next = await openTab()
  await next.open()
  expect(next.markups()).toContain(`before the end ${delay}`)
})

it('what a tab takes over from one that put it away is saved again', async () => {
  const other = await openTab()
  await here.open()
  const known = here.markups()
  // Tabs of earlier tests may still have the document open, which would keep it from being put
  // away. The newest frame stays, for it has not opened the document yet.
  for (const frame of frames.slice(0, -1)) frame.remove()
  // A closed tab may count as present for a moment, so leaving is tried again until it succeeds.
  // Each try opens the document first.
  await vi.waitFor(async () => {
    await here.open()
    expect(await here.leave()).toBe('shared')
  })
  await here.save()
  await other.open()
  expect(other.markups()).toEqual(known)
  await other.draw('after')
  const next = await openTab()
  await next.open()
  // The other tab took the markups from the record. A new tab finds them together with "after"
  // only if they went back into the saved state as well.
  expect(next.markups()).toEqual(['after', ...known].toSorted())
})

it('a page that is added in one window leaves all others where they are, though another has put the document away', async () => {
  await here.open()
  for (const frame of frames) frame.remove()
  const other = await openTab()
  await vi.waitFor(async () => {
    await here.open()
    expect(await here.leave()).toBe('shared')
  })
  expect(here.pages()).toEqual(['page', 'b', 'c'])
  await other.open()
  // The place follows from `order`, not from `index`: 3500 puts the page between d and e, although
  // its index is 0.
  other.addPage({ id: 'new', index: 0, order: 3500 })
  await other.save()
  const all = ['page', 'b', 'c', 'd', 'new', 'e']
  expect(other.pages()).toEqual(all)
  // This tab knows only three pages at this point. Saving its short list must not remove d, new
  // and e from what the tabs share.
  await here.save()
  const next = await openTab()
  await next.open()
  expect(next.pages()).toEqual(all)
  await here.open()
  expect(here.pages()).toEqual(all)
})
