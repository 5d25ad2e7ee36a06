/*
 * Measures in the browser how well selected markups keep up with the pointer or with a change of
 * style while their page holds 2,000 of them. Each run goes through withSelection, which puts
 * markups, selection and page into the global store, mounts the select tool and measures while it
 * is on the screen. Gestures press and release with real input, but their moves are events
 * dispatched from the page, one a frame. Where a gesture or a write has to change the markups, the
 * first one is compared by identity afterwards, and an untouched one yields the worst possible
 * result instead of a good one.
 */
import '@/ui/style/global.css'
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { SAMPLE_PAGE, SampleToolPage } from '@/canvas/tools/sample-tool-page'
import { translationMatrix } from '@/core/geometry/matrices'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { setPageSelection } from '@/documents/annotations/selection'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { canvasAnnotationsChangesetMerge, canvasAnnotationsEditionApply } from '@/sync/annotation-edition'
import { realInput } from '@/ui/kit/real-input'
import { figure } from './figure'
import { nextFrame, untilPainted, withScreen } from './screen'

const samples = SAMPLE_GROUPS.flatMap((group) => group.samples)
  .map((sample) => sample.annotation)
  .filter(({ type }) => !type.startsWith('text') && type !== 'callout' && type !== 'hyperlink')

type Size = readonly [width: number, height: number]

const SHEET: Size = [600, 800]
const PLAN: Size = [3000, 2000]

const fillPage = (kinds: readonly AnnotationRecord[], [width, height] = SHEET) =>
  Array.from({ length: 2000 }, (_, index): AnnotationRecord => {
    const sample = kinds[index % kinds.length] as AnnotationRecord
    // Multiplying by large primes scatters the markups but puts them at the same places in every
    // run. On the sheet, index 1 lands at x = 7919 % 500 = 419 and y = 100 + 104729 % 600 = 429.
    // The pair of remainders repeats only after 3,000 indices there, so no two of the 2,000 share
    // a place.
    const place = translationMatrix((index * 7919) % (width - 100), 100 + ((index * 104_729) % (height - 200)))
    // These fields must follow the spread to replace those of the sample. Ids count from 0 in each
    // set, so `markup0` is its first record, and that is the one firstMarkup looks up.
    return { ...sample, id: `markup${index}`, matrix: place, userId: 'guest', isLocked: false }
  })

/** Markups of all kinds that can be moved and turned, all over the page */
const allKinds = fillPage(samples)
/** What a lecture leaves behind */
const strokes = fillPage(samples.filter(({ type, blendMode }) => type === 'ink' && !blendMode))
const onPlan = fillPage(samples, PLAN)

type Point = readonly [x: number, y: number]

/** Where the element can be pressed, near its middle: other handles may lie over it. */
function pressPointOf(selector: string): Point {
  const element = document.querySelector(selector)
  // Without such an element the empty rectangle makes the press point 0, 0.
  const { x, y, width, height } = element?.getBoundingClientRect() ?? new DOMRect()
  const [middleX, middleY] = [x + width / 2, y + height / 2]
  // A place is free if the topmost element there belongs to no gripper, or to the very one that is
  // wanted.
  const isFree = (top: number) => {
    const gripper = document.elementFromPoint(middleX, top)?.closest('[data-gripper]')
    return !gripper || gripper === element
  }
  // Tries the middle and then places below it, 4 pixels apart: from 300 these are 300, 304 and so
  // on to 456. If a gripper covers them all, the middle is taken after all.
  const steps = Array.from({ length: 40 }, (_, step) => middleY + 4 * step)
  return [middleX, steps.find(isFree) ?? middleY]
}

/** Follows the pointer that is pressed: the browser's own events come at the same pace. */
function move([clientX, clientY]: Point) {
  const pointer = { pointerId: 1, pointerType: 'mouse', bubbles: true, buttons: 1 }
  // Dispatched on the body, the event reaches listeners there and, by bubbling, on the document
  // and window, but none on elements further inside.
  document.body.dispatchEvent(new PointerEvent('pointermove', { ...pointer, clientX, clientY }))
}

