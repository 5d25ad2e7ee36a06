import { beforeEach, expect, test, vi } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { normalizeAnnotation } from '@/annotations/records'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageSelection } from '@/documents/annotations/selection'
import { setPageScales } from '@/documents/store/page-scales'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { canvasPageAnnotationsCreate, createAnnotationsWithSelection } from './page-intents'
import { closeScaleBanner, getScaleBanner, scaleBannerPage, setScaleBannerHandler } from './scale-banner'

const page = makePageKey({ pageId: 'page', index: 2, documentKey: { documentId: 'doc' } })
const geometry = parseSvgPath('M0 0L100 0')
const [length, line] = (['length', 'line'] as const).map((type) =>
  normalizeAnnotation({ type, geometry, userId: 'me' }),
)
const count = () => Object.keys(getPageAnnotationMap(getState(), page) ?? {}).length
const create = (annotation = line) => canvasPageAnnotationsCreate(page, annotation ?? [], 'me')

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setDocumentPages('doc', [{ id: 'page', index: 2 }])
  closeScaleBanner()
  setScaleBannerHandler(() => {})
})

test('the first measurement of a page waits for a scale, and nothing else does', async () => {
  await create()
  expect([count(), getScaleBanner()]).toEqual([1, { open: false }])

  expect((await create(length))?.changes).toEqual({ add: [], update: [], del: [] })
  const { pendingCreations, ...banner } = getScaleBanner()
  expect([count(), banner]).toEqual([1, { open: true, pageId: 'page' }])
  await createAnnotationsWithSelection(page, pendingCreations?.annotations ?? [])
  expect([count(), getPageSelection(getState(), page)?.length]).toEqual([2, 1])
})

test('while the page asks for a scale already, measurements are drawn', async () => {
  const ask = vi.fn()
  setScaleBannerHandler(ask)
  scaleBannerPage.bannerPageKey = page
  await create(length)
  expect([count(), getScaleBanner().open, ask.mock.calls]).toEqual([1, false, [[page]]])
  scaleBannerPage.bannerPageKey = null
})

test('where nobody asks for scales, measurements are drawn at once', async () => {
  setScaleBannerHandler(undefined)
  await create(length)
  expect([count(), getScaleBanner().open]).toEqual([1, false])
})

test('a page with a scale takes measurements at once', async () => {
  setPageScales([{ ...METRIC_IDENTITY, documentId: 'doc', pageId: 'page' }])
  await create(length)
  expect([count(), getScaleBanner().open]).toEqual([1, false])
})
