import type { ReactNode, Ref, SVGProps } from 'react'
import { UnexpectedError } from '@/core/errors'
import { type IconDefinition, isIconDefinition } from './icon-definitions'

export interface QlIconProps extends Omit<SVGProps<SVGSVGElement>, 'children' | 'ref'> {
  icon: IconDefinition
  ref?: Ref<SVGSVGElement>
  /** A node stands behind the icon's path; a function gets the path and returns the whole content. */
  children?: ReactNode | ((content: { children: ReactNode }) => ReactNode)
}

/** Draws one pictogram, by default as wide as the text is high. */
export function QlIcon({ icon, viewBox, width = '1em', className, children, ...rest }: QlIconProps) {
  if (!isIconDefinition(icon)) {
    new UnexpectedError(
      `QlIcon 'icon' prop must be an IconDefinition.  Found "${String(icon as unknown)}".`,
    ).captureInSentry()
    return null
  }
  const path = <path d={icon.path} fillRule="inherit" />
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: the control around an icon carries its name.
    <svg
      viewBox={viewBox ?? icon.viewBox}
      width={width}
      className={className ? `fill-current ${className}` : 'fill-current'}
      fillRule="evenodd"
      overflow="visible"
      data-icon-name={icon.name}
      aria-hidden={rest['aria-label'] || rest['aria-labelledby'] ? undefined : true}
      {...rest}
    >
      {typeof children === 'function' ? (
        children({ children: path })
      ) : (
        <>
          {children}
          {path}
        </>
      )}
    </svg>
  )
}
QlIcon.displayName = 'QlIcon'
