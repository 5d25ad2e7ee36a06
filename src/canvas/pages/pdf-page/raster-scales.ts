import type { PageDimensions } from '@/annotations/page-dimensions'
import { RASTER_ZOOM } from '@/pdf-worker/contract'

const LOW_PIXELS = 18_080
const MOST_WINDOW_PIXELS = 2_167_520

export interface RasterScales {
  readonly low: number
  readonly high: number
}

/** The raster scale at which the page has so many pixels */
const rasterScaleForPixelBudget = (
  budget: number,
  { width, height }: Pick<PageDimensions, 'width' | 'height'>,
): number => Math.sqrt(budget / (width * RASTER_ZOOM * height * RASTER_ZOOM))

/** Kept, for asking the window makes the browser lay everything out. */
let windowPixels = 0

export function measureWindow(): void {
  windowPixels = window.innerWidth * window.innerHeight
}

/** The large picture has a little more than the pixels of the window. */
export function rasterScalesFor(dimensions: PageDimensions): RasterScales {
  if (!windowPixels) measureWindow()
  const budget = Math.min(windowPixels, MOST_WINDOW_PIXELS) * 1.5
  return {
    low: rasterScaleForPixelBudget(LOW_PIXELS, dimensions),
    high: rasterScaleForPixelBudget(budget, dimensions) * 0.8,
  }
}

/** A picture made for a window of nearly the same size does as well. */
export const isScaleGoodFor = (scale: number, wanted: number): boolean => scale > wanted * 0.85 && scale < wanted * 1.5

/** There, nobody sees single pixels: not all of them are needed. */
export const isFineScreen = (): boolean => devicePixelRatio >= 2
