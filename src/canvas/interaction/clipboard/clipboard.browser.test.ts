import { beforeEach, describe, expect, it, vi } from 'vitest'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { inflateRect, rectCenter, rectContainsRect, rectDiagonal, transformRect } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { setWholeState, store } from '@/core/store/store'
import { utf8ToBase64 } from '@/core/values/base64'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getAnnotationResourceBlob } from '@/documents/annotations/resources'
import { getPageSelection } from '@/documents/annotations/selection'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { keepFile, makeMixedDocument } from '@/documents/opening/sample-document'
import { findStoredFile, hasStoredDocument } from '@/documents/storage/browser-storage'
import { getPageAtIndex, getPageById } from '@/documents/store/pages-slice'
import { setHiddenLayerIds } from '@/documents/store/viewer-state'
import { sdkGetDocumentFromFile, sdkGetPageDimensions } from '@/documents/worker/pdf-worker-client'
import { samplePdf } from '@/engine/sample-pdf'
import { canvasPageAnnotationsCreate } from '@/sync/annotation-intents/page-intents'
import { getMessagesList } from '@/ui/toasts/toasts-slice'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { bringAnnotationsForwardAction } from './bringing-forward'
import { copyPageAnnotationsToClipboard, copySelectionToClipboard, cutSelectionToClipboard } from './copying'
import { pasteAnnotationsAction } from './pasting'
import { copySnapshot, type SnapshotRegion } from './snapshots'

const browser = vi.hoisted(() => ({ isFirefox: vi.fn(() => false) }))
vi.mock('@/core/platform/platform', async (original) => ({ ...(await original<object>()), ...browser }))

const { dispatch } = store
let key: DocumentKey
let pages: PageKey[]

const markups = (page: PageKey | undefined) => (page ? Object.values(getPageAnnotationMap(getState(), page) ?? {}) : [])
const centre = (annotation: AnnotationRecord | undefined) => {
  const box = annotation && getAnnotationGeometry(annotation).boundingBox()
  const { x, y } = box ? rectCenter(box) : { x: 0, y: 0 }
  return { x: Math.round(x), y: Math.round(y) }
}
/** A small square of the page's own. */
const square = (x: number, fields: Partial<AnnotationRecord> = {}): AnnotationDraft => ({
  type: 'rectangle',
  geometry: rectToPath({ left: x, top: 20, right: x + 10, bottom: 30 }),
  stroke: '#ff0000',
  strokeWidth: 1,
  ...fields,
})
async function add(page: PageKey, ...drafts: AnnotationDraft[]) {
  await canvasPageAnnotationsCreate(
    page,
    drafts.map((draft) => normalizeAnnotation({ userId: 'me', ...draft })),
  )
  return markups(page)
}
const pageAt = (documentKey: DocumentKey, index: number): PageKey => {
  const page = getPageAtIndex(documentKey.documentId, index)(getState())
  if (!page) throw new Error('no page')
  return pageKeyOf(documentKey, page)
}
function pasteEvent(data: Record<string, string | File>) {
  const clipboardData = new DataTransfer()
  for (const [type, value] of Object.entries(data)) {
    if (typeof value === 'string') clipboardData.setData(type, value)
    else clipboardData.items.add(value)
  }
  return new ClipboardEvent('paste', { clipboardData })
}

/** Twice as wide as high. */
async function picture(): Promise<File> {
  const canvas = new OffscreenCanvas(40, 20)
  canvas.getContext('2d')?.fillRect(0, 0, 20, 20)
  return new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' })
}

beforeEach(async () => {
  // Only the page in front may use the clipboard.
  window.focus()
  setWholeState({
    ...getState(),
    currentUser: { id: 'me' },
    canvasAnnotationsClipboard: null,
    messages: { collection: {}, list: [] },
  })
  key = await makeMixedDocument([[{}, {}], [{}], [{}, {}]])
  pages = [0, 1, 2].map((index) => pageAt(key, index))
})

