import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect, rectHeight, rectWidth, transformRect } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { deleteSignatureAction, saveSignatureAction } from '@/sync/signatures'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import { setCurrentTool } from '../toolbox/current-tool'
import { SAMPLE_PAGE, SampleToolPage } from './sample-tool-page'

const initialState = getState()
const placed = () => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})

beforeEach(async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
})

const open = (turns = 0) =>
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="signature" turns={turns} />
    </div>,
  )

async function drag(to: [number, number]) {
  await realInput.mouse('down', [300, 300])
  await realInput.mouse('move', [350, 350])
  await realInput.mouse('move', to)
  await realInput.mouse('up', to)
}

test.for([0, 1])(
  'a click places the signature, and a drag fits it in, on a page with %i quarter turns',
  async (turns) => {
    const geometry = rectToPath(makeRect(0, 0, 30, 10))
    const annotation = normalizeAnnotation({ type: 'ink', geometry, fill: '#1A1A1A', fillOpacity: 1, strokeWidth: 0 })
    const { id } = await saveSignatureAction({ title: '', annotation })
    dispatch(setCurrentTool('signature', { signatureId: id, color: '#E11D2E' }))
    open(turns)
    await realInput.mouse('move', [300, 200])
    await realInput.click([300, 200])
    await vi.waitFor(() => expect(placed()).toHaveLength(1))
    await drag([500, 500])
    await vi.waitFor(() => expect(placed()).toHaveLength(2))

    const { matrix, width } = pageDimensionsFromCrop([0, 800, 600, 0], turns * 90)
    const scale = find('[data-page] svg').getBoundingClientRect().width / width
    const sizes = placed().map((signature) => {
      expect(signature).toMatchObject({ type: 'ink', subtype: 'signature', fill: '#E11D2E' })
      const box = annotationsBoundingBox([signature])
      if (!box) throw new Error('A signature without a place')
      const seen = transformRect(box, matrix)
      return [rectWidth(seen), rectHeight(seen)].map(Math.round)
    })
    const wide = 200 / scale
    expect(sizes).toEqual([
      [80, 27],
      [Math.round(wide), Math.round(wide / 3)],
    ])
  },
)

test('where the chosen signature was removed, the newest is placed', async () => {
  const annotation = normalizeAnnotation({ type: 'ink', geometry: rectToPath(makeRect(0, 0, 30, 10)) })
  const [, { id }] = [
    await saveSignatureAction({ title: 'other', annotation }),
    await saveSignatureAction({ title: 'chosen', annotation }),
  ]
  dispatch(setCurrentTool('signature', { signatureId: id }))
  await deleteSignatureAction(id)
  open()
  await realInput.click([300, 200])
  await vi.waitFor(() => expect(placed()).toHaveLength(1))
})

test('where none was chosen on this device, the newest is placed', async () => {
  const annotation = normalizeAnnotation({ type: 'ink', geometry: rectToPath(makeRect(0, 0, 30, 10)) })
  await saveSignatureAction({ title: '', annotation })
  dispatch(setCurrentTool('signature'))
  open()
  await realInput.click([300, 200])
  await vi.waitFor(() => expect(placed()).toHaveLength(1))
})

test('without a signature, a click and a drag ask for one', async () => {
  dispatch(setCurrentTool('signature'))
  open()
  const ask = vi.fn()
  window.addEventListener('openNewSignature', ask)
  await realInput.click([300, 200])
  await drag([500, 500])
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2))
  expect(placed()).toEqual([])
})
