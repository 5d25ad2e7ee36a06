import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { rectCenter, transformRect } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { createMarkupFromAnnotations } from '@/sync/markup-library/library-changes'
import { getRecentMarkups } from '@/sync/markup-library/saved-markups'
import { mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import { setCurrentTool } from '../toolbox/current-tool'
import { SAMPLE_PAGE, SampleToolPage, sampleBox } from './sample-tool-page'

const initialState = getState()
const placed = () =>
  Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {}).toSorted((a, b) => a.zOrder - b.zOrder)

test.for([0, 1])('saved markups lie as they were saved, on a page with %i quarter turns', async (turns) => {
  await page.viewport(800, 820)
  setWholeState(initialState)
  // A small blue one on the right of a wide red one
  const annotations = [sampleBox('red', [0, 20, 60, 0]), sampleBox('blue', [80, 20, 100, 0], { stroke: '#0000ff' })]
  const markup = await createMarkupFromAnnotations({ name: 'Pair', annotations })
  dispatch(setCurrentTool('markupLibrary', { markupId: markup.id }))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="markupLibrary" turns={turns} />
    </div>,
  )
  await realInput.mouse('move', [300, 200])
  await realInput.click([300, 200])
  await vi.waitFor(() => expect(placed()).toHaveLength(2))
  await realInput.mouse('down', [300, 200])
  await realInput.mouse('move', [350, 350])
  await realInput.mouse('up', [400, 400])
  await vi.waitFor(() => expect(placed()).toHaveLength(4))

  const all = placed()
  expect(all.map(({ stroke, subject }) => [stroke, subject])).toEqual([
    ['#E6563D', 'Pair'],
    ['#0000ff', 'Pair'],
    ['#E6563D', 'Pair'],
    ['#0000ff', 'Pair'],
  ])
  const groups = all.map(({ groupId }) => groupId)
  expect([groups[0] === groups[1], groups[2] === groups[3], new Set(groups).size]).toEqual([true, true, 2])
  expect(getRecentMarkups(getState())).toEqual([markup.id])

  const { matrix } = pageDimensionsFromCrop([0, 800, 600, 0], turns * 90)
  const [red, blue] = all.map((annotation) => {
    const box = annotationsBoundingBox([annotation], { flush: true })
    if (!box) throw new Error('A markup without a place')
    return transformRect(box, matrix)
  })
  if (!red || !blue) throw new Error('Nothing was placed')
  expect((red.right - red.left) / (blue.right - blue.left)).toBeCloseTo(3)
  expect(rectCenter(blue).x - rectCenter(red).x).toBeCloseTo(60)
  expect(rectCenter(blue).y).toBeCloseTo(rectCenter(red).y)
})

test('a text is placed with what was saved beside it', async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
  const words = { ...sampleBox('words', [0, 20, 60, 0]), type: 'text', content: 'Check' } as const
  const markup = await createMarkupFromAnnotations({
    name: 'Pair',
    annotations: [words, sampleBox('box', [0, 20, 60, 0])],
  })
  dispatch(setCurrentTool('markupLibrary', { markupId: markup.id }))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="markupLibrary" />
    </div>,
  )
  await realInput.mouse('move', [300, 200])
  await realInput.click([300, 200])
  await vi.waitFor(() => expect(placed().map(({ type }) => type)).toEqual(['text', 'rectangle']))
})
