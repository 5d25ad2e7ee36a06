/*
 * Measures how long a typed letter takes to show in a text markup, once alone on the page and once
 * among 2,000 others. writeAmong first puts page, markups and selection into the store and then
 * renders the select tool; typeLetters opens the editor on that state and types letter by letter.
 */
import '@/ui/style/global.css'
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { SAMPLE_PAGE, SampleToolPage } from '@/canvas/tools/sample-tool-page'
import { translationMatrix } from '@/core/geometry/matrices'
import { makeRect } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { uiSet } from '@/core/store/ui-state'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { setPageAnnotations } from '@/documents/annotations/collection'
import { setPageSelection } from '@/documents/annotations/selection'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { figure } from './figure'
import { nextFrame, untilPainted, withScreen } from './screen'

const samples = SAMPLE_GROUPS.flatMap((group) => group.samples).map((sample) => sample.annotation)

const others = Array.from({ length: 2000 }, (_, index): AnnotationRecord => {
  const sample = samples[index % samples.length] as AnnotationRecord
  // Neither prime shares a factor with its modulus, so x repeats only after 500 markups and y
  // after 600, and no two of the 2,000 get the same offset. Index 1 lands at 419, 429.
  const matrix = translationMatrix((index * 7919) % 500, 100 + ((index * 104_729) % 600))
  return { ...sample, id: `markup${index}`, matrix, userId: 'guest' }
})

const text = normalizeAnnotation({
  id: 'text',
  type: 'text',
  userId: 'guest',
  strokeWidth: 16,
  stroke: '#000000',
  content: 'Written ',
  bounds: makeRect(100, 400, 400, 418),
})

const LETTERS = 'as fast as anybody can type, and then a little faster'

/** Milliseconds that the page works for a letter, from the key to the end of the frame; one in 20 took longer. */
async function typeLetters(): Promise<number> {
  uiSet('canvasEditTextAnnotation', 'text')
  await untilPainted()
  const times: number[] = []
  const afterPaint = new MessageChannel()
  for (const letter of LETTERS) {
    await nextFrame()
    const start = performance.now()
    // Inserts at the caret of the focused editor and fires an input event, as typing does; setting
    // the value wouldn't.
    document.execCommand('insertText', false, letter)
    await new Promise((resolve) => {
      // The message is handled as a task of its own, after the work already under way for the
      // letter.
      afterPaint.port1.onmessage = resolve
      afterPaint.port2.postMessage(null)
    })
    times.push(performance.now() - start)
  }
  afterPaint.port1.close()
  const isWritten = document.querySelector('textarea')?.value.endsWith(LETTERS)
  // Of 53 sorted times, index 50 is taken, so two were longer. If letters got lost, infinity makes
  // the figure miss any limit.
  return isWritten ? (times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? 0) : Number.POSITIVE_INFINITY
}

async function writeAmong(markups: readonly AnnotationRecord[]): Promise<number> {
  await page.viewport(1000, 950)
  const map = Object.fromEntries([...markups, text].map((markup) => [markup.id, markup]))
  setWholeState(setPageSelection(setPageAnnotations(getState(), SAMPLE_PAGE, map), SAMPLE_PAGE, [text.id]))
  // A page of 600 by 800, which holds the text and the offsets of all the others.
  const dimensions = pageDimensionsFromCrop([0, 800, 600, 0], 0)
  setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0, dimensions }])
  const screen = (
    <div style={{ width: 660, height: 940 }}>
      <SampleToolPage toolId="select" />
    </div>
  )
  return withScreen(screen, typeLetters)
}

describe('a letter is typed, from the key to the screen', () => {
  figure('letter on an empty page', { unit: 'ms', limit: 16, measure: () => writeAmong([]) })
  figure('letter among 2,000 markups', { unit: 'ms', limit: 16, measure: () => writeAmong(others) })
})
