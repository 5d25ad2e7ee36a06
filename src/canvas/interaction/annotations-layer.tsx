import { useLayoutEffect, useMemo, useRef } from 'react'
import { IDENTITY_MATRIX, isTranslation, type Matrix2D } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import { Graphics } from '../graphics/graphics'
import { AnnotationRenderer } from '../renderers/annotation-renderer'
import { type AnnotationsTransformation, moveLayer } from '../renderers/transform-preview'
import { toWholePixel } from '../viewport/scene-layer'
import { useViewportScale } from '../viewport/viewport-scale'
import type { PreviewLayer } from './selection-transform'

const tell = (detail: AnnotationsTransformation | null) =>
  window.dispatchEvent(new CustomEvent('annotationsTransformation', { detail }))

/** What is only moved goes from pixel to pixel: in between, the browser would paint all of it anew at every frame. */
function inWholePixels(matrix: Matrix2D<'page', 'page'>, scale: number): Matrix2D<'page', 'page'> {
  if (!isTranslation(matrix)) return matrix
  const [a, b, c, d, x, y] = matrix
  return [a, b, c, d, toWholePixel(x * scale) / scale, toWholePixel(y * scale) / scale]
}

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
  const scale = useViewportScale()
  const exact = layer?.matrix ?? IDENTITY_MATRIX
  const matrix = useMemo(() => inWholePixels(exact, scale), [exact, scale])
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
    <Graphics.Overlay move={matrix} blendMode={blendMode}>
      <g ref={node}>
        {layer.areCopies &&
          layer.annotations.map((annotation) => (
            <AnnotationRenderer key={annotation.id} annotation={annotation} isTransforming />
          ))}
      </g>
    </Graphics.Overlay>
  )
}
