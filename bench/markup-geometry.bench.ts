/*
 * Times hit tests and outlines on 5,000 records made from the dev samples and scattered by
 * translations. The records and the 100 test squares are built once at load and shared by the
 * figures. The figure about colour reports no time: it counts text measurements through a wrapper
 * that it puts around the global measurement while it runs.
 */
import { describe } from 'vitest'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { hitTopAnnotation } from '@/annotations/geometry/hit-test'
import type { AnnotationRecord } from '@/annotations/records'
import { getTextMeasurement, setTextMeasurement } from '@/annotations/text-measurement'
import { translationMatrix } from '@/core/geometry/matrices'
import { squareToFixedPolygons } from '@/core/geometry/polygons'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { figure, timeOf } from './figure'

const samples = SAMPLE_GROUPS.flatMap((group) => group.samples).map((sample) => sample.annotation)

/** Markups of all kinds, spread over a large plan. */
const markups = Array.from({ length: 5000 }, (_, index): AnnotationRecord => {
  const sample = samples[index % samples.length] as AnnotationRecord
  // Both factors are coprime to their moduli, so a pair of offsets would come back only after
  // 6,000 markups and no two of these share a place. Index 1 lands at (1919, 729).
  const place = translationMatrix((index * 7919) % 3000, (index * 104_729) % 2000)
  return { ...sample, id: `markup${index}`, matrix: place }
})

const regions = Array.from({ length: 100 }, (_, index) =>
  squareToFixedPolygons({ x: (index * 331) % 3200, y: (index * 197) % 2100 }, 13),
)

const hitAll = () => {
  for (const region of regions) hitTopAnnotation(region)(markups)
}

describe('markup geometry', () => {
  figure('hit test over 5,000 markups', {
    unit: 'ms',
    limit: 1,
    measure() {
      // This untimed pass keeps work done only on first contact out of the figure.
      hitAll()
      return timeOf(hitAll) / regions.length
    },
  })

  figure('hit test over 5,000 markups where there is none', {
    unit: 'ms',
    limit: 1,
    measure() {
      const nowhere = squareToFixedPolygons({ x: -500, y: -500 }, 13)
      return timeOf(() => hitTopAnnotation(nowhere)(markups), 50)
    },
  })

  figure('texts measured for 5,000 markups that got another colour', {
    unit: 'records',
    limit: 0,
    measure() {
      let count = 0
      const measurement = getTextMeasurement()
      setTextMeasurement((size, family) => {
        const measure = measurement(size, family)
        return (text) => {
          count++
          return measure(text)
        }
      })
      for (const markup of markups) getAnnotationGeometry(markup).polygon()
      // Only what the recoloured copies add may count; with a limit of 0, one new measurement is
      // too many.
      count = 0
      for (const markup of markups) getAnnotationGeometry({ ...markup, stroke: '#00ff00' }).polygon()
      setTextMeasurement(measurement)
      return count
    },
  })

  figure('first outlines of 5,000 markups', {
    unit: 'ms',
    limit: 3000,
    measure: () => {
      // New objects with new ids, so nothing kept for the earlier markups under either can serve
      // here.
      const fresh = markups.map((markup) => ({ ...markup, id: `fresh ${markup.id}` }))
      return timeOf(() => {
        for (const markup of fresh) getAnnotationGeometry(markup).polygon()
      }, 1)
    },
  })
})
