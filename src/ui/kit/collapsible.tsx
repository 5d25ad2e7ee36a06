import { Collapsible as Primitive } from 'radix-ui'
import type { ComponentProps, CSSProperties } from 'react'
import { cx } from '../style/class-names'
import './collapsible.css'

interface CollapsibleContentProps extends ComponentProps<typeof Primitive.Content> {
  animated?: boolean
  animatedAxis?: 'vertical' | 'horizontal' | 'both'
  fade?: boolean
  /** A CSS time */
  duration?: string
  easing?: string
}

function Content({
  animated = true,
  animatedAxis = 'vertical',
  fade = true,
  duration = '150ms',
  easing = 'ease-out',
  style,
  className,
  ...rest
}: CollapsibleContentProps) {
  const timing = { '--collapsible-transition-duration': duration, '--collapsible-transition-easing': easing }
  return (
    <Primitive.Content
      data-component="Collapsible.Content"
      className={cx('prevent-animation-in-transition', animated && [animatedAxis, fade && 'fade'], className)}
      style={{ ...(timing as CSSProperties), ...style }}
      {...rest}
    />
  )
}
Content.displayName = 'Collapsible.Content'

/** A section whose content slides open and shut. */
export const Collapsible = { Root: Primitive.Root, Trigger: Primitive.Trigger, Content }
