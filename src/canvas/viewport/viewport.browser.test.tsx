import { expect, test, vi } from 'vitest'
import { find, mount } from '@/ui/kit/mount'
import { sampleScene, sampleViewer } from './sample-scene'
import { EViewport } from './viewport'
import { useNearItems, useViewport } from './viewport-context'

function Pages({ drawn }: { drawn: () => void }) {
  const viewport = useViewport()
  drawn()
  return useNearItems(viewport, 8).map((index) => {
    const box = viewport?.getSceneItemLayout(index)
    const place = { position: 'absolute', left: box?.left, top: box?.top, width: 600, height: 800 } as const
    return <div key={index} data-item={index} style={place} />
  })
}

function open(props: Partial<Parameters<typeof EViewport>[0]> = {}) {
  const viewer = sampleViewer()
  const drawn = vi.fn()
  const draw = (more: typeof props = {}) => (
    <EViewport viewer={viewer} scene={sampleScene()} style={{ width: 800, height: 600 }} {...props} {...more}>
      <Pages drawn={drawn} />
    </EViewport>
  )
  const show = mount(draw())
  const { viewport } = viewer
  if (!viewport) throw new Error('No viewport')
  return { viewport, viewer, drawn, show: (more: typeof props) => show(draw(more)) }
}

const boxOf = (item: number) => find(`[data-item="${item}"]`).getBoundingClientRect()

test('nothing shows before it is known what covers the viewport; then the first page fits the free part', () => {
  const { viewport } = open()
  expect(document.querySelector('[data-item]')).toBeNull()
  viewport.setPadding({ left: 100, top: 50, right: 0, bottom: 0 })
  return vi.waitFor(() => expect(boxOf(0)).toMatchObject({ top: 50, height: 550, width: 412.5, left: 243.75 }))
})
