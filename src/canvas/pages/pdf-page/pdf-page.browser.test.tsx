/*
 * Draws one half-transparent red page into an SVG in a real browser and measures the colour that
 * reaches the screen. The PDF is built from the strings below, opened through its document handle
 * and mounted in a viewport on a white ground. Once its pictures are in the DOM, a screenshot is
 * reduced to its middle pixel, whose value tells how many layers of red were blended there.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { getState } from '@/core/store/access'
import { getDocumentHandle, PdfDocumentComponent } from '@/documents/opening/document-handle'
import { keepFile } from '@/documents/opening/sample-document'
import { addDocument } from '@/documents/store/documents-slice'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { find, mount } from '@/ui/kit/mount'
import { Graphics } from '../../graphics/graphics'
import { sampleScene, sampleViewer } from '../../viewport/sample-scene'
import { EViewport } from '../../viewport/viewport'
import { useViewport } from '../../viewport/viewport-context'
import { PdfPage, type PdfPageProps } from './pdf-page'

const SIZE = { width: 200, height: 300 }
const dimensions = pageDimensionsFromCrop([0, SIZE.height, SIZE.width, 0], 0)
const HALF_RED = '/GS gs 1 0 0 rg 0 0 200 300 re f'
/**
 * The name GS must match the one that the content selects; ca is the opacity of fills.
 */
const TRANSPARENT = '/Resources<</ExtGState<</GS<</ca 0.5>>>>>>'

/**
 * A component of its own, since useViewport has to be called beneath EViewport.
 */
function TransparentPage({ pageKey }: Pick<PdfPageProps, 'pageKey'>) {
  return <PdfPage isInSvg noBackground pageKey={pageKey} dimensions={dimensions} viewport={useViewport()} />
}

/** The colour in the middle of an element, as "#rrggbb" */
async function colorOf(element: Element): Promise<string> {
  const base64 = await page.elementLocator(element).screenshot({ save: false })
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${base64}`)).blob())
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  // Shifted by half its size, the picture lands with its middle on the only pixel of the canvas.
  context?.drawImage(picture, -picture.width / 2, -picture.height / 2)
  const [r = 0, g = 0, b = 0] = context?.getImageData(0, 0, 1, 1).data ?? []
  return `#${[r, g, b].map((part) => part.toString(16).padStart(2, '0')).join('')}`
}

it('lets the ground through once among the drawings of a page, however many pictures lie over each other', async () => {
  await keepFile('transparent', [{ content: HALF_RED, entries: TRANSPARENT }])
  addDocument({ id: 'transparent', title: 'Snapshot' })
  await getDocumentHandle({ documentId: 'transparent' }).initPromise
  const pageId = getPageAtIndex('transparent', 0)(getState())?.id ?? ''
  const viewer = sampleViewer(1)
  const scene = sampleScene({ pages: 1, ...SIZE })
  mount(
    <div style={{ ...SIZE, background: 'white' }}>
      <EViewport viewer={viewer} scene={scene} noPadding>
        <PdfDocumentComponent documentKey={{ documentId: 'transparent' }}>
          <Graphics dimensions={dimensions}>
            <Graphics.Absolute>
              <TransparentPage pageKey={{ documentId: 'transparent', pageId, page: 1 }} />
            </Graphics.Absolute>
          </Graphics>
        </PdfDocumentComponent>
      </EViewport>
    </div>,
  )
  await vi.waitFor(() => expect(document.querySelectorAll('image, foreignObject canvas')).toHaveLength(3))
  // Red at 0.5 over white leaves 127.5 of green and blue, hence 7f or 80; blended twice it would
  // leave about 64, or 40.
  await vi.waitFor(async () => expect(await colorOf(find('#app-root > div'))).toMatch(/^#ff(7f|80){2}$/))
})
