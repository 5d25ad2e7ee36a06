import type { ComponentProps, SVGProps } from 'react'
import { cx } from '../style/class-names'
import './loading.css'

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

/** The product's mark being drawn, while a document or list is on its way. */
export function LoadingLogo(props: SVGProps<SVGSVGElement>) {
  return (
    <svg viewBox="0 0 139 123" fill="none" width="100%" aria-hidden {...props}>
      <path
        d="M66 10 10 61.5 66 113C54 98 48 80 48 61.5S54 25 66 10ZM86 35l42 26.5L86 88c-5-8-8-17-8-26.5S81 43 86 35Z"
        stroke="#5AE284"
        strokeWidth={13}
        strokeLinejoin="round"
        strokeDasharray="300 50"
        style={{ animation: 'logoDashAnimation 2s linear infinite' }}
      />
    </svg>
  )
}
