/*
 * Measures dragging and moving 500 selected markups on a drawn page of 2,000. The two drag figures
 * share one path: fillPage sets the state, withScreen mounts the page, and drag sends an event for
 * every frame and collects the gaps between frames. Such a drag announces moved copies and leaves
 * the records in the store alone. The last figure changes the store itself and mounts nothing.
 */
import { describe } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { ListBase } from '@/canvas/renderers/annotation'
import { translationMatrix } from '@/core/geometry/matrices'
import { setWholeState, store } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { setPageSelection } from '@/documents/annotations/selection'
import { canvasPageAnnotationsReplace } from '@/sync/annotation-intents/page-intents'
import { figure, timeOf } from './figure'
import { nextFrame, untilPainted, withScreen } from './screen'

const documentKey = { documentId: 'doc' }
const pageKey = makePageKey({ pageId: 'page', documentKey })
/**
 * The crop is 3000 wide and 2000 high, and the view boxes of both drawings below have to agree
 * with it.
 */
const dimensions = pageDimensionsFromCrop([0, 2000, 3000, 0], 0)

const samples = SAMPLE_GROUPS.flatMap((group) => group.samples).map((sample) => sample.annotation)

/** A plan full of markups of all kinds, a quarter of them selected. */
function fillPage(): readonly AnnotationRecord[] {
  const markups = Array.from({ length: 2000 }, (_, index): AnnotationRecord => {
    const sample = samples[index % samples.length] as AnnotationRecord
    // Scatters the markups without chance, so that every run draws the same page: markup 1 lands
    // at 2119, 229.
    const place = translationMatrix((index * 7919) % 2900, (index * 104_729) % 1900)
    return { ...sample, id: `markup${index}`, matrix: place, userId: 'guest', pageId: 'page' }
  })
  const selected = markups.slice(0, 500)
  // Markups and selection are joined into one state and set together, so no subscriber sees the
  // one without the other.
  const state = setPageAnnotations(store.getState(), pageKey, Object.fromEntries(markups.map((one) => [one.id, one])))
  setWholeState(
    setPageSelection(
      state,
      pageKey,
      selected.map(({ id }) => id),
    ),
  )
  return selected
}

/**
 * The second drawing lies exactly over the first. Its empty group is handed to the listeners as
 * the layer for what is being dragged.
 */
const page = (
  <div className="relative">
    <svg viewBox="0 0 3000 2000" width={1200} aria-hidden>
      <ListBase pageKey={pageKey} dimensions={dimensions} />
    </svg>
    <svg viewBox="0 0 3000 2000" width={1200} className="absolute inset-0" aria-hidden>
      <g id="moving" />
    </svg>
  </div>
)

/**
 * A null detail says that the drag is over.
 */
const announce = (detail: WindowEventMap['annotationsTransformation']['detail']) =>
  window.dispatchEvent(new CustomEvent('annotationsTransformation', { detail }))

/** Moves the selection a little further with every frame, and answers with the time of each frame. */
async function drag(selected: readonly AnnotationRecord[], frames: number): Promise<readonly number[]> {
  await untilPainted()
  const layerNode = document.querySelector<SVGGElement>('#moving')
  // Tells for each id its place in the annotations sent below, which keep the order of the
  // selection.
  const annotationsIndexRecord = Object.fromEntries(selected.map(({ id }, index) => [id, index]))
  const times: number[] = []
  // Waiting for a frame first makes the first gap run from frame to frame.
  let last = await nextFrame()
  for (let frame = 1; frame <= frames; frame++) {
    const matrix = translationMatrix(frame, frame / 2)
    // Always starts from the original records, with the whole way so far: frame 10 moves them by
    // 10 and 5. Steps don't add up, and neither do rounding errors.
    const annotations = selected.map((annotation) => transformAnnotation(annotation, matrix))
    announce({ layerNode, annotations, annotationsIndexRecord })
    const now = await nextFrame()
    times.push(now - last)
    last = now
  }
  announce(null)
  return times
}

const sum = (times: readonly number[]) => times.reduce((a, b) => a + b, 0)
/** While the browser paints what was lifted off the page, and what lay below. */
const LIFTING_FRAMES = 10

describe('changes of markups', () => {
  figure('frames while 500 of 2,000 markups are dragged', {
    unit: 'a second',
    limit: 58,
    measure() {
      const selected = fillPage()
      return withScreen(page, async () => {
        // Of 120 frames 110 count. If they took 1,833 ms together, the result is 60 a second.
        const times = (await drag(selected, 120)).slice(LIFTING_FRAMES)
        return (times.length / sum(times)) * 1000
      })
    },
  })

  figure('delay when 500 of 2,000 markups are lifted off the page', {
    unit: 'ms',
    limit: 500,
    measure() {
      const selected = fillPage()
      // Adds up only what each frame took beyond 17 ms, about one frame at 60 a second: gaps of
      // 16, 40 and 117 ms give 0 + 23 + 100 = 123. The first frames stay in, because lifting
      // happens there.
      return withScreen(page, async () => sum((await drag(selected, 30)).map((time) => Math.max(0, time - 17))))
    },
  })

  figure('500 markups moved in one step', {
    unit: 'ms',
    limit: 16,
    measure() {
      fillPage()
      // A function, so that each timed run reads the markups as the run before left them, and
      // moves them one further. Reading and transforming are therefore part of the time.
      const changes = () =>
        Object.values(getPageAnnotationMap(store.getState(), pageKey) ?? {})
          .slice(0, 500)
          .map((before) => ({ before, after: transformAnnotation(before, translationMatrix(1, 0)) }))
      return timeOf(() => canvasPageAnnotationsReplace(pageKey, changes()))
    },
  })
})
