import type { ComponentProps, CSSProperties } from 'react'
import { ARROW_STYLES } from './placement'

export interface DialogArrowProps extends Omit<ComponentProps<'div'>, 'style'> {
  placement?: string | undefined
  /** Side of the square whose tip sticks out */
  size?: number
  arrowStyle?: CSSProperties | undefined
}

/** Joins a dialog's box to what it belongs to. The arrow takes its edge and colour from the box. */
export function DialogArrow({ placement, size = 15, arrowStyle, children, ...rest }: DialogArrowProps) {
  const style = placement ? ARROW_STYLES[placement] : undefined
  if (!style) return children
  return (
    <>
      <div
        {...rest}
        style={{
          position: 'absolute',
          width: size,
          height: size,
          borderWidth: 0,
          borderTopWidth: 'inherit',
          borderLeftWidth: 'inherit',
          borderColor: 'inherit',
          borderStyle: 'inherit',
          backgroundColor: 'inherit',
          ...style,
          ...arrowStyle,
        }}
      />
      {/* Hides the half of the square that lies inside the box. */}
      <div style={{ position: 'absolute', inset: 1, borderRadius: 'inherit', background: 'inherit' }} />
      <div style={{ position: 'relative', display: 'flex', flexDirection: 'column', maxHeight: 'inherit' }}>
        {children}
      </div>
    </>
  )
}
