import { type ReactNode, useId } from 'react'
import { lineWidthOf } from '@/annotations/appearance'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import type { Path } from '@/core/geometry/path-commands'
import { inflateRect, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { useViewportScale } from '../viewport/viewport-scale'
import type { StyleOverrides } from './svg-attributes'

/** Levels of highlighting: 1 for what is hovered or selected, 2 for what is about to be erased. */
export type OutlineKind = 1 | 2

const OUTLINE_STYLES: Readonly<Record<OutlineKind, { stroke: string; strokeOpacity: number }>> = {
  1: { stroke: '#4064F4', strokeOpacity: 0.666 },
  2: { stroke: 'rgba(230,86,61)', strokeOpacity: 0.4 },
}

/** With what the shape of a markup is drawn: as itself, or once more as its outline or mask. */
export interface DrawingProps extends StyleOverrides {
  readonly annotation: AnnotationRecord
  readonly path?: Path
  /** Set while an outline is drawn instead of the markup itself. */
  readonly outline?: OutlineKind
  /** Makes the outline of a markup's thinner parts as much wider as that of the others. */
  readonly extraStrokeWidth?: number
  /** Keeps the ids of masks apart when a markup is drawn twice. */
  readonly maskIdPrefix?: string
}

/** Draws the shape of a markup in the given way. */
export type DrawShape = (drawing: DrawingProps) => ReactNode

interface OutlineStrokeProps extends DrawingProps {
  readonly draw: DrawShape
  readonly outline: OutlineKind
  /** The markup itself isn't drawn. */
  readonly only?: boolean
  /** Drawn white, for a mask. */
  readonly back?: boolean
  /** Instead of the markup's stroke and three pixels. */
  readonly thickness?: number
  /** How much wider than the markup's stroke. */
  readonly outlineStrokeWidth?: number
  /** Set on dark backgrounds, where the outline is white. */
  readonly outlineColor?: string
}

/** Three pixels on the screen, at every zoom. */
const outlineExtra = (scale: number) => 0.01 + 3 / scale

/** The outline of a shape that isn't drawn itself. */
export const bareOutlineStyle = (kind: OutlineKind, scale: number) => ({
  ...OUTLINE_STYLES[kind],
  strokeWidth: 0.1 + outlineExtra(scale),
})

/** Draws the markup again, three screen pixels wider. */
function AOutlineStroke({
  draw,
  scale,
  only,
  back,
  thickness,
  outlineStrokeWidth,
  outlineColor,
  strokeWidth: givenWidth,
  ...drawing
}: OutlineStrokeProps & { readonly scale: number }) {
  const extraStrokeWidth = outlineExtra(scale)
  const markupWidth = givenWidth ?? lineWidthOf(drawing.annotation)
  const strokeWidth = () => {
    if (outlineStrokeWidth !== undefined) return markupWidth + outlineStrokeWidth
    if (only) return bareOutlineStyle(drawing.outline, scale).strokeWidth
    return thickness ?? (markupWidth || 1) + extraStrokeWidth
  }
  const { stroke, strokeOpacity } = OUTLINE_STYLES[drawing.outline]
  const outline = draw({
    ...drawing,
    opacity: 1,
    stroke: back || outlineColor ? 'white' : stroke,
    strokeOpacity,
    strokeWidth: strokeWidth(),
    extraStrokeWidth,
  })
  return <g data-hide-on-viewport-transform>{outline}</g>
}

function OutlineStrokeWithScale(props: OutlineStrokeProps) {
  return <AOutlineStroke {...props} scale={useViewportScale()} />
}

interface OutlineMaskProps extends OutlineStrokeProps {
  /** Where the outline runs, when that isn't the drawn path. */
  readonly outlinePath?: Path
  /** The outline follows the filled area, not the stroke alone. */
  readonly fillOutline?: boolean
}

const isPartial = (opacity: number | undefined) => opacity !== undefined && opacity !== 0 && opacity !== 1

const OUTLINE_ONLY = { fill: 'none', fillOpacity: 0, strokeStyle: false, blendMode: '' } as const

/** More than an outline reaches beyond its markup, at every zoom at which one sees it */
const MASK_MARGIN = 100

/**
 * Where a mask has to do with its markup. Browsers draw a mask wherever it reaches: with hundreds of them all over the
 * page, each piece of it would take a hundred times as long.
 */
function maskArea(annotation: AnnotationRecord) {
  const box = getAnnotationGeometry(annotation).boundingBox()
  if (!box) return null
  const area = inflateRect(box, MASK_MARGIN)
  return { x: area.left, y: area.top, width: rectWidth(area), height: rectHeight(area) }
}

/** Under a markup that one can see through, its outline must not shine through. */
export function AnnotationOutlineMask({ outlinePath, fillOutline, ...props }: OutlineMaskProps) {
  const maskId = useId()
  const { annotation, draw, only, path } = props
  const strokeOpacity = props.strokeOpacity ?? annotation.strokeOpacity
  const fillOpacity = props.fillOpacity ?? annotation.fillOpacity
  const strokeWidth = props.strokeWidth ?? lineWidthOf(annotation)
  const outline = <OutlineStrokeWithScale {...props} {...OUTLINE_ONLY} path={outlinePath ?? path} />

  const isTranslucent = fillOutline
    ? Boolean(strokeWidth) && (isPartial(strokeOpacity) || isPartial(fillOpacity))
    : !only && isPartial(strokeOpacity)
  if (!isTranslucent) return outline

  const isFilled = fillOutline && Boolean(fillOpacity)
  return (
    <>
      <mask id={maskId} maskUnits="userSpaceOnUse" {...maskArea(annotation)}>
        <OutlineStrokeWithScale {...props} {...OUTLINE_ONLY} path={outlinePath ?? path} back />
        {draw({
          annotation,
          path,
          opacity: 1,
          fill: isFilled ? 'black' : 'none',
          fillOpacity: isFilled ? 1 : 0,
          stroke: 'black',
          strokeOpacity: 1,
          blendMode: '',
          maskIdPrefix: maskId,
        })}
      </mask>
      <g mask={`url(#${maskId})`}>{outline}</g>
    </>
  )
}
