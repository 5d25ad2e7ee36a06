import type { ReactNode } from 'react'
import { AnnotationsLayer } from './annotations-layer'
import type { PageInteraction } from './gestures/page-interaction'
import type { GripperOptions } from './grippers/grippers'
import { SelectionBox } from './selection-box'
import { Snapping } from './snapping/snapping-guides'

interface InteractionLayersProps extends GripperOptions {
  readonly interaction: PageInteraction
  /** What the tool draws */
  readonly children?: ReactNode
  /** What it draws over the selection */
  readonly endChildren?: ReactNode
}

/** Everything that lies over a page while a tool is in use on it. Belongs into the page's `Playground`. */
export function InteractionLayers({ interaction, children, endChildren, ...options }: InteractionLayersProps) {
  const { layer, vertex, snapping } = interaction.transform.preview
  return (
    <>
      {children}
      <g data-ui>
        <SelectionBox {...options} interaction={interaction}>
          <AnnotationsLayer layer={layer} invalidPoint={vertex?.isInvalid ? vertex.point : null} />
          {snapping?.lines && <Snapping snapping={snapping} />}
        </SelectionBox>
        {endChildren}
      </g>
    </>
  )
}
