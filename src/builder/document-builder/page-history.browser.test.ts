import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { documentStore } from '@/documents/storage/browser-storage'
import { addDocument } from '@/documents/store/documents-slice'
import { PAGE_HISTORY_LIMIT } from '@/documents/store/page-steps'
import { documentsPagesSlice, getDocumentPageIds, getPageHistory } from '@/documents/store/pages-slice'
import { pdfDataCache } from '@/documents/worker/open-documents'
import {
  openDocumentFromBuffer,
  sdkDrawPage,
  sdkGetDocumentBookmarks,
  sdkGetPageAnnotations,
  sdkGetPageCount,
} from '@/documents/worker/pdf-worker-client'
import { samplePdf } from '@/engine/sample-pdf'
import { buildFiles } from './outputs'
import {
  addToVirtualDocument,
  applyPageHistory,
  changePagesWithHistory,
  duplicatePagesWithHistory,
  endDocument,
  movedPageIds,
} from './page-history'

let documentId = ''
const ids = () => getDocumentPageIds(documentId)(getState())

beforeEach(() => {
  documentId = newId()
  addDocument({ id: documentId, isVirtual: true, title: 'Combined' })
})
afterEach(async () => {
  await pdfDataCache.forceFreeUnusedResources()
  await documentStore.clear()
})

/** Each page is a shade of red with a blue mark at its upper left. */
const page = (shade: number, entries = '') => ({
  content: `${shade / 10} 0 0 rg 0 0 200 300 re f 0 0 1 rg 0 230 70 70 re f`,
  entries,
})
const fileOf = (...pages: Parameters<typeof samplePdf>) =>
  new File([samplePdf(...pages)], 'a.pdf', { type: 'application/pdf' })

/** A page as anybody sees it: its shade, how often it was turned, and whether it is cropped */
type Look = readonly [shade: number, quarterTurns: number, isCropped: boolean]
const CROP = '/CropBox[20 20 180 280]'
const FILES: readonly (readonly Look[])[] = [
  [0, 1, 2].map((shade) => [shade, 0, false]),
  [3, 4, 5, 6].map((shade) => [shade, shade % 4, false]),
  [7, 8, 9].map((shade) => [shade, shade % 2, true]),
]
const toFile = (looks: readonly Look[]) =>
  fileOf(looks.map(([shade, turns, isCropped]) => page(shade, `/Rotate ${turns * 90}${isCropped ? CROP : ''}`)))

async function lookAt(file: Parameters<typeof sdkDrawPage>[0], index: number): Promise<Look> {
  const picture = await sdkDrawPage(file, index, null, { scale: 0.2 })
  const { width, height } = picture
  const canvas = new OffscreenCanvas(width, height).getContext('2d')
  canvas?.drawImage(picture, 0, 0)
  const colorAt = (x: number, y: number) => canvas?.getImageData(x, y, 1, 1).data ?? new Uint8ClampedArray(4)
  const corners = [colorAt(3, 3), colorAt(width - 4, 3), colorAt(width - 4, height - 4), colorAt(3, height - 4)]
  const [red = 0] = colorAt(Math.floor(width / 2), Math.floor(height / 2))
  const isCropped = Math.min(width, height) / Math.max(width, height) < 0.64
  return [Math.round((red / 255) * 10), corners.findIndex(([, , blue = 0]) => blue > 128), isCropped]
}

async function looksOf(pdf: Blob | undefined): Promise<Look[]> {
  const file = await openDocumentFromBuffer(await (pdf ?? new Blob()).arrayBuffer())
  const looks: Look[] = []
  for (let index = 0; index < (await sdkGetPageCount(file)); index++) looks.push(await lookAt(file, index))
  return looks
}

const build = async () => (await buildFiles(documentId, [ids()]))[0]

/** The state as another start of the application finds it */
async function reload(): Promise<void> {
  const { persist } = documentsPagesSlice
  const saved = JSON.parse(JSON.stringify(persist?.save(documentsPagesSlice.getState(getState()))))
  await pdfDataCache.forceFreeUnusedResources()
  documentsPagesSlice.setState(persist?.load(saved) as never)
}

