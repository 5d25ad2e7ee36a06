/*
 * Measures what it costs to replace 500 of a page's 2,000 markups in the store, with no component
 * mounted by this code. The sample markups are repeated under new ids until the page is full, the
 * state is set, and the timed call gets finished pairs of before and after.
 */
import { describe } from 'vitest'
import type { AnnotationRecord } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { translationMatrix } from '@/core/geometry/matrices'
import { setWholeState, store } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { setPageAnnotations } from '@/documents/annotations/collection'
import { canvasPageAnnotationsReplace } from '@/sync/annotation-intents/page-intents'
import { figure, timeOf } from './figure'

const pageKey = makePageKey({ pageId: 'page', documentKey: { documentId: 'doc' } })
const samples = SAMPLE_GROUPS.flatMap((group) => group.samples).map((sample) => sample.annotation)

const markups = Array.from({ length: 2000 }, (_, index): AnnotationRecord => {
  const sample = samples[index % samples.length] as AnnotationRecord
  // The remainders scatter the markups over 2900 by 1900 in the same way on every run: markup 1
  // lands at 2119, 229.
  const place = translationMatrix((index * 7919) % 2900, (index * 104_729) % 1900)
  return { ...sample, id: `markup${index}`, matrix: place, userId: 'guest', pageId: 'page' }
})

describe('changes of markups', () => {
  figure('500 markups moved in one step', {
    unit: 'ms',
    limit: 16,
    measure() {
      setWholeState(
        setPageAnnotations(store.getState(), pageKey, Object.fromEntries(markups.map((one) => [one.id, one]))),
      )
      // Made before the clock starts, so the figure leaves out the cost of transforming the
      // markups.
      const changes = markups
        .slice(0, 500)
        .map((before) => ({ before, after: transformAnnotation(before, translationMatrix(1, 0)) }))
      return timeOf(() => canvasPageAnnotationsReplace(pageKey, changes))
    },
  })
})
