import { expect, it } from 'vitest'
import type { PageRasterCacheEntry } from '../rasters/page-rasters'
import { PagePictures } from './page-pictures'

it('shows a picture that another view has just drawn as soon as its file is there', () => {
  const host = document.createElement('div')
  const pictures = new PagePictures(host)
  const raster = { url: undefined, rotation: 0 } as { url: string | undefined } & PageRasterCacheEntry
  const paper = { width: 200, height: 300, rotation: 0 }
  pictures.low.show(raster, paper)
  expect(pictures.isEmpty).toBe(true)
  raster.url = 'data:,'
  pictures.low.show(raster, paper)
  expect([pictures.isEmpty, host.querySelector('img')?.src]).toEqual([false, 'data:,'])
})