describe('markups on the real clipboard', () => {
  it('go to another page, turned as it is, together and in their order', async () => {
    const [from, turned] = pages
    if (!from || !turned) return
    const copied = await add(
      from,
      square(20, { groupId: 'g', zOrder: 5, content: 'Größe 漢字' }),
      square(60, { groupId: 'g', zOrder: 1 }),
    )
    expect(
      await dispatch(
        copySelectionToClipboard(
          from,
          copied.map(({ id }) => id),
        ),
      ),
    ).toBe(true)
    setWholeState({ ...getState(), canvasAnnotationsClipboard: null })
    await dispatch(pasteAnnotationsAction(turned, { x: 100, y: 100 }))
    const pasted = markups(turned)
    expect(pasted.map(({ content, zOrder, turns }) => [content, zOrder, turns])).toEqual([
      [undefined, 0, 1],
      ['Größe 漢字', 1024, 1],
    ])
    // Side by side before, one above the other now; the page itself is turned back on the screen.
    expect(pasted.map(centre)).toEqual([
      { x: 100, y: 120 },
      { x: 100, y: 80 },
    ])
    const groups = new Set(pasted.map(({ groupId }) => groupId))
    expect([groups.size, groups.has('g')]).toEqual([1, false])
    expect(getPageSelection(getState(), turned)).toEqual(pasted.map(({ id }) => id))
  })

  it.each([
    ['stay away when the user refuses what is newer', true, 1],
    ['are pasted where the browser reads no clipboard', false, 2],
  ])('%s', async (_, isFirefox, count) => {
    const [page] = pages
    if (!page) return
    await copyPageAnnotationsToClipboard(page, await add(page, square(20)))
    browser.isFirefox.mockReturnValue(isFirefox)
    vi.spyOn(navigator.clipboard, 'read').mockRejectedValue(new DOMException('', 'NotAllowedError'))
    await dispatch(pasteAnnotationsAction(page, { x: 100, y: 100 }))
    vi.restoreAllMocks()
    expect([markups(page).length, getMessagesList(getState()).length]).toEqual([count, 2 - count])
  })

  it('are taken off the page when they are cut, but for those of others', async () => {
    const [page] = pages
    if (!page) return
    const selected = await add(page, square(20), square(60, { userId: 'somebody' }))
    await dispatch(cutSelectionToClipboard(page, [], selected))
    expect(markups(page).map(({ userId }) => userId)).toEqual(['somebody'])
    await dispatch(pasteAnnotationsAction(page, { x: 50, y: 50 }))
    expect(markups(page)).toHaveLength(2)
  })

  it('have pictures of their own in another document', async () => {
    const [page] = pages
    const other = pageAt(await makeMixedDocument([[{}, {}], [{}], [{}, {}]]), 0)
    if (!page) return
    await dispatch(pasteAnnotationsAction(page, { x: 50, y: 50 }, pasteEvent({ file: await picture() })))
    const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), cancelable: true })
    await dispatch(copySelectionToClipboard(page, [], markups(page), event))
    expect([event.defaultPrevented, event.clipboardData?.types]).toEqual([true, ['text/html']])
    await dispatch(pasteAnnotationsAction(other, { x: 50, y: 50 }, event))
    const [reference] = markups(other)[0]?.resourceReferences ?? []
    expect((await getAnnotationResourceBlob(reference?.key ?? ''))?.type).toBe('image/png')
    expect(markups(page)[0]?.resourceReferences?.[0]?.key).not.toBe(reference?.key)
  })

  it('are left out where their pictures are only in another browser, and the user is told', async () => {
    const [page] = pages
    if (!page) return
    const fromElsewhere = [
      square(20, { content: 'Found' }),
      { ...square(40, { resourceReferences: [{ key: 'elsewhere' }] }), type: 'image' as const },
      {
        ...square(60, { resourceReferences: [{ key: 'cut', transientCopyKey: 'elsewhere' }] }),
        type: 'snapshot' as const,
      },
    ].map((draft) => normalizeAnnotation({ userId: 'me', pageId: 'of another document', ...draft }))
    await copyPageAnnotationsToClipboard(page, fromElsewhere)
    await dispatch(pasteAnnotationsAction(page, { x: 50, y: 50 }))
    expect(markups(page).map(({ content }) => content)).toEqual(['Found'])
    expect(getMessagesList(getState())).toHaveLength(1)
  })
})

