import { useMemo } from 'react'
import { type PageDimensions, pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { getTool } from '@/annotations/tool-catalogue'
import type { PageKey } from '@/core/document-keys'
import { Graphics } from '../pages/graphics/graphics'
import { ListBase } from '../renderers/annotation'
import { Playground, usePointerSurface } from '../viewport/pointer-surface/playground'
import { sampleScene, sampleViewer } from '../viewport/sample-scene'
import { EViewport } from '../viewport/viewport'
import type { PageInteraction } from './gestures/page-interaction'
import { useClickSelect, usePageInteraction } from './gestures/use-page-interaction'
import { InteractionLayers } from './interaction-layers'
import { InteractionPortal } from './interaction-portal'

export const SAMPLE_PAGE: PageKey = { documentId: 'sample', pageId: 'sample-page', page: 1 }

interface SampleInteractionProps {
  /** Quarter turns of the page */
  readonly turns?: number
  readonly canMarkup?: boolean
  readonly onInteraction?: (interaction: PageInteraction) => void
}

function SelectTool({
  dimensions,
  canMarkup = true,
  onInteraction,
}: SampleInteractionProps & { dimensions: PageDimensions }) {
  const surface = usePointerSurface({ dimensions })
  const tool = getTool('select') ?? { name: 'select' as const }
  const { interaction, glyph } = usePageInteraction(surface, {
    pageId: SAMPLE_PAGE,
    pageIndex: 0,
    dimensions,
    tool,
    canMarkup,
  })
  useClickSelect(interaction)
  onInteraction?.(interaction)
  return (
    <Playground surface={surface} dimensions={dimensions} glyph={glyph} onContextMenu={interaction.onContextMenu}>
      <InteractionLayers interaction={interaction} />
    </Playground>
  )
}

/** For tests and benchmarks: one page of 600 by 800 with its markups, on which one can select. */
export function SampleInteraction({ turns = 0, ...props }: SampleInteractionProps) {
  const { dimensions, scene, viewer } = useMemo(() => {
    const page = pageDimensionsFromCrop([0, 800, 600, 0], turns * 90)
    return {
      dimensions: page,
      scene: sampleScene({ pages: 1, width: page.width, height: page.height }),
      viewer: sampleViewer(1),
    }
  }, [turns])
  return (
    <EViewport viewer={viewer} scene={scene} noPadding>
      <InteractionPortal.Provider>
        <Graphics dimensions={dimensions} pageIndex={0} className="absolute bg-white" style={{ overflow: 'visible' }}>
          <ListBase pageKey={SAMPLE_PAGE} dimensions={dimensions} />
          <SelectTool {...props} dimensions={dimensions} />
        </Graphics>
      </InteractionPortal.Provider>
    </EViewport>
  )
}
