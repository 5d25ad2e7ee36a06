import { expect, it, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import type { Matrix2D } from '@/core/geometry/matrices'
import { rectToPath } from '@/core/geometry/path-commands'
import { keepFile } from '@/documents/opening/sample-document'
import { mount } from '@/ui/kit/mount'
import { AnnotationRenderer } from './annotation-renderer'

function draw(key: string, matrix: Matrix2D): Element {
  const geometry = rectToPath({ left: 10, top: 20, right: 110, bottom: 70 })
  const annotation = normalizeAnnotation({ type: 'snapshot', geometry, matrix, resourceReferences: [{ key }] })
  mount(
    <svg aria-hidden="true">
      <g transform="translate(0 100) scale(1 -1)">
        <AnnotationRenderer annotation={annotation} />
      </g>
    </svg>,
  )
  return document.body.lastElementChild ?? document.body
}

/** Where the upper left and the lower right corner of the PDF's page are seen */
function corners(picture: SVGGraphicsElement): number[] {
  const matrix = picture.getCTM() ?? new DOMMatrix()
  return [new DOMPoint(0, 0), new DOMPoint(200, 300)].flatMap((corner) => {
    const { x, y } = corner.matrixTransform(matrix)
    return [Math.round(x), Math.round(y)]
  })
}

it.each<[string, Matrix2D, number[]]>([
  ['upright', [1, 0, 0, 1, 0, 0], [10, 30, 110, 80]],
  ['mirrored', [-1, 0, 0, 1, 200, 0], [190, 30, 90, 80]],
  ['turned to the left', [0, 1, -1, 0, 100, 0], [30, 90, 80, -10]],
  ['mirrored, then turned to the left', [0, -1, -1, 0, 100, 120], [30, -10, 80, 90]],
])('shows the page of a PDF in its frame, %s', async (_, matrix, expected) => {
  await keepFile('cut out', [{ content: '1 0 0 rg 0 0 200 300 re f' }])
  const node = draw('cut out', matrix)
  const picture = await vi.waitFor(
    () => node.querySelector<SVGGraphicsElement>('image, foreignObject') ?? Promise.reject(new Error('No picture')),
  )
  expect(corners(picture)).toEqual(expected)
})

it('shows where its file is missing', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const node = draw('nowhere', [1, 0, 0, 1, 0, 0])
  await vi.waitFor(() => expect(node.querySelector('path[stroke="#C5221F"]')).not.toBeNull())
})
