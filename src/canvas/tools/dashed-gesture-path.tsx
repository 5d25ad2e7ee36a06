import type { SVGProps } from 'react'
import { type Path, pathToString } from '@/core/geometry/path-commands'
import { useViewportScale } from '../viewport/viewport-scale'

interface DashedGesturePathProps extends Omit<SVGProps<SVGPathElement>, 'path'> {
  readonly path: Path
}

/** What a gesture encloses while it goes on; as wide on the screen at every zoom */
export function DashedGesturePath({ path, ...rest }: DashedGesturePathProps) {
  const width = 2 / useViewportScale()
  return (
    <path
      d={pathToString(path)}
      stroke="rgb(52, 143, 195)"
      fill="rgba(52, 143, 195, 0.15)"
      strokeWidth={width}
      strokeDasharray={`${2 * width} ${3 * width}`}
      strokeLinejoin="round"
      pointerEvents="none"
      {...rest}
    />
  )
}
