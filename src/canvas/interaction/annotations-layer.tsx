import { useLayoutEffect, useRef } from 'react'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import { Graphics } from '../graphics/graphics'
import { AnnotationRenderer } from '../renderers/annotation-renderer'
import { type AnnotationsTransformation, moveLayer } from '../renderers/transform-preview'
import type { PreviewLayer } from './selection-transform'

const tell = (detail: AnnotationsTransformation | null) =>
  window.dispatchEvent(new CustomEvent('annotationsTransformation', { detail }))

interface AnnotationsLayerProps {
  readonly layer: PreviewLayer | null
  /** Where a shape that is being edited would cross itself */
  readonly invalidPoint?: Point | null
}

/**
 * Where markups are drawn while something is done to them. The page's own list draws them here, in place of the stored
 * ones; copies, which it doesn't know yet, are drawn by the layer itself.
 */
export function AnnotationsLayer({ layer, invalidPoint = null }: AnnotationsLayerProps) {
  const node = useRef<SVGGElement>(null)
  const annotations = layer?.areCopies ? undefined : layer?.annotations
  const matrix = layer?.matrix ?? IDENTITY_MATRIX
  useLayoutEffect(() => moveLayer(matrix), [matrix])
  useLayoutEffect(() => {
    if (!annotations) return
    const annotationsIndexRecord = Object.fromEntries(annotations.map(({ id }, index) => [id, index]))
    tell({ layerNode: node.current, annotations, annotationsIndexRecord, polygonInvalidPoint: invalidPoint })
  }, [annotations, invalidPoint])
  const isShown = annotations !== undefined
  useLayoutEffect(() => (isShown ? () => void tell(null) : undefined), [isShown])
  if (!layer) return null
  const [first] = layer.annotations
  // Highlighters go on letting the page through; among others they can't, for the layer blends as a whole.
  const blendMode = layer.annotations.every((annotation) => annotation.blendMode === first?.blendMode)
    ? first?.blendMode
    : undefined
  return (
    <Graphics.Overlay move={layer.matrix} blendMode={blendMode}>
      <g ref={node}>
        {layer.areCopies &&
          layer.annotations.map((annotation) => (
            <AnnotationRenderer key={annotation.id} annotation={annotation} isTransforming />
          ))}
      </g>
    </Graphics.Overlay>
  )
}
