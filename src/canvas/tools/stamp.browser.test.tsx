import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { normalizeAnnotation } from '@/annotations/records'
import { makeRect, rectCenter, transformRect } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import { setCurrentTool } from '../toolbox/current-tool'
import { SAMPLE_PAGE, SampleToolPage } from './sample-tool-page'

const initialState = getState()
const stamps = () => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})

test.for([0, 1])('a click and a drag place upright stamps on a page with %i quarter turns', async (turns) => {
  await page.viewport(800, 820)
  setWholeState(initialState)
  dispatch(setCurrentTool('stamp'))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="stamp" turns={turns} />
    </div>,
  )
  await realInput.mouse('move', [300, 200])
  await realInput.click([300, 200])
  await vi.waitFor(() => expect(stamps()).toHaveLength(1))
  await realInput.mouse('down', [300, 200])
  await realInput.mouse('move', [350, 300])
  await realInput.mouse('move', [400, 400])
  await realInput.mouse('up', [400, 400])
  await vi.waitFor(() => expect(stamps()).toHaveLength(2))

  const { matrix } = pageDimensionsFromCrop([0, 800, 600, 0], turns * 90)
  const seen = stamps().map((stamp) => {
    const box = annotationsBoundingBox([stamp], { flush: true })
    if (!box) throw new Error('A stamp without a place')
    return transformRect(box, matrix)
  })
  for (const { left, right, top, bottom } of seen) expect(right - left).toBeGreaterThan(1.5 * (bottom - top))
  const [first, second] = seen.map(rectCenter)
  // As far apart as the pointer went, at whatever scale the page is shown
  expect(((second?.y ?? 0) - (first?.y ?? 0)) / ((second?.x ?? 0) - (first?.x ?? 0))).toBeCloseTo(2)
})

test('a placed stamp says who has placed it, and when; other braces are words like any', async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
  setCurrentUser({ id: 'me', firstName: 'Ada', lastName: 'King' })
  const content = '{{author.full_name}}, {{ date | formatDate: "YYYY" }}{{author.email}} {{mine}}'
  const text = normalizeAnnotation({ type: 'text', strokeWidth: 12, bounds: makeRect(0, 0, 200, 20), content })
  const annotation = normalizeAnnotation({ type: 'stamp', childAnnotations: [text] })
  dispatch('canvasStampsAdd', { id: 'own', annotation })
  dispatch(setCurrentTool('stamp', { stampId: 'own' }))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="stamp" />
    </div>,
  )
  await realInput.mouse('move', [300, 200])
  await realInput.click([300, 200])
  const filled = `Ada King, ${new Date().getFullYear()} {{mine}}`
  await vi.waitFor(() => expect(stamps()).toMatchObject([{ childAnnotations: [{ content: filled }] }]))
})
