import type { ComponentProps } from 'react'
import { cx } from '../style/class-names'

interface LoadingProps extends ComponentProps<'div'> {
  width?: string | number
  height?: string | number
}

export function Loading({ className, width = '1.2em', height = width, ...rest }: LoadingProps) {
  return (
    <div {...rest} className={cx('animate-spin flex origin-center', className)}>
      <svg
        viewBox="0 0 100 100"
        width={width}
        height={height}
        fill="none"
        stroke="currentColor"
        strokeWidth={12}
        strokeOpacity={0.9}
        strokeLinecap="round"
        overflow="visible"
        aria-hidden="true"
      >
        <path d="M50 6A44 44 0 1 1 6 50" />
      </svg>
    </div>
  )
}
