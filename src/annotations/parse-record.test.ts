import { expect, test } from 'vitest'
import { parseAnnotation } from './parse-record'

const LINE = [
  { type: 'M', x: 0, y: 0 },
  { type: 'L', x: 9, y: 9 },
]

test('keeps only real colours: a browser would fetch any other from where it says', () => {
  const foreign = 'url(https://example.com/#a)'
  const child = { type: 'rectangle', geometry: LINE, fill: foreign, stroke: '#00FF00' }
  const parsed = parseAnnotation({ type: 'stamp', stroke: foreign, captionColor: foreign, childAnnotations: [child] })
  expect(JSON.stringify(parsed)).not.toContain('example.com')
  expect(parsed?.childAnnotations).toMatchObject([{ stroke: '#00FF00', fill: null }])
  expect(parseAnnotation({ type: 'line', stroke: 'none' })?.stroke).toBe('none')
})

test.each<[string, object]>([
  ['an unknown kind', { type: 'hologram' }],
  ['a point that is nowhere', { geometry: [{ type: 'M', x: Number.NaN, y: 0 }] }],
  ['a matrix without an end', { matrix: [1, 0, 0, 1, Number.POSITIVE_INFINITY, 0] }],
  ['half a box', { bounds: { left: 0, top: 0 } }],
  ['a damaged part', { childAnnotations: [{ type: 'line', matrix: 'none' }] }],
])('%s makes no markup', (_, damage) => {
  expect(parseAnnotation({ type: 'line', geometry: LINE, ...damage })).toBeNull()
})
