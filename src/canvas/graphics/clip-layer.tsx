import type { SVGProps } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { invertMatrix, multiplyMatrices, pageRotationMatrix, transformPoint } from '@/core/geometry/matrices'
import { ORIGIN } from '@/core/geometry/points'

export interface ClipLayerProps extends SVGProps<SVGSVGElement> {
  readonly dimensions: PageDimensions
}

/** Cuts off what reaches beyond the visible part of the page. Its content is drawn in page space. */
export function ClipLayer({ dimensions, children, ...props }: ClipLayerProps) {
  const { width, height, matrix, turns } = dimensions
  const fromBase = multiplyMatrices(matrix, invertMatrix(pageRotationMatrix(turns, width, height)))
  const { x, y } = transformPoint(ORIGIN, fromBase)
  const [boxWidth, boxHeight] = turns % 2 === 0 ? [width, height] : [height, width]
  return (
    <svg
      aria-hidden="true"
      overflow="hidden"
      {...props}
      x={-x}
      y={-y}
      width={boxWidth}
      height={boxHeight}
      viewBox={`${-x} ${-y} ${boxWidth} ${boxHeight}`}
    >
      {children}
    </svg>
  )
}
