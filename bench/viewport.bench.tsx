import { type ReactNode, useDeferredValue } from 'react'
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { useHasContent } from '@/canvas/viewer/visible-page'
import { sampleScene, sampleViewer } from '@/canvas/viewport/sample-scene'
import { EViewport } from '@/canvas/viewport/viewport'
import { useNearItems, useViewport } from '@/canvas/viewport/viewport-context'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { figure } from './figure'
import { lateFrames, turnWheel } from './frames'
import { untilPainted, withScreen } from './screen'

const MARKUPS_A_PAGE = 100

/** A page of text at twice its size, as the document view shows it */
async function drawText(): Promise<string> {
  const canvas = new OffscreenCanvas(1200, 1600)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No canvas')
  context.fillStyle = 'white'
  context.fillRect(0, 0, 1200, 1600)
  context.fillStyle = 'black'
  context.font = '22px sans-serif'
  for (let y = 60; y < 1560; y += 28)
    context.fillText('What stands in the contract holds for both sides. '.repeat(3), 40, y)
  return URL.createObjectURL(await canvas.convertToBlob())
}

const picture = await drawText()
const places = Array.from({ length: MARKUPS_A_PAGE }, (_, i) => `M${(i % 10) * 60} ${Math.floor(i / 10) * 80}`)
const markups = places.map((place) => <path key={place} d={`${place}q30 10 40 40t10 30`} stroke="red" fill="none" />)

/** As in the viewer: what can be touched comes once the view is calm. */
function Page({ viewport, index }: { viewport: ViewportInstance; index: number }) {
  const { left, top } = viewport.getSceneItemLayout(index) ?? {}
  return (
    <div className="absolute bg-white" style={{ transform: `translate(${left}px, ${top}px)` }}>
      <img src={picture} alt="" width={600} height={800} className="absolute max-w-none" />
      {useHasContent(viewport, index) && (
        <svg width={600} height={800} className="absolute" aria-hidden>
          {markups}
        </svg>
      )}
    </div>
  )
}

function Pages() {
  const viewport = useViewport()
  const near = useDeferredValue(useNearItems(viewport, 8))
  return viewport && near.map((index) => <Page key={index} viewport={viewport} index={index} />)
}

const NOTHING = { left: 0, top: 0, right: 0, bottom: 0 }

/** Everything on the same part of a window of the same size, and the browser done with what was before */
async function onScreen<T>(content: ReactNode, measure: () => Promise<T>): Promise<T> {
  await page.viewport(1200, 800)
  return withScreen(<div style={{ height: 800 }}>{content}</div>, async () => {
    await untilPainted()
    return measure()
  })
}

function withPages<T>(pages: number, measure: () => Promise<T>): Promise<T> {
  const viewer = sampleViewer(pages)
  const scene = sampleScene({ pages })
  return onScreen(
    <EViewport viewer={viewer} scene={scene} padding={NOTHING}>
      <Pages />
    </EViewport>,
    async () => {
      viewer.viewport?.goTo({ itemIndex: 0, fitMode: 'width' }, { duration: 0 })
      // Before the view rests, its pictures are still stretched.
      await untilPainted()
      return measure()
    },
  )
}

const scroll = (pages: number, delta: number) => () =>
  withPages(pages, () => lateFrames(() => turnWheel(1000, () => delta)))
/** Two fingers on a trackpad lead from 25 to 800 percent and back within two seconds. */
const zoom = () => withPages(500, () => lateFrames(() => turnWheel(2000, (part) => (part < 0.5 ? -6 : 6), 'ctrl')))

describe('viewport', () => {
  figure('late frames while 500 pages wheel by', { unit: 'percent', limit: 1, measure: scroll(500, 3000) })
  figure('late frames while 25,000 pages wheel by', { unit: 'percent', limit: 1, measure: scroll(25_000, 3000) })
  figure('late frames while zooming from 25 to 800 percent', { unit: 'percent', limit: 1, measure: zoom })
})
