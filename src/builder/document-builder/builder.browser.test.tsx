import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createDeferred } from '@/core/async/calls'
import { downloadBlob } from '@/core/files/downloads'
import { getHistory } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { setLocalSettings } from '@/core/user/current-user'
import { sendToBuilder } from '@/document-actions/send-to-builder'
import { createVirtualDocumentAction } from '@/documents/operations/document-edits'
import { deleteStoredRecord } from '@/documents/storage/browser-storage'
import { getDocumentEntries, removeDocument } from '@/documents/store/documents-slice'
import { getDocumentPageIds, getPageById } from '@/documents/store/pages-slice'
import { samplePdf } from '@/engine/sample-pdf'
import { createLocalDocument } from '@/sync/local-documents'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { Messages } from '@/ui/toasts/toast-banners'
import { addToVirtualDocument, changePagesWithHistory } from './page-history'
import { DocumentBuilderPage } from './route-host'

vi.mock(import('@/core/files/downloads'), async (load) => ({ ...(await load()), downloadBlob: vi.fn() }))

const file = (name: string, pages: number) =>
  new File([samplePdf(Array(pages).fill({}))], name, { type: 'application/pdf' })

let documentId = ''
let first: readonly string[] = []
const ids = () => getDocumentPageIds(documentId)(getState())
/** The places that the pages had at first */
const places = () => ids().map((id) => first.indexOf(id) + 1)

beforeEach(async () => {
  await page.viewport(1400, 900)
  setLocalSettings({})
  removeDocument(createVirtualDocumentAction())
  documentId = createVirtualDocumentAction()
})

/** Returns what leaves the screen and comes back to it. */
async function open(mode: Parameters<typeof DocumentBuilderPage>[0]['mode'], ...files: File[]): Promise<() => void> {
  await addToVirtualDocument(documentId, files)
  first = ids()
  const screen = (
    <div style={{ height: 900 }}>
      <DocumentBuilderPage mode={mode} />
    </div>
  )
  const draw = mount(screen)
  await expect.element(card('a.pdf, page')).toBeVisible()
  return () => {
    draw(null)
    draw(screen)
  }
}

const asksBeforeLeaving = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

const card = (name: string) => page.getByRole('option', { name }).first()
const cardOf = (name: string) => page.getByRole('option', { name, exact: true })
const button = (name: string) => page.getByRole('button', { name, exact: true })

/** Of the file at this place in the list */
const gripOf = (place: string) => page.getByTitle('Drag to move all pages').nth(Number(place) - 1)

function middleOf(name: string, find = cardOf): readonly [number, number] {
  const { x, y, width, height } = find(name).element().getBoundingClientRect()
  return [x + width / 2, y + height / 2]
}

async function drag(name: string, onto: string, find = cardOf): Promise<void> {
  const [x, y] = middleOf(name, find)
  await realInput.mouse('down', [x, y])
  await realInput.mouse('move', [x + 20, y])
  await expect.poll(() => document.querySelector('[data-dragging-items]')).not.toBeNull()
  // The others move up into the places of those that go along, on a busy machine some frames later.
  let to = middleOf(onto, find)
  for (let isStill = false; !isStill; ) {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    await Promise.allSettled(document.getAnimations().map(({ finished }) => finished))
    const [x, y] = middleOf(onto, find)
    isStill = x === to[0] && y === to[1]
    to = [x, y]
  }
  await realInput.mouse('move', [to[0] - 8, to[1]])
  await realInput.mouse('move', to)
  await realInput.mouse('up', to)
  await expect.poll(() => document.querySelector('[data-dragging-items]')).toBeNull()
}

test('what is selected goes along with any page that is dragged, and comes back by one key', async () => {
  await open('merge', file('a.pdf', 6))
  await button('Expand all').click()
  await cardOf('a.pdf, page 2').click()
  await cardOf('a.pdf, page 5').click()
  await drag('a.pdf, page 1', 'a.pdf, page 6')
  await expect.poll(places).toEqual([3, 4, 6, 1, 2, 5])
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.poll(places).toEqual([1, 2, 3, 4, 5, 6])
  // Only once: the next page that is dragged is meant alone.
  await drag('a.pdf, page 3', 'a.pdf, page 6')
  await expect.poll(places).toEqual([1, 2, 4, 5, 6, 3])
})

