import { expect, test, vi } from 'vitest'
import { type AnnotationDraft, normalizeAnnotation, type ReferenceAnnotation } from '@/annotations/records'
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