/** Moves the pointer once a frame, as a hand does, and answers with the frames a second. */
async function drag(selector: string): Promise<number> {
  const from = pressPointOf(selector)
  const [x, y] = from
  await realInput.mouse('move', from)
  await untilPainted()
  await realInput.mouse('down', from)
  // These first small moves and the wait after them keep the cost of starting the drag out of the
  // count, which covers only the steady movement.
  for (let step = 1; step <= 5; step++) move([x + step, y])
  await untilPainted()
  const start = await nextFrame()
  let now = start
  let frames = 0
  for (; now - start < 2000; frames++) {
    // The pointer swings up to 100 pixels sideways and 60 up and down, so that each frame has a
    // new position to draw.
    move([x + 100 * Math.sin(frames / 20), y + 60 * Math.cos(frames / 15)])
    now = await nextFrame()
  }
  // Far enough to count: small turns snap back.
  move([x + 200, y - 100])
  await realInput.mouse('up', from)
  // Divides by the time that really passed, since the last frame ends somewhat after the 2,000 ms:
  // 120 frames in 2,010 ms are 59.7 a second.
  return (frames / (now - start)) * 1000
}

async function withSelection(
  count: number,
  measure: () => Promise<number>,
  markups: readonly AnnotationRecord[] = allKinds,
  size = SHEET,
): Promise<number> {
  const [width, height] = size
  const isWide = width > height
  await page.viewport(isWide ? 1440 : 1000, 950)
  // Only the first `count` markups are selected, but the whole set is on the page and has to be
  // drawn.
  const ids = markups.slice(0, count).map(({ id }) => id)
  const map = Object.fromEntries(markups.map((markup) => [markup.id, markup]))
  // The selection is set on the state that already has the markups, and both go into the store at
  // once. This happens before the screen is mounted, so the first drawing shows them.
  setWholeState(setPageSelection(setPageAnnotations(getState(), SAMPLE_PAGE, map), SAMPLE_PAGE, ids))
  const dimensions = pageDimensionsFromCrop([0, height, width, 0], 0)
  setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0, dimensions }])
  const screen = (
    // Higher than the page, so that the handles below the selection can be reached
    <div style={{ width: isWide ? 1400 : 660, height: 940 }}>
      <SampleToolPage toolId="select" size={size} />
    </div>
  )
  return withScreen(screen, measure)
}

const firstMarkup = () => getPageAnnotationMap(getState(), SAMPLE_PAGE)?.markup0

const framesWhileDragging = (count: number, selector: string, markups = allKinds, size = SHEET) =>
  withSelection(
    count,
    async () => {
      // The frames are counted before the drop, and the wait after it gives the change time to
      // reach the store before the check.
      const frames = await drag(selector)
      await untilPainted()
      // The store was given this very object, so finding it again means that the drag changed
      // nothing. Zero frames keep such a run from passing as a fast one.
      return firstMarkup() === markups[0] ? 0 : frames
    },
    markups,
    size,
  )

async function longestFrame(run: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  let frame = requestAnimationFrame(function tick(now) {
    times.push(now)
    // Keeps the latest request, so that the cancellation below stops the loop and not a frame that
    // is long over.
    frame = requestAnimationFrame(tick)
  })
  await run()
  cancelAnimationFrame(frame)
  // After slice(1), the same index in `times` is the tick before: ticks at 0, 16 and 50 give 16
  // and 34, hence 34. The work has to span at least two ticks, as there is no gap to take
  // otherwise.
  return Math.max(...times.slice(1).map((time, index) => time - (times[index] ?? time)))
}

