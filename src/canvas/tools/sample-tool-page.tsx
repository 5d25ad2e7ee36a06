import { useMemo } from 'react'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import type { ToolId } from '@/annotations/tool-catalogue'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect } from '@/core/geometry/rectangles'
import type { PageKey } from '@/core/values/document-keys'
import { find } from '@/ui/kit/mount'
import { Graphics } from '../graphics/graphics'
import { ListBase } from '../renderers/annotation'
import { sampleScene, sampleViewer } from '../viewport/sample-scene'
import { EViewport } from '../viewport/viewport'
import { PAGE_TOOL_COMPONENTS } from './page-tools'
import type { PageToolProps } from './tool-base'

export const SAMPLE_PAGE: PageKey = { documentId: 'sample', pageId: 'sample-page', page: 1 }

/** A rectangle of the user's own; its sides in page space */
export const sampleBox = (
  id: string,
  sides: readonly [left: number, top: number, right: number, bottom: number],
  draft: Partial<AnnotationDraft> = {},
): AnnotationRecord =>
  normalizeAnnotation({
    id,
    type: 'rectangle',
    userId: 'guest',
    stroke: '#E6563D',
    strokeWidth: 2,
    geometry: rectToPath(makeRect(...sides)),
    ...draft,
  })

/** In the window, of a point of the page; upright pages only */
export function onSamplePage([x, y]: readonly [x: number, y: number]): [x: number, y: number] {
  const { left, bottom, height } = find('[data-page] svg').getBoundingClientRect()
  const scale = height / 800
  return [left + x * scale, bottom - y * scale]
}

interface SampleToolPageProps extends Partial<PageToolProps> {
  readonly toolId: ToolId
  /** Quarter turns of the page */
  readonly turns?: number
  readonly size?: readonly [width: number, height: number]
}

const SIZE = [600, 800] as const

/** For tests and benchmarks: one page, 600 by 800 if nothing else is said, with its markups, and a tool in use on it */
export function SampleToolPage({ toolId, turns = 0, size = SIZE, ...props }: SampleToolPageProps) {
  const [width, height] = size
  const { dimensions, scene, viewer } = useMemo(() => {
    const page = pageDimensionsFromCrop([0, height, width, 0], turns * 90)
    return {
      dimensions: page,
      scene: sampleScene({ pages: 1, width: page.width, height: page.height }),
      viewer: sampleViewer(1),
    }
  }, [turns, width, height])
  const Tool = PAGE_TOOL_COMPONENTS[toolId]
  const page = { pageId: SAMPLE_PAGE, pageIndex: 0, viewportIndex: 0, dimensions, canMarkup: true, ...props }
  return (
    <EViewport viewer={viewer} scene={scene} noPadding>
      <Graphics dimensions={dimensions} pageIndex={page.pageIndex} className="absolute bg-white">
        <ListBase pageKey={page.pageId} dimensions={dimensions} />
        {Tool && <Tool {...page} />}
      </Graphics>
    </EViewport>
  )
}
