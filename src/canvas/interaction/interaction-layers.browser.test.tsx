import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { type AnnotationDraft, normalizeAnnotation, type ReferenceAnnotation } from '@/annotations/records'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { rectCenter } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setChangeset, setPageAnnotations } from '@/documents/annotations/collection'
import { setPageSelection } from '@/documents/annotations/selection'
import { mount } from '@/ui/kit/mount'
import { SAMPLE_PAGE, SampleToolPage, sampleBox } from '../tools/sample-tool-page'

test('a markup of the file leaves the picture of its page while its look is edited', async () => {
  const draft: AnnotationDraft<ReferenceAnnotation> = { id: 'a', type: 'documentReference', referenceId: 'a' }
  const inFile = normalizeAnnotation({ ...draft, userId: 'guest', annotation: sampleBox('a', [10, 10, 90, 90]) })
  const lifted = vi.fn()
  const listener = ({ detail }: WindowEventMap['annotationsTransformation']) =>
    lifted(detail && Object.keys(detail.annotationsIndexRecord))
  window.addEventListener('annotationsTransformation', listener)
  const stored = setPageAnnotations(getState(), SAMPLE_PAGE, { a: inFile })
  setWholeState(setPageSelection(stored, SAMPLE_PAGE, ['a']))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="select" />
    </div>,
  )
  expect(lifted).not.toHaveBeenCalled()
  setWholeState(setChangeset(getState(), SAMPLE_PAGE, { outline: { strokeOpacity: 0.5 } }))
  await vi.waitFor(() => expect(lifted).toHaveBeenLastCalledWith(['a']))
  setWholeState(setChangeset(getState(), SAMPLE_PAGE, null))
  await vi.waitFor(() => expect(lifted).toHaveBeenLastCalledWith(null))
  window.removeEventListener('annotationsTransformation', listener)
})

test.each([0, 40, -40])(
  'the line of a length that was dragged %i points away can be dragged again',
  async (lengthOffset) => {
    const geometry = parseSvgPath('M100 500L400 500')
    const length = normalizeAnnotation({ ...sampleBox('a', [0, 0, 9, 9]), type: 'length', geometry, lengthOffset })
    const stored = setPageAnnotations(getState(), SAMPLE_PAGE, { a: length })
    setWholeState(setPageSelection(stored, SAMPLE_PAGE, ['a']))
    mount(
      <div style={{ width: 800, height: 800 }}>
        <SampleToolPage toolId="select" />
      </div>,
    )
    const handle = page.getByRole('button', { name: 'Leader Length Gripper' })
    await expect.element(handle).toBeVisible()
    const { x, y } = rectCenter(handle.element().getBoundingClientRect())
    expect(handle.element().contains(document.elementFromPoint(x, y))).toBe(true)
  },
)