test('any mix of fifty steps, with a reload in between, gives the PDF that the grid shows', async () => {
  await addToVirtualDocument(documentId, FILES.map(toFile))
  let looks: Look[] = FILES.flat()
  const states = [looks]
  // The same "random" numbers each time
  let seed = 7
  const random = (limit: number) => {
    seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31
    return Math.floor((seed / 2 ** 31) * limit)
  }
  const some = () => ids().filter(() => random(4) === 0)

  for (let step = 1; step < PAGE_HISTORY_LIMIT; step++) {
    const order = ids()
    const chosen = some()
    const lookOf = (id: string) => looks[order.indexOf(id)] as Look
    const [first = order[0] ?? ''] = chosen
    const picked = chosen.length > 0 ? chosen : [first]
    const kind = random(5)
    if (kind === 0 && order.length > 6) {
      const gone = picked.slice(0, 2)
      await changePagesWithHistory(documentId, { type: 'deletePages', ids: gone })
      looks = looks.filter((_, index) => !gone.includes(order[index] ?? ''))
    } else if (kind === 1) {
      const quarterTurns = random(2) === 0 ? 1 : -1
      await changePagesWithHistory(documentId, { type: 'rotatePages', ids: picked, quarterTurns })
      looks = looks.map(([shade, turns, isCropped], index) =>
        picked.includes(order[index] ?? '')
          ? [shade, (turns + quarterTurns + 4) % 4, isCropped]
          : [shade, turns, isCropped],
      )
    } else if (kind === 2 && order.length < 20) {
      await duplicatePagesWithHistory(documentId, picked)
      looks = looks.toSpliced(order.indexOf(picked.at(-1) ?? '') + 1, 0, ...picked.map(lookOf))
    } else {
      const before = order[random(order.length + 3)] ?? null
      const moved = movedPageIds(order, new Set(picked), before)
      await changePagesWithHistory(documentId, { type: 'movePages', ids: picked, before })
      looks = moved.map(lookOf)
      expect(ids()).toEqual(moved)
    }
    if (getPageHistory(documentId)(getState()).undo.length === states.length + 1) states.push(looks)
    if (step === 25) await reload()
  }
  const grid = getDocumentHandle({ documentId })
  expect(await Promise.all(ids().map((_, index) => lookAt(grid, index)))).toEqual(looks)
  expect(await looksOf(await build())).toEqual(looks)

  for (const expected of states.slice(0, -1).toReversed()) {
    await applyPageHistory(documentId, 'undo')
    if (states.indexOf(expected) % 12 === 0) expect(await looksOf(await build())).toEqual(expected)
  }
  await reload()
  for (let step = 1; step < states.length; step++) await applyPageHistory(documentId, 'redo')
  expect(await looksOf(await build())).toEqual(looks)
})

test('a built document has the bookmarks and markups of its pages', async () => {
  const bookmarks = {
    1000: '<</First 1001 0 R/Last 1002 0 R/Count 2>>',
    1001: '<</Title(One)/Parent 1000 0 R/Next 1002 0 R/Dest[0/Fit]>>',
    1002: '<</Title(Two)/Parent 1000 0 R/Prev 1001 0 R/Dest[1/Fit]>>',
  }
  const square = '/Annots[<</Type/Annot/Subtype/Square/Rect[0 0 9 9]/C[1 0 0]>>]'
  const file = fileOf([page(1), page(2, square)], { objects: bookmarks, catalog: '/Outlines 1000 0 R' })
  await addToVirtualDocument(documentId, [file, file])
  const [first = '', second = ''] = ids()
  await changePagesWithHistory(documentId, { type: 'deletePages', ids: [first] })
  await changePagesWithHistory(documentId, { type: 'movePages', ids: [second], before: null })
  const built = await openDocumentFromBuffer(await ((await build()) ?? new Blob()).arrayBuffer())
  expect(await sdkGetDocumentBookmarks(built)).toMatchObject([
    { title: 'One', pageNumber: 1 },
    { title: 'Two', pageNumber: 2 },
    { title: 'Two', pageNumber: 3 },
  ])
  const markups = await Promise.all([0, 1, 2].map((index) => sdkGetPageAnnotations(built, index)))
  expect(markups.map((onPage) => Object.keys(onPage).length)).toEqual([0, 1, 1])
})

test('what can’t be read is named, the rest is added; files that nothing can bring back are deleted', async () => {
  const failed = vi.fn()
  const bad = new File(['%PDF-1.7 no'], 'bad.pdf', { type: 'application/pdf' })
  await addToVirtualDocument(documentId, [fileOf([page(1)]), bad, fileOf([page(2)])], { onFileFailure: failed })
  expect([ids().length, failed.mock.calls.map(([file]) => file.name)]).toEqual([2, ['bad.pdf']])

  const stored = async () => (await documentStore.getAllKeys()).length
  const [first = '', second = ''] = ids()
  await changePagesWithHistory(documentId, { type: 'deletePages', ids: [first] })
  await applyPageHistory(documentId, 'undo')
  expect([ids(), await stored()]).toEqual([[first, second], 2])
  await applyPageHistory(documentId, 'undo')
  expect([ids(), await stored()]).toEqual([[], 2])
  await addToVirtualDocument(documentId, [fileOf([page(3)])])
  await expect.poll(stored).toBe(1)

  // Only the pages of the last document that was made can come back.
  await endDocument(documentId, ids())
  await addToVirtualDocument(documentId, [fileOf([page(4)])])
  const last = ids()
  await endDocument(documentId, last)
  await expect.poll(stored).toBe(1)
  for (const _press of ['once', 'twice']) await applyPageHistory(documentId, 'undo')
  expect(ids()).toEqual(last)
})
