/*
 * Measures drawing on a page that already holds 2,000 markups. `draw` fills the page and shows it,
 * then a measurement plays the pen with synthetic pointer events: `write` for ink, `growArea` for
 * an area. `write` leaves the pen down, so its callers lift it themselves and wait with
 * `untilSaved` until the stroke has become a markup. The results are times of single events, frame
 * rates, or the longest gap between frames.
 */
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import type { AnnotationRecord } from '@/annotations/records'
import { getTool } from '@/annotations/tool-catalogue'
import { SAMPLE_PAGE, SampleToolPage } from '@/canvas/tools/sample-tool-page'
import { translationMatrix } from '@/core/geometry/matrices'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { figure } from './figure'
import { measureFrames } from './frames'
import { nextFrame, untilPainted, withScreen } from './screen'

const samples = SAMPLE_GROUPS.flatMap((group) => group.samples).map((sample) => sample.annotation)
const MARKUPS = 2000

function fillPage(): void {
  const markups = Array.from({ length: MARKUPS }, (_, index): AnnotationRecord => {
    // The samples are repeated in turn and spread by a fixed rule, so every run gets the same
    // page. Index 1 moves by 7919 % 500 = 419 and 104,729 % 700 = 429.
    const sample = samples[index % samples.length] as AnnotationRecord
    const matrix = translationMatrix((index * 7919) % 500, (index * 104_729) % 700)
    // The sample is spread first, so that its own id, place and page give way to the new ones.
    return { ...sample, id: `markup${index}`, matrix, userId: 'guest', pageId: SAMPLE_PAGE.pageId }
  })
  setWholeState(setPageAnnotations(getState(), SAMPLE_PAGE, Object.fromEntries(markups.map((one) => [one.id, one]))))
}

const crowdedPage = (toolId: 'ink' | 'area') => (
  <div style={{ width: 1200, height: 800 }}>
    <SampleToolPage toolId={toolId} actualTool={getTool(toolId) ?? undefined} />
  </div>
)

/**
 * `dispatchEvent` returns only after all listeners have run, which lets `write` time an event by
 * the call alone. The events share one pointer id, so that they belong to the same pen.
 */
const fire = (type: string, x: number, y: number) =>
  document.querySelector('[data-playground] rect')?.dispatchEvent(
    new PointerEvent(type, {
      bubbles: true,
      pointerId: 1,
      pointerType: 'pen',
      pressure: 0.5,
      clientX: x,
      clientY: y,
    }),
  )

/** Writes a line as a fast hand does, four samples to a frame. Answers with the milliseconds that each event took. */
async function write(frames: number): Promise<number[]> {
  const times: number[] = []
  fire('pointerdown', 400, 400)
  for (let frame = 1; frame <= frames; frame++) {
    await nextFrame()
    for (let sample = 0; sample < 4; sample++) {
      // Quarter steps within a frame: frame 3, sample 2 is 3.5, so x is 403.5. The sine makes a
      // wave, 40 pixels to either side.
      const way = frame + sample / 4
      const start = performance.now()
      fire('pointermove', 400 + way, 400 + 40 * Math.sin(way / 4))
      times.push(performance.now() - start)
    }
  }
  return times
}

/** Sets a point of an area every 20 frames, and follows the pen on its way to the next one. */
async function growArea(points: number): Promise<void> {
  // Twelve points take 240 frames on a circle. Frame 40 is at 60 degrees, x = 675, and sets a
  // point because it is a multiple of 20; the frames between only move the pen.
  for (let frame = 0; frame < 20 * points; frame++) {
    await nextFrame()
    const angle = (2 * Math.PI * frame) / (20 * points)
    const at = [600 + 150 * Math.cos(angle), 400 + 150 * Math.sin(angle)] as const
    fire('pointermove', ...at)
    if (frame % 20 > 0) continue
    fire('pointerdown', ...at)
    fire('pointerup', ...at)
  }
}

/**
 * `strokes` counts all that were drawn since the page was filled, not just the latest one.
 */
const untilSaved = async (strokes = 1) => {
  const count = () => Object.keys(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {}).length
  while (count() < MARKUPS + strokes) await nextFrame()
}

describe('drawing on a page with 2,000 markups', () => {
  const draw = async (measure: () => Promise<number>, toolId: 'ink' | 'area' = 'ink') => {
    await page.viewport(1200, 820)
    fillPage()
    return withScreen(crowdedPage(toolId), async () => {
      // Gives the crowded page a second to settle, so that its first drawing does not reach into
      // the measurement.
      await new Promise((resolve) => setTimeout(resolve, 1000))
      return measure()
    })
  }

  figure('from a sample of the pen to its ink, one in 20 takes longer', {
    unit: 'ms',
    limit: 4,
    measure: () =>
      draw(async () => {
        // 200 frames give 800 times. Index 760 of the sorted ones leaves 40 at or above it, which
        // is one in 20.
        const times = (await write(200)).toSorted((a, b) => a - b)
        fire('pointerup', 600, 400)
        await untilSaved()
        return times[Math.floor(times.length * 0.95)] ?? 0
      }),
  })

  figure('frames while the pen writes', {
    unit: 'a second',
    limit: 58,
    measure: () =>
      draw(async () => {
        // In a page that has just been made, the first one also waits for code to be compiled.
        await write(60)
        fire('pointerup', 460, 400)
        await untilSaved()
        // Saving the first stroke causes drawing too; it has to be over before frames are counted.
        await untilPainted()
        const { perSecond } = await measureFrames(() => write(200))
        fire('pointerup', 600, 400)
        // The stroke of the warm-up is on the page as well, so this one is the second.
        await untilSaved(2)
        return perSecond
      }),
  })

  figure('frames while an area grows from point to point', {
    unit: 'a second',
    limit: 58,
    measure: () =>
      draw(async () => {
        const { perSecond } = await measureFrames(() => growArea(12))
        // Frames count only if the area has all twelve points. If the events did not reach the
        // tool, the page would run smoothly without doing the work, and the answer is 0.
        return document.querySelectorAll('[data-vertex-index]').length === 12 ? perSecond : 0
      }, 'area'),
  })

  // The pen is in the air then; a hand takes longer than that until it begins the next stroke.
  figure('longest frame while a stroke becomes a markup', {
    unit: 'ms',
    limit: 100,
    measure: () =>
      draw(async () => {
        await write(60)
        let longest = 0
        // Taken before the pen is lifted, so the first gap includes the handling of `pointerup`.
        let last = await nextFrame()
        fire('pointerup', 460, 400)
        // Started but not awaited, because the frames have to be watched while the markup is being
        // saved.
        const saved = untilSaved()
        for (let frame = 0; frame < 15; frame++) {
          const now = await nextFrame()
          longest = Math.max(longest, now - last)
          last = now
        }
        await saved
        return longest
      }),
  })
})
