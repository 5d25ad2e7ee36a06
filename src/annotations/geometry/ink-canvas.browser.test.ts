/*
 * Draws the same wavy stroke twice for each brush, once live as a dot plus sweeps and once as a
 * filled finished outline, and compares the alpha of the two canvases pixel by pixel. This ties
 * the quick painting to the exact outline. The last steps check that clearing leaves no ink.
 */
import { expect, it } from 'vitest'
import { pathToString } from '@/core/geometry/path-commands'
import { polygonsToPath } from '@/core/geometry/polygons'
import type { BrushShape } from './ink-brush'
import { clearBrushCanvas, createCanvasBrush, drawBrushDot, drawBrushStroke } from './ink-canvas'
import { inkStrokeOutline } from './ink-outline'

function createContext() {
  const canvas = document.createElement('canvas')
  canvas.width = 200
  canvas.height = 120
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('No canvas')
  return context
}

/**
 * Keeps the fourth of every four bytes, the alpha, so colour plays no part.
 */
const inkOf = (context: CanvasRenderingContext2D) => {
  const { data } = context.getImageData(0, 0, 200, 120)
  return Array.from({ length: data.length / 4 }, (_, i) => data[i * 4 + 3] ?? 0)
}

const brushes: [string, BrushShape][] = [
  ['round', { type: 'ellipse', radiusX: 5, radiusY: 5, scale: 1 }],
  ['calligraphy', { type: 'ellipse', radiusX: 5, radiusY: 2, scale: 1, isCalligraphy: true }],
  [
    'polygon',
    {
      type: 'polyline',
      shape: [
        { x: -2, y: -6 },
        { x: 2, y: -6 },
        { x: 2, y: 6 },
        { x: -2, y: 6 },
      ],
    },
  ],
]

it.each(brushes)('paints with a %s brush what the finished outline will cover', (_, shape) => {
  // Runs from x = 20 to 174.7 and between y = 20 and 100, so even the widest nib stays on the 200
  // by 120 canvas.
  const stroke = Array.from({ length: 120 }, (_, i) => ({ x: 20 + i * 1.3, y: 60 + 40 * Math.sin(i / 9), radius: 1 }))
  const live = createContext()
  // The 0.5 lands on the canvas element's style, not in its pixels, so their alpha stays
  // comparable with the opaque fill below.
  const brush = createCanvasBrush(live, shape, '#000', { fillOpacity: 0.5, blendMode: 'multiply' })
  const [first] = stroke
  if (!first) return
  drawBrushDot(brush, first)
  drawBrushStroke(brush, first, stroke.slice(1))
  expect([live.canvas.style.opacity, live.canvas.style.mixBlendMode]).toEqual(['0.5', 'multiply'])

  const finished = createContext()
  finished.fill(new Path2D(pathToString(polygonsToPath(inkStrokeOutline(stroke, shape), undefined, true))))
  const [painted, expected] = [inkOf(live), inkOf(finished)]
  // Edges differ, for overlapping sweeps darken them; the areas are the same.
  const different = painted.filter((alpha, i) => Math.abs(alpha - (expected[i] ?? 0)) > 200).length
  // Two blank canvases would also match; this proves that ink was painted.
  expect(painted.filter((alpha) => alpha > 128).length).toBeGreaterThan(1000)
  expect(different).toBe(0)

  live.scale(2, 2)
  clearBrushCanvas(brush)
  expect(Math.max(...inkOf(live))).toBe(0)
})
