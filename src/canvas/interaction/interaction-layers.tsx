import type { ReactNode } from 'react'
import { isReferenceAnnotation } from '@/annotations/records'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { AnnotationsLayer } from './annotations-layer'
import type { InteractionState, PageInteraction } from './gestures/page-interaction'
import type { GripperOptions } from './grippers/grippers'
import { SelectionBox } from './selection-box'
import type { PreviewLayer } from './selection-transform'
import { Snapping } from './snapping/snapping-guides'

interface InteractionLayersProps extends GripperOptions {
  readonly interaction: PageInteraction
  /** What the tool draws */
  readonly children?: ReactNode
  /** What it draws over the selection */
  readonly endChildren?: ReactNode
}

/** So many markups can be painted again at every frame. */
const MOST_REPAINTED = 300

/**
 * What is edited is drawn in its place among the other markups, which the browser then paints again as well. On a crowded
 * page it is lifted off for as long, as if it were moved.
 */
function editionLayer({ editedTextId, markups }: InteractionState): PreviewLayer | null {
  const { annotations, selectedAnnotations, changedSelectedAnnotations, isRestyled } = markups
  const isEdited = isRestyled || selectedAnnotations !== changedSelectedAnnotations
  if (!isEdited && !selectedAnnotations.some(({ id }) => id === editedTextId)) return null
  // The picture of the page leaves out what is lifted: else the markups of the file would shine through their new look.
  const isInPicture = selectedAnnotations.some(isReferenceAnnotation)
  if (!isInPicture && Object.keys(annotations).length <= MOST_REPAINTED) return null
  return { annotations: selectedAnnotations, matrix: IDENTITY_MATRIX, areCopies: false }
}

/** Everything that lies over a page while a tool is in use on it. Belongs into the page's `Playground`. */
export function InteractionLayers({ interaction, children, endChildren, ...options }: InteractionLayersProps) {
  const { layer, vertex, snapping } = interaction.transform.preview
  return (
    <>
      {children}
      <g data-ui>
        <SelectionBox {...options} interaction={interaction}>
          <AnnotationsLayer
            layer={layer ?? editionLayer(interaction.state)}
            invalidPoint={vertex?.isInvalid ? vertex.point : null}
          />
          {snapping && <Snapping snapping={snapping} />}
        </SelectionBox>
        {endChildren}
      </g>
    </>
  )
}
