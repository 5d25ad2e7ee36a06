import { type ReactNode, useDeferredValue } from 'react'
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { sampleScene, sampleViewer } from '@/canvas/viewport/sample-scene'
import { EViewport } from '@/canvas/viewport/viewport'
import { useNearItems, useViewport } from '@/canvas/viewport/viewport-context'
import { figure } from './figure'
import { type FrameTimes, measureFrames, turnWheel } from './frames'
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

function Pages() {
  const viewport = useViewport()
  return useDeferredValue(useNearItems(viewport, 8)).map((index) => {
    const { left, top } = viewport?.getSceneItemLayout(index) ?? {}
    return (
      <div key={index} className="absolute bg-white" style={{ transform: `translate(${left}px, ${top}px)` }}>
        <img src={picture} alt="" width={600} height={800} className="absolute max-w-none" />
        <svg width={600} height={800} className="absolute" aria-hidden>
          {markups}
        </svg>
      </div>
    )
  })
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
    () => {
      viewer.viewport?.goTo({ itemIndex: 0, fitMode: 'width' }, { duration: 0 })
      return measure()
    },
  )
}

const emptyPage = (
  <div className="size-full overflow-auto">
    <div style={{ height: 800_000 }} />
  </div>
)

/** Late frames in a hundred, beyond those of an empty page that is scrolled in the same run: what else the machine does */
async function lateFrames(pages: number, turn: () => Promise<void>): Promise<number> {
  const emptyFrames = await onScreen(emptyPage, () => measureFrames(() => turnWheel(2000, () => 400)))
  const frames = await withPages(pages, () => measureFrames(turn))
  const tell = ({ perSecond, work }: FrameTimes) => `${perSecond} frames a second, ${work.toFixed(1)} ms of work`
  console.log(`${pages} pages: ${tell(frames)}; an empty page: ${tell(emptyFrames)}`)
  return Math.max(0, frames.latePercent - emptyFrames.latePercent)
}

const scroll = (pages: number, delta: number) => () => lateFrames(pages, () => turnWheel(4000, () => delta))
/** Two fingers on a trackpad lead from 25 to 800 percent and back within two seconds. */
const zoom = () => lateFrames(500, () => turnWheel(4000, (part) => (part % 0.5 < 0.25 ? -6 : 6), 'ctrl'))

describe('viewport', () => {
  figure('late frames while 500 pages wheel by', { unit: 'percent', limit: 1, measure: scroll(500, 3000) })
  figure('late frames while 25,000 pages wheel by', { unit: 'percent', limit: 1, measure: scroll(25_000, 3000) })
  figure('late frames while zooming from 25 to 800 percent', { unit: 'percent', limit: 1, measure: zoom })
})