/** The selection is lifted, moved and dropped. */
const carry = (count: number, markups: readonly AnnotationRecord[], size?: Size) =>
  withSelection(
    count,
    async () => {
      const [x, y] = pressPointOf(FRAME)
      await realInput.mouse('move', [x, y])
      await untilPainted()
      // Unlike in drag, the press and the release lie within the measured time, because lifting
      // and dropping are where a long frame is expected.
      const longest = await longestFrame(async () => {
        await realInput.mouse('down', [x, y])
        for (let step = 1; step <= 60; step++) {
          move([x + step, y + step / 2])
          await nextFrame()
        }
        // Released where the last step left the pointer: step 60 is 60 to the right and 30 down.
        await realInput.mouse('up', [x + 60, y + 30])
        await untilPainted()
      })
      return firstMarkup() === markups[0] ? Number.POSITIVE_INFINITY : longest
    },
    markups,
    size,
  )

/** As if somebody pulled at the line's width and went through the colours */
const restyle = (step: number) =>
  canvasAnnotationsChangesetMerge(SAMPLE_PAGE, {
    outline: { stroke: `hsl(${step * 7} 80% 40%)`, strokeWidth: 1 + (step % 8) },
  })

const framesWhileRestyling = (count: number) =>
  withSelection(count, async () => {
    await untilPainted()
    // One change ahead of the clock, so that whatever only the first one costs is not counted.
    restyle(0)
    await untilPainted()
    const start = await nextFrame()
    let now = start
    let frames = 0
    for (; now - start < 2000; frames++) {
      // Width and colour both differ from those of the frame before: step 8 gives width 1 and hue
      // 56, step 9 gives width 2 and hue 63.
      restyle(frames)
      now = await nextFrame()
    }
    return (frames / (now - start)) * 1000
  })

const writeRestyled = () =>
  withSelection(500, async () => {
    restyle(1)
    await untilPainted()
    const start = await nextFrame()
    await canvasAnnotationsEditionApply(SAMPLE_PAGE, { [SAMPLE_PAGE.pageId]: allKinds.slice(0, 500) })
    await nextFrame()
    // A frame callback runs before its frame is painted. Waiting for a second one therefore
    // includes the painting of the first after the write.
    const time = (await nextFrame()) - start
    return firstMarkup() === allKinds[0] ? Number.POSITIVE_INFINITY : time
  })

/**
 * The functions above may use this constant because their bodies run only once the figures below
 * call them.
 */
const FRAME = '[data-selection-outline]'
const ROTATE = '[aria-label="Rotate Gripper"]'

describe('a selection among 2,000 markups, from the pointer to the screen', () => {
  for (const [name, count, selector] of [
    ['1 markup is moved', 1, FRAME],
    ['500 markups are moved', 500, FRAME],
    ['20 markups are turned', 20, ROTATE],
    ['500 markups are turned', 500, ROTATE],
  ] as const) {
    figure(`frames while ${name}`, {
      unit: 'a second',
      limit: 58,
      measure: () => framesWhileDragging(count, selector),
    })
  }

  figure('frames while 500 of 2,000 markups of a plan are moved', {
    unit: 'a second',
    limit: 58,
    measure: () => framesWhileDragging(500, FRAME, onPlan, PLAN),
  })
  figure('longest frame while 2,000 strokes are lifted, moved and dropped', {
    unit: 'ms',
    limit: 100,
    measure: () => carry(strokes.length, strokes),
  })
  figure('longest frame while 500 of 2,000 markups of a plan are lifted, moved and dropped', {
    unit: 'ms',
    limit: 500,
    measure: () => carry(500, onPlan, PLAN),
  })
  figure('frames while 100 markups are restyled', {
    unit: 'a second',
    limit: 58,
    measure: () => framesWhileRestyling(100),
  })
  figure('frames while 500 markups are restyled', {
    unit: 'a second',
    limit: 20,
    measure: () => framesWhileRestyling(500),
  })
  figure('500 restyled markups written', { unit: 'ms', limit: 300, measure: writeRestyled })
})
