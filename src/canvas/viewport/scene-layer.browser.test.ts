import { expect, test } from 'vitest'
import type { SceneMatrix } from './scene'
import { SceneLayer } from './scene-layer'

Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' })

test.each<[string, SceneMatrix]>([
  ['deep in a page', [8, 0, 0, 8, -300, -900]],
  ['the same zoom, a little further', [8, 0, 0, 8, -500, -800]],
  ['the end of a long document', [30, 0, 0, 30, -300, -50_000_000]],
  ['far out', [0.1, 0, 0, 0.1, 200, 100]],
])('in Safari, the scene lies where it belongs, and near the beginning of its layer: %s', (_, matrix) => {
  const element = document.createElement('div')
  element.append(document.createElement('div'))
  const layer = new SceneLayer()
  layer.setElement(element)
  layer.show([4, 0, 0, 4, -100, -100])
  layer.show(matrix)
  const moved = new DOMMatrix(element.style.transform)
  expect(Math.hypot(moved.e, moved.f)).toBeLessThan(100_000)
  const { a, e, f } = moved.multiply(new DOMMatrix(layer.scene?.style.transform))
  expect([a, Math.round(e), Math.round(f)]).toEqual([expect.closeTo(matrix[0]), matrix[4], matrix[5]])
})
