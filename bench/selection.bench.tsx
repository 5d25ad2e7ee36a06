import '@/ui/style/global.css'
import { describe } from 'vitest'
import type { AnnotationRecord } from '@/annotations/records'
import { SAMPLE_PAGE, SampleToolPage } from '@/canvas/tools/sample-tool-page'
import { translationMatrix } from '@/core/geometry/matrices'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { setPageSelection } from '@/documents/annotations/selection'
import { figure } from './figure'
import { nextFrame, untilPainted, withScreen } from './screen'

const samples = SAMPLE_GROUPS.flatMap((group) => group.samples)
  .map((sample) => sample.annotation)
  .filter(({ type }) => !type.startsWith('text') && type !== 'callout' && type !== 'hyperlink')

/** Markups of all kinds that can be moved and turned, all over the page */
const markups = Array.from({ length: 2000 }, (_, index): AnnotationRecord => {
  const sample = samples[index % samples.length] as AnnotationRecord
  const place = translationMatrix((index * 7919) % 500, (index * 104_729) % 700)
  return { ...sample, id: `markup${index}`, matrix: place, userId: 'guest', isLocked: false }
})

const frame = () => document.querySelectorAll('[data-selection-outline]')[0]?.nextElementSibling

function fire(target: Element | null | undefined, type: string, clientX: number, clientY: number, buttons = 1) {
  const pointer = { pointerId: 1, isPrimary: true, pointerType: 'mouse', bubbles: true, cancelable: true }
  target?.dispatchEvent(new PointerEvent(type, { ...pointer, clientX, clientY, buttons }))
}

/** Moves the pointer once a frame, as a hand does, and answers with the frames a second. */
async function drag(): Promise<number> {
  const [x, y] = [400, 400]
  fire(frame(), 'pointermove', x, y, 0)
  await untilPainted()
  fire(frame(), 'pointerdown', x, y)
  await untilPainted()
  for (let move = 1; move <= 5; move++) fire(document.body, 'pointermove', x + move, y)
  await untilPainted()
  const start = await nextFrame()
  let now = start
  let frames = 0
  for (; now - start < 2000; frames++) {
    fire(document.body, 'pointermove', x + 100 * Math.sin(frames / 20), y + 60 * Math.cos(frames / 15))
    now = await nextFrame()
  }
  fire(document.body, 'pointerup', x, y, 0)
  return (frames / (now - start)) * 1000
}

const screen = (
  <div style={{ width: 900, height: 900 }}>
    <SampleToolPage toolId="select" />
  </div>
)

async function framesWhileDragging(count: number): Promise<number> {
  const ids = markups.slice(0, count).map(({ id }) => id)
  const map = Object.fromEntries(markups.map((markup) => [markup.id, markup]))
  setWholeState(setPageSelection(setPageAnnotations(getState(), SAMPLE_PAGE, map), SAMPLE_PAGE, ids))
  return withScreen(screen, async () => {
    const frames = await drag()
    if (getPageAnnotationMap(getState(), SAMPLE_PAGE)?.markup0 === markups[0]) throw new Error('Nothing was moved')
    return frames
  })
}

describe('a selection among 2,000 markups, from the pointer to the screen', () => {
  for (const count of [1, 500]) {
    figure(`frames while ${count} dragged`, {
      unit: 'a second',
      limit: 58,
      measure: () => framesWhileDragging(count),
    })
  }
})
