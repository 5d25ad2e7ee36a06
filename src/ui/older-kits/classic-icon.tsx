/*
 * Draws an icon, looked up by name, as an svg inside a wrapper that can be styled like text. The
 * styles are resolved to plain values first, because size, height and colour of the drawing are
 * derived from them. Unlisted props go to the wrapper, while `innerProps` and `svgStyle` reach the
 * svg.
 */
import { type ComponentProps, type CSSProperties, createElement, type ElementType, type ReactNode } from 'react'
import { ICONS_BY_NAME } from '../icons/icon-definitions'
import { View } from '../kit/view'
import { useStyleProps } from '../style/engine'
import type { StyleValue } from '../style/style-values'

const DEFAULT_VIEWBOX = '0 0 32 32'
const DEFAULT_SIZE = 16

interface IconPathProps {
  icon: string
  component?: ElementType
  [prop: string]: unknown
}

function IconPath({ icon, component = 'path', ...rest }: IconPathProps) {
  const definition = ICONS_BY_NAME[icon]
  // `fillRule` inherits the `evenodd` set on the svg below; used elsewhere, the path takes the
  // rule of its surroundings.
  return definition ? createElement(component, { d: definition.path, fillRule: 'inherit', ...rest }) : null
}

export interface ClassicIconProps {
  /** Name of the icon; an unknown one leaves its place empty. */
  icon: string
  /** Pixels */
  size?: number | undefined
  /** As wide as the text is high */
  font?: boolean | undefined
  viewBox?: string | undefined
  /** Another icon whose view box is used */
  viewBoxIcon?: string | undefined
  fill?: string | undefined
  overflow?: string | undefined
  svgStyle?: CSSProperties | undefined
  innerProps?: ComponentProps<'svg'> | undefined
  children?: ReactNode
  component?: ElementType | undefined
  svgComponent?: ElementType | undefined
  pathComponent?: ElementType | undefined
  style?: StyleValue
  styleLeft?: StyleValue
  styleRight?: StyleValue
  [prop: string]: unknown
}

/**
 * A number as font size wins: 14 gives 16. A font size given as a string is passed over for
 * `width`, and then for the default.
 */
function sizeFrom({ fontSize, width }: CSSProperties): number | string {
  // A little larger than its text, an icon looks as large.
  return typeof fontSize === 'number' ? fontSize + 2 : (width ?? DEFAULT_SIZE)
}

/** An icon by its name, for screens that are styled with the style engine. */
export function ClassicIcon({
  icon,
  size,
  font = false,
  viewBox,
  viewBoxIcon,
  fill,
  overflow,
  svgStyle,
  innerProps,
  children,
  component = View,
  svgComponent = 'svg',
  pathComponent = 'path',
  style,
  styleLeft,
  styleRight,
  ...rest
}: ClassicIconProps) {
  const resolved = useStyleProps({ style: null }, { style, styleLeft, styleRight }).styles.style
  const length = size ?? sizeFrom(resolved)
  const width = font ? '1em' : length
  const box = viewBox ?? ICONS_BY_NAME[viewBoxIcon ?? icon]?.viewBox ?? DEFAULT_VIEWBOX
  // Width and height come after the resolved styles and so replace theirs. The wrapper is as high
  // as a line of text, which centres the icon on that line; without a line height its height stays
  // undefined.
  const outerStyle = ['flex flex-row items-center', resolved, { width, height: resolved.lineHeight }]
  // In the svg, `style` follows `innerProps`, so a style in there is lost; `svgStyle` is the way
  // in. `fill` counts only if the styles give no colour.
  return createElement(
    component,
    { ...rest, style: outerStyle },
    createElement(
      svgComponent,
      {
        viewBox: box,
        overflow,
        'data-icon': icon,
        'aria-hidden': true,
        ...innerProps,
        style: {
          fillRule: 'evenodd',
          width,
          maxHeight: length,
          fill: resolved.color ?? fill ?? 'currentColor',
          color: resolved.color,
          ...svgStyle,
        },
      },
      children,
      <IconPath icon={icon} component={pathComponent} />,
    ),
  )
}
ClassicIcon.Path = IconPath
