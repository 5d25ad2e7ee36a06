import { expect, test } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect } from '@/core/geometry/rectangles'
import { find, mount } from '@/ui/kit/mount'
import { AnnotationPreview, fitAnnotationsTransform } from './annotation-preview'

const area = { width: 100, height: 100, padding: 10 }
const box = { left: 40, top: 20, right: 240, bottom: 120 }

test.for([
  [true, [0.4, 0, 0, 0.4, -6, 22]],
  ['x', [0.4, 0, 0, 0.4, -6, 2]],
] as const)('markups fill the area and are centred along %s', ([center, matrix]) => {
  for (const [index, value] of fitAnnotationsTransform(box, { ...area, center }).entries()) {
    expect(value).toBeCloseTo(matrix[index] ?? Number.NaN)
  }
})

test('a small picture of several markups shows even thin lines, and leaves fills without any', () => {
  const geometry = rectToPath(makeRect(0, 0, 400, 400))
  const common = { type: 'rectangle', geometry, strokeWidth: 2, stroke: '#ff0000', fill: '#00ff00' } as const
  const lined = normalizeAnnotation({ ...common, zOrder: 1 })
  const filled = normalizeAnnotation({ ...common, zOrder: 2, fillOpacity: 1, strokeOpacity: 0 })
  mount(<AnnotationPreview size={92} scale={0.25} annotations={[filled, lined]} />)
  const widths = [...find('svg').querySelectorAll('path')].map((path) => path.getAttribute('stroke-width'))
  expect(widths[0]).toBe('4')
  expect(widths.slice(1)).not.toContain('4')
})
