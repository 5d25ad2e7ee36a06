import { expect, test } from 'vitest'
import type { UnitId } from '@/annotations/measurement/units'
import { setCurrentTool } from '@/canvas/toolbox/current-tool'
import type { PageContentProps } from '@/canvas/viewer/page-content'
import { dispatch, getState } from '@/core/store/access'
import { getPageScale, setPageScales } from '@/documents/store/page-scales'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { find } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { usePanKey } from '../document-canvas/pan-key'
import { openBesidePages } from '../sample-screen'
import { PageContent } from './page-content'

const hadFont: boolean[] = []

/** As if the font never came */
function WithoutFont(props: PageContentProps) {
  hadFont.push(props.hasFont)
  return <PageContent {...props} hasFont={false} />
}

test('a page can be drawn on before the font of its markups has come', async () => {
  await openBesidePages([{}], () => null, undefined, WithoutFont)
  await expect.poll(() => document.querySelector('[data-playground]')).not.toBeNull()
  expect(hadFont[0]).toBe(false)
})

function PanKey() {
  usePanKey()
  return null
}

test('whoever moves the view with Space in the middle of a shape goes on with it', async () => {
  dispatch(setCurrentTool('polygon'))
  await openBesidePages([{}], () => <PanKey />, undefined, PageContent)
  await expect.poll(() => document.elementFromPoint(500, 200)?.closest('[data-playground]')).toBeTruthy()
  const vertices = () => document.querySelectorAll('[data-vertex-index]').length
  const space = (type: string, timeStamp: number) => {
    const event = new KeyboardEvent(type, { code: 'Space', key: ' ', bubbles: true, cancelable: true })
    document.body.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
  }
  await realInput.click([500, 200])
  await expect.poll(vertices).toBe(1)
  await realInput.click([700, 200])
  await expect.poll(vertices).toBe(2)

  const top = () => find('[data-playground]').getBoundingClientRect().top
  const before = top()
  space('keydown', 0)
  for (const [type, y] of [
    ['down', 400],
    ['move', 350],
    ['move', 300],
    ['up', 300],
  ] as const)
    await realInput.mouse(type, [600, y])
  await expect.poll(top).toBeLessThan(before)
  space('keyup', 1000)
  expect(vertices()).toBe(2)
  await realInput.click([600, 400])
  await expect.poll(vertices).toBe(3)
})

const PLAN = {
  entries: `/VP[<</Type/Viewport/BBox[0 0 200 100]/Measure<</Type/Measure/X[<</U(mm)/C ${(50 * 25.4) / 72}>>]>>>>]`,
}

test.each([
  ['no longer holds', {}, ' ', { factor: 1, isImplicit: true }],
  ['was that of the sheet around its drawing', PLAN, 'mm', { factor: expect.closeTo(50), unit: 'mm' }],
])('a scale that an earlier version read, but that %s, ends when its page is seen', async (_why, page, unit, now) => {
  const { documentKey } = await openBesidePages([page], () => null, undefined, PageContent)
  const { documentId } = documentKey
  const [pageId = ''] = getDocumentPageIds(documentId)(getState())
  setPageScales([{ id: '1', title: '', factor: 1.12, unit: unit as UnitId, precision: 2, documentId, pageId }])
  await expect.poll(() => getPageScale(getState(), pageId)).toMatchObject(now)
})