it('keeps the file of a pasted snapshot when the clipboard drops its own copy', async () => {
  const [page] = pages
  if (!page) return
  await keepFile('for the clipboard', [{}])
  const snapshot = normalizeAnnotation({
    ...square(20, { resourceReferences: [{ key: 'for good', transientCopyKey: 'for the clipboard' }] }),
    type: 'snapshot',
  })
  await copyPageAnnotationsToClipboard(page, [snapshot], undefined, { cleanResourcesOnReplace: true })
  await dispatch(pasteAnnotationsAction(page, { x: 50, y: 50 }))
  await copyPageAnnotationsToClipboard(page, markups(page))
  expect(await Promise.all(['for the clipboard', 'for good'].map(hasStoredDocument))).toEqual([false, true])
  expect(markups(page)[0]?.resourceReferences).toEqual([{ key: 'for good', uri: 'store:/documents/for good' }])
})

describe('a region of a page', () => {
  function regionOf(page: PageKey): SnapshotRegion {
    const { dimensions } = getPageById(page.pageId)(getState()) ?? {}
    if (!dimensions) throw new Error('no page')
    const annotations = getPageAnnotationMap(getState(), page) ?? {}
    return {
      pageKey: page,
      pageIndex: page.page - 1,
      document: getDocumentHandle(key),
      dimensions,
      box: { left: 20, top: 50, right: 60, bottom: 150 },
      markups: { annotations, visibleAnnotations: () => Object.values(annotations) },
      createAnnotation: (geometry, extra) =>
        normalizeAnnotation({ type: 'snapshot', userId: 'me', geometry, ...extra }),
    }
  }

  it('is pasted as it was seen, also from a turned page', async () => {
    const [page, turned] = pages
    if (!page || !turned) return
    await copySnapshot(regionOf(turned))
    await dispatch(pasteAnnotationsAction(page, { x: 100, y: 150 }))
    const [pasted] = markups(page)
    const {
      left = 0,
      top = 0,
      right = 0,
      bottom = 0,
    } = pasted ? (getAnnotationGeometry(pasted).boundingBox() ?? {}) : {}
    expect([pasted?.type, Math.round(right - left), Math.round(bottom - top)]).toEqual(['snapshot', 100, 40])
    const file = await findStoredFile(pasted?.resourceReferences?.[0]?.key ?? '')
    const cutOut = file && (await sdkGetDocumentFromFile(file, 'cut out'))
    expect(cutOut && (await sdkGetPageDimensions(cutOut, 0))).toMatchObject({ width: 100, height: 40 })
  })

  it('leaves the clipboard alone when it could not be cut out', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    const [page] = pages
    if (!page) return
    await copyPageAnnotationsToClipboard(page, await add(page, square(20)))
    const damaged = { ...getDocumentHandle(key), withResourceKey: () => Promise.reject(new Error('damaged')) }
    await copySnapshot({ ...regionOf(page), document: damaged })
    expect(getMessagesList(getState())).toHaveLength(1)
    await dispatch(pasteAnnotationsAction(page, { x: 100, y: 150 }))
    expect(markups(page).map(({ type }) => type)).toEqual(['rectangle', 'rectangle'])
  })

  it('counts only when no other one was chosen meanwhile', async () => {
    const [page] = pages
    if (!page) return
    const first = regionOf(page)
    await Promise.all([copySnapshot(first), copySnapshot({ ...first, box: { ...first.box, right: 30 } })])
    await dispatch(pasteAnnotationsAction(page, { x: 100, y: 150 }))
    const { left = 0, right = 0 } = markups(page).map((pasted) => getAnnotationGeometry(pasted).boundingBox())[0] ?? {}
    expect(Math.round(right - left)).toBe(10)
  })
})

