/*
 * Gives boxes of fixed sizes and a variant with a floating label. A size may come as a prop or as
 * a flag such as sm; withBoxSize reduces both to one size, and BOX_STYLES maps that to inline
 * styles. The size tables and the reader are exported, so other controls can share the same
 * measures.
 */
import { type CSSProperties, createElement, type ElementType, type ReactNode } from 'react'
import { cx } from '../../style/class-names'
import { readVariantGroup } from '../../style/variants'
import './legacy.css'

/** In the order in which flags count */
export const BOX_SIZES = ['md', 'sm', 'xs', 'lg', 'xlg'] as const
export type BoxSize = (typeof BOX_SIZES)[number]
export type BoxSizeProps = { size?: BoxSize | null | undefined } & { [Size in BoxSize]?: boolean | undefined }

const boxOf = (height: number, fontSize: number, lineHeight: number): CSSProperties => ({
  height,
  fontSize,
  lineHeight: `${lineHeight}px`,
  padding: '0 20px',
})

/**
 * There is no entry for xlg, hence Partial. Such a box gets no measures from here, as spreading
 * undefined adds nothing. An md box is 40 high with a 13 font and lines of 38px.
 */
export const BOX_STYLES: Readonly<Partial<Record<BoxSize, CSSProperties>>> = {
  xs: boxOf(26, 11, 30),
  sm: boxOf(32, 11, 30),
  md: boxOf(40, 13, 38),
  lg: boxOf(48, 13, 46),
}

/** Puts one `size` in the place of the flags. */
export const withBoxSize =
  (fallback?: BoxSize) =>
  <P extends BoxSizeProps>(props: P): Omit<P, BoxSize | 'size'> & { size: BoxSize | null | undefined } => {
    const { size } = readVariantGroup(props, 'size', BOX_SIZES, fallback)
    // Drops only the flags. A size prop is still in rest, so the return below must set size after
    // the spread for the resolved one to win.
    const rest = Object.fromEntries(Object.entries(props).filter(([name]) => !BOX_SIZES.includes(name as BoxSize)))
    return { ...(rest as P), size: size as BoxSize | null | undefined }
  }
/**
 * A box that names no size is an md one.
 */
const readSize = withBoxSize('md')

interface BoxProps extends BoxSizeProps {
  component?: ElementType | undefined
  className?: string | undefined
  style?: CSSProperties | undefined
  children?: ReactNode
  [prop: string]: unknown
}

function SizedBox(props: BoxProps) {
  const { size, component = 'div', className, style, ...rest } = readSize(props) as BoxProps
  // The caller's style comes after that of the size and can replace single measures, such as the
  // height alone.
  return createElement(component, {
    ...rest,
    className: cx('legacy-box', className),
    style: { ...(size && BOX_STYLES[size]), ...style },
  })
}

interface FloatingLabelProps extends BoxProps {
  label?: ReactNode
  /** The field says when: while it has the focus or a text. */
  isFloating?: boolean | undefined
  innerClassName?: string | undefined
  labelClassName?: string | undefined
  floatingClassName?: string | undefined
  floatingLabelClassName?: string | undefined
  innerComponent?: ElementType | undefined
  labelComponent?: ElementType | undefined
}

/**
 * Keeps isFloating off the div, where it would be an unknown attribute. A labelComponent of the
 * caller's does get it.
 */
const Label = ({ isFloating: _, ...rest }: { isFloating?: boolean }) => <div {...rest} />

/**
 * The class name and component belong to the wrapper. Whatever isn't named here, such as size
 * flags, style and children, goes to the inner box, which reads the size itself when it is the
 * default SizedBox.
 */
function BoxWithFloatingLabel({
  label,
  isFloating = false,
  className,
  innerClassName,
  labelClassName,
  floatingClassName,
  floatingLabelClassName,
  component: Wrapper = 'div',
  innerComponent: Inner = SizedBox,
  labelComponent: LabelComponent = Label,
  ...rest
}: FloatingLabelProps) {
  const labelClasses = ['legacy-label', isFloating && ['floating', floatingLabelClassName], labelClassName]
  return (
    <Wrapper className={cx(className, isFloating && floatingClassName)}>
      <LabelComponent isFloating={isFloating} className={cx(labelClasses)}>
        {label}
      </LabelComponent>
      <Inner {...rest} className={innerClassName} />
    </Wrapper>
  )
}

export const Box = Object.assign(SizedBox, { displayName: 'Box', WithFloatingLabel: BoxWithFloatingLabel })
