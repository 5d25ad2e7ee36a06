import { afterEach, expect, it, vi } from 'vitest'

const reload = vi.fn()

/** A window whose part is gone, for the server has a new release */
async function openOldRelease() {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'performance'] })
  vi.resetModules()
  const field = { matches: () => true }
  const page = Object.assign(new EventTarget(), {
    location: { pathname: '/', reload },
    document: { activeElement: null as typeof field | null, querySelector: () => ({ getAttribute: () => '/old.js' }) },
  })
  vi.stubGlobal('window', page)
  vi.stubGlobal('document', page.document)
  let answer: () => Promise<Response> = async () => new Response('<script type="module" src="/new.js">')
  vi.stubGlobal('fetch', () => answer())
  const { loadPart, renewForAsker } = await import('./load-part')
  await vi.advanceTimersByTimeAsync(60_000)
  const touch = () => ['pointerdown', 'pointerup'].map((name) => page.dispatchEvent(new Event(name)))
  const write = (isWriting: boolean) => {
    page.document.activeElement = isWriting ? field : null
  }
  return {
    page,
    renewForAsker,
    touch,
    write,
    answerWith(next: typeof answer) {
      answer = next
    },
    openDocument() {
      touch()
      page.location.pathname = '/documents/plan'
    },
    missPart: () => void loadPart(() => Promise.reject(new Error('Not found')), Infinity),
  }
}

afterEach(() => {
  reload.mockClear()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it('opens a document in the new release at once, also after a double click', async () => {
  const { touch, openDocument, missPart } = await openOldRelease()
  openDocument()
  await vi.advanceTimersByTimeAsync(200)
  touch()
  missPart()
  await vi.advanceTimersByTimeAsync(0)
  expect(reload).toHaveBeenCalledOnce()
})

it('keeps the page of somebody who is at work until they rest', async () => {
  const { touch, write, openDocument, missPart } = await openOldRelease()
  openDocument()
  await vi.advanceTimersByTimeAsync(1000)
  touch()
  missPart()
  await vi.advanceTimersByTimeAsync(20_000)
  touch()
  write(true)
  await vi.advanceTimersByTimeAsync(120_000)
  expect(reload).not.toHaveBeenCalled()
  write(false)
  await vi.advanceTimersByTimeAsync(1000)
  expect(reload).toHaveBeenCalledOnce()
})

type OldRelease = Awaited<ReturnType<typeof openOldRelease>>

it.each<[string, (release: OldRelease) => unknown]>([
  ['are writing', ({ write }) => write(true)],
  ['are in the middle of a stroke', ({ page }) => page.dispatchEvent(new Event('pointerdown'))],
  [
    'have work that isn’t kept',
    ({ page }) => page.addEventListener('beforeunload', (event) => event.preventDefault(), { once: true }),
  ],
])('gives a new page to whoever has just pressed something, unless they %s', async (_, begin) => {
  const release = await openOldRelease()
  release.touch()
  begin(release)
  expect(await release.renewForAsker()).toBe(true)
  expect(reload).not.toHaveBeenCalled()
  release.write(false)
  release.touch()
  void release.renewForAsker()
  await vi.advanceTimersByTimeAsync(0)
  expect(reload).toHaveBeenCalledOnce()
})

it.each([
  ['without a connection', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['where only a sign-in page of the network answers', async () => new Response('<h1>Welcome to our hotel</h1>')],
])('keeps the page %s, also when the new release was seen before', async (_, answer) => {
  const { touch, openDocument, missPart, answerWith } = await openOldRelease()
  openDocument()
  await vi.advanceTimersByTimeAsync(1000)
  touch()
  missPart()
  await vi.advanceTimersByTimeAsync(1000)
  answerWith(answer)
  await vi.advanceTimersByTimeAsync(300_000)
  expect(reload).not.toHaveBeenCalled()
})