test('a finger that swipes instead of taking a page along stays here', async () => {
  await open('merge', file('a.pdf', 2))
  expect(getComputedStyle(document.documentElement).overscrollBehaviorX).toBe('none')
})

test('keys choose pages, also after the press of a button', async () => {
  await open('merge', file('a.pdf', 3))
  await button('Expand all').click()
  await cardOf('a.pdf, page 1').click()
  await button('Duplicate').click()
  await expect.poll(places).toEqual([1, 0, 2, 3])
  await userEvent.keyboard('{Escape}')
  await cardOf('a.pdf, page 2').click()
  await userEvent.keyboard('{Delete}')
  await expect.poll(places).toEqual([1, 0, 3])
  await userEvent.keyboard('{Control>}a{/Control}{Delete}')
  await expect.poll(places).toEqual([])
})

test('what was done with some pages is not done with them again when the next ones are chosen', async () => {
  await open('rotate', file('a.pdf', 5))
  await button('Expand all').click()
  const turns = () => ids().map((id) => getPageById(id)(getState())?.dimensions?.turns)
  // The first button turns what is selected; each page has one of its own in its middle.
  const rotate = button('Rotate clockwise')
  const press = (number: number, ...modifiers: 'Control'[]) =>
    cardOf(`a.pdf, page ${number}`).click({ position: { x: 20, y: 20 }, modifiers })
  await press(1)
  await rotate.first().click()
  await press(2)
  await rotate.first().click()
  await rotate.first().click()
  await expect.poll(turns).toEqual([1, 2, 0, 0, 0])
  await rotate.nth(4).click()
  await expect.poll(turns).toEqual([1, 2, 0, 1, 0])
  await press(1, 'Control')
  await rotate.first().click()
  await expect.poll(turns).toEqual([2, 3, 0, 1, 0])
  // One of several is meant alone, and the only one is unselected, so that the next isn't added to it.
  await press(2)
  await userEvent.keyboard('{Control>}{ArrowRight}{/Control}')
  await expect.poll(turns).toEqual([2, 0, 0, 1, 0])
  await press(2)
  await press(5)
  await rotate.first().click()
  await expect.poll(turns).toEqual([2, 0, 0, 1, 1])
})

test('pages that are to be extracted can be turned between two choices', async () => {
  await open('extract', file('a.pdf', 3))
  await button('Expand all').click()
  await cardOf('a.pdf, page 1').click()
  await button('Rotate clockwise').click()
  await cardOf('a.pdf, page 2').click()
  await expect.element(button('2 selected')).toBeVisible()
})

test('a double click deletes one file, and not the one that takes its place', async () => {
  await open('merge', file('a.pdf', 1), file('b.pdf', 1), file('c.pdf', 1))
  await button('Delete the pages of "a.pdf"').dblClick()
  await expect.poll(places).toEqual([2, 3])
  await button('Undo').click()
  await expect.poll(places).toEqual([1, 2, 3])
})

test('a folded file moves as a whole, and nothing lands inside of it', async () => {
  await open('merge', file('a.pdf', 3), file('b.pdf', 3), file('c.pdf', 1))
  await drag('c.pdf, page 1', 'b.pdf, pages 1-3')
  await expect.poll(places).toEqual([1, 2, 3, 7, 4, 5, 6])
  await drag('a.pdf, pages 1-3', 'b.pdf, pages 1-3')
  await expect.poll(places).toEqual([7, 4, 5, 6, 1, 2, 3])
})

test('a file that is dragged past others marks no names: the browser would drag these instead of the next file', async () => {
  await open('merge', file('a.pdf', 1), file('b.pdf', 1), file('c.pdf', 1))
  await drag('1', '3', gripOf)
  await expect.poll(places).toEqual([2, 3, 1])
  expect(`${getSelection()}`).toBe('')
})

