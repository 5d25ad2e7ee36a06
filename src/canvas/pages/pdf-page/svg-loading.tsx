import type { SVGProps } from 'react'
import { OffScale } from '../../viewport/off-scale'

interface SvgLoadingProps extends SVGProps<SVGPathElement> {
  /** In pixels of the screen */
  readonly size?: number
  /** On the page: where there is no more room */
  readonly maxSize?: number
}

/** A turning ring among the drawings of a page */
export function SvgLoading({ size = 26, maxSize, ...rest }: SvgLoadingProps) {
  const radius = size * 0.44
  return (
    <OffScale size={size} {...(maxSize !== undefined && { maxSize })}>
      <g transform={`translate(${size / 2} ${size / 2})`}>
        <path
          d={`M0 ${-radius}A${radius} ${radius} 0 1 1 ${-radius} 0`}
          fill="none"
          stroke="#878e97"
          strokeWidth={size / 9}
          strokeLinecap="round"
          {...rest}
        >
          <animateTransform
            attributeName="transform"
            type="rotate"
            from="0"
            to="360"
            dur="800ms"
            repeatCount="indefinite"
          />
        </path>
      </g>
    </OffScale>
  )
}
