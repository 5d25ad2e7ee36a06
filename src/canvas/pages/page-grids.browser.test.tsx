import type { ReactElement } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { computePageDimensions } from '@/annotations/page-dimensions'
import { GridPreview, GridView, PageExtension } from './page-grids'

function render(element: ReactElement): HTMLElement {
  const host = document.body.appendChild(document.createElement('div'))
  flushSync(() => createRoot(host).render(element))
  return host
}

const viewBoxOf = (host: HTMLElement) => {
  const { width, height } = host.querySelector('svg')?.viewBox.baseVal ?? {}
  return [width, height]
}

test('a preview shows the corner of a page with lines that stay readable', () => {
  const host = render(<GridPreview grid="GraphOneCm" width={100} height={141} />)
  expect(viewBoxOf(host)).toEqual([297.5, 421])
  const width = Number(host.querySelector('path[stroke]')?.getAttribute('stroke-width'))
  expect(width).toBeCloseTo(((0.2 * 72) / 25.4) * (297.5 / 100 / 3), 5)
  expect(viewBoxOf(render(<GridPreview grid="GraphOneCm" width={200} height={100} />))).toEqual([421, 297.5])
})

test('a page on its side is as large as one that stands', () => {
  const box = render(<GridView grid="Notebook" orientation="landscape" width={100} />)
    .querySelector('svg')
    ?.getBoundingClientRect()
  expect([box?.width, box?.height].map((length) => Math.round(length ?? 0))).toEqual([142, 100])
})

test('the sheet around a page turns with the page and by itself', () => {
  const dimensions = computePageDimensions({
    rotation: 90,
    cropBounds: [0, 100, 100, 0],
    extendedCropBounds: [0, 200, 300, 0],
  })
  const sheet = (turns: number) =>
    render(
      <svg aria-hidden="true" width={200} height={300}>
        <PageExtension dimensions={dimensions} background={{ turns, standardTemplate: 'Notebook', color: '#ffffcc' }} />
      </svg>,
    )
  for (const turns of [0, 1]) {
    const host = sheet(turns)
    const drawn = host.querySelector('svg svg')?.getBoundingClientRect()
    const around = host.querySelector('svg')?.getBoundingClientRect()
    expect([drawn?.left, drawn?.top, drawn?.width, drawn?.height].map((value) => Math.round(value ?? 0))).toEqual(
      [around?.left, around?.top, 200, 300].map((value) => Math.round(value ?? 0)),
    )
  }
  const plain = computePageDimensions({ rotation: 0, cropBounds: [0, 100, 100, 0] })
  const background = { standardTemplate: 'Notebook' }
  expect(render(<PageExtension dimensions={plain} background={background} />).childElementCount).toBe(0)
})