test('a document is split into parts of one length, named after its file', async () => {
  const comeBack = await open('split', file('a.pdf', 5))
  await page.getByText('Split after every').click()
  await page.getByRole('textbox', { name: 'Pages in each part' }).fill('3')
  await expect.element(button('Split 2 files')).toBeVisible()
  await button('Fewer pages').click()
  comeBack()
  // A folded file shows where it will be cut.
  for (const part of ['pages 1-2', 'pages 3-4', 'page 5']) await expect.element(cardOf(`a.pdf, ${part}`)).toBeVisible()
  await expect.poll(() => button('Don’t split here').length).toBe(2)
  const listen = window.addEventListener
  const hasBegun = new Promise<void>((resolve) => {
    vi.spyOn(window, 'addEventListener').mockImplementation((...args: Parameters<typeof listen>) => {
      // A page that is loaded again would end the work.
      if (args[0] === 'beforeunload') resolve()
      listen.apply(window, args)
    })
  })
  // Whoever looks at something else meanwhile finds the result when they are back. A click may end after the work.
  const isBack = hasBegun.then(comeBack)
  await button('Split 3 files').click()
  await isBack
  await expect.element(page.getByText('3 documents ready')).toBeVisible()
  const titles = Object.values(getDocumentEntries(getState())).map(({ title }) => title)
  expect(titles).toEqual(expect.arrayContaining(['a-01-split-1', 'a-01-split-2', 'a-01-split-3']))
  // They have seen it then.
  comeBack()
  await button('Split 3 files').click()
  await button('Download ZIP').click()
  await expect.poll(() => vi.mocked(downloadBlob).mock.lastCall?.[1]).toBe('a.zip')
  // The next document begins with nothing.
  await expect.element(page.getByText('Build your document here')).toBeVisible()
  await button('Undo').click()
  await expect.poll(places).toEqual([1, 2, 3, 4, 5])
})

test('nothing is built while files are on their way, also after a look at another screen', async () => {
  const comeBack = await open('merge', file('a.pdf', 2))
  const [, second = ''] = ids()
  const picked = createDeferred<File[]>()
  const added = addToVirtualDocument(documentId, picked.promise, { place: { placement: 'before', pageId: second } })
  comeBack()
  await expect.element(button('Merge file')).toBeDisabled()
  expect(asksBeforeLeaving()).toBe(true)
  // They go where the user has said, wherever that is by now.
  await changePagesWithHistory(documentId, { type: 'movePages', ids: [second], before: ids()[0] ?? '' })
  picked.resolve([file('b.pdf', 1)])
  await added
  await expect.poll(places).toEqual([0, 2, 1])
  await expect.element(button('Merge file')).toBeEnabled()
  expect(asksBeforeLeaving()).toBe(false)
})

test('documents that are sent here arrive once; until they are here, a page that is loaded again finds their names', async () => {
  const sent = await createLocalDocument({ file: file('sent.pdf', 2), title: 'sent' }, { withoutAutoUpload: true })
  const comeBack = await open('merge', file('a.pdf', 1))
  sendToBuilder([sent.id])
  comeBack()
  comeBack()
  expect(getHistory().location.search).toContain(sent.id)
  await expect.poll(() => getHistory().location.search).toBe('')
  await expect.poll(places).toEqual([1, 0, 0])
})

test('pages are extracted in an order of their own; the document keeps its own', async () => {
  await open('merge', file('a.pdf', 4))
  await button('Expand all').click()
  await cardOf('a.pdf, page 1').click()
  await realInput.click(middleOf('a.pdf, page 3'), { modifiers: ['shift'] })
  await button('Extract').click()
  await expect.element(page.getByRole('heading', { name: 'Extract 3 pages' })).toBeVisible()
  await button('Build').click()
  await expect.element(page.getByText('Extract completed')).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()
  await expect.poll(places).toEqual([1, 2, 3, 4])
  expect(find('[aria-selected=true]')).toBeTruthy()
})

test('pages whose file the browser has deleted are gone for good; the others stay', async () => {
  await addToVirtualDocument(documentId, [file('lost.pdf', 2), file('a.pdf', 1)])
  const [first = '', second = '', kept = ''] = ids()
  await changePagesWithHistory(documentId, { type: 'deletePages', ids: [first] })
  await deleteStoredRecord(getPageById(second)(getState())?.resourceReference?.id ?? '')
  mount(
    <div style={{ height: 900 }}>
      <Messages />
      <DocumentBuilderPage mode="merge" />
    </div>,
  )
  await expect.element(page.getByText('1 document was automatically cleaned up')).toBeVisible()
  expect(ids()).toEqual([kept])
  // What is left to take back is adding the other file.
  await button('Undo').click()
  await expect.poll(ids).toEqual([])
  await expect.element(button('Undo')).toHaveAttribute('aria-disabled')
})
