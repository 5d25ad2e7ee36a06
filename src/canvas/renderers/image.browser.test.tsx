import { expect, it, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { insertAnnotationImage } from '@/documents/annotations/resources'
import { mount } from '@/ui/kit/mount'
import { AnnotationRenderer } from './annotation-renderer'

/** Blue above, red below */
const PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20">
  <rect width="20" height="10" fill="blue"/><rect y="10" width="20" height="10" fill="red"/></svg>`

function draw(key: string): Element {
  const geometry = rectToPath({ left: 10, top: 20, right: 110, bottom: 70 })
  const annotation = normalizeAnnotation({ type: 'image', geometry, resourceReferences: [{ key }] })
  mount(
    <svg aria-hidden="true">
      <g transform="translate(0 100) scale(1 -1)">
        <AnnotationRenderer annotation={annotation} />
      </g>
    </svg>,
  )
  return document.body.lastElementChild ?? document.body
}

it('shows a picture upright in its frame', async () => {
  insertAnnotationImage('picture', new Blob([PICTURE], { type: 'image/svg+xml' }))
  const node = draw('picture')
  const image = await vi.waitFor(() => node.querySelector('image') ?? Promise.reject(new Error('No picture')))
  expect(image.getAttribute('href')).toMatch(/^blob:/)
  const { a = 0, d = 0 } = image.getCTM() ?? {}
  expect([a, d]).toEqual([1, 1])
  const [frame, page] = [image.getBoundingClientRect(), node.querySelector('svg')?.getBoundingClientRect()]
  expect([frame.left - (page?.left ?? 0), frame.top - (page?.top ?? 0), frame.width, frame.height]).toEqual([
    10, 30, 100, 50,
  ])
})

it('shows where a picture is missing', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const node = draw('nowhere')
  await vi.waitFor(() => expect(node.querySelector('path[stroke="#C5221F"]')).not.toBeNull())
})