describe('what other programs copy', () => {
  const marked = (payload: unknown) =>
    `<p><div data-quillory-pdf-annotations="">${utf8ToBase64(JSON.stringify(payload))}</div>`
  const bad = [
    { type: 'rectangle', matrix: [1, 0, 0, 1, null, 0] },
    { type: 'bomb' },
    { type: 'ink', geometry: 'M0,0' },
    7,
  ]

  it.each<[string, () => Promise<Record<string, string | File>>, string | undefined, number[]]>([
    ['a picture', async () => ({ file: await picture(), 'text/html': '<img>' }), 'image', [100, 50]],
    [
      'a PDF',
      async () => ({ file: new File([samplePdf([{}])], 'a.pdf', { type: 'application/pdf' }) }),
      'snapshot',
      [100, 150],
    ],
    ['a line of text', async () => ({ 'text/plain': 'Hello' }), 'text', []],
    [
      'markups among broken ones',
      async () => ({ 'text/html': marked({ annotations: [...bad, square(1)] }) }),
      'rectangle',
      [11, 11],
    ],
    [
      'broken markups beside text',
      async () => ({ 'text/html': marked({ annotations: bad }), 'text/plain': 'Hi' }),
      'text',
      [],
    ],
    ['white space', async () => ({ 'text/plain': ' \n' }), undefined, []],
  ])('%s', async (_, content, type, size) => {
    const [page] = pages
    if (!page) return
    await dispatch(pasteAnnotationsAction(page, { x: 100, y: 150 }, pasteEvent(await content())))
    const [pasted, ...others] = markups(page)
    expect([pasted?.type, others]).toEqual([type, []])
    expect(getMessagesList(getState())).toHaveLength(type ? 0 : 1)
    if (!pasted) return
    expect(centre(pasted)).toEqual({ x: 100, y: 150 })
    const { left = 0, top = 0, right = 0, bottom = 0 } = getAnnotationGeometry(pasted).boundingBox() ?? {}
    if (size.length) expect([right - left, bottom - top].map(Math.round)).toEqual(size)
  })

  it('stays out while the layer in hand is hidden, and the user is told', async () => {
    const [page] = pages
    if (!page) return
    setHiddenLayerIds(page.documentId, ['general'])
    await dispatch(pasteAnnotationsAction(page, { x: 100, y: 150 }, pasteEvent({ 'text/plain': 'Hello' })))
    expect([markups(page), getMessagesList(getState()).length]).toEqual([[], 1])
  })

  it.each([0, 1])('lies on the page with all of its words, also near the edges (page %i)', async (index) => {
    const page = pages[index]
    const { dimensions } = getPageById(page?.pageId ?? '')(getState()) ?? {}
    if (!page || !dimensions) return
    const box = transformRect(dimensions.box, dimensions.inverseMatrix)
    const text = pasteEvent({ 'text/plain': 'Please check this beam' })
    for (const point of rectDiagonal(box)) await dispatch(pasteAnnotationsAction(page, point, text))
    for (const pasted of markups(page)) {
      const bounds = getAnnotationGeometry(pasted).boundingBox()
      expect(bounds && rectContainsRect(inflateRect(box, 1), bounds)).toBe(true)
      expect(pasted.bounds?.right).toBeGreaterThan(40)
    }
  })

  it('stands upright on a turned page', async () => {
    const turned = pages[1]
    if (!turned) return
    const point = { x: 100, y: 150 }
    await dispatch(pasteAnnotationsAction(turned, point, pasteEvent({ 'text/plain': 'Hello' })))
    await dispatch(pasteAnnotationsAction(turned, point, pasteEvent({ file: await picture() })))
    expect(markups(turned).map(({ matrix }) => matrix.slice(0, 4).map(Math.round))).toEqual([
      [0, 1, -1, 0],
      [0, 1, -1, 0],
    ])
  })
})

it.each([
  ['1 annotation', '', { x: 25, y: 25 }],
  // Its page lies upside down now: the markups go where the reader looks.
  ['2 annotations', '/Rotate 180', { x: 125, y: 25 }],
])('brings %s forward to a new revision', async (message, entries, place) => {
  const [page] = pages
  if (!page) return
  const latest = pageAt(await makeMixedDocument([[{ entries }, {}], [{}], [{}, {}]]), 0)
  const annotations = await add(page, ...Array.from({ length: Number.parseInt(message, 10) }, () => square(20)))
  const viewport = {
    getDimensions: () => ({ width: 300, height: 100 }),
    getCurrentItem: () => 0,
    getSceneItemAbsoluteLayout: () => ({ left: 0.2, top: 0, right: 400, bottom: 600 }),
    getScale: () => 2,
  } as unknown as ViewportInstance
  await dispatch(bringAnnotationsForwardAction({ pageKey: page, latestRevisionPageKey: latest, viewport, annotations }))
  expect(markups(latest).map(centre)).toEqual(annotations.map(() => place))
  const [toast] = Object.values(getState().messages.collection)
  expect(toast?.children).toBe(`Successfully brought ${message} forward to the latest revision.`)
})
